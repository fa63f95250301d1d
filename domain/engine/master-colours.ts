/*
 * Works out which colour each colour master lays over the show at a given time, and applies
 * masters to the layers of the pixel mapper. A palette id becomes one hex colour, remembered per
 * show. A transition blends two such colours or fades the strength of one, and the level of the
 * master scales that strength. Layers take the resulting tints in the order of the show's masters,
 * along with factors for opacity, speed and scale.
 */
import { cmyToRgbPercent, type RgbPercent, rgbPercentToHex } from '../core/colour';
import { memoised } from '../core/identity';
import { ownValue } from '../core/maps';
import { clampPercent, isFiniteNumber } from '../core/numbers';
import { cmyKeys, rgbKeys } from '../fixtures/attributes';
import type { CueValues } from '../records/cues';
import type { PixelMapperLayer } from '../records/pixel-mapper';
import type { Master, RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { showIndex } from '../show/show-index';
import { cueColumns, cueValue } from './cue-columns';
import { pixelLayerMasterFactor, resolveMasterLevel } from './masters';
import { readyColour, unmixedColour } from './palette-values';

/** The colour that a colour master pulls toward, and how strongly it may (0..1). */
export interface MasterColour {
  /** "#rrggbb". */
  colour: string;
  /**
   * 1 while a palette is held or two are blended; it fades only where one end of a transition has
   * no colour.
   */
  amount: number;
}

/** Percentages; a text that is no colour counts as white. */
export function hexColourPercent(text: string): RgbPercent {
  // Needs six digits, with or without the hash. A short form such as "#f00" does not match and so
  // becomes white.
  const digits = /^#?([0-9a-f]{6})$/i.exec(text)?.[1] ?? 'ffffff';
  const percent = (start: number) => (Number.parseInt(digits.slice(start, start + 2), 16) / 255) * 100;
  return { red: percent(0), green: percent(2), blue: percent(4) };
}

/**
 * Mixes each channel in a straight line: from black to white, 0.25 gives 25 percent in each. The
 * fraction is not clamped here, so callers must keep it within 0..1.
 */
export function mixHexColours(first: string, second: string, fraction: number): string {
  const a = hexColourPercent(first);
  const b = hexColourPercent(second);
  const mix = (channel: keyof RgbPercent) => a[channel] + (b[channel] - a[channel]) * fraction;
  return rgbPercentToHex(mix('red'), mix('green'), mix('blue'));
}

/** Asked in every picture, and by every row of a sheet. */
const paletteColours = memoised((_: Show) => new Map<string, string | undefined>());

/** The colour that a palette holds for the first of its fixtures that gets one; white where none does. */
export function paletteColourHex(show: Show, paletteId: string | undefined): string | undefined {
  if (paletteId === undefined) return undefined;
  const known = paletteColours(show);
  // Asks `has` because undefined is an answer too: a palette without a colour is not searched a
  // second time.
  if (!known.has(paletteId)) known.set(paletteId, findPaletteColour(show, paletteId));
  return known.get(paletteId);
}

function findPaletteColour(show: Show, paletteId: string): string | undefined {
  const palette = showIndex(show).palettesById.get(paletteId);
  if (palette?.type !== 'colour' && palette?.type !== 'all') return undefined;
  const { targets } = cueColumns(palette.values);
  for (const target of targets) {
    const colour =
      readyColour(show, palette.values, target) ??
      mixedColour(palette.values, target) ??
      unmixedColour(show, palette.values, target);
    // Black counts as found, since the object exists even when its channels are all 0.
    if (colour) return rgbPercentToHex(colour.red, colour.green, colour.blue);
  }
  // Values without any colour give white, but a palette without targets gives undefined, which
  // means no tint at all.
  return targets.length > 0 ? '#ffffff' : undefined;
}

function mixedColour(values: CueValues, target: string): RgbPercent | undefined {
  const levels = (keys: readonly string[]) => keys.map((key) => cueValue(values, target, key)?.value);
  const isHeld = (value: number | undefined) => value !== undefined;
  const [red = 0, green = 0, blue = 0] = levels(rgbKeys);
  // One held channel is enough, and the others count as 0. With red held at 0, white at 60 and UV
  // at 80 the sum is 0, so the result is 60, 60, 80.
  if (levels(rgbKeys).some(isHeld)) {
    if (red + green + blue > 0) return { red, green, blue };
    // White and UV come from their own emitters alone.
    const [white = 0, uv = 0] = levels(['white', 'uv']);
    return { red: white, green: white, blue: Math.max(white, uv) };
  }
  const [cyan = 0, magenta = 0, yellow = 0] = levels(cmyKeys);
  return levels(cmyKeys).some(isHeld) ? cmyToRgbPercent(cyan, magenta, yellow) : undefined;
}

/** On its way from one palette to another; a transition from or to no colour fades the tint itself. */
export function colourMasterColour(show: Show, master: Master, time: number): MasterColour | undefined {
  const { colourTransition: transition } = master;
  // A transition outranks `colourPaletteId` even after its end, where the fraction stays at 1.
  // Without a finite start or a positive duration it is ignored.
  if (transition && isFiniteNumber(transition.startedAt) && transition.duration > 0) {
    const fraction = clampPercent((time - transition.startedAt) / transition.duration, 0, 1);
    const from = paletteColourHex(show, transition.fromPaletteId);
    const to = paletteColourHex(show, transition.toPaletteId);
    if (from && to) return { colour: mixHexColours(from, to, fraction), amount: 1 };
    // Started at 1000 with a duration of 2000, the fraction at 1500 is 0.25: a tint that fades out
    // still has 0.75, one that fades in has 0.25.
    if (from) return { colour: from, amount: 1 - fraction };
    return to ? { colour: to, amount: fraction } : undefined;
  }
  const colour = paletteColourHex(show, master.colourPaletteId);
  return colour ? { colour, amount: 1 } : undefined;
}

/** A colour master at work, with its share 0..1 from level and transition. */
export interface ActiveColourMaster {
  master: Master;
  colour: string;
  amount: number;
}

export function activeColourMasters(show: Show, runtimeLevels: RuntimeLevels, time: number): ActiveColourMaster[] {
  return show.masters.flatMap((master) => {
    if (master.type !== 'colour') return [];
    const level = resolveMasterLevel(show, master.id, runtimeLevels);
    const colour = level === undefined ? undefined : colourMasterColour(show, master, time);
    // A master at level 0 stays in the list with amount 0; only a missing level or colour leaves
    // it out.
    if (level === undefined || !colour) return [];
    // Level 50 with a tint faded in to 0.25 gives 0.125.
    return [{ master, colour: colour.colour, amount: (clampPercent(level) / 100) * colour.amount }];
  });
}

/** The layers as the masters that name them make them: tinted, dimmed, faster, larger. */
export function applyMastersToPixelLayers(
  show: Show,
  layers: readonly PixelMapperLayer[],
  runtimeLevels: RuntimeLevels,
  phaseOffsets: Readonly<Record<string, number>> | undefined,
  time: number,
): PixelMapperLayer[] {
  const colourMasters = activeColourMasters(show, runtimeLevels, time);
  return layers.map((layer) => {
    // Order matters: each tint pulls on the colour that the one before it left. On black, white at
    // 0.5 and then black at 0.5 end at 25 percent, the other way round at 50.
    const tints = colourMasters.filter(({ master }) => master.pixelLayerIds.includes(layer.id));
    const factor = (type: Master['type']) => pixelLayerMasterFactor(show, runtimeLevels, layer.id, type);
    // Builds new layers and leaves those passed in as they were. A factor is 1 where no master of
    // that type with a level names the layer, and several multiply.
    return {
      ...layer,
      colourA: tints.reduce((colour, tint) => mixHexColours(colour, tint.colour, tint.amount), layer.colourA),
      offset: (layer.offset ?? 0) + (ownValue(phaseOffsets, layer.id) ?? 0),
      opacity: layer.opacity * factor('intensity'),
      speed: layer.speed * factor('speed'),
      scale: layer.scale * factor('size'),
    };
  });
}
