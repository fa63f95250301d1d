import { expect, test } from 'vitest';
import { changeSign, draftOf, meaningOfKey, typeKey } from './draft';
import type { KeyboardContext } from './editing';

const context = (fields: Partial<KeyboardContext>): KeyboardContext => ({
  mode: 'numeric',
  allowDecimal: false,
  allowNegative: false,
  allowColon: false,
  ...fields,
});

test.each([
  ['one point only', draftOf('2.5'), '.', { allowDecimal: true }, '2.5'],
  ['a point over the selected number', draftOf('2.5', 0, 3), '.', { allowDecimal: true }, '.'],
  ['a point in a whole number', draftOf('2'), '.', {}, '2'],
  ['a colon in a number', draftOf('2'), ':', {}, '2'],
  ['a colon in a time', draftOf('2'), ':', { allowColon: true }, '2:'],
  ['signs in a text', draftOf('a.'), '.', { mode: 'text' }, 'a..'],
] as const)('%s', (_what, draft, key, fields, text) => {
  expect(typeKey(draft, key, context(fields)).text).toBe(text);
});

test('the sign comes and goes', () => {
  expect(changeSign(changeSign(draftOf('45'))).text).toBe('45');
  expect(changeSign(draftOf('45')).text).toBe('-45');
});

test('a real minus begins a negative number, and steps down from one that stands there', () => {
  const minus = (text: string) => meaningOfKey('-', draftOf(text), context({ allowNegative: true }), true);
  expect([minus(''), minus('5')]).toEqual([
    { do: 'type', key: '-' },
    { do: 'step', steps: -1 },
  ]);
  expect(meaningOfKey('F5', draftOf(''), context({}), true)).toBeUndefined();
});
