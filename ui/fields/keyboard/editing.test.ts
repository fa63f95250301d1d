import { expect, test } from 'vitest';
import { applyKeyboardKey, clampPopupPosition, decimalPlaces, onScreenKeyboardMode, stepNumericText } from './editing';

test.each([
  ['text', '', '', '', 'text'],
  ['textarea', '', '', '', 'text'],
  ['Password', '', '', '', 'text'],
  ['number', '', '1', '0', 'numeric'],
  ['number', '', '0.1', '-5', 'numeric . -'],
  ['number', '', 'any', '', 'numeric . -'],
  ['text', 'numeric', '', '', 'numeric - :'],
  ['text', 'Decimal', '', '', 'numeric . - :'],
  ['checkbox', '', '', '', undefined],
  ['range', '', '1', '0', undefined],
])('a %s field with input mode "%s", step "%s" and min "%s"', (type, mode, step, min, keys) => {
  const context = onScreenKeyboardMode(type, mode, step, min);
  const seen = context && [
    context.mode,
    context.allowDecimal && '.',
    context.allowNegative && '-',
    context.allowColon && ':',
  ];
  expect(seen?.filter(Boolean).join(' ')).toBe(keys);
});

test.each([
  ['abc', 'X', 1, 2, 'aXc', 2],
  ['abc', 'X', undefined, undefined, 'abcX', 4],
  ['abc', 'X', 9, 1, 'abcX', 4],
  ['abc', 'backspace', 0, 0, 'abc', 0],
  ['abc', 'backspace', 2, 2, 'ac', 1],
  ['abc', 'backspace', 0, 2, 'c', 0],
  ['abc', 'delete', 3, 3, 'abc', 3],
  ['abc', 'delete', 1, 1, 'ac', 1],
  ['abc', 'left', 0, 2, 'abc', 0],
  ['abc', 'right', 0, 2, 'abc', 3],
  ['abc', 'clear', 1, 2, '', 0],
])('"%s" and the key %s over %s..%s', (text, key, start, end, value, cursor) => {
  expect(applyKeyboardKey(text, key, start, end)).toEqual({ value, cursor });
});

test.each([
  ['0.1', 1, '0.2', '', '', '0.3'],
  ['9.9', 1, '1', '', '10', '10'],
  ['', 1, '1', '5', '', '6'],
  ['none', 1, '1', '', '', '1'],
  ['2.5', -1, 'any', '0', '', '1.5'],
  ['3', 2, '0', '', '', '5'],
  ['0', -1, '1', '0', '', '0'],
])('"%s" moved by %s steps of %s within %s..%s', (text, steps, step, min, max, stepped) => {
  expect(stepNumericText(text, steps, step, min, max)).toBe(stepped);
});

test('decimal places of small numbers count their exponent', () => {
  expect(['2', '2.50', '1.5e-7', '1E-3'].map(decimalPlaces)).toEqual([0, 2, 8, 3]);
});

test('a popup stays inside the window, and one that is too large begins at its top left', () => {
  expect(clampPopupPosition(900, -50, 300, 200, 1000, 600)).toEqual({ left: 692, top: 8 });
  expect(clampPopupPosition(900, 500, 1200, 800, 1000, 600)).toEqual({ left: 8, top: 8 });
});
