export interface NumberRules {
  min?: number;
  max?: number;
  /** Whole numbers only. */
  integer?: boolean;
}

/** The nearest number that the field may hold. What is no number counts as 0. */
export function fitNumber(value: number, { min = -Infinity, max = Infinity, integer }: NumberRules): number {
  const number = Number.isNaN(value) ? 0 : value;
  if (!integer) return Math.min(max, Math.max(min, number));
  return Math.min(Math.floor(max), Math.max(Math.ceil(min), Math.round(number)));
}

/** What stands in a number field: an unfinished "-" or "1e" reads as an empty text with `unreadable` set. */
export interface TypedNumber {
  text: string;
  unreadable?: boolean;
}

/** The number that was typed; null for an empty field, and NaN for a text that is no number. */
export function readNumber({ text, unreadable }: TypedNumber): number | null {
  if (unreadable) return Number.NaN;
  return text.trim() === '' ? null : Number(text);
}
