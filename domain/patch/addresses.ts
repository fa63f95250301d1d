import { createRecord, groupBy } from '../core/maps';
import { clampInteger } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import {
  breakFootprints,
  type DmxSpan,
  firstBreakFootprint,
  fixtureBreakAddress,
  fixtureSpans,
} from '../fixtures/break-address';
import { findPersonality } from '../fixtures/built-in-types';
import { highestUniverse } from '../output/universes';
import type { Personality } from '../records/fixture-types';
import type { DmxBreakPatch, Fixture } from '../records/patch';
import type { Show } from '../records/show';

/** Channels of a universe; addresses count from 1. */
export const universeSize = 512;

/** Why nothing can be patched there, in words for the operator. */
export function findPlaceProblem({ universe, address }: DmxBreakPatch): string | undefined {
  const exists = universe >= 1 && universe <= highestUniverse && address >= 1 && address <= universeSize;
  return exists ? undefined : `There is no address ${universe}.${address}`;
}

type PatchedFixture = Pick<Fixture, 'id' | 'personalityId' | 'universe' | 'address' | 'dmxBreaks'>;
type TypeOf = (fixture: Pick<Fixture, 'personalityId'>) => Personality;

/** Looks each fixture type up once. A fixture whose type is missing takes one channel. */
function typesOfFixtures(personalities: readonly Personality[]): TypeOf {
  const known = new Map<string, Personality>();
  return ({ personalityId }) => {
    let type = known.get(personalityId);
    if (!type) {
      type = findPersonality(personalityId, personalities);
      known.set(personalityId, type);
    }
    return type;
  };
}

/** The addresses that a fixture has been given, and the position right behind its last channel. */
interface Placed {
  position: Pick<Fixture, 'universe' | 'address' | 'dmxBreaks'>;
  next: DmxBreakPatch;
}

/** Which channels are taken, universe by universe. Patching goes through thousands of fixtures with it. */
export class ChannelMap {
  readonly #taken = new Map<number, Uint16Array>();
  readonly #typeOf: TypeOf;

  constructor(fixtures: Iterable<PatchedFixture>, personalities: readonly Personality[]) {
    this.#typeOf = typesOfFixtures(personalities);
    for (const fixture of fixtures) this.add(fixture);
  }

  /** The fixture with all its DMX breaks, or one of them. */
  add(fixture: PatchedFixture, dmxBreak?: number): void {
    this.#count(fixture, 1, dmxBreak);
  }

  remove(fixture: PatchedFixture, dmxBreak?: number): void {
    this.#count(fixture, -1, dmxBreak);
  }

  #count(fixture: PatchedFixture, step: number, only?: number): void {
    for (const { dmxBreak, universe, start, end } of fixtureSpans(fixture, this.#typeOf(fixture))) {
      if (only === undefined || dmxBreak === only) this.#countChannels(universe, start, end, step);
    }
  }

