import { isSameData } from '../../../domain/core/identity';
import { createId } from '../../../domain/core/ids';
import { isRecord } from '../../../domain/core/maps';
import { isFiniteNumber } from '../../../domain/core/numbers';
import { asList, textOr } from '../../../domain/core/read';
import type { ControlWindow } from '../../../domain/records/layout';
import { isVector } from '../../../domain/stage/objects';
import type { StageCamera } from './stage-3d/state';

/** A camera that the operator has given a name. */
export interface CameraAngle {
  id: string;
  name: string;
  camera: StageCamera;
}

export const usualCamera: Readonly<StageCamera> = {
  position: { x: 12, y: 9, z: 14 },
  target: { x: 0, y: 2, z: 0 },
  fieldOfView: 46,
  projection: 'perspective',
  renderStyle: 'shaded',
};

/** The camera of a panel as its file has it; nothing when the panel has none that can be used. */
export function panelCamera({ visualiser3DCamera: stored }: Pick<ControlWindow, 'visualiser3DCamera'>) {
  return readCamera(stored);
}

function readCamera(stored: unknown): StageCamera | undefined {
  if (!isRecord(stored) || !isVector(stored.position) || !isVector(stored.target)) return undefined;
  const { position, target, fieldOfView, projection, renderStyle } = stored;
  return {
    position,
    target,
    fieldOfView: isFiniteNumber(fieldOfView) && fieldOfView > 1 && fieldOfView < 170 ? fieldOfView : 46,
    projection: projection === 'orthographic' ? projection : 'perspective',
    renderStyle: renderStyle === 'wireframe' ? renderStyle : 'shaded',
  };
}

export function panelAngles({ visualiser3DCameraAngles: stored }: Pick<ControlWindow, 'visualiser3DCameraAngles'>) {
  return asList(stored).flatMap((entry, index): CameraAngle[] => {
    const camera = isRecord(entry) ? readCamera(entry.camera) : undefined;
    if (!isRecord(entry) || !camera) return [];
    return [{ id: textOr(entry.id, `angle-${index + 1}`), name: textOr(entry.name, `Angle ${index + 1}`), camera }];
  });
}

export const createAngle = (name: string, camera: StageCamera): CameraAngle => ({
  id: createId('camera-angle'),
  name,
  camera,
});

/** The angle at which the camera stands, if it has a name. How things are drawn makes no difference. */
export function angleOf(angles: readonly CameraAngle[], camera: StageCamera | undefined): CameraAngle | undefined {
  if (!camera) return undefined;
  const { renderStyle } = camera;
  return angles.find((angle) => isSameData({ ...angle.camera, renderStyle }, camera));
}
