import { memoised } from '../core/identity';
import { groupBy, ownValue } from '../core/maps';
import { multiplyMatrices, rotationMatrix, transformPoint } from '../core/matrix';
import { isFiniteNumber } from '../core/numbers';
import type { RigShow } from '../records/rig-drawings';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { sceneObjectWorldBounds, sidesFromAbove } from '../stage/bounds';
import { trimHeightOf } from '../stage/layouts';
import { movedPlacement, sceneObjectPlacement } from '../stage/location-objects';
import { layoutPositionFrom3D, stagePositionFrom2D } from '../stage/placement';
import { activePlacements, shownLayout } from '../stage/shown-layout';
import { isSteel } from '../stage/steel';
import { floorsOf, stagesOf } from './heights';
import { placeFixtures } from './placed-fixtures';
import { frontOf } from './places-on-stage';

// An office may turn a whole theatre as it lies on its site. On paper it lies as the crew sees it, along its stage.

/** Degrees between the edges of a thing and those of the plan, up to 45 either way; 0 where nobody sees a difference. */
export function turnFromSquare(object: Pick<SceneObject, 'matrix'>): number {
  const { rotation } = sceneObjectPlacement(object);
  const turn = rotation - 90 * Math.round(rotation / 90);
  return Math.abs(turn) < 0.5 ? 0 : turn;
}

/** That of most of its decks. */
function turnOfStage(show: Pick<Show, 'sceneObjects'>): number {
  const decks = stagesOf(show)
    .filter(({ properties }) => properties?.shape !== 'circular')
    .map((deck) => {
      const [width = 0, depth = 0] = sidesFromAbove(deck) ?? [];
      return { turn: turnFromSquare(deck), area: width * depth };
    });
  const alike = [...groupBy(decks, ({ turn }) => Math.round(turn)).values()];
  const areaOf = (some: typeof decks) => some.reduce((sum, { area }) => sum + area, 0);
  const [most] = alike.sort((one, other) => areaOf(other) - areaOf(one));
  return most?.[0]?.turn ?? 0;
}

/**
 * Quarters of a turn that then bring the audience to the front. No plan says where it sits, but the floor of its hall
 * mostly reaches much farther there than behind the stage. Where it doesn't, or a wide hall lies to both sides, none.
 */
function quartersToAudience(show: Pick<Show, 'sceneObjects'>, degrees: number): number {
  const floors = floorsOf(show);
  if (floors.length === 0) return quartersToFrontLight(show, degrees);
  const reaches = reachBeyondStage(show, floors, degrees);
  const most = Math.max(...reaches);
  const quarters = reaches.indexOf(most);
  const isClear = [0, (quarters + 2) % 4].every((other) => {
    const reach = reaches[other] ?? 0;
    return most >= reach + 3 && most >= 2 * reach;
  });
  return isClear ? quarters : 0;
}

/**
 * Where a plan has no such floor, the truss farthest from the stage mostly hangs over the audience, for the light from the
 * front. A stage that lies square needs no such guess: offices draw it from its audience.
 */
function quartersToFrontLight(show: Pick<Show, 'sceneObjects'>, degrees: number): number {
  const steel = show.sceneObjects.filter(isSteel);
  if (degrees === 0 || steel.length === 0) return 0;
  const reaches = reachBeyondStage(show, steel, degrees);
  const [most = 0, next = 0] = reaches.toSorted((a, b) => b - a);
  return most >= 2.5 && most >= 2 * next ? reaches.indexOf(most) : 0;
}

/** Metres from the front edge of the stage to where these things end, for each quarter of a turn. */
function reachBeyondStage(show: Pick<Show, 'sceneObjects'>, things: readonly SceneObject[], degrees: number): number[] {
  return [0, 1, 2, 3].map((quarters) => {
    const turn = rotationMatrix({ x: 0, y: degrees + 90 * quarters, z: 0 });
    const turned = (objects: readonly SceneObject[]) => objects.map((one) => turnObject(one, turn, { x: 0, z: 0 }));
    const front = frontOf(turned(stagesOf(show)));
    const end = Math.max(...turned(things).map((thing) => sceneObjectWorldBounds(thing).maxZ));
    return front === undefined ? 0 : Math.max(0, end - front);
  });
}

/** About a point of the plan. */
export function turnObject(
  object: SceneObject,
  turn: readonly number[],
  { x: centreX, z: centreZ }: { x: number; z: number },
): SceneObject {
  const turned = multiplyMatrices(turn, object.matrix);
  const [x = 0, y = 0, z = 0] = object.matrix.slice(12);
  const origin = transformPoint(turn, { x: x - centreX, y, z: z - centreZ });
  return { ...object, matrix: [...turned.slice(0, 12), origin.x + centreX, origin.y, origin.z + centreZ, 1] };
}

/** Degrees by which sheets turn a plan. */
export function turnOfSheets(show: Pick<Show, 'sceneObjects'>): number {
  const square = turnOfStage(show);
  return square + 90 * quartersToAudience(show, square);
}

/** Where the audience sits on the plan: radians around the stage, 0 where Z grows. */
export const audienceAngle = memoised(
  (sceneObjects: SceneObject[]): number => (-turnOfSheets({ sceneObjects }) / 180) * Math.PI,
);

/** The show with its stage square on the plan, its audience before it, and everything else as it hangs and stands there. */
export function alongStage<Drawn extends RigShow>(show: Drawn): Drawn {
  const degrees = turnOfSheets(show);
  if (degrees === 0) return show;
  const turn = rotationMatrix({ x: 0, y: degrees, z: 0 });
  const patchLocations = show.patchLocations.map((location) => {
    const { visualiserX: x, visualiserY: y, visualiserRotation: rotation } = location;
    if (!isFiniteNumber(x) || !isFiniteNumber(y)) return location;
    const place = layoutPositionFrom3D(transformPoint(turn, stagePositionFrom2D({ x, y })));
    const visualiserRotation = (isFiniteNumber(rotation) ? rotation : 0) - degrees;
    return { ...location, visualiserX: place.x, visualiserY: place.y, visualiserRotation };
  });
  const placements = activePlacements(show);
  const fixtures = Object.fromEntries(
    placeFixtures(show, show.fixtures).flatMap(({ fixture, entry, world }) => {
      if (!entry || !ownValue(placements, fixture.id)) return [];
      const position3D = { x: world.x, y: world.elevation, z: world.z };
      return [[fixture.id, movedPlacement({ ...entry, position3D }, turn, trimHeightOf(show, fixture))]];
    }),
  );
  const layout = shownLayout(show);
  return {
    ...{ ...show, patchLocations, visualiserLayout: fixtures },
    sceneObjects: show.sceneObjects.map((object) => turnObject(object, turn, { x: 0, z: 0 })),
    visualiserLayouts: layout ? [{ ...layout, fixtures }] : [],
  };
}
