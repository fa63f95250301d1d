import { ownValue } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import type { Fixture, PatchLocation, TrussChord } from '../records/patch';
import type { RigShow } from '../records/rig-drawings';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { sceneObjectWorldBounds } from '../stage/bounds';
import { stagesOf } from '../stage/decks';
import { sceneObjectLocalPoint } from '../stage/location-objects';
import { activePlacements } from '../stage/shown-layout';
import { heightOverFloor, highestStand } from '../stage/stands';
import { isRigging, isSingleTube, lampReach, steelOfLocation, wayOnPlan } from '../stage/steel';
import { hangingDepthOffset, isTrussLayoutType } from '../stage/trusses';
import { type Truss, trussOfLamps, waysFromTruss } from './drop-pipes';
import { type Fronts, frontsOfLamps, type Way } from './fronts';
import {
  alignFixturesToPosition,
  depthOnTruss,
  fixtureChord,
  isBoom,
  type PlacedFixture,
  type PositionGeometry,
  positionGeometry,
} from './hanging-positions';
import { type LaidLevel, layLevel } from './laid-level';
import { bodiesOfLamps } from './lamp-bodies';
import { heightOfMost, type PlacedShow, placeFixtures } from './placed-fixtures';
import { drawingFixtures } from './visibility';

// Where the lamps of a position hang on it, and which are not there yet.

/** The lamps of a position. */
export interface HungLamps {
  geometry: PositionGeometry;
  placed: readonly PlacedFixture[];
  /** The same as they lie on the sheet. */
  aligned: readonly PlacedFixture[];
  /** For trusses. */
  chords: ReadonlyMap<string, TrussChord>;
  /** It has no chords: its lamps count as hanging in the middle. */
  isTube: boolean;
  laid: LaidLevel;
  /** Those that are not there yet. */
  elsewhere: ReadonlySet<string>;
  /** Where their bodies are, seen from what they are mounted on; nothing for those that hang. */
  bodies: ReadonlyMap<string, Way>;
  /** What a rigger has to bring for lamps that don't hang on the truss itself. */
  waysFromTruss: ReadonlyMap<string, readonly string[]>;
  fronts: Fronts;
  /** For trusses. */
  truss: Truss | undefined;
}

/** From above and from the front a position says the same of its lamps. */
export function hangLamps(show: RigShow, position: PatchLocation): HungLamps {
  const lamps = findLamps(show, position, drawingFixtures(show, position.id));
  const { geometry, placed, aligned, elsewhere } = lamps;
  const hung = placed.filter(({ fixture }) => !elsewhere.has(fixture.id));
  const truss = trussOfLamps(show, position, placed);
  const bodies = bodiesOfLamps(show, truss, geometry, placed);
  return {
    ...lamps,
    truss,
    laid: layLevel(position, geometry, truss, placed, aligned),
    bodies,
    waysFromTruss: waysFromTruss(truss, position, placed, aligned, bodies),
    fronts: frontsOfLamps(show, position, geometry, hung),
  };
}

/** The chords on which the fixtures of a truss hang, as its sheets say it; none for those that are not there yet. */
export function chordsOfFixtures(
  show: PlacedShow,
  truss: PatchLocation,
  fixtures: readonly Fixture[],
): Map<string, TrussChord> {
  const { chords, elsewhere } = findLamps(show, truss, fixtures);
  return new Map([...chords].filter(([id]) => !elsewhere.has(id)));
}

/** Those of a position's fixtures that are not there yet. */
export const fixturesElsewhere = (show: PlacedShow, position: PatchLocation, fixtures: readonly Fixture[]) =>
  findLamps(show, position, fixtures).elsewhere;

/** The chords on which these fixtures hang where they are now, whatever was said of them before; none for others. */
export function chordsWherePlaced(show: PlacedShow, ids: ReadonlySet<string>): Map<string, TrussChord> {
  const found = trussesOf(show, ids).flatMap((truss) => {
    const lamps = show.fixtures.filter(({ locationId }) => locationId === truss.id);
    const anew = lamps.map((fixture) => (ids.has(fixture.id) ? { ...fixture, trussChord: undefined } : fixture));
    const { aligned, chords, elsewhere } = findLamps(show, truss, anew);
    return aligned.flatMap(({ fixture: { id }, world }) => {
      const chord = ids.has(id) && !elsewhere.has(id) ? chords.get(id) : undefined;
      return chord && Math.abs(depthOnTruss(world, truss, aligned)) <= lampReach ? [[id, chord] as const] : [];
    });
  });
  return new Map(found);
}

/** Where fixtures of a truss go on the stage that somebody hangs on this chord. */
export function placesOnChord(
  show: PlacedShow,
  ids: ReadonlySet<string>,
  chord: TrussChord,
): { id: string; position: { x: number; z: number } }[] {
  const now = chordsWherePlaced(show, ids);
  return trussesOf(show, ids).flatMap((truss) => {
    const lamps = show.fixtures.filter(({ locationId }) => locationId === truss.id);
    const { geometry, placed, aligned, isTube } = findLamps(show, truss, lamps);
    if (isTube) return [];
    const turn = (geometry.rotation / 180) * Math.PI;
    return placed.flatMap(({ fixture: { id }, world: { x, z } }, index) => {
      const level = aligned[index]?.world;
      if (!level || !now.has(id) || now.get(id) === chord) return [];
      const way = hangingDepthOffset(chord) - depthOnTruss(level, truss, aligned);
      return [{ id, position: { x: x - way * Math.sin(turn), z: z + way * Math.cos(turn) } }];
    });
  });
}

