/*
 * Compares the show before and after a plan came in and words the differences between its hanging
 * positions as notes, with a short text and a full one. Positions are matched by id. For both
 * shows, lookups are prepared that give the ends of a position's steel and its place as the sheets
 * word it; trussNotes sorts the positions into moved, renamed and gone with their help. Each of
 * these lists then becomes one note, or none when it is empty.
 */
import { groupBy } from '../../../domain/core/maps';
import { identityOf } from '../../../domain/mvr/uuid';
import type { PatchLocation } from '../../../domain/records/patch';
import type { SceneObject, Vector3 } from '../../../domain/records/scene';
import type { Show } from '../../../domain/records/show';
import { positionGeometry } from '../../../domain/rig-drawings/hanging-positions';
import { placeOfPosition } from '../../../domain/rig-drawings/places-on-stage';
import { alongStage } from '../../../domain/rig-drawings/turned-stage';
import { byId } from '../../../domain/show/show-index';
import { sceneObjectWorldBounds } from '../../../domain/stage/bounds';
import { isFar } from '../../../domain/stage/placement';
import { activePlacements } from '../../../domain/stage/shown-layout';
import { endsOfSteel, placesOf, steelOverLamps } from '../../../domain/stage/steel';
import type { PlanNote } from './lamp-notes';

/** In the status line. */
const mostNames = 3;

/**
 * The trusses and booms that a later plan has removed, those it has moved or put back where the crew had raised them, and
 * those it has renamed. A plan of a part of the rig takes the rest away, which nobody may notice before the sheets do.
 */
export function trussNotes(former: Show, show: Show): PlanNote[] {
  // These calls return functions, so that indexing and grouping is done once per show and not
  // again for each position.
  const [endsBefore, endsNow] = [steelEndsIn(former), steelEndsIn(show)];
  const [placeBefore, placeNow] = [placesIn(former), placesIn(show)];
  const before = byId(former.patchLocations);
  const changed = show.patchLocations.flatMap((location) => {
    const then = before.get(location.id);
    const [from, to] = [then && endsBefore(then), endsNow(location)];
    // Moved means steel in both shows with at least one end far from where it was. New positions
    // drop out here, and those whose steel is gone are picked up further down. An end without a
    // counterpart is compared with itself.
    if (!then || !from || !to?.some((end, index) => isFar(end, from[index] ?? end))) return [];
    // The trim is the lowest end. It is compared as rounded text, so 6.001 and 6.004 both read
    // "6.00 m" and give no remark.
    const [was = '', is = ''] = [from, to].map((ends) => `${Math.min(...ends.map(({ y }) => y)).toFixed(2)} m`);
    const trim = was === is ? [] : [`trim ${is}, was ${was}`];
    const isBoom = location.layoutType === 'vertical-boom';
    const called = (changes: readonly string[]) =>
      changes.length > 0 ? `${location.name} (${changes.join('; ')})` : location.name;
    const [long, wasLong] = [location, then].map(({ lengthMeters }) => `${lengthMeters.toFixed(2)} m`);
    const length = isBoom || long === wasLong ? [] : [`${long} long, was ${wasLong}`];
    const place = placeChanges(placeBefore(then), placeNow(location));
    // The short text carries the trim alone, the full one also length and place. If none of these
    // reads differently, the bare name is listed.
    return [{ isBoom, short: called(trim), full: called([...length, ...trim, ...place]) }];
  });
  const renamed = show.patchLocations.flatMap(({ id, name }) => {
    const was = before.get(id)?.name ?? name;
    return was === name ? [] : [{ short: name, full: `${name} (was ${was})` }];
  });
  // A show without an mvrScene gives an empty map, and its positions then fall back to their own
  // names.
  const namesIn = ({ mvrScene }: Show) =>
    new Map(mvrScene?.positions.map((position) => [identityOf(position), position.name]));
  const [formerPlan, plan] = [namesIn(former), namesIn(show)];
  const kept = show.patchLocations.flatMap((location) => {
    const { id, name } = location;
    const planned = plan.get(identityOf(location)) ?? name;
    // Reported when the plan's name is news. If the show says "Truss 1" and the plan "LX1", that
    // is noted once; a later plan that still says "LX1" adds nothing.
    return planned === name || planned === formerPlan.get(identityOf(before.get(id) ?? location))
      ? []
      : [{ short: name, full: `${name} (${planned} there)` }];
  });
  const gone = show.patchLocations.flatMap((location) => {
    const then = before.get(location.id);
    // The position itself is still in the show and has merely lost its steel.
    return then && endsBefore(then) && !endsNow(location) ? [{ short: location.name, full: location.name }] : [];
  });
  const ofKind = (booms: boolean) => changed.filter(({ isBoom }) => isBoom === booms);
  return [
    ...noteOn('Trusses no longer in this plan', gone).map(({ short, full }) => ({
      short,
      full: `${full}. Undo brings them back`,
    })),
    ...noteOn('Trusses elsewhere than before', ofKind(false)),
    ...noteOn('Booms elsewhere than before', ofKind(true)),
    ...noteOn('Positions with another name than before', renamed),
    ...noteOn('Positions with another name in this plan', kept),
  ];
}

