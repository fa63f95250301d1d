// Readers of values from files. None of them throws, whatever a damaged file holds.

import { createId } from './ids';
import { isRecord } from './maps';
import { isFiniteNumber, toNumber } from './numbers';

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

/** The value rounded, or the fallback when it is no number or 0. */
export function roundOr(value: unknown, fallback: number): number {
  const number = toNumber(value);
  return Number.isFinite(number) && number !== 0 ? Math.round(number) : fallback;
}

export function hasText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}

/** An empty text counts as missing. */
export function textOr(value: unknown, fallback: string): string {
  return hasText(value) ? value : fallback;
}

export function optionalText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** Only a missing id is made anew: whatever names the record keeps finding it. */
export function idOr(value: unknown, prefix: string): string {
  return hasText(value) ? value : createId(prefix);
}

/** For switches that are on, or off, until somebody says otherwise. */
export function flagOr(value: unknown, fallback: boolean): boolean {
  return Boolean(value ?? fallback);
}

export function finiteOr<T>(value: unknown, fallback: T): number | T {
  return isFiniteNumber(value) ? value : fallback;
}

/** For times and counts. */
export function notNegativeOr(value: unknown, fallback: number): number {
  return isFiniteNumber(value) ? Math.max(0, value) : fallback;
}

/** The value when it is one of those that are known. */
export function oneOf<T, F extends T | undefined>(known: readonly T[], value: unknown, fallback: F): T | F {
  return known.find((entry) => entry === value) ?? fallback;
}
