import { expect, test } from 'vitest';
import { activeLayoutForDisplay, parseActiveLayoutByDisplay, setActiveLayoutForDisplay } from './active-layouts';

test('each display remembers its view for each show', () => {
  const stored = '{"show":{"1":"a","2":"","3":4},"empty":{"1":""},"list":[],"__proto__":{"1":"b"}}';
  const active = setActiveLayoutForDisplay(parseActiveLayoutByDisplay(stored), 'show', 2, 'c');
  expect(JSON.stringify(active)).toBe('{"show":{"1":"a","2":"c"},"__proto__":{"1":"b"}}');
  expect(activeLayoutForDisplay(active, 'show', 1, ['a'])).toBe('a');
  expect(activeLayoutForDisplay(active, 'show', 1, ['b'])).toBeUndefined();
  expect(activeLayoutForDisplay(active, 'constructor', 'name', ['Object'])).toBeUndefined();
  for (const text of ['[1]', 'no JSON', null]) expect(Object.keys(parseActiveLayoutByDisplay(text))).toEqual([]);
});
