import { arraysEqual, isSameData } from '../../../domain/core/identity';
import { groupBy, ownValue } from '../../../domain/core/maps';
import { rotationMatrix } from '../../../domain/core/matrix';
import { placementAsRead } from '../../../domain/mvr/coordinates';
import { lampsOfPlan } from '../../../domain/mvr/fixture';
import { gelOfColour, isSameGel } from '../../../domain/mvr/gels';
import type { ReadMvr } from '../../../domain/mvr/messages';
import { readPatch } from '../../../domain/mvr/place-fixtures';
import type { MvrFixture } from '../../../domain/mvr/records';
import { deterministicMvrUuid, identityOf } from '../../../domain/mvr/uuid';
import type { Fixture } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import type { VisualiserLayoutPosition } from '../../../domain/records/visualiser';
import { hangLamps } from '../../../domain/rig-drawings/hung-lamps';
import { describeHanging } from '../../../domain/rig-drawings/rigging-notes';
import { alongStage } from '../../../domain/rig-drawings/turned-stage';
import { byId, showIndex } from '../../../domain/show/show-index';
import { trimHeightOf } from '../../../domain/stage/layouts';
import { isFar, leastMove, withFixturePlacement3D } from '../../../domain/stage/placement';
import { activePlacements } from '../../../domain/stage/shown-layout';

/** Degrees. Nobody turns a lamp for less. */
const leastTurn = 5;

export interface PlanNote {
  /** For the status line, which has an end. */
  short: string;
  full: string;
}

/**
 * Lamps hang and have their addresses set already: whoever gets a later plan has to know what to do about them. What the
 * crew itself had changed since the former plan, and is gone now, comes first: nobody else knows it.
 */
