// Readers of values from files. None of them throws, whatever a damaged file holds.

import { createId } from '../core/ids';
import { isRecord } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';

export type Fields = Record<string, unknown>;

const noFields: Fields = Object.freeze(Object.create(null));

/** The value's own fields, or none when it is no object. For reading only. */
export function asObject(value: unknown): Fields {
  return isRecord(value) ? value : noFields;
}

export function asList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** How a message shows a stored value. */
export function asText(value: unknown): string {
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value);
}

export function isMissing(value: unknown): value is null | undefined {
  return value === undefined || value === null;
}

/** Reads texts as numbers too; a list or an object is not a number. */
export function asNumber(value: unknown): number {
  return typeof value === 'object' && value !== null ? Number.NaN : Number(value);
}

/** The value rounded, or the fallback when it is no number or 0. */
export function roundOr(value: unknown, fallback: number): number {
  const number = asNumber(value);
  return Number.isFinite(number) && number !== 0 ? Math.round(number) : fallback;
}

export function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' && value !== '' ? value : fallback;
}

/** Only a missing id is made anew: whatever names the record keeps finding it. */
export function idOr(value: unknown, prefix: string): string {
  return typeof value === 'string' && value !== '' ? value : createId(prefix);
}

export function finiteOr<T>(value: unknown, fallback: T): number | T {
  return isFiniteNumber(value) ? value : fallback;
}
