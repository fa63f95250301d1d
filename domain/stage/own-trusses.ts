import { createId } from '../core/ids';
import { identityMatrix, invertMatrix, transformPoint, turnedMatrix } from '../core/matrix';
import { snapshot } from '../core/snapshot';
import type { PatchLocation } from '../records/patch';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { layoutPositionFrom3D, stagePositionFrom2D } from './placement';
import { ontoStage, type StageOfPlan, stageOfPlan } from './stage-of-plan';
import {
  defaultTrimHeight,
  fitTrussToLocation,
  isTrussLayoutType,
  linkedSceneObject,
  locationLinkKey,
  syncLayoutShowObjects,
  trussDimensions,
} from './trusses';

// Trusses that the desk makes for its locations.

/**
 * The scene object that a truss location hangs on, made and linked when there is none, and as long as the location.
 * Other locations have none. Changes the show.
 */
export function ensureTrussSceneObject(
  show: Show,
  location: PatchLocation,
  makeId: (prefix: string) => string = createId,
): SceneObject | undefined {
  if (!isTrussLayoutType(location.layoutType)) return undefined;
  let object = linkedSceneObject(show, location);
  if (!object) {
    const stage = stageOfPlan(show);
    const others = show.patchLocations.filter(({ id }) => id !== location.id);
    if (stage && location.visualiserY === undefined) placeOverStage(location, snapshot(others), stage);
    location.visualiserY ??= freeTrussRow(others);
    show.sceneObjects.push(createTruss(location, makeId('scene-object'), stage?.y));
    object = show.sceneObjects[show.sceneObjects.length - 1] as SceneObject;
    const { visualiserX = 50, visualiserRotation = 0 } = location;
    Object.assign(location, { sceneObjectId: object.id, visualiserX, visualiserRotation });
  }
  if (object.kind === 'truss') fitTrussToLocation(object, location);
  syncLayoutShowObjects(show);
  return object;
}

/** Where it would hang over the desk's own stage. Changes the location. */
function placeOverStage(location: PatchLocation, others: readonly PatchLocation[], stage: StageOfPlan): void {
  const toOwn = invertMatrix(ontoStage(stage)) ?? identityMatrix();
  const rows = others.map(({ visualiserX: x, visualiserY: y }) => ({
    visualiserY: y && layoutPositionFrom3D(transformPoint(toOwn, stagePositionFrom2D({ x, y }))).y,
  }));
  const middle = stagePositionFrom2D({ x: location.visualiserX, y: freeTrussRow(rows) });
  const { x, y } = layoutPositionFrom3D(transformPoint(ontoStage(stage), middle));
  const { turn } = stage;
  Object.assign(location, { visualiserX: x, visualiserY: y, visualiserRotation: turn, stageTurn: turn });
}

/** Places from the middle of the stage outwards, in percent of its depth. */
const trussRows = [50, 34, 66, 18, 82];

/** Trusses that stand in each other hide each other's lamps, in the plan as on the stage. */
function freeTrussRow(others: readonly Pick<PatchLocation, 'visualiserY'>[]): number {
  const isFree = (row: number) => others.every(({ visualiserY = 50 }) => Math.abs(visualiserY - row) >= 8);
  return trussRows.find(isFree) ?? 50;
}

function createTruss(location: PatchLocation, id: string, floor = 0): SceneObject {
  const { visualiserX, visualiserY, visualiserRotation = 0 } = location;
  const height = floor + defaultTrimHeight(location.layoutType);
  const centre = stagePositionFrom2D({ x: visualiserX, y: visualiserY }, height);
  return {
    id,
    name: location.name,
    kind: 'truss',
    source: 'proxy',
    matrix: turnedMatrix(centre, -visualiserRotation),
    dimensions: trussDimensions(location),
    visible: true,
    locked: false,
    drawingVisible: true,
    colour: '#64717a',
    transparency: 0,
    wireframe: false,
    properties: { structureType: 'box', [locationLinkKey]: location.id },
  };
}
