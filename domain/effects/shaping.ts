// The shapes that effects are made of, on plain numbers. Page and worker compare their results, so the order of each
// calculation counts.

import { isRecord } from '../core/maps';
import { clampNumber, isFiniteNumber } from '../core/numbers';
import type { EffectColour, EffectParameters, EffectTarget } from '../records/effects';

export type Waveform = 'sine' | 'cosine' | 'triangle' | 'saw' | 'reverseSaw' | 'square';

/** Attributes whose effect values run from -1 to 1 around their centre. All others run from 0 to 1. */
export const rotatingAttributes: ReadonlySet<string> = new Set(['pan', 'tilt', 'goboRotate', 'prismRotate']);

/** The part of a cycle count that lies in the present cycle, 0..1 also for negative counts. */
export function cycleFraction(x: number): number {
  return x - Math.floor(x);
}

export function waveformValue(shape: Waveform, x: number): number {
  const p = cycleFraction(x);
  switch (shape) {
    case 'sine':
      return (Math.sin(2 * Math.PI * p) + 1) / 2;
    case 'cosine':
      return (Math.cos(2 * Math.PI * p) + 1) / 2;
    case 'triangle':
      return p < 0.5 ? 2 * p : 2 - 2 * p;
    case 'reverseSaw':
      return 1 - p;
    case 'square':
      return p < 0.5 ? 1 : 0;
    default:
      return p;
  }
}

export function bipolarWaveform(shape: Waveform, x: number): number {
  return 2 * waveformValue(shape, x) - 1;
}

export function applyEffectSize(base: number, wave: number, size: number): number {
  return base + (2 * wave - 1) * size;
}

/** On for the duty part of each cycle; the fade softens both edges within it. */
export function pulseShape(x: number, dutyCycle: number, fade: number): number {
  const p = cycleFraction(x);
  const duty = clampNumber(dutyCycle, 0.01, 0.99);
  const edge = clampNumber(fade, 0, 1) * Math.min(0.49, duty / 2);
  if (edge === 0) return p < duty ? 1 : 0;
  if (p < edge) return p / edge;
  if (p <= duty - edge) return 1;
  return p < duty ? (duty - p) / edge : 0;
}

/** Where the head of a bounce stands: from the first target to the last in one cycle, and back in the next. */
export function bouncePosition(x: number, count: number): number {
  return count <= 1 ? 0 : waveformValue('triangle', x / 2) * (count - 1);
}

/** A number 0..1 that looks random but is the same for the same text, on the page and in the worker. */
export function hashUnit(text: string): number {
  let h = 2166136261;
  for (let i = 0; i < text.length; i++) h = Math.imul(h ^ text.charCodeAt(i), 16777619);
  h += h << 13;
  h ^= h >>> 7;
  h += h << 3;
  h ^= h >>> 17;
  h += h << 5;
  return (h >>> 0) / 4294967295;
}

/** The fully saturated colour of a hue, 0..1 around the wheel. */
export function hueToRgb(x: number): EffectColour {
  const q = cycleFraction(x) * 6;
  const m = 1 - Math.abs((q % 2) - 1);
  if (q < 1) return { red: 1, green: m, blue: 0 };
  if (q < 2) return { red: m, green: 1, blue: 0 };
  if (q < 3) return { red: 0, green: 1, blue: m };
  if (q < 4) return { red: 0, green: m, blue: 1 };
  if (q < 5) return { red: m, green: 0, blue: 1 };
  return { red: 1, green: 0, blue: m };
}

const defaultColours: readonly EffectColour[] = [
  { red: 1, green: 0, blue: 0 },
  { red: 0, green: 0, blue: 1 },
  { red: 0, green: 1, blue: 0 },
  { red: 1, green: 0, blue: 1 },
];

/** A stored colour; channels that it lacks come from the fallback. */
export function colourParameter(value: unknown, fallback: EffectColour): EffectColour {
  if (!isRecord(value)) return fallback;
  const channel = (key: keyof EffectColour) =>
    isFiniteNumber(value[key]) ? clampNumber(value[key], 0, 1) : fallback[key];
  return { red: channel('red'), green: channel('green'), blue: channel('blue') };
}

export function effectColourPalette(parameters: EffectParameters): readonly EffectColour[] {
  const colours: unknown = parameters.paletteValues?.colours;
  if (!Array.isArray(colours) || colours.length === 0) return defaultColours;
  return colours.map((colour, place) => colourParameter(colour, defaultColours[place % 4] as EffectColour));
}

/** What an attribute moves around: the look under the effect, the effect's own base, or what the target shows. */
export function effectBaseValue(
  target: EffectTarget,
  parameters: EffectParameters,
  key: string,
  fallback: number,
): number {
  return target.baseOverrides?.[key] ?? parameters.baseValues[key] ?? target.attributes[key] ?? fallback;
}
