import { memoised } from '../core/identity';
import { identityMatrix, isSameMatrix, rigidFrame } from '../core/matrix';
import type { Fixture } from '../records/patch';
import type { SceneObject, Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import type { VisualiserLayout } from '../records/visualiser';
import { byId } from '../show/show-index';
import { layoutPlacements, trimHeightOf } from './layouts';
import { sceneObjectLocalPoint, sceneObjectWorldPoint } from './location-objects';
import { clampDegrees, fixturePosition3D, fixtureRotation3D, type PlacementMove } from './placement';
import { isTrussLayoutType, normaliseHangingPosition } from './trusses';

/** A fixture as the scene panel shows it. */
export interface FixtureTransform
  extends Pick<Fixture, 'id' | 'fixtureNumber' | 'name' | 'locationId' | 'trussChord' | 'layerId' | 'classId'> {
  /** Metres: from the scene object of its location, where that has one, and along it. Y is up on a tower as well. */
  position: Vector3;
  worldPosition: Vector3;
  positionRelativeToLocation: boolean;
  /** Degrees, as things turn in space. */
  orientation: Vector3;
}

/** What the scene panel changes. An empty text takes the fixture out of its layer, class or location. */
export interface FixtureTransformChange {
  layerId?: string;
  classId?: string;
  locationId?: string;
  trussChord?: string;
  position?: Partial<Vector3>;
  worldPosition?: Partial<Vector3>;
  orientation?: Partial<Vector3>;
}

export function fixtureTransform(show: Show, layout: VisualiserLayout, fixture: Fixture): FixtureTransform | undefined {
  const placement = layoutPlacements(show, layout)[fixture.id];
  if (!placement) return undefined;
  const { id, fixtureNumber, name, locationId, trussChord, layerId, classId } = fixture;
  const worldPosition = fixturePosition3D(placement, trimHeightOf(show, fixture));
  const frame = locationFrame(show, fixture);
  const { x, y, z } = fixtureRotation3D(placement);
  return {
    ...{ id, fixtureNumber, name, locationId, trussChord, layerId, classId },
    position: frame ? sceneObjectLocalPoint(frame, worldPosition) : worldPosition,
    worldPosition,
    positionRelativeToLocation: frame !== undefined,
    orientation: { x, y: 0 - y, z },
  };
}

/** How the axes are turned along which their `position` counts; nothing when these are the stage's, or not the same. */
export function sharedPositionAxes(show: Show, fixtures: readonly Fixture[]): readonly number[] | undefined {
  const frames = new Set(fixtures.map((fixture) => locationFrame(show, fixture)));
  const [first, ...others] = [...frames].map((frame) => frame?.matrix.with(12, 0).with(13, 0).with(14, 0));
  return first && others.every((other) => other && isSameMatrix(first, other)) ? first : undefined;
}

/** Where the fixture goes with such a change; nothing when it stays where it is. */
export function transformMove(
  show: Show,
  layout: VisualiserLayout,
  fixture: Fixture,
  { position, worldPosition, orientation }: FixtureTransformChange,
): PlacementMove | undefined {
  if (!position && !worldPosition && !orientation) return undefined;
  const frame = locationFrame(show, fixture);
  const known = fixtureTransform(show, layout, fixture);
  const isRelative = !worldPosition && position && frame && known;
  const { x, y, z } = orientation ?? {};
  return {
    position: isRelative
      ? sceneObjectWorldPoint(frame, { ...known.position, ...position })
      : (worldPosition ?? position),
    rotation: {
      x: x === undefined ? undefined : clampDegrees(x),
      y: y === undefined ? undefined : 0 - clampDegrees(y),
      z: z === undefined ? undefined : clampDegrees(z),
    },
  };
}

/** Changes the fixture; answers what the undo history calls it, or nothing when it is all about its place. */
export function classifyFixture(
  fixture: Fixture,
  { patchLocations }: Pick<Show, 'patchLocations'>,
  { layerId, classId, locationId, trussChord }: FixtureTransformChange,
): void {
  if (layerId !== undefined) fixture.layerId = layerId || undefined;
  if (classId !== undefined) fixture.classId = classId || undefined;
  if (trussChord !== undefined) fixture.trussChord = normaliseHangingPosition(trussChord);
  if (locationId === undefined) return;
  fixture.locationId = locationId || undefined;
  const location = patchLocations.find(({ id }) => id === locationId);
  if (location && !isTrussLayoutType(location.layoutType)) fixture.trussChord = undefined;
}

export function classificationLabel(change: FixtureTransformChange): string | undefined {
  if (change.locationId !== undefined) return 'Change fixture location';
  if (change.trussChord !== undefined) return 'Change fixture truss chord';
  return change.layerId !== undefined || change.classId !== undefined ? 'Classify fixture in scene' : undefined;
}

/** What the place of a fixture is measured from: the scene object of its location, turned as that is. */
function locationFrame(show: Show, { locationId = '' }: Fixture): Pick<SceneObject, 'matrix'> | undefined {
  const object = byId(show.sceneObjects).get(byId(show.patchLocations).get(locationId)?.sceneObjectId ?? '');
  return object && frameOf(object);
}

/** A tower is a truss on its end. Along it, somebody who raises a lamp would have to change its X. */
const frameOf = memoised((object: SceneObject) => {
  const frame = rigidFrame(object.matrix);
  const isUpright = Math.abs(frame[1] ?? 0) > Math.SQRT1_2;
  return { matrix: isUpright ? [...identityMatrix().slice(0, 12), ...frame.slice(12)] : frame };
});
