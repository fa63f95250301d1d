import { clampInteger } from '../core/numbers';
import { findPersonality } from '../fixtures/built-in-types';
import type { Personality } from '../fixtures/records';
import { highestUniverse } from '../output/universes';
import type { Show } from '../show/records';
import type { DmxBreakPatch, Fixture } from './records';
import { snapshot } from './snapshot';

/** Channels of a universe; addresses count from 1. */
export const universeSize = 512;

type PatchedFixture = Pick<Fixture, 'id' | 'personalityId' | 'universe' | 'address'>;
type FootprintOf = (fixture: Pick<Fixture, 'personalityId'>) => number;

/** Looks each fixture type up once. A fixture whose type is missing takes one channel. */
export function footprints(personalities: readonly Personality[]): FootprintOf {
  const known = new Map<string, number>();
  return ({ personalityId }) => {
    let footprint = known.get(personalityId);
    if (footprint === undefined) {
      footprint = findPersonality(personalityId, personalities).footprint;
      known.set(personalityId, footprint);
    }
    return footprint;
  };
}

/** Which channels are taken, universe by universe. Patching goes through thousands of fixtures with it. */
export class ChannelMap {
  readonly #taken = new Map<number, Uint16Array>();
  readonly #footprintOf: FootprintOf;

  constructor(fixtures: Iterable<PatchedFixture>, personalities: readonly Personality[]) {
    this.#footprintOf = footprints(personalities);
    for (const fixture of fixtures) this.add(fixture);
  }

  add(fixture: PatchedFixture): void {
    this.#count(fixture, 1);
  }

  remove(fixture: PatchedFixture): void {
    this.#count(fixture, -1);
  }

  /** Patched fixtures may overlap, so channels count who is on them. */
  #count({ universe, address, personalityId }: PatchedFixture, step: number): void {
    let taken = this.#taken.get(universe);
    if (!taken) {
      taken = new Uint16Array(universeSize + 1);
      this.#taken.set(universe, taken);
    }
    const end = Math.min(universeSize, address + this.#footprintOf({ personalityId }) - 1);
    for (let channel = Math.max(1, address); channel <= end; channel++) taken[channel] = (taken[channel] ?? 0) + step;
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

export function fixturesOverlap(a: PatchedFixture, b: PatchedFixture, personalities: readonly Personality[]): boolean {
  if (a.id === b.id || a.universe !== b.universe) return false;
  const footprintOf = footprints(personalities);
  return a.address < b.address + footprintOf(b) && b.address < a.address + footprintOf(a);
}

/** The highest universe number in the lists, at least 1. */
export function highestOf(...lists: (readonly { universe: number }[])[]): number {
  return lists.flat().reduce((highest, { universe }) => Math.max(highest, universe), 1);
}

/** Where one more fixture of the type fits. */
export function findNextFreePatchPosition(
  show: Pick<Show, 'fixtures' | 'personalities' | 'dmxUniverses'>,
  personality: Personality,
): DmxBreakPatch | undefined {
  const fixtures = snapshot(show.fixtures);
  const lastUniverse = Math.min(highestUniverse, Math.max(16, highestOf(fixtures, show.dmxUniverses) + 1));
  const channels = new ChannelMap(fixtures, [...snapshot(show.personalities), personality]);
  return channels.firstFree({ universe: 1, address: 1 }, personality.footprint, lastUniverse);
}

/** The free start address nearest to the wanted one, beside another fixture or at an end of the universe. */
export function findNearestFreeStartAddress(
  fixtures: readonly PatchedFixture[],
  personalities: readonly Personality[],
  fixtureId: string,
  universe: number,
  wantedAddress: number,
): number | undefined {
  const fixture = fixtures.find((entry) => entry.id === fixtureId);
  if (!fixture) return undefined;
  const footprint = Math.max(1, findPersonality(fixture.personalityId, personalities).footprint);
  const last = universeSize - footprint + 1;
  if (last < 1) return undefined;
  const others = without(fixtures, fixture);
  const channels = new ChannelMap(others, personalities);
  const ranges = occupiedDmxRanges(others, personalities, universe);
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
  const gaps: DmxGap[] = [];
  let next = 1;
  for (const { start, end, fixtureId } of occupiedDmxRanges(fixtures, personalities, universe)) {
    if (start > next)
      gaps.push({ universe, start: next, end: start - 1, size: start - next, nextFixtureId: fixtureId });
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
): Map<string, number> | undefined {
  const gap = listDmxGaps(fixtures, personalities, universe).find(
    (entry) => entry.start === start && entry.end === end,
  );
  if (!gap) return undefined;
  const later = fixtures.filter((fixture) => fixture.universe === universe && fixture.address > end);
  return new Map(later.map((fixture) => [fixture.id, fixture.address - gap.size]));
}

function occupiedDmxRanges(
  fixtures: readonly PatchedFixture[],
  personalities: readonly Personality[],
  universe: number,
): { fixtureId: string; start: number; end: number }[] {
  const footprintOf = footprints(personalities);
  return fixtures
    .filter((fixture) => fixture.universe === universe)
    .map((fixture) => {
      const start = clampInteger(fixture.address, 1, 1, universeSize);
      return { fixtureId: fixture.id, start, end: Math.min(universeSize, start + footprintOf(fixture) - 1) };
    })
    .sort((a, b) => a.start - b.start || a.end - b.end);
}

function without(fixtures: readonly PatchedFixture[], fixture: PatchedFixture): PatchedFixture[] {
  return fixtures.filter((entry) => entry.id !== fixture.id);
}
