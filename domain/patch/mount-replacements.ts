import { groupBy, ownValue } from '../core/maps';
import {
  identityMatrix,
  invertMatrix,
  isSameMatrix,
  multiplyMatrices,
  rigidFrame,
  rotationMatrix,
} from '../core/matrix';
import type { Personality } from '../records/fixture-types';
import type { Fixture, OriginalTurn } from '../records/patch';
import type { Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { byId } from '../show/show-index';
import { isOnFloor } from '../stage/layouts';
import { mirrorActiveLayout, turnedBy } from '../stage/location-objects';
import { isBodyUp } from '../stage/mounted-bodies';
import { fixturePosition3D, fixtureRotation3D, planFacing, turnedOver, withRotation } from '../stage/placement';
import { isMovingHead } from '../visualiser/fixture-kinds';
import { isDrawnStanding, unturnedLight } from '../visualiser/gdtf-models';
import { spreadItem, type TargetFixture } from './transfer-values';

// Hands aim a fixed lamp by turning all of it, and a moving head hangs or stands straight and aims itself. So neither takes
// over how the other is turned.

type Rig = Pick<Show, 'fixtures' | 'patchLocations' | 'personalities'>;
type Placements = Readonly<Record<string, VisualiserLayoutPosition>>;
type Mount = (place: VisualiserLayoutPosition, former: TargetFixture, next: TargetFixture) => VisualiserLayoutPosition;

/**
 * Turns what takes the place of one of these fixtures. A fixed lamp lights where a fixed one did, and a moving head is
 * mounted as one was, though its file may show it otherwise.
 */
export function mountReplacements(rig: Rig, placements: Placements): Mount {
  const [types, fixtures] = [byId(rig.personalities), byId(rig.fixtures)];
  const headTypes = new Set(rig.personalities.filter(isMovingHead).map(({ id }) => id));
  const heads = rig.fixtures.filter(
    ({ id, personalityId }) => headTypes.has(personalityId) && ownValue(placements, id),
  );
  const headsAt = groupBy(heads, ({ locationId }) => locationId);
  /** Hanging or standing as the former did, with its front where the next moving head has it. */
  const straight = (place: VisualiserLayoutPosition, { id, personalityId }: TargetFixture) => {
    const fixture = fixtures.get(id);
    const others = headsAt.get(fixture?.locationId) ?? [];
    const next = nearest(
      place,
      others.map(({ id }) => placements[id] as VisualiserLayoutPosition),
    );
    const hanging = withRotation(place, { x: 0, y: next ? planFacing(next) : 0, z: 0 });
    const isStanding = (fixture && isOnFloor(rig, fixture)) || isBodyUp(types.get(personalityId), place);
    return isStanding ? turnedOver(hanging) : hanging;
  };
  return (place, former, next) => {
    const [from, to] = [types.get(former.personalityId), types.get(next.personalityId)];
    if (!from || !to || from === to) return place;
    return isOtherKind(from, to)
      ? turnedAs(straight(place, former), hangingFrame, frameOf(to))
      : turnedAs(place, frameOf(from), frameOf(to));
  };
}

const isOtherKind = (one: Personality, other: Personality) => isMovingHead(one) !== isMovingHead(other);

function nearest(
  place: VisualiserLayoutPosition,
  others: readonly VisualiserLayoutPosition[],
): VisualiserLayoutPosition | undefined {
  const { x, y, z } = fixturePosition3D(place);
  const ways = others.map((other) => {
    const to = fixturePosition3D(other);
    return Math.hypot(to.x - x, to.y - y, to.z - z);
  });
  return others[ways.indexOf(Math.min(...ways))];
}

/** Turns a lamp whose file has one frame so that it is where the other frame was. */
function turnedAs(
  place: VisualiserLayoutPosition,
  former: readonly number[],
  next: readonly number[],
): VisualiserLayoutPosition {
  const turn = multiplyMatrices(former, invertMatrix(next) ?? identityMatrix());
  if (isSameMatrix(turn, identityMatrix())) return place;
  const { x, y, z } = fixtureRotation3D(place);
  const turned = multiplyMatrices(rotationMatrix({ x, y: -y, z }), turn);
  return withRotation(place, turnedBy(turned, { x: 0, y: 0, z: 0 }));
}

/** What stays where it is when one type takes the place of another: the light of a fixed lamp, the body of a head. */
function frameOf(type: Personality): number[] {
  const isStanding = isDrawnStanding(type);
  const way = isMovingHead(type) ? { x: 0, y: isStanding ? 1 : -1, z: 0 } : unturnedLight(type);
  return frameAlong(way, isStanding);
}

/** Its first axis lies along the way, its second across the lamp: turned over, a lamp keeps its front. */
function frameAlong({ x, y, z }: Vector3, isStanding: boolean): number[] {
  const side = isStanding ? -1 : 1;
  const across = Math.abs(x) > Math.SQRT1_2 ? [0, side, 0] : [side, 0, 0];
  return rigidFrame([x, y, z, 0, ...across, 0, 0, 0, 0, 0, 0, 0, 0, 1]);
}

const hangingFrame = frameAlong({ x: 0, y: -1, z: 0 }, false);

/** How those are turned that make way for lamps of the other kind: nothing else would remember it. */
export function turnsOfOriginals(
  show: Pick<Show, 'visualiserLayouts' | 'personalities'>,
  originals: readonly Fixture[],
  next: Personality,
): OriginalTurn[] {
  const types = byId(show.personalities);
  const leaving = originals.filter(({ personalityId }) => {
    const type = types.get(personalityId);
    return type !== undefined && isOtherKind(type, next);
  });
  return turnsFrom(show, leaving, leaving);
}

/** The originals turned as these lamps in their places are. */
export function turnsFrom(
  { visualiserLayouts }: Pick<Show, 'visualiserLayouts'>,
  lamps: readonly Fixture[],
  originals: readonly Fixture[],
): OriginalTurn[] {
  return visualiserLayouts.flatMap(({ id: layoutId, fixtures }) =>
    originals.flatMap(({ id: fixtureId }, index) => {
      const place = ownValue(fixtures, spreadItem(lamps, index, originals.length)?.id ?? '');
      return place ? [{ layoutId, fixtureId, rotation3D: fixtureRotation3D(place) }] : [];
    }),
  );
}

/** Changes the show, in which the originals are back. */
export function turnOriginalsBack(show: Show, turns: readonly OriginalTurn[]): void {
  for (const { layoutId, fixtureId, rotation3D } of turns) {
    const layout = show.visualiserLayouts.find(({ id }) => id === layoutId);
    const place = ownValue(layout?.fixtures, fixtureId);
    if (layout && place) layout.fixtures[fixtureId] = withRotation(place, fixtureRotation3D({ ...place, rotation3D }));
  }
  mirrorActiveLayout(show);
}