  /** Patched fixtures may overlap, so channels count who is on them. */
  #countChannels(universe: number, start: number, end: number, step: number): void {
    let taken = this.#taken.get(universe);
    if (!taken) {
      taken = new Uint16Array(universeSize + 1);
      this.#taken.set(universe, taken);
    }
    const last = Math.min(universeSize, end);
    for (let channel = Math.max(1, start); channel <= last; channel++) taken[channel] = (taken[channel] ?? 0) + step;
  }

  /**
   * Gives a fixture free channels, and takes them. Each DMX break looks from its present address on, or else right behind
   * the one before; those without an address can also be left as they are. Nothing is taken when there is no room.
   */
  place(fixture: PatchedFixture, lastUniverse: number, unpatched: 'patch' | 'leave' = 'patch'): Placed | undefined {
    const { universe, address } = fixture;
    const position: Placed['position'] = { universe, address, dmxBreaks: undefined };
    const breaks: [string, DmxBreakPatch][] = [];
    let next: DmxBreakPatch = { universe, address };
    const taken: [universe: number, start: number, end: number][] = [];
    for (const [dmxBreak, footprint] of breakFootprints(this.#typeOf(fixture))) {
      const present = fixtureBreakAddress(fixture, dmxBreak);
      if (!present && unpatched === 'leave') continue;
      const from = present ?? next;
      const last = Math.min(highestUniverse, Math.max(lastUniverse, from.universe));
      // A break without channels of its own still needs an address that exists.
      const place = this.firstFree(from, Math.max(1, footprint), last);
      if (!place) {
        for (const span of taken) this.#countChannels(...span, -1);
        return undefined;
      }
      const span: (typeof taken)[0] = [place.universe, place.address, place.address + footprint - 1];
      this.#countChannels(...span, 1);
      taken.push(span);
      if (dmxBreak === 1) Object.assign(position, place);
      else breaks.push([`${dmxBreak}`, place]);
      next = { universe: place.universe, address: place.address + footprint };
    }
    if (breaks.length > 0) position.dmxBreaks = createRecord(breaks);
    return { position, next };
  }

  /** Gives the DMX breaks without an address free channels, each right behind the one before. Changes the fixture. */
  completeBreaks(fixture: PatchedFixture): void {
    let next: DmxBreakPatch = fixture;
    for (const [dmxBreak, footprint] of breakFootprints(this.#typeOf(fixture))) {
      const present = fixtureBreakAddress(fixture, dmxBreak);
      const place = present ?? this.firstFree(next, Math.max(1, footprint), highestUniverse);
      if (!place) return;
      if (!present) {
        fixture.dmxBreaks = { ...fixture.dmxBreaks, [dmxBreak]: place };
        this.add(fixture, dmxBreak);
      }
      next = { universe: place.universe, address: place.address + footprint };
    }
  }

  isFree(universe: number, address: number, footprint: number): boolean {
    return this.#lastTaken(universe, address, footprint) === 0 && address + footprint <= universeSize + 1;
  }

  /** The first position, from the given one up to the end of the last universe, at which the footprint fits. */
  firstFree(from: DmxBreakPatch, footprint: number, lastUniverse: number): DmxBreakPatch | undefined {
    for (let universe = from.universe; universe <= lastUniverse; universe++) {
      let address = universe === from.universe ? from.address : 1;
      while (address + footprint <= universeSize + 1) {
        const taken = this.#lastTaken(universe, address, footprint);
        if (taken === 0) return { universe, address };
        address = taken + 1;
      }
    }
    return undefined;
  }

  /** The first free address in the position's universe, from the position on and then from the start. */
  nextFreeInUniverse({ universe, address }: DmxBreakPatch, footprint: number): number | undefined {
    const onwards = this.firstFree({ universe, address }, footprint, universe);
    return (onwards ?? this.firstFree({ universe, address: 1 }, footprint, universe))?.address;
  }

  /** The last taken channel under the footprint, else 0. */
  #lastTaken(universe: number, address: number, footprint: number): number {
    const taken = this.#taken.get(universe);
    if (!taken) return 0;
    for (let channel = address + footprint - 1; channel >= address; channel--) if (taken[channel]) return channel;
    return 0;
  }
}

/** Whether the channels at the fixtures' own addresses overlap. */
export function fixturesOverlap(a: PatchedFixture, b: PatchedFixture, personalities: readonly Personality[]): boolean {
  if (a.id === b.id || a.universe !== b.universe) return false;
  const footprintOf = ({ personalityId }: PatchedFixture) =>
    firstBreakFootprint(findPersonality(personalityId, personalities));
  return a.address < b.address + footprintOf(b) && b.address < a.address + footprintOf(a);
}

/** The highest universe number in the lists, at least 1. */
export function highestOf(...lists: (readonly { universe: number }[])[]): number {
  return lists.flat().reduce((highest, { universe }) => Math.max(highest, universe), 1);
}

/** Where one more fixture of the type fits, from this position on. */
export function findNextFreePatchPosition(
  show: Pick<Show, 'fixtures' | 'personalities' | 'dmxUniverses'>,
  personality: Personality,
  from: DmxBreakPatch = { universe: 1, address: 1 },
): DmxBreakPatch | undefined {
  const fixtures = snapshot(show.fixtures);
  const lastUniverse = Math.min(highestUniverse, Math.max(16, highestOf(fixtures, show.dmxUniverses, [from]) + 1));
  const channels = new ChannelMap(fixtures, [...snapshot(show.personalities), personality]);
  return channels.firstFree(from, Math.max(1, firstBreakFootprint(personality)), lastUniverse);
}

const isSamePlace = (a: DmxBreakPatch, b: DmxBreakPatch) => a.universe === b.universe && a.address === b.address;

/** New fixtures avoid taken channels. Whoever has set the lamps to the address they typed has to hear of it. */
export function describeMovedStart(wanted: DmxBreakPatch, given: DmxBreakPatch | undefined): string {
  if (!given || isSamePlace(given, wanted)) return '';
  return `No room at ${wanted.universe}.${wanted.address}: patching begins at ${given.universe}.${given.address}`;
}

/** The same for one fixture; nothing when it got its place. It may have stayed where it was `before`. */
export function describeMovedOn(
  wanted: DmxBreakPatch,
  { fixtureNumber, universe, address }: Fixture,
  before?: DmxBreakPatch,
): string[] {
  const given = { universe, address };
  if (isSamePlace(wanted, given)) return [];
  const fate = before && isSamePlace(before, given) ? 'stays at' : 'is now at';
  return [`No room at ${wanted.universe}.${wanted.address}: fixture ${fixtureNumber} ${fate} ${universe}.${address}`];
}

