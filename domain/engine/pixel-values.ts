import type { PixelColour } from '../pixel-mapper/records';
import { isSubtractiveKey } from './attributes';
import type { PixelLook } from './gather/pixel-looks';

/** The colour of a pixel while one pattern comes out of others. */
export function mixPixels(colour: PixelColour, others: readonly { colour: PixelColour; share: number }[]): PixelColour {
  const own = others.reduce((rest, { share }) => rest - share, 1);
  const mixed = { ...colour, red: colour.red * own, green: colour.green * own, blue: colour.blue * own };
  for (const { colour: other, share } of others) {
    mixed.red += other.red * share;
    mixed.green += other.green * share;
    mixed.blue += other.blue * share;
  }
  return mixed;
}

export function isBlackPixel({ red, green, blue }: PixelColour): boolean {
  return Math.max(red, green, blue) <= 0.000001;
}

/** What a pixel gives to an attribute, in percent; nothing for attributes that are neither colour nor dimmer. */
export function pixelPercent(
  { red, green, blue }: PixelColour,
  key: string,
  hasWhite: boolean,
  opacity: number,
): number | undefined {
  const white = hasWhite ? Math.min(red, green, blue) : 0;
  const share = pixelShare(key, red, green, blue, white);
  return share === undefined ? undefined : share * 100 * opacity;
}

function pixelShare(key: string, red: number, green: number, blue: number, white: number): number | undefined {
  switch (key) {
    case 'red':
      return red - white;
    case 'green':
      return green - white;
    case 'blue':
      return blue - white;
    case 'white':
      return white;
    case 'cyan':
      return 1 - red;
    case 'magenta':
      return 1 - green;
    case 'yellow':
      return 1 - blue;
    case 'dimmer':
      return Math.max(red, green, blue);
    default:
      return undefined;
  }
}

/** How a pixel's colour takes part in the colour mix. */
export interface PixelLookEntry {
  value: number;
  /** 0..1. */
  level: number;
  /** Counts instead of the level for light that comes from colour alone. */
  dimmerLevel?: number;
}

/** Where colour alone makes light, the colour itself comes up with the fader; at 0 the look gives none. */
export function pixelLookEntry(
  value: number,
  key: string,
  { level, faderMode }: Pick<PixelLook, 'level' | 'faderMode'>,
  litByColour: boolean,
): PixelLookEntry | undefined {
  if (!litByColour) return { value, level };
  if (faderMode === 'fade-to-fader') return { value, level, dimmerLevel: 1 };
  if (!(level > 0)) return undefined;
  return { value: isSubtractiveKey(key) ? 100 - (100 - value) * level : value * level, level: 1 };
}