function noteOn(about: string, changed: readonly PlanNote[]): PlanNote[] {
  if (changed.length === 0) return [];
  // Five names become the first three "and 2 more"; with exactly three nothing is added. The full
  // text lists them all.
  const rest = changed.length - mostNames;
  const names = changed.slice(0, mostNames).map(({ short }) => short);
  const short = names.join(', ') + (rest > 0 ? ` and ${rest} more` : '');
  return [{ short: `${about}: ${short}`, full: `${about}: ${changed.map(({ full }) => full).join(', ')}` }];
}

/** As the sheets say it. Steel knows its place without its lamps. */
function placesIn(show: Show) {
  const rig = alongStage(show);
  const locations = byId(rig.patchLocations);
  return ({ id }: PatchLocation) => {
    // Looked up again by id, because the place must be measured on the rig that alongStage returns
    // and not on the location handed in.
    const location = locations.get(id);
    return location ? placeOfPosition(rig, location, positionGeometry(rig, location, [])) : [];
  };
}

/** "6.35 m from front edge, was 6.05 m". */
function placeChanges(before: readonly string[], now: readonly string[]): string[] {
  return now.flatMap((place, index) => {
    const was = before[index];
    if (!was || was === place) return [];
    // Finds the closing words after the last number, such as " from front edge". They are cut from
    // the old text when it ends the same way; if the edge has changed, the old text stays whole.
    const [edge = ''] = / (from|beyond|of) \D+$/.exec(place) ?? [];
    return [`${place}, was ${edge && was.endsWith(edge) ? was.slice(0, -edge.length) : was}`];
  });
}

/** Where the underside of a position's steel ends; nothing for one without steel. */
function steelEndsIn(show: Show) {
  const placements = activePlacements(show);
  const fixtures = groupBy(show.fixtures, ({ locationId }) => locationId);
  return (location: PatchLocation): Vector3[] | undefined => {
    const lamps = placesOf(fixtures.get(location.id) ?? [], placements, location);
    const [piece, ...others] = steelOverLamps(show, location, lamps);
    if (!piece) return undefined;
    // Put together again so that the type says there is at least one piece.
    const steel = [piece, ...others] as const;
    return location.layoutType === 'vertical-boom' ? footAndTop(steel) : endsOfSteel(steel).map(({ low }) => low);
  };
}

/** Above its middle: a base plate that comes or goes moves no boom. */
function footAndTop(steel: readonly SceneObject[]): Vector3[] {
  const boxes = steel.map(sceneObjectWorldBounds);
  const [low, high] = [Math.min(...boxes.map(({ minY }) => minY)), Math.max(...boxes.map(({ maxY }) => maxY))];
  // With a flat plate up to 0.1 m and a pole up to 4 m, the middle is at 2 m, so the pole alone
  // decides x and z. The plate still counts for the lowest point.
  const upper = boxes.filter(({ maxY }) => maxY > (low + high) / 2);
  const x = (Math.min(...upper.map(({ minX }) => minX)) + Math.max(...upper.map(({ maxX }) => maxX))) / 2;
  const z = (Math.min(...upper.map(({ minZ }) => minZ)) + Math.max(...upper.map(({ maxZ }) => maxZ))) / 2;
  return [low, high].map((y) => ({ x, y, z }));
}
