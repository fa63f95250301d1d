import { isRecord } from '../core/maps';
import { asList, asObject, asText } from '../core/read';
import { fieldsWith } from './fields';

// One value somewhere in the show, by its dotted path: "fixtures.0.address". Paths come from macros and other programs.

const DEEPEST = 20;
const unsafe = new Set(['__proto__', 'prototype', 'constructor']);
const fixed = new Set<string>(fieldsWith(({ macros }) => macros === false));

export function readPropertyPath(path: unknown): string[] {
  const parts = asText(path).trim().split('.').filter(Boolean);
  const [first] = parts;
  if (first === undefined || parts.length > DEEPEST || parts.some((part) => unsafe.has(part))) {
    throw new Error('A safe existing show-property path is required');
  }
  if (fixed.has(first)) throw new Error(`${first} cannot be changed through the action API`);
  return parts;
}

export function readProperty(record: unknown, parts: readonly string[]): unknown {
  return parts.reduce((holder, part) => asObject(holder)[part] ?? asList(holder)[Number(part)], record);
}

/** The record with another value there. Only what exists can be changed. */
export function withProperty<T>(record: T, parts: readonly string[], change: (value: unknown) => unknown): T {
  const path = parts.join('.');
  const inside = (holder: unknown, [part = '', ...rest]: readonly string[]): unknown => {
    if (!Array.isArray(holder) && !isRecord(holder)) throw new Error(`Show property ${path} is not writable`);
    const exists = Object.hasOwn(holder, part) && !(Array.isArray(holder) && part === 'length');
    if (!exists) throw new Error(`Show property ${path} does not exist`);
    const copy = Array.isArray(holder)
      ? [...holder]
      : Object.assign(Object.create(Object.getPrototypeOf(holder)), holder);
    copy[part] = rest.length > 0 ? inside(copy[part], rest) : change(copy[part]);
    return copy;
  };
  return inside(record, parts) as T;
}