export function lampNotes({ fixtures }: Pick<ReadMvr, 'fixtures'>, former: Show, show: Show): PlanNote[] {
  const before = byId(former.fixtures);
  const lamps = new Map(fixtures.map((lamp) => [lamp.uuid, lamp]));
  const formerLamp = lampsOfPlan(former.mvrScene);
  const placed = (planned: MvrFixture) => placementAsRead(former.mvrScene ?? {}, planned);
  const [stoodAt, standsAt] = [placesIn(former), placesIn(show)];

  /** The lamps of which this is another now: those that the crew had changed, and the others. */
  const changed = (
    isOther: (then: Fixture, now: Fixture) => boolean,
    isOwn: (then: Fixture, planned: MvrFixture, now: Fixture) => boolean,
  ) => {
    const [own, others]: [Fixture[], Fixture[]] = [[], []];
    for (const now of show.fixtures) {
      const then = before.get(now.id);
      if (!then || !isOther(then, now)) continue;
      const planned = formerLamp(then);
      (planned && isOwn(then, planned, now) ? own : others).push(now);
    }
    return { own, others };
  };
  const addresses = changed(isElsewherePatched, (then, planned) => {
    const patch = readPatch(planned);
    // The desk itself gives a lamp the addresses that its plan lacks.
    const dmxBreaks = then.dmxBreaks && (patch?.dmxBreaks ?? then.dmxBreaks);
    return patch !== undefined && isElsewherePatched(then, { ...patch, dmxBreaks });
  });
  const types = changed(
    (then, now) => then.personalityId !== now.personalityId,
    (_, { gdtfSpec, gdtfMode }, { mvrUuid }) => {
      const lamp = lamps.get(mvrUuid);
      return lamp?.gdtfSpec === gdtfSpec && lamp?.gdtfMode === gdtfMode;
    },
  );
  const locations = changed(
    (then, now) => then.locationId !== now.locationId,
    (then, { positionId }) => {
      const chosen = byId(former.patchLocations).get(then.locationId ?? '');
      return (
        positionId !== undefined && chosen !== undefined && identityOf(chosen) !== deterministicMvrUuid(positionId)
      );
    },
  );
  const places = changed(
    (then, now) => isElsewhere(stoodAt(then), standsAt(now)),
    (then, planned, now) => isTakenBack(stoodAt(then), placed(planned), standsAt(now)),
  );
  const turns = changed(
    (then, now) => isTurned(stoodAt(then), standsAt(now)),
    (then, planned) => isTurned(stoodAt(then), placed(planned)),
  );
  const gelOf = ({ visualiserSettings }: Fixture) => visualiserSettings?.gel;
  const gels = changed(
    (then, now) => !isSameGel(gelOf(then), gelOf(now)),
    (then, { colour }) => gelOf(then) !== undefined && !isSameGel(gelOf(then), gelOfColour(colour)),
  );

  const formerNumber = ({ id, fixtureNumber }: Fixture) => before.get(id)?.fixtureNumber ?? fixtureNumber;
  const plannedNumber = ({ mvrUuid, fixtureNumber }: Fixture) => lamps.get(mvrUuid)?.fixtureNumber ?? fixtureNumber;
  const isNumberedAnew = (lamp: Fixture) => {
    const then = before.get(lamp.id);
    return (then && formerLamp(then))?.fixtureNumber !== plannedNumber(lamp);
  };

  /** The new lamps of which the plan leaves something out. */
  const newWithout = (lacks: (lamp: MvrFixture) => boolean) => {
    const lacking = new Set(fixtures.filter(lacks).map(({ uuid }) => uuid));
    return show.fixtures.filter(({ id, mvrUuid }) => !before.has(id) && lacking.has(mvrUuid));
  };
  const unaddressed = newWithout((lamp) => !readPatch(lamp));
  const unnumbered = newWithout((lamp) => !lamp.fixtureNumber);
  const lackBoth = arraysEqual(unaddressed, unnumbered);
  // All lamps of a first plan are new.
  const isLater = show.fixtures.some(({ id, mvrUuid }) => before.has(id) && lamps.has(mvrUuid));
  const formerAddress = ({ id, fixtureNumber }: Fixture) => {
    const then = before.get(id);
    const places = then ? [then, ...Object.values(then.dmxBreaks ?? {})] : [];
    return `${fixtureNumber} (was ${places.map(({ universe, address }) => `${universe}.${address}`).join(' + ')})`;
  };
  const { addressConflicts } = showIndex(show);
  const overlapping = new Set(addressConflicts.flatMap((one) => [one.fixtureId, one.otherFixtureId]));
  const each = (describe: (lamp: Fixture) => string) => (some: readonly Fixture[]) => some.map(describe).join(', ');
  /** "101-104, 107 (each was LX2); 105 (was LX1)". */
  const eachWas = (describe: (then: Fixture, now: Fixture) => string | undefined) => (some: readonly Fixture[]) => {
    const alike = groupBy(some, (now) => {
      const then = before.get(now.id);
      return (then && describe(then, now)) || '';
    });
    // Before the others, these would seem to be part of them.
    const unknown = alike.get('') ?? [];
    alike.delete('');
    const known = [...alike].map(([was, lamps]) => {
      const numbers = numbersOf(lamps);
      return `${numbers} (${numbers.includes(',') ? 'each was' : 'was'} ${was})`;
    });
    return [...known, ...(unknown.length > 0 ? [numbersOf(unknown)] : [])].join('; ');
  };
  const [hungAt, hangsAt] = [measuredPlacesIn(former), measuredPlacesIn(show)];
  const notes: [string, Fixture[], ((some: readonly Fixture[]) => string)?][] = [
    ['Your own addresses replaced', addresses.own, each(formerAddress)],
    [
      'Your own types or modes replaced',
      types.own,
      eachWas((then, now) => (then.model === now.model ? then.mode : `${then.model}, ${then.mode}`)),
    ],
    ['Your own gels replaced', gels.own, eachWas((then) => gelOf(then)?.name)],
    [
      'Your own locations replaced',
      locations.own,
      eachWas(({ locationId = '' }) => byId(former.patchLocations).get(locationId)?.name),
    ],
    [
      'Your own places replaced',
      places.own,
      eachWas((then, now) => {
        const places = hangsAt(now);
        return hungAt(then)
          .filter((place) => !places.includes(place))
          .join(', ');
      }),
    ],
    ['Your own rotations replaced', turns.own],
    [
      'Overlapping addresses',
      show.fixtures.filter(({ id }) => overlapping.has(id)),
      each(({ fixtureNumber, universe, address }) => `${fixtureNumber} (${universe}.${address})`),
    ],
    [
      'Other numbers than before',
      show.fixtures.filter((lamp) => lamp.fixtureNumber !== formerNumber(lamp)),
      (some) => numbersOf(some, some.length, formerNumber),
    ],
    [
      'Numbered otherwise in this plan',
      show.fixtures.filter((lamp) => lamp.fixtureNumber !== plannedNumber(lamp) && isNumberedAnew(lamp)),
      each((lamp) => `${lamp.fixtureNumber} (${plannedNumber(lamp)} there)`),
    ],
    ['New', isLater ? show.fixtures.filter(({ id }) => !before.has(id)) : []],
    ['Other addresses than before', addresses.others],
    ['Another type or mode than before', types.others],
    ['Other gels than before', gels.others],
    [
      'Other names than before',
      // A lamp of another type is called so.
      show.fixtures.filter(({ id, name, personalityId }) => {
        const then = before.get(id);
        return then?.name !== name && then?.personalityId === personalityId;
      }),
    ],
    ['Elsewhere than before', places.others],
    ['Turned another way than before', turns.others],
    [
      'Not in this plan, still patched',
      lamps.has(undefined) ? [] : show.fixtures.filter(({ mvrUuid }) => !lamps.has(mvrUuid)),
    ],
    [`No address${lackBoth ? ' or number' : ''} in this plan, now on free ones`, unaddressed],
    ['No number in this plan, now on free ones', lackBoth ? [] : unnumbered],
    [
      'Without a location, choose one in Patch',
      show.fixtures.filter(({ id, locationId }) => !before.has(id) && !locationId),
    ],
  ];
  return notes.flatMap(([about, lamps, describe]) => {
    if (lamps.length === 0) return [];
    const all = describe ? describe(lamps) : numbersOf(lamps);
    return [{ short: `${about}: ${numbersOf(lamps, mostRuns)}`, full: `${about}: ${all}` }];
  });
}

