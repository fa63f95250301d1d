// What the keys of the on-screen keyboard do to a text.

import { isFiniteNumber } from '../../../domain/core/numbers';

export interface KeyboardContext {
  mode: 'text' | 'numeric';
  allowDecimal: boolean;
  allowNegative: boolean;
  allowColon: boolean;
}

const textTypes = new Set(['text', 'search', 'email', 'password', 'url', 'textarea']);
const numericTypes = new Set(['number', 'tel']);
const numericInputModes = new Set(['numeric', 'decimal', 'tel']);

/** The keyboard for a field of this kind, as its attributes describe it; none for check boxes, ranges and files. */
export function onScreenKeyboardMode(type = '', inputMode = '', step = '', min = ''): KeyboardContext | undefined {
  const kind = type.toLowerCase();
  const mode = inputMode.toLowerCase();
  if (numericTypes.has(kind) || numericInputModes.has(mode)) {
    const stepSize = numberIn(step);
    return {
      mode: 'numeric',
      allowDecimal: mode === 'decimal' || step === 'any' || (stepSize !== undefined && !Number.isInteger(stepSize)),
      allowNegative: min === '' || (numberIn(min) ?? 0) < 0,
      allowColon: kind !== 'number',
    };
  }
  if (!textTypes.has(kind)) return undefined;
  return { mode: 'text', allowDecimal: false, allowNegative: false, allowColon: false };
}

/** "clear", "backspace", "delete", "left" and "right" edit; every other key is text that replaces the selection. */
export function applyKeyboardKey(
  text: string,
  key: string,
  selectionStart = text.length,
  selectionEnd = selectionStart,
): { value: string; cursor: number } {
  const start = Math.min(text.length, Math.max(0, selectionStart));
  const end = Math.min(text.length, Math.max(start, selectionEnd));
  const replace = (from: number, to: number, by = '') => ({
    value: text.slice(0, from) + by + text.slice(to),
    cursor: from + by.length,
  });
  switch (key) {
    case 'clear':
      return { value: '', cursor: 0 };
    case 'backspace':
      return replace(start === end ? Math.max(0, start - 1) : start, end);
    case 'delete':
      return replace(start, start === end ? end + 1 : end);
    case 'left':
      return { value: text, cursor: Math.max(0, start - 1) };
    case 'right':
      return { value: text, cursor: Math.min(text.length, end + 1) };
    default:
      return replace(start, end, key);
  }
}

/**
 * Moves a number by whole steps from where it is. The sum is made of whole numbers, so that 0.1 and 0.2 give 0.3. Step,
 * min and max are the texts that the field carries.
 */
export function stepNumericText(text: string, steps: number, step = '', min = '', max = ''): string {
  const stepSize = numberIn(step) ?? 0;
  const by = stepSize > 0 ? stepSize : 1;
  const low = numberIn(min);
  const high = numberIn(max);
  const from = numberIn(text) ?? low ?? 0;
  const places = [from, by, low, high].map((number) => (number === undefined ? 0 : decimalPlaces(String(number))));
  const scale = 10 ** Math.min(12, Math.max(...places));
  const moved = (Math.round(from * scale) + steps * Math.round(by * scale)) / scale;
  const value = Math.min(high ?? Infinity, Math.max(low ?? -Infinity, moved));
  return Number.isFinite(value) ? String(value) : text;
}

export function decimalPlaces(text: string): number {
  const [mantissa = '', exponent] = text.toLowerCase().split('e-');
  const places = mantissa.split('.')[1]?.length ?? 0;
  return exponent === undefined ? places : places + Number(exponent);
}

const margin = 8;

/** Keeps a popup inside the window. One that is larger than the window stays at the top left. */
export function clampPopupPosition(
  left: number,
  top: number,
  width: number,
  height: number,
  viewportWidth: number,
  viewportHeight: number,
): { left: number; top: number } {
  const clamp = (at: number, size: number, room: number) => Math.max(margin, Math.min(at, room - size - margin));
  return { left: clamp(left, width, viewportWidth), top: clamp(top, height, viewportHeight) };
}

/** The number that a text holds, if it holds one. */
function numberIn(text: string): number | undefined {
  const number = text.trim() === '' ? undefined : Number(text);
  return isFiniteNumber(number) ? number : undefined;
}
