import type { OverlapDirection } from '../records/palettes';
import { hashText } from './hash';
import { groupBy } from './maps';
import { clampNumber, isFiniteNumber } from './numbers';

export const overlapDirections: readonly OverlapDirection[] = ['normal', 'reverse', 'inward', 'outward', 'random'];

export function isOverlapDirection(value: unknown): value is OverlapDirection {
  return overlapDirections.some((direction) => direction === value);
}

/** Each item's turn, from 0. Items may share one. */
export function orderByDirection(count: number, direction: OverlapDirection, random = Math.random): number[] {
  const last = Math.max(0, Math.floor(count)) - 1;
  const items = Array.from({ length: last + 1 }, (_, index) => index);
  switch (direction) {
    case 'reverse':
      return items.map((index) => last - index);
    case 'inward':
      return items.map((index) => Math.min(index, last - index));
    case 'outward':
      return items.map((index) => Math.floor(Math.abs(index - last / 2)));
    case 'random':
      return shuffledTurns(items, random);
    default:
      return items;
  }
}

function shuffledTurns(items: number[], random: () => number): number[] {
  const shuffled = [...items];
  for (let position = items.length - 1; position > 0; position -= 1) {
    const other = Math.min(position, Math.max(0, Math.floor(random() * (position + 1))));
    [shuffled[position], shuffled[other]] = [shuffled[other] ?? 0, shuffled[position] ?? 0];
  }
  const turns = [...items];
  shuffled.forEach((item, position) => {
    turns[item] = position;
  });
  return turns;
}

interface FanTiming {
  delaySeconds: number[];
  fixtureFadeSeconds: number;
  totalSeconds: number;
}

/** Splits one timed change into a delay for each item and a shorter fade, so that the last ends when the time is up. */
export function computeFanTiming(orders: readonly number[], totalSeconds: number, overlapSeconds: number): FanTiming {
  const atLeastZero = (value: number) => clampNumber(value, 0, Number.MAX_VALUE);
  const total = atLeastZero(totalSeconds);
  const overlap = atLeastZero(overlapSeconds);
  const turns = orders.map(atLeastZero);
  const last = turns.reduce((largest, turn) => Math.max(largest, turn), 0);
  const step = Math.min(overlap, total / (last + 1));
  return {
    delaySeconds: turns.map((turn) => turn * step),
    fixtureFadeSeconds: Math.max(0, total - last * step),
    totalSeconds: total,
  };
}

/** The same numbers in [0, 1) for the same text, every time. */
export function seededRandom(text: string): () => number {
  let state = hashText(text);
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

/** How far a fan moves each item: -1 for the first in order to 1 for the last. */
export function directionFactors(ids: readonly string[], direction: OverlapDirection): number[] {
  if (ids.length <= 1) return ids.map(() => 1);
  const orders = orderByDirection(ids.length, direction, seededRandom(ids.join('\0')));
  const last = Math.max(...orders);
  return orders.map((order) => (last > 0 ? (order / last) * 2 - 1 : 0));
}

/** Spreads the movement of one value over all items. */
export function fanValuesByDirection(
  ids: readonly string[],
  startingValues: readonly (number | undefined)[],
  driverStart: number,
  driverValue: number,
  direction: OverlapDirection,
  min = 0,
  max = 100,
): number[] {
  const delta = driverValue - driverStart;
  return directionFactors(ids, direction).map((factor, index) =>
    clampNumber((startingValues[index] ?? driverStart) + delta * factor, Math.min(min, max), Math.max(min, max)),
  );
}

export interface LimitedValue {
  fixtureId: string;
  value: number;
  min: number;
  max: number;
}

/** Moves all values by the same amount, which ends where the first of them meets its limit. */
export function shiftValuesWithinLimits(
  entries: readonly LimitedValue[],
  target: number,
): { fixtureId: string; value: number }[] {
  const [first] = entries;
  if (!first || !isFiniteNumber(target)) return [];
  const lower = Math.max(...entries.map((entry) => entry.min - entry.value));
  const upper = Math.min(...entries.map((entry) => entry.max - entry.value));
  const shift = Math.min(upper, Math.max(lower, target - first.value));
  return entries.map(({ fixtureId, value }) => ({ fixtureId, value: value + shift }));
}

/** Where one of several items stands along a line from 0 to 1; inset leaves room at both ends. */
export function spreadPosition(index: number, count: number, inset = false): number {
  if (count <= 0) return 0.5;
  if (inset) return (index + 1) / (count + 1);
  return count === 1 ? 0.5 : index / (count - 1);
}

interface NumberedFixture {
  id: string;
  fixtureNumber: number;
  personalityId: string;
}

/** Mixes fixtures of several types evenly: of 4 washes and 2 spots, every third is a spot. */
export function interleaveFixturesByType<T extends NumberedFixture>(fixtures: readonly T[]): T[] {
  const sorted = [...fixtures].sort((a, b) => a.fixtureNumber - b.fixtureNumber || a.id.localeCompare(b.id));
  const types = [...groupBy(sorted, (fixture) => fixture.personalityId).values()].map((members) => ({
    members,
    score: 0,
    next: 0,
  }));
  return sorted.flatMap(() => {
    const waiting = types.filter((type) => type.next < type.members.length);
    for (const type of waiting) type.score += type.members.length;
    const chosen = waiting.reduce((best, type) => (type.score > best.score ? type : best));
    chosen.score -= sorted.length;
    chosen.next += 1;
    return chosen.members.slice(chosen.next - 1, chosen.next);
  });
}