/** In one sentence; nothing when all fixtures got what they wanted. */
export const summariseMovedOn = (movedOn: readonly string[]): string | undefined =>
  movedOn.length > 1 ? `${movedOn.length} fixtures moved on to free places` : movedOn[0];

/** The free start address of a DMX break nearest to the wanted one, beside another fixture or at an end of the universe. */
export function findNearestFreeStartAddress(
  fixtures: readonly PatchedFixture[],
  personalities: readonly Personality[],
  fixtureId: string,
  universe: number,
  wantedAddress: number,
  dmxBreak = 1,
): number | undefined {
  const fixture = fixtures.find((entry) => entry.id === fixtureId);
  if (!fixture) return undefined;
  const breaks = new Map(breakFootprints(findPersonality(fixture.personalityId, personalities)));
  const footprint = Math.max(1, breaks.get(dmxBreak) ?? 1);
  const last = universeSize - footprint + 1;
  if (last < 1) return undefined;
  const channels = new ChannelMap(fixtures, personalities);
  channels.remove(fixture, dmxBreak);
  const ranges = (occupiedDmxRanges(fixtures, personalities).get(universe) ?? []).filter(
    (range) => range.fixture.id !== fixtureId || range.dmxBreak !== dmxBreak,
  );
  const candidates = [1, last, ...ranges.flatMap(({ start, end }) => [end + 1, start - footprint])];
  const wanted = clampInteger(wantedAddress, 1, 1, last);
  let nearest: number | undefined;
  for (const address of candidates.sort((a, b) => a - b)) {
    if (address < 1 || !channels.isFree(universe, address, footprint)) continue;
    if (nearest === undefined || Math.abs(address - wanted) < Math.abs(nearest - wanted)) nearest = address;
  }
  return nearest;
}

/** An empty range that ends before a fixture. */
export interface DmxGap {
  universe: number;
  start: number;
  end: number;
  size: number;
  nextFixtureId: string;
}

export function listDmxGaps(
  fixtures: readonly PatchedFixture[],
  personalities: readonly Personality[],
  universe: number,
): DmxGap[] {
  return gapsBetween(universe, occupiedDmxRanges(fixtures, personalities).get(universe) ?? []);
}

export function gapsBetween(universe: number, ranges: readonly PatchedRange<PatchedFixture>[]): DmxGap[] {
  const gaps: DmxGap[] = [];
  let next = 1;
  for (const { start, end, fixture } of ranges) {
    if (start > next)
      gaps.push({ universe, start: next, end: start - 1, size: start - next, nextFixtureId: fixture.id });
    next = Math.max(next, end + 1);
  }
  return gaps;
}

/** New addresses, by fixture id, that close a gap; nothing when there is no such gap any more. */
export function gapClosingAddresses(
  fixtures: readonly PatchedFixture[],
  personalities: readonly Personality[],
  universe: number,
  start: number,
  end: number,
): Map<string, Partial<Pick<Fixture, 'address' | 'dmxBreaks'>>> | undefined {
  const gap = listDmxGaps(fixtures, personalities, universe).find(
    (entry) => entry.start === start && entry.end === end,
  );
  if (!gap) return undefined;
  const isLater = (place: DmxBreakPatch) => place.universe === universe && place.address > end;
  const movedUp = (place: DmxBreakPatch) => (isLater(place) ? { universe, address: place.address - gap.size } : place);
  return new Map(
    fixtures.flatMap((fixture) => {
      const breaks = Object.entries(fixture.dmxBreaks ?? {});
      const moved = {
        ...(isLater(fixture) && { address: movedUp(fixture).address }),
        ...(breaks.some(([, place]) => isLater(place)) && {
          dmxBreaks: createRecord(breaks.map(([dmxBreak, place]) => [dmxBreak, movedUp(place)])),
        }),
      };
      return Object.keys(moved).length > 0 ? [[fixture.id, moved]] : [];
    }),
  );
}

/** The part of a universe that a DMX break of a fixture takes. */
export interface PatchedRange<T = Fixture> extends DmxSpan {
  fixture: T;
}

/** What is patched in each universe, by address. */
export function occupiedDmxRanges<T extends PatchedFixture>(
  fixtures: readonly T[],
  personalities: readonly Personality[],
): Map<number, PatchedRange<T>[]> {
  const typeOf = typesOfFixtures(personalities);
  const all = fixtures.flatMap((fixture) =>
    fixtureSpans(fixture, typeOf(fixture)).map((span) => {
      const start = clampInteger(span.start, 1, 1, universeSize);
      return { ...span, fixture, start, end: Math.min(universeSize, span.end - span.start + start) };
    }),
  );
  const universes = groupBy(all, ({ universe }) => universe);
  for (const ranges of universes.values()) ranges.sort((a, b) => a.start - b.start || a.end - b.end);
  return universes;
}