type Patch = Pick<Fixture, 'universe' | 'address' | 'dmxBreaks'>;

const isElsewherePatched = (one: Patch, other: Patch) =>
  one.universe !== other.universe ||
  one.address !== other.address ||
  !isSameData(one.dmxBreaks ?? {}, other.dmxBreaks ?? {});

type Placed = Pick<VisualiserLayoutPosition, 'position3D' | 'rotation3D'>;

const isElsewhere = (one: Placed | undefined, other: Placed | undefined) => {
  const [from, to] = [one?.position3D, other?.position3D];
  return from && to ? isFar(from, to) : false;
};

/**
 * Whether a lamp that the crew has moved goes back towards where the former plan had it. The office may know the move, for
 * one when its truss was lowered, and move the lamp another way.
 */
function isTakenBack(moved: Placed | undefined, planned: Placed, now: Placed | undefined): boolean {
  const [from, back, to] = [moved?.position3D, planned.position3D, now?.position3D];
  if (!from || !back || !to || !isElsewhere(moved, planned)) return false;
  const [x, y, z] = [back.x - from.x, back.y - from.y, back.z - from.z];
  return ((to.x - from.x) * x + (to.y - from.y) * y + (to.z - from.z) * z) / Math.hypot(x, y, z) > leastMove;
}

/** Different angles can be the same turn. */
function isTurned(one: Placed | undefined, other: Placed | undefined): boolean {
  const [from, to] = [one?.rotation3D, other?.rotation3D];
  if (!from || !to) return false;
  const cells = rotationMatrix({ ...to, y: -to.y });
  const likeness = rotationMatrix({ ...from, y: -from.y }).reduce((sum, cell, at) => sum + cell * (cells[at] ?? 0), 0);
  // Of two turns by an angle apart it is 2 + 2 cos(angle): the last cell of both is 1.
  return likeness < 2 + 2 * Math.cos((leastTurn / 180) * Math.PI);
}

/** Nothing for a lamp that nobody has placed. */
function placesIn(show: Show) {
  const placements = activePlacements(show);
  return (fixture: Fixture) => {
    const placement = ownValue(placements, fixture.id);
    return placement && withFixturePlacement3D(placement, trimHeightOf(show, fixture));
  };
}

/** What the sheets say of where a lamp hangs or stands on its location: "at 4.60 m". */
function measuredPlacesIn(show: Show): (fixture: Fixture) => readonly string[] {
  const rig = alongStage(show);
  const known = new Map<string, ReturnType<typeof describeHanging>>();
  return ({ id, locationId = '' }) => {
    const location = byId(rig.patchLocations).get(locationId);
    if (!location) return [];
    const places = known.get(locationId) ?? describeHanging(rig, location, hangLamps(rig, location));
    known.set(locationId, places);
    return places.get(id)?.measured ?? [];
  };
}

/** In the status line. */
const mostRuns = 8;

/** "101, 103, 201-209", or "101, 211-219 (was 201-209)" with what they were before. */
export function numbersOf(
  lamps: readonly Fixture[],
  most = lamps.length,
  formerNumber?: (lamp: Fixture) => number,
): string {
  const runs: { from: number; to: number; before: number; count: number }[] = [];
  for (const lamp of lamps.toSorted((a, b) => a.fixtureNumber - b.fixtureNumber)) {
    const number = lamp.fixtureNumber;
    const before = formerNumber?.(lamp) ?? number;
    const last = runs.at(-1);
    if (last && number <= last.to + 1 && number - before === last.from - last.before) {
      Object.assign(last, { to: number, count: last.count + 1 });
    } else runs.push({ from: number, to: number, before, count: 1 });
  }
  const range = (from: number, to: number) => (from === to ? `${from}` : `${from}-${to}`);
  const shown = runs.slice(0, most).map(({ from, to, before }) => {
    const was = before === from ? '' : ` (was ${range(before, before + to - from)})`;
    return range(from, to) + was;
  });
  const rest = runs.slice(most).reduce((sum, { count }) => sum + count, 0);
  return shown.join(', ') + (rest > 0 ? ` and ${rest} more` : '');
}
