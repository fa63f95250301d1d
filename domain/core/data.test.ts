import { expect, test } from 'vitest';
import { canonicalJson } from './canonical-json';
import { isSameData, withFields } from './identity';
import { copyRecord, createRecord, ownValue } from './maps';

test('the order of keys and fields without a value make no difference', () => {
  const text = canonicalJson({ b: [1, undefined, null], a: { d: 'x', c: null }, e: undefined });
  expect(text).toBe('{"a":{"c":null,"d":"x"},"b":[1,null,null]}');
  expect(isSameData({ a: 1, b: { c: [1] } }, { b: { c: [1], d: undefined }, a: 1 })).toBe(true);
  expect(isSameData({ a: [1] }, { a: { 0: 1 } })).toBe(false);
  expect(isSameData({ a: undefined, b: 1 }, { b: 1, c: 2 })).toBe(false);
});

test('a key from a file is an entry like any other', () => {
  const damaged: Record<string, { value: number }> = JSON.parse('{"__proto__":{"value":1}}');
  const record = copyRecord(damaged);
  expect(Object.keys(record)).toEqual(['__proto__']);
  expect(ownValue(damaged, '__proto__')).toEqual({ value: 1 });
  expect(ownValue<unknown>({}, 'constructor')).toBeUndefined();
  expect(createRecord<number>().toString).toBeUndefined();
  expect(({} as Record<string, unknown>).value).toBeUndefined();
});

test('a record that already has the fields stays the same', () => {
  const record = { a: 1, b: undefined as number | undefined };
  expect(withFields(record, { a: 1, b: undefined })).toBe(record);
  expect(withFields(record, { a: 2 })).toEqual({ a: 2 });
});
