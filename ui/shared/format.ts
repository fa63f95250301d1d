import { counted, twoDigits } from '../../domain/core/text';
/** At most three decimals and no trailing zeros. */
export function formatDecimal(value: number): string {
  return Number.isFinite(value) ? String(Number(value.toFixed(3))) : String(value);
}

/** For a place where a glance is enough: at most one decimal. */
export function formatTenths(value: number): string {
  return formatDecimal(Number(value.toFixed(1)));
}

export function formatByteSize(bytes: number | undefined): string {
  if (!bytes) return '-';
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

/** The local date of so many seconds since 1970. */
export function formatUnixDate(seconds: number | undefined): string {
  return seconds ? new Date(seconds * 1000).toLocaleDateString() : '-';
}

/** "90 seconds ago", "2 minutes ago": a larger unit only where there are two of it. */
export function formatAge(milliseconds: number): string {
  const seconds = Math.max(0, milliseconds / 1000);
  const units = [
    ['day', 86_400],
    ['hour', 3600],
    ['minute', 60],
  ] as const;
  const [unit, length] = units.find(([, each]) => seconds >= 2 * each) ?? ['second', 1];
  return `${counted(Math.floor(seconds / length), unit)} ago`;
}

/** Places from 0 as people count them: "1,2,3", "1-4", or "1+3" for the first and three others. */
export function formatIndexList(indices: readonly number[]): string {
  const numbers = indices.map((index) => index + 1);
  if (numbers.length <= 3) return numbers.join(',');
  const inRow = numbers.every((number, place) => place === 0 || number === (numbers[place - 1] ?? 0) + 1);
  return inRow ? `${numbers[0]}-${numbers.at(-1)}` : `${numbers[0]}+${numbers.length - 1}`;
}

/** The number of a cell on a fixture, from its place: "01". */
export function formatCellNumber(place: number): string {
  return twoDigits(place + 1);
}
