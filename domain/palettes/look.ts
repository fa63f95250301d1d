import { colourDistance, type RgbPercent } from '../core/colour';
import { colourTemperatureOfName } from '../core/colour-temperature';
import { memoised } from '../core/identity';
import { createRecord } from '../core/maps';
import { readyColour, unmixedColour } from '../engine/palette-values';
import { isColourMixKey } from '../fixtures/attributes';
import { isPercentInChannelFunction } from '../fixtures/channel-functions';
import { attributeFamily } from '../programmer/attribute-banks';
import type { CueValues } from '../records/cues';
import type { Attribute } from '../records/fixture-types';
import type { Palette } from '../records/palettes';
import type { Show } from '../records/show';
import { targetAttributes, targetFixture } from '../show/show-index';
import { beamShare } from '../visualiser/beam-ends';
import { averageValues, computePaletteColour, namePaletteColour, severalColours } from './colour';
import { normalisePaletteName } from './names';
import { autoPaletteColours } from './presets';

// What a palette's tile shows of it.

export type BeamKind = 'open' | 'strobe' | 'shutter' | 'prism' | 'focus' | 'frost' | 'iris' | 'zoom' | 'beam';

const dark = ['red', 'green', 'blue', 'white', 'amber', 'uv', 'dimmer', 'gobo'] as const;
const middle = ['pan', 'tilt', 'zoom', 'focus'] as const;

type PaletteSummary = Record<(typeof dark)[number] | (typeof middle)[number], number> & {
  /** Different attributes in it. */
  count: number;
};

export function summarisePaletteValues({ values }: Pick<Palette, 'values'>): PaletteSummary {
  const averages = averageValues(values);
  const summary = createRecord<number>([['count', averages.size]]);
  for (const key of dark) summary[key] = averages.get(key) ?? 0;
  for (const key of middle) summary[key] = averages.get(key) ?? 50;
  return summary as PaletteSummary;
}

/** From where to where its lamps stand, in whole percents. Nothing where it leaves that as it is. */
export function paletteRange(
  { values }: Pick<Palette, 'values'>,
  key: 'pan' | 'tilt',
): [from: number, to: number] | undefined {
  const places = Object.values(values)
    .flatMap((entries) => entries[key]?.value ?? [])
    .map(Math.round);
  return places.length > 0 ? [Math.min(...places), Math.max(...places)] : undefined;
}

/** What a palette's gel shows: the mixed colour, else that of hue or a wheel's slot, else the one that the name speaks of. */
export function paletteSwatch({ name, values }: Pick<Palette, 'name' | 'values'>, show: Show): RgbPercent {
  return wholeColour(values, show) ?? (isMixed(values) ? computePaletteColour(values) : namedColour(name));
}

/** How far apart two colours are, in percents of light, that nobody takes for the same. */
const otherColour = 60;

/** The colours that lamps mix in a palette, one of each kind: it may hold another one for each lamp. */
export const mixedColours = memoised((values: CueValues): RgbPercent[] => {
  const found: RgbPercent[] = [];
  for (const [targetId, entries] of Object.entries(values)) {
    if (!isMixed({ [targetId]: entries })) continue;
    const { red, green, blue } = computePaletteColour({ [targetId]: entries });
    const scale = 100 / Math.max(1, red, green, blue);
    const colour = { red: red * scale, green: green * scale, blue: blue * scale };
    if (found.every((one) => colourDistance(one, colour) > otherColour)) found.push(colour);
  }
  return found;
});

/** What a palette would be called by its colour; nothing when nobody can tell that. */
export function describePaletteColour(values: CueValues, show: Show): string | undefined {
  if (mixedColours(values).length > 1) return severalColours;
  const colour = wholeColour(values, show);
  if (!colour) return isMixed(values) ? namePaletteColour(values) : undefined;
  const { red, green, blue } = colour;
  return namePaletteColour({ lamp: { red: { value: red }, green: { value: green }, blue: { value: blue } } });
}

function isMixed(values: CueValues): boolean {
  const keys = new Set(Object.values(values).flatMap((target) => Object.keys(target)));
  return [...keys].some((key) => isColourMixKey(key) || colourTemperatureOfName(key));
}

