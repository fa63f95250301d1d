export const highestValue = (bytes: number) => 2 ** (8 * bytes) - 1;

interface WrittenDmxValue {
  value: number;
  /** For how many bytes it was written. */
  bytes: number;
  isShifted: boolean;
}

/** Takes "128/1" and "128/1s" apart. What is written otherwise gives nothing. */
export function readDmxText(text: string): WrittenDmxValue | undefined {
  const [, value, bytes, shift] = /^(\d+)\/([1-4])(s?)$/.exec(text) ?? [];
  return value === undefined ? undefined : { value: Number(value), bytes: Number(bytes), isShifted: shift === 's' };
}

/** Values are scaled to other resolutions; shifted ones are moved up to the first byte instead. */
export function scaleDmxValue({ value, bytes, isShifted }: WrittenDmxValue, target: number): number {
  if (target === bytes) return value;
  if (isShifted) return Math.floor(value * 2 ** (8 * (target - bytes)));
  // Multiplied first, as a quotient may be a hair too small: 3 of 255 are 771 of 65535.
  return Math.floor((value * highestValue(target)) / highestValue(bytes));
}

/** The value in as many bytes as are asked for, or as it is written. What is no such value gives no number. */
export function parseDmxValue(text: string, target?: number): number {
  const written = readDmxText(text);
  if (!written || written.value > highestValue(written.bytes)) return Number.NaN;
  return scaleDmxValue(written, target ?? written.bytes);
}

/** The same for editors of ranges, which always need a place to draw. */
export function readDmxValueClamped(text: string | undefined, target: number, fallback: number): number {
  const written = readDmxText(text ?? '');
  return written ? Math.min(highestValue(target), scaleDmxValue(written, target)) : fallback;
}
