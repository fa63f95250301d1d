import { parseDmxValue, readDmxText } from '../../../domain/gdtf-document/dmx-value';
import type { GdtfFieldType } from '../../../domain/gdtf-document/records';

// What is stored, as people read and type it.

/** Without the notation of the format, and without zeros that say nothing. */
export function displayValue(value = '', type: GdtfFieldType = 'String'): string {
  if (type === 'DMXValue' && readDmxText(value)) return value.slice(0, value.indexOf('/'));
  if (type === 'Float' && /^[+-]?\d*\.\d+$/.test(value)) return value.replace(/\.?0+$/, '');
  return value;
}

const isDigits = (text: string) => /^\d+$/.test(text);

/** The text to store for a typed DMX value; nothing for an empty field. */
export function typedDmxValue(typed: string, bytes: number, stored = ''): string | undefined {
  if (isDigits(typed)) return `${typed}/${bytes}${stored.endsWith('s') ? 's' : ''}`;
  return typed || undefined;
}

/** The same value at another resolution; nothing for what is no number. */
export function scaledDmxValue(typed: string, from: number, to: number, stored = ''): string | undefined {
  if (!isDigits(typed)) return undefined;
  const shift = stored.endsWith('s') ? 's' : '';
  const value = parseDmxValue(`${typed}/${from}${shift}`, to);
  return Number.isFinite(value) ? `${value}/${to}${shift}` : undefined;
}

/** One step up or down, without the long fractions of binary numbers. */
export function steppedValue(typed: string, step: number): string | undefined {
  const value = typed.trim() === '' ? Number.NaN : Number(typed);
  return Number.isFinite(value) ? String(Number((value + step).toFixed(8))) : undefined;
}
