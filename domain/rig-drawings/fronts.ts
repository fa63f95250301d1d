import { memoised } from '../core/identity';
import { isLightOrColour } from '../engine/attributes';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import type { Attribute, Personality } from '../records/fixture-types';
import type { PatchLocation } from '../records/patch';
import type { RigShow } from '../records/rig-drawings';
import type { Vector3 } from '../records/scene';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { byId } from '../show/show-index';
import { planFacing, wayInSpace } from '../stage/placement';
import { isMovingHead, isPanOrTilt } from '../visualiser/fixture-kinds';
import { buildGdtfFixtureModel, modelBeams, unturnedLight } from '../visualiser/gdtf-models';
import type { PlacedFixture, PositionGeometry } from './hanging-positions';
import { sideTowards } from './stage-sides';

// A moving head looks the same from both sides, and aims the wrong way when it hangs turned by half. Of a lamp that only
// hands can aim, a rigger has to know where its light goes.

/** Beyond the four sides of the stage, clockwise as on a plan. */
export const ways = ['to the audience', 'to stage left', 'upstage', 'to stage right', 'up', 'down'] as const;

export type Way = (typeof ways)[number];

export interface Fronts {
  /** For the sheet. */
  sentence?: string;
  /** What its label says of a lamp, by its id: nothing where it looks as most do. */
  notes: ReadonlyMap<string, string>;
}

interface Look {
  id: string;
  isHead: boolean;
  way: number;
}

/** Where the fronts of the moving heads of a position point, and the light of its other lamps. */
export function frontsOfLamps(
  { personalities }: Pick<RigShow, 'personalities'>,
  { layoutType }: Pick<PatchLocation, 'layoutType'>,
  { rotation }: Pick<PositionGeometry, 'rotation'>,
  placed: readonly PlacedFixture[],
): Fronts {
  const types = byId(personalities);
  const looks = placed.flatMap(({ fixture, entry }): Look[] => {
    const type = types.get(fixture.personalityId);
    if (!entry || !type) return [];
    const isHead = isMovingHead(type);
    const towards = isHead ? wayInSpace(entry, front) : lightOfFixedLamp(type, entry);
    return towards ? [{ id: fixture.id, isHead, way: wayOf(towards, isHead ? 45 : steepLight, rotation) }] : [];
  });
  const kinds = [true, false].map((isHead) => {
    const alike = looks.filter((look) => look.isHead === isHead);
    const counts = ways.map((_, way) => alike.filter((look) => look.way === way).length);
    const most = counts.indexOf(Math.max(...counts));
    const others = alike.filter(({ way }) => way !== most);
    // Around a circle each has a way of its own.
    if (alike.length === 0 || (others.length > 0 && layoutType === 'circle-truss')) return { others: [] };
    if (isHead) return { sentence: `Moving heads: front ${ways[most]}`, others: others.map(noteOnHead(most)) };
    // Straight up and down nobody has aimed them yet.
    const isAimed = most < 4;
    return {
      sentence: isAimed ? `Fixed lamps: light ${ways[most]}` : undefined,
      others: others.filter(({ way }) => isAimed || way < 4).map(({ id, way }) => [id, `Light ${ways[way]}`] as const),
    };
  });
  const said = kinds.filter(({ sentence }) => sentence);
  const isMixed = said.some(({ others }) => others.length > 0);
  const sentence = said.map((kind) => kind.sentence).join(' · ');
  return {
    sentence: sentence && `${sentence}${isMixed ? ' unless labelled otherwise' : ''}`,
    notes: new Map(kinds.flatMap(({ others }) => others)),
  };
}

const noteOnHead =
  (most: number) =>
  ({ id, way }: Look) => {
    const isOpposite = Math.max(way, most) < 4 && Math.abs(way - most) === 2;
    return [id, isOpposite ? 'Other way round' : `Front ${ways[way]}`] as const;
  };

/** Those that tell a moving head from other lamps, and a lamp from what gives no light. */
export const attributesForFronts = (type: Personality): Attribute[] =>
  [isPanOrTilt, isLightOrColour].flatMap((isWanted) => allPersonalityAttributes(type).find(isWanted) ?? []);

/** Files of lamps show their front to the audience as long as nobody has turned them. */
const front: Vector3 = { x: 0, y: 0, z: 1 };

/** Degrees from straight up or down: what lights less to a side is not aimed. */
const steepLight = 10;

/** Where on the stage its light goes; nothing for what gives none. */
function lightOfFixedLamp(type: Personality, entry: VisualiserLayoutPosition): Vector3 | undefined {
  const light = lightOf(type);
  return light && wayInSpace(entry, light);
}

/** The same in degrees on the paper, clockwise from the right; nothing for light up or down, and for moving heads. */
export function lightOnPaper(type: Personality, { entry, world }: PlacedFixture): number | undefined {
  const light = entry && !isMovingHead(type) && lightOfFixedLamp(type, entry);
  if (!light || wayOf(light, steepLight, 0) > 3) return undefined;
  // Sheets are turned with their truss.
  return (Math.atan2(-light.z, light.x) / Math.PI) * 180 + world.rotation + planFacing(entry);
}

/** Where it goes as long as nobody has turned the lamp. */
const lightOf = memoised((type: Personality): Vector3 | undefined => {
  const model = buildGdtfFixtureModel(type);
  const isDark = model && modelBeams(model).length === 0 && !allPersonalityAttributes(type).some(isLightOrColour);
  return isDark ? undefined : unturnedLight(type);
});

/** What is within so many degrees of straight up or down looks to no side. */
export function wayOf({ x, y, z }: Vector3, steep: number, rotation: number): number {
  if (Math.hypot(x, z) < Math.abs(y) * Math.tan((steep / 180) * Math.PI)) return y > 0 ? 4 : 5;
  return sideTowards((Math.atan2(x, z) / Math.PI) * 180, rotation);
}
