import { rgbPercentToHex } from '../../domain/core/colour';
import { isRecord } from '../../domain/core/maps';
import { clampPercent, isFiniteNumber } from '../../domain/core/numbers';
import type { EffectColour } from '../../domain/records/effects';

/** Red, green and blue from 0 to 1, to "#rrggbb". */
export function rgbFractionToHex(colour: unknown, fallback: string): string {
  if (!isRecord(colour)) return fallback;
  const percent = (channel: unknown) => (isFiniteNumber(channel) ? clampPercent(channel * 100) : 0);
  return rgbPercentToHex(percent(colour.red), percent(colour.green), percent(colour.blue));
}

/** The text is one that `rgbFractionToHex` or a colour field gave. */
export function hexToRgbFraction(text: string): EffectColour {
  const digits = text.replace('#', '');
  const fraction = (at: number) => Number.parseInt(digits.slice(at, at + 2), 16) / 255;
  return { red: fraction(0), green: fraction(2), blue: fraction(4) };
}
