// Cue numbers may be fractions. They count as equal when they agree to six decimals.

import type { CueList, CueListStep } from '../records/cues';

const grid = 1_000_000;

function roundCueNumber(number: number): number {
  return Math.round(number * grid) / grid;
}

export function cueNumberKey(number: number): string {
  return roundCueNumber(number).toFixed(6);
}

export function findCueStep({ steps }: Pick<CueList, 'steps'>, number: number): CueListStep | undefined {
  return steps.find(({ cue }) => cueNumberKey(cue.number) === cueNumberKey(number));
}

/** The lowest whole number from 1 that is not used. */
export function firstFreeCueNumber(numbers: Iterable<number>): number {
  return firstFree(new Set(Array.from(numbers, cueNumberKey)));
}

function firstFree(used: ReadonlySet<string>): number {
  let number = 1;
  while (used.has(cueNumberKey(number))) number += 1;
  return number;
}

/** A number for a cue to be inserted at a place: between its neighbours where one is free, at the end above the last one. */
export function suggestInsertCueNumber(
  steps: readonly CueListStep[],
  index: number,
  extra: readonly number[] = [],
): number {
  const place = Math.min(steps.length, Math.max(0, Math.trunc(index)));
  const numbers = [...extra.filter(Number.isFinite), ...steps.map((step) => step.cue.number)];
  const used = new Set(numbers.map(cueNumberKey));
  const previous = steps[place - 1]?.cue.number;
  const next = steps[place]?.cue.number;
  if (next === undefined) return nextFree(Math.max(0, previous ?? 0), Number.POSITIVE_INFINITY, 1, used, 1)[0] ?? 1;
  if (previous !== undefined) return freeBetween(previous, next, used) ?? firstFree(used);

  const below = numbers.filter((number) => number < next);
  const between = below.length > 0 ? freeBetween(Math.max(...below), next, used) : undefined;
  const number = between ?? freeBetween(0, next, used);
  if (number !== undefined) return number;
  let lower = Math.floor(next) - 1;
  while (used.has(cueNumberKey(lower))) lower -= 1;
  return lower;
}

/** Numbers for several cues at a place, as short as fit between its neighbours: 3 and 4, or else 2.1 and 2.2. */
export function suggestCueNumbers(steps: readonly CueListStep[], place: number, count: number): number[] {
  const used = new Set(steps.map((step) => cueNumberKey(step.cue.number)));
  const previous = steps[place - 1]?.cue.number ?? 0;
  const next = steps[place]?.cue.number ?? Number.POSITIVE_INFINITY;
  for (let parts = 1; parts <= grid; parts *= 10) {
    const numbers = nextFree(previous, next, parts, used, count);
    if (numbers.length === count) return numbers;
  }
  return nextFree(0, Number.POSITIVE_INFINITY, 1, used, count);
}

function nextFree(low: number, high: number, parts: number, used: ReadonlySet<string>, count: number): number[] {
  const numbers: number[] = [];
  for (let part = Math.floor(low * parts) + 1; part / parts < high && numbers.length < count; part++) {
    if (!used.has(cueNumberKey(part / parts))) numbers.push(part / parts);
  }
  return numbers;
}

/** Halves the gap from above until a number is free. */
function freeBetween(low: number, high: number, used: ReadonlySet<string>): number | undefined {
  for (let part = 2; part <= grid && low < high; part *= 2) {
    const number = roundCueNumber(low + (high - low) / part);
    if (number > low && number < high && !used.has(cueNumberKey(number))) return number;
  }
  return undefined;
}