/** A colour that is not mixed from the palette's levels. In a mixed one the first lamp tells for all. */
function wholeColour(values: CueValues, show: Show): RgbPercent | undefined {
  if (isMixed(values)) return readyColour(show, values, Object.keys(values)[0] ?? '');
  for (const targetId of Object.keys(values)) {
    const colour = unmixedColour(show, values, targetId);
    if (colour) return colour;
  }
  return undefined;
}

function namedColour(name: string): RgbPercent {
  const text = normalisePaletteName(name);
  return autoPaletteColours.find((colour) => text.endsWith(normalisePaletteName(colour.name))) ?? black;
}

const black: RgbPercent = { red: 0, green: 0, blue: 0 };

interface GoboImage {
  imageUrl: string;
  label: string;
}

/** The picture of the gobo that the palette puts in, when its fixture type has one. */
export function findPaletteGoboImage({ values }: Pick<Palette, 'values'>, show: Show): GoboImage | undefined {
  for (const [targetId, entries] of Object.entries(values)) {
    if (!targetFixture(show, targetId)) continue;
    for (const attribute of targetAttributes(show, targetId)) {
      const entry = entries[attribute.key];
      if (!entry || !(attributeFamily(attribute) === 'gobo' || attribute.key.includes('gobo'))) continue;
      const image = goboImageAt(attribute, entry.value);
      if (image) return image;
    }
  }
  return undefined;
}

function goboImageAt(attribute: Attribute, value: number): GoboImage | undefined {
  const { gdtf, presets = [] } = attribute;
  const sets = [
    ...(gdtf?.channelSets ?? []),
    ...(gdtf?.channelFunctions ?? []).flatMap((own) => own.channelSets ?? []),
  ];
  const found =
    sets.find((set) => set.imageUrl && isPercentInChannelFunction(attribute, set, value)) ??
    presets.find((preset) => preset.imageUrl && Math.abs(preset.value - value) <= 0.5);
  return found?.imageUrl ? { imageUrl: found.imageUrl, label: found.label } : undefined;
}

const measured = ['iris', 'zoom', 'focus', 'frost'] as const;

/** How wide, far or frosted the first lamp is with the palette, in percent: makers put the wide end where they like. */
export function paletteBeamAmount({ values }: Pick<Palette, 'values'>, kind: BeamKind, show: Show): number | undefined {
  const device = measured.find((own) => own === kind);
  if (!device) return undefined;
  for (const [targetId, entries] of Object.entries(values)) {
    if (!targetFixture(show, targetId)) continue;
    const attribute = targetAttributes(show, targetId).find(({ key }) => key.startsWith(device) && entries[key]);
    const entry = attribute && entries[attribute.key];
    if (entry) return 100 * beamShare(device, attribute, entry.value);
  }
  return undefined;
}

const beamNames: readonly (readonly [RegExp, BeamKind])[] = [
  [/strobe off|no strobe/, 'open'],
  [/strobe|pulse|random flash/, 'strobe'],
  [/shutter/, 'shutter'],
  [/prism|facet|\bc?cw\b/, 'prism'],
  [/focus/, 'focus'],
  [/frost/, 'frost'],
  [/iris/, 'iris'],
  [/zoom|narrow|medium|wide|beam angle|beam width/, 'zoom'],
];
const beamKeys: readonly BeamKind[] = ['strobe', 'shutter', 'prism', 'focus', 'frost', 'iris', 'zoom'];

/** What the palette does to the beam: its name tells, else its attributes. */
export function classifyBeamPalette({ type, name, values }: Pick<Palette, 'type' | 'name' | 'values'>) {
  const text = name.toLowerCase();
  const isBeam = type === 'beam';
  if (isBeam && /\bopen beam\b/.test(text)) return 'open';
  const named = beamNames.find(([rule]) => rule.test(text))?.[1];
  if (named) return named;
  const keys = Object.values(values)
    .flatMap((entries) => Object.keys(entries))
    .join(' ')
    .toLowerCase();
  const keyed = beamKeys.find((kind) => keys.includes(kind));
  if (keyed) return keyed;
  if (!isBeam) return undefined;
  return /open|clear|none/.test(text) ? 'open' : 'beam';
}
