import { clampNumber } from '../core/numbers';
import type { PixelBlendMode, PixelColour } from '../records/pixel-mapper';

export const black: Readonly<PixelColour> = { red: 0, green: 0, blue: 0, alpha: 1 };

/** 0..1; anything but a finite number counts as 0. */
export function clamp01(value: number): number {
  return clampNumber(value, 0, 1);
}

/** "rrggbb" with or without "#"; a shorter text is filled up with zeros. */
export function parseHexColour(text: string | undefined): PixelColour {
  const digits = (text || '#000000').replace(/^#/, '').padEnd(6, '0');
  const channel = (start: number) => clamp01(Number.parseInt(digits.slice(start, start + 2), 16) / 255);
  return { red: channel(0), green: channel(2), blue: channel(4), alpha: 1 };
}

export function mixColour(a: PixelColour, b: PixelColour, amount: number): PixelColour {
  const t = clamp01(amount);
  if (t === 1) return { ...b };
  return {
    red: a.red + (b.red - a.red) * t,
    green: a.green + (b.green - a.green) * t,
    blue: a.blue + (b.blue - a.blue) * t,
    alpha: a.alpha + (b.alpha - a.alpha) * t,
  };
}

export function scaleColour(colour: PixelColour, factor: number): PixelColour {
  const k = clamp01(factor);
  return { red: colour.red * k, green: colour.green * k, blue: colour.blue * k, alpha: colour.alpha };
}

/** Hue, saturation and value from 0 to 1; the hue goes round. */
export function hsvColour(hue: number, saturation = 1, value = 1): PixelColour {
  const sector = (hue - Math.floor(hue)) * 6;
  const f = sector - Math.floor(sector);
  const p = value * (1 - saturation);
  const q = value * (1 - f * saturation);
  const t = value * (1 - (1 - f) * saturation);
  switch (Math.floor(sector) % 6) {
    case 0:
      return { red: value, green: t, blue: p, alpha: 1 };
    case 1:
      return { red: q, green: value, blue: p, alpha: 1 };
    case 2:
      return { red: p, green: value, blue: t, alpha: 1 };
    case 3:
      return { red: p, green: q, blue: value, alpha: 1 };
    case 4:
      return { red: t, green: p, blue: value, alpha: 1 };
    default:
      return { red: value, green: p, blue: q, alpha: 1 };
  }
}

/** The top colour over the base, as strong as its alpha says. */
export function blendPixelColour(base: PixelColour, top: PixelColour, mode: PixelBlendMode): PixelColour {
  return blendOnto({ ...base }, top, mode);
}

/** The same, painted into the base itself: a large canvas has no time for new colours at every layer. */
export function blendOnto(base: PixelColour, top: PixelColour, mode: PixelBlendMode): PixelColour {
  const alpha = clamp01(top.alpha);
  base.red += (blendChannel(base.red, top.red, mode) - base.red) * alpha;
  base.green += (blendChannel(base.green, top.green, mode) - base.green) * alpha;
  base.blue += (blendChannel(base.blue, top.blue, mode) - base.blue) * alpha;
  base.alpha = 1;
  return base;
}

export function blendChannel(b: number, t: number, mode: PixelBlendMode): number {
  switch (mode) {
    case 'add':
      return Math.min(1, b + t);
    case 'multiply':
      return b * t;
    case 'screen':
      return 1 - (1 - b) * (1 - t);
    case 'overlay':
      return b < 0.5 ? 2 * b * t : 1 - 2 * (1 - b) * (1 - t);
    case 'max':
      return Math.max(b, t);
    case 'min':
      return Math.min(b, t);
    default:
      return t;
  }
}
