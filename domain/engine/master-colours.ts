import { type RgbPercent, rgbPercentToHex } from '../core/colour';
import { ownValue } from '../core/maps';
import { clampPercent, isFiniteNumber } from '../core/numbers';
import type { PixelMapperLayer } from '../records/pixel-mapper';
import type { Master, RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { showIndex } from '../show/show-index';
import { cueValue, firstTarget } from './cue-columns';
import { pixelLayerMasterFactor, resolveMasterLevel } from './masters';

/** The colour that a colour master pulls toward, and how strongly it may (0..1). */
export interface MasterColour {
  /** "#rrggbb". */
  colour: string;
  amount: number;
}

/** Percentages; a text that is no colour counts as white. */
export function hexColourPercent(text: string): RgbPercent {
  const digits = /^#?([0-9a-f]{6})$/i.exec(text)?.[1] ?? 'ffffff';
  const percent = (start: number) => (Number.parseInt(digits.slice(start, start + 2), 16) / 255) * 100;
  return { red: percent(0), green: percent(2), blue: percent(4) };
}

export function mixHexColours(first: string, second: string, fraction: number): string {
  const a = hexColourPercent(first);
  const b = hexColourPercent(second);
  const mix = (channel: keyof RgbPercent) => a[channel] + (b[channel] - a[channel]) * fraction;
  return rgbPercentToHex(mix('red'), mix('green'), mix('blue'));
}

/** The colour that a palette holds for its first fixture. */
export function paletteColourHex(show: Show, paletteId: string | undefined): string | undefined {
  const palette = paletteId === undefined ? undefined : showIndex(show).palettesById.get(paletteId);
  if (palette?.type !== 'colour' && palette?.type !== 'all') return undefined;
  const target = firstTarget(palette.values);
  if (target === undefined) return undefined;
  const value = (key: string) => cueValue(palette.values, target, key)?.value;
  const [red, green, blue] = ['red', 'green', 'blue'].map(value);
  if (red !== undefined || green !== undefined || blue !== undefined) {
    return rgbPercentToHex(red ?? 0, green ?? 0, blue ?? 0);
  }
  const open = (key: string) => 100 - (value(key) ?? 0);
  return rgbPercentToHex(open('cyan'), open('magenta'), open('yellow'));
}

/** On its way from one palette to another; a transition from or to no colour fades the tint itself. */
export function colourMasterColour(show: Show, master: Master, time: number): MasterColour | undefined {
  const { colourTransition: transition } = master;
  if (transition && isFiniteNumber(transition.startedAt) && transition.duration > 0) {
    const fraction = clampPercent((time - transition.startedAt) / transition.duration, 0, 1);
    const from = paletteColourHex(show, transition.fromPaletteId);
    const to = paletteColourHex(show, transition.toPaletteId);
    if (from && to) return { colour: mixHexColours(from, to, fraction), amount: 1 };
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
    if (level === undefined || !colour) return [];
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
    const tints = colourMasters.filter(({ master }) => master.pixelLayerIds.includes(layer.id));
    const factor = (type: Master['type']) => pixelLayerMasterFactor(show, runtimeLevels, layer.id, type);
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
