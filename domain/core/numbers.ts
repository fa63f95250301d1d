/** Of cues and numbered items. A slip of the hand makes 3e90 of a number, which no list has room for. */
export const highestItemNumber = 999_999;

/** A value from a file as a number. Records and lists never count as one. */
export function toNumber(value: unknown): number {
  return typeof value === 'object' && value !== null ? Number.NaN : Number(value);
}

/** The value as a whole number within min..max; what is no number gives the fallback, which is limited as well. */
export function clampInteger(value: unknown, fallback: number, min = 1, max = Number.MAX_SAFE_INTEGER): number {
  const number = toNumber(value);
  return Math.min(max, Math.max(min, Number.isFinite(number) ? Math.round(number) : fallback));
}

/** The value within min..max; anything but a finite number counts as 0. */
export function clampNumber(value: unknown, min = 0, max = 100): number {
  return Math.min(max, Math.max(min, isFiniteNumber(value) ? value : 0));
}

/** The same rule under the name that fits attribute values and levels. */
export const clampPercent = clampNumber;

export function roundToTenth(value: number): number {
  return Math.round(value * 10) / 10;
}

export function roundToHundredth(value: number): number {
  return Math.round(value * 100) / 100;
}

export function roundToThousandth(value: number): number {
  return Math.round(value * 1000) / 1000;
}

/** Fade, delay and overlap times: 0..max seconds in tenths. */
export function clampTenths(value: unknown, max: number): number {
  return roundToTenth(clampNumber(value, 0, max));
}

export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

/** The value when it is a number above 0. */
export function positive(value: unknown): number | undefined {
  return isFiniteNumber(value) && value > 0 ? value : undefined;
}

/** The value when it is a number from 0 on. */
export function nonNegative(value: unknown): number | undefined {
  return isFiniteNumber(value) && value >= 0 ? value : undefined;
}

/** Of items, addresses and universes: a whole one, from 1 on. */
export function isWholeNumber(value: unknown, max = Number.MAX_SAFE_INTEGER): value is number {
  return Number.isInteger(value) && (value as number) >= 1 && (value as number) <= max;
}

/** 0 of none. */
export function meanOf(numbers: readonly number[]): number {
  return numbers.length > 0 ? numbers.reduce((sum, number) => sum + number, 0) / numbers.length : 0;
}

/** The mean of the two middle ones when their number is even. */
export function medianOrDefault(numbers: readonly number[], fallback: number): number {
  const sorted = [...numbers].sort((a, b) => a - b);
  const upper = sorted[sorted.length >> 1];
  const lower = sorted[(sorted.length - 1) >> 1];
  return upper === undefined || lower === undefined ? fallback : (lower + upper) / 2;
}

export function mapRange(value: number, inMin: number, inMax: number, outMin: number, outMax: number): number {
  const fraction = inMax === inMin ? 0 : clampNumber((value - inMin) / (inMax - inMin), 0, 1);
  return outMin + fraction * (outMax - outMin);
}
