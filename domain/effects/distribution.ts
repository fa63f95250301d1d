// How one cycle spreads over the targets of an effect: who shares a slot, who comes first, how far each one lags.

import type { EffectDirection, EffectParameters } from '../records/effects';
import { hashUnit } from './shaping';

export interface Slot {
  index: number;
  total: number;
}

interface DirectedSlot extends Slot {
  sign: 1 | -1;
}

type DistributionParameters = Pick<
  EffectParameters,
  'phase' | 'spread' | 'direction' | 'groupSize' | 'blocks' | 'wings'
>;

/** Reads the older form too, in which -1 stood for reverse. */
export function normaliseEffectDirection(value: unknown): EffectDirection {
  if (value === -1 || value === 'reverse') return 'reverse';
  return value === 'inward' || value === 'outward' || value === 'random' ? value : 'normal';
}

/** The places of the targets in the order in which a cycle passes them. The seed decides a random order. */
export function effectFixtureOrder(count: number, direction: EffectDirection, seed: string): number[] {
  const total = Math.max(0, Math.round(count));
  const places = Array.from({ length: total }, (_, place) => place);
  switch (direction) {
    case 'reverse':
      return places.reverse();
    case 'random':
      return sortByHash(places, (place) => `effect-order:${seed}:${place}:${total}`);
    case 'inward':
      return fromBothEnds(total);
    case 'outward':
      return fromBothEnds(total).reverse();
    default:
      return places;
  }
}

function fromBothEnds(total: number): number[] {
  const order: number[] = [];
  for (let first = 0, last = total - 1; first <= last; first++, last--) {
    order.push(first);
    if (last > first) order.push(last);
  }
  return order;
}

function sortByHash(places: number[], text: (place: number) => string): number[] {
  const hashes = places.map((place) => hashUnit(text(place)));
  return places.sort((a, b) => (hashes[a] as number) - (hashes[b] as number));
}

/** Blocks put neighbours into one slot, groups repeat the slots, wings mirror them, in this order. */
export function effectFixtureSlot(
  index: number,
  count: number,
  parameters: Pick<DistributionParameters, 'groupSize' | 'blocks' | 'wings'>,
): Slot {
  let place = index;
  let total = count;
  const blocks = Math.max(1, Math.round(parameters.blocks));
  if (blocks > 1) {
    place = Math.floor(place / blocks);
    total = Math.ceil(total / blocks);
  }
  const groupSize = Math.max(0, Math.round(parameters.groupSize));
  if (groupSize > 0) {
    place %= groupSize;
    total = Math.min(groupSize, total);
  }
  const wings = Math.max(1, Math.round(parameters.wings));
  if (wings > 1 && total > 1) {
    const size = Math.max(1, Math.ceil(total / wings));
    const wing = Math.floor(place / size);
    place %= size;
    if (wing % 2 === 1) place = Math.max(0, size - 1 - place);
    total = size;
  }
  return { index: place, total };
}

/** The slot as a direction counts it. */
function directionSlot(index: number, total: number, direction: EffectDirection): DirectedSlot {
  if (total <= 1) return { index: 0, total: 1, sign: 1 };
  switch (direction) {
    case 'reverse':
      return { index, total, sign: -1 };
    case 'random':
      return { index: randomPlaces(total)[index] ?? 0, total, sign: 1 };
    case 'inward':
    case 'outward': {
      const half = Math.max(1, Math.ceil(total / 2));
      const depth = Math.min(index, total - 1 - index);
      return { index: direction === 'inward' ? depth : Math.max(0, half - 1 - depth), total: half, sign: 1 };
    }
    default:
      return { index, total, sign: 1 };
  }
}

const randomPlacesByTotal = new Map<number, number[]>();

/** The place of each slot when they are shuffled; always the same shuffle for the same number of slots. */
function randomPlaces(total: number): number[] {
  const known = randomPlacesByTotal.get(total);
  if (known) return known;
  const shuffled = sortByHash(
    Array.from({ length: total }, (_, place) => place),
    (place) => `effect-direction:${place}:${total}`,
  );
  const places: number[] = [];
  for (const [place, index] of shuffled.entries()) places[index] = place;
  if (randomPlacesByTotal.size >= 100) randomPlacesByTotal.clear();
  randomPlacesByTotal.set(total, places);
  return places;
}

/** Cycles by which a slot is shifted against the first one, the phase included. */
export function slotPhase(slot: Slot, phase: number, spread: number, direction: EffectDirection): number {
  if (slot.total <= 1) return phase / 360;
  const directed = directionSlot(slot.index, slot.total, direction);
  return phase / 360 + (((spread / 360) * directed.index) / directed.total) * directed.sign;
}

export function effectFixturePhase(index: number, count: number, parameters: DistributionParameters): number {
  const slot = effectFixtureSlot(index, count, parameters);
  return slotPhase(slot, parameters.phase, parameters.spread, parameters.direction);
}

/** Where a target stands in its cycles: the phase runs ahead, the share of the spread lags behind. */
export function effectCyclePosition(
  cycles: number,
  index: number,
  count: number,
  parameters: DistributionParameters,
): number {
  const phase = parameters.phase / 360;
  return cycles + phase - (effectFixturePhase(index, count, parameters) - phase);
}

/** Targets with the same key share their random choices. */
export function effectSlotKey(index: number, count: number, parameters: DistributionParameters): string {
  const slot = effectFixtureSlot(index, count, parameters);
  return `${slot.index}:${slot.total}`;
}