/** Those on which the patch has one of these fixtures. A truss without a place of its own lies where its lamps are. */
function trussesOf({ fixtures, patchLocations }: PlacedShow, ids: ReadonlySet<string>): PatchLocation[] {
  const used = new Set(fixtures.flatMap(({ id, locationId }) => (ids.has(id) ? [locationId] : [])));
  return patchLocations.filter(
    ({ id, layoutType, visualiserY }) => used.has(id) && isTrussLayoutType(layoutType) && isFiniteNumber(visualiserY),
  );
}

function findLamps(
  show: PlacedShow,
  position: PatchLocation,
  fixtures: readonly Fixture[],
): Omit<HungLamps, 'laid' | 'bodies' | 'waysFromTruss' | 'fronts' | 'truss'> {
  const placed = placeFixtures(show, fixtures);
  const geometry = positionGeometry(show, position, placed);
  const aligned = alignFixturesToPosition(geometry, placed);
  const isTruss = isTrussLayoutType(position.layoutType);
  const isTube = isTruss && isSingleTube(steelOfLocation(show, position, heightOfMost(placed, 0)));
  const chords = new Map(
    // In front of a turned truss is not where the audience sits, and a ring has no front.
    (isTruss && !geometry.radius ? aligned : []).map(({ fixture, world }) => [
      fixture.id,
      isTube ? 'middle' : fixtureChord(fixture, world, position, aligned),
    ]),
  );
  return { geometry, placed, aligned, chords, isTube, elsewhere: lampsElsewhere(show, position, geometry, placed) };
}

/**
 * Where lamps of a position have their places from a plan, one that nobody has placed is still to come: its place along them
 * is made up, and moves with the next one. Lamps of a rig that was made here hang evenly.
 */
function lampsElsewhere(
  show: PlacedShow,
  position: PatchLocation,
  geometry: PositionGeometry,
  placed: readonly PlacedFixture[],
): ReadonlySet<string> {
  const away = lampsLeftBehind(show, position, geometry, placed);
  const places = activePlacements(show);
  const fixtures = placed.map(({ fixture }) => fixture);
  const isPlanned = fixtures.some(({ id, mvrUuid }) => mvrUuid && ownValue(places, id) && !away.has(id));
  if (!isPlanned) return away;
  return new Set([...away, ...fixtures.flatMap(({ id }) => (ownValue(places, id) ? [] : id))]);
}

/** Lamps that somebody has given to a position in the patch, and that still stand where they were. */
function lampsLeftBehind(
  show: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  position: PatchLocation,
  geometry: PositionGeometry,
  placed: readonly PlacedFixture[],
): ReadonlySet<string> {
  const { layoutType, lengthMeters } = position;
  const isTruss = isTrussLayoutType(layoutType);
  if (!isTruss && !isBoom(position)) {
    // Plans may have several towers or trusses there.
    const steel = steelOfLocation(show, position);
    const isOnSteel = (lamp: PlacedFixture['world']) => steel.some((piece) => wayOnPlan(piece, lamp) < lampReach);
    const hanging = placed.filter(({ world }) => !standsOnSomething(show, world) && !isOnSteel(world));
    return new Set(hanging.map(({ fixture }) => fixture.id));
  }
  const [truss] = isTruss ? measuredFrom(show, position) : [];
  const half = isTruss ? lengthMeters / 2 : 0;
  const depth = lampReach + (layoutType === 'straight-truss' ? 0 : half);
  const aligned = alignFixturesToPosition(geometry, placed);
  const aside = aligned.filter(({ world }) => Math.abs(world.z - geometry.centreZ) > depth);
  const beyond = aligned.filter(({ world }) => Math.abs(world.x - geometry.centreX) > lampReach + half);
  const below = placed.filter(({ world: { x, elevation: y, z } }) => {
    return truss && y < 0.5 && sceneObjectLocalPoint(truss, { x, y, z }).y < -2;
  });
  // Where most are out of place it is the position that nobody has put where it belongs.
  const few = (lamps: readonly PlacedFixture[]) => (2 * lamps.length < placed.length ? lamps : []);
  const away = [...(truss ? aside : few(aside)), ...few(beyond), ...below];
  return new Set(away.map(({ fixture }) => fixture.id));
}

/** On the floor or a stand, on a deck or a piece of the set, or somewhere in the model of a stage, which may have a roof. */
function standsOnSomething(
  { sceneObjects }: Pick<Show, 'sceneObjects'>,
  { x, z, elevation }: PlacedFixture['world'],
): boolean {
  if (elevation <= lampReach || heightOverFloor(sceneObjects, { x, y: elevation, z }) <= highestStand) return true;
  return sceneObjects.some((object) => {
    if (isRigging(object)) return false;
    const { minX, maxX, maxY, minZ, maxZ } = sceneObjectWorldBounds(object);
    if (x < minX || x > maxX || z < minZ || z > maxZ) return false;
    return Math.abs(elevation - maxY) <= lampReach || (object.kind === 'stage' && maxY > elevation);
  });
}

/** What the lamps of a position are measured from: their own truss, or the stage. */
export function measuredFrom(
  show: Pick<Show, 'sceneObjects'>,
  { layoutType, sceneObjectId }: PatchLocation,
): readonly SceneObject[] {
  return isTrussLayoutType(layoutType) ? show.sceneObjects.filter(({ id }) => id === sceneObjectId) : stagesOf(show);
}
