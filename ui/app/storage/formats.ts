import { clampInteger, clampNumber, clampTenths } from '../../../domain/core/numbers';
import { type PageStorage, readText } from './page-storage';

/** One value that outlives the window: its key, and how it is written there. */
export interface Setting<Value> {
  key: string;
  /** Never fails: what is missing or unreadable gives the setting's default. */
  read(storage: PageStorage): Value;
  /** Null removes the key. */
  write(value: Value): string | null;
}

export function flag(key: string, fallback: boolean): Setting<boolean> {
  return {
    key,
    read(storage) {
      const stored = readText(storage, key);
      return stored === null ? fallback : stored === 'true';
    },
    write: String,
  };
}

/** Nothing for a text that is no number. */
function readNumber(storage: PageStorage, key: string): number | undefined {
  const stored = readText(storage, key);
  const number = stored?.trim() ? Number(stored) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
}

export function integer(
  key: string,
  fallback: number,
  min: number,
  max: number = Number.MAX_SAFE_INTEGER,
): Setting<number> {
  return {
    key,
    read: (storage) => clampInteger(readNumber(storage, key) ?? fallback, fallback, min, max),
    write: String,
  };
}

export function decimal(key: string, fallback: number, min: number, max: number): Setting<number> {
  return { key, read: (storage) => clampNumber(readNumber(storage, key) ?? fallback, min, max), write: String };
}

/** Seconds in tenths, from 0. */
export function seconds(key: string, max: number): Setting<number> {
  return { key, read: (storage) => clampTenths(readNumber(storage, key) ?? 0, max), write: String };
}

export function text<Value extends string = string>(
  key: string,
  parse: (stored: string) => Value = (stored) => stored as Value,
): Setting<Value> {
  return { key, read: (storage) => parse(readText(storage, key) ?? ''), write: (value) => value };
}

/** A record or a list. The parser gets null where nothing is stored, and knows the default. */
export function json<Value>(
  key: string,
  parse: (stored: string | null, storage: PageStorage) => Value,
): Setting<Value> {
  return { key, read: (storage) => parse(readText(storage, key), storage), write: (value) => JSON.stringify(value) };
}
