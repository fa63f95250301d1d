import { isColourTemperature } from '../core/colour-temperature';
import { memoised } from '../core/identity';
import { clampNumber } from '../core/numbers';
import {
  isColourMixKey,
  isSubtractiveKey,
  virtualDimmerAttribute,
  virtualDimmerColourDefault,
} from '../fixtures/attributes';
import { chosenPresetValue } from '../fixtures/channel-functions';
import { isColourWheel, openColourWheel } from '../fixtures/colour-wheels';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import { findHueMix, hueMixValue, isHue, isSaturation } from '../fixtures/hue';
import { lasersBeside } from '../fixtures/lasers';
import { rangeName } from '../fixtures/wheels';
import { dimmersBehindOthers, isDimmer } from '../gdtf/dimmers';
import type { Attribute, Personality } from '../records/fixture-types';
import { within } from '../visualiser/beam-ends';
import { beamPresets } from './beam-presets';
import { goboPresets } from './gobo-presets';
import { normalisePaletteName } from './names';
import { strobePresets } from './strobes';

// The looks that a fixture type can do by itself: colours, levels, beams and gobos, read from its attributes and from
// the names of their slots.

export type PresetFamily = 'colour' | 'intensity' | 'beam' | 'gobo';

/** One value of a palette for each fixture of the type. */
export interface PresetValue {
  name: string;
  attribute: string;
  value: number;
}

export interface ColourRecipe {
  name: string;
  red: number;
  green: number;
  blue: number;
  white?: number;
  amber?: number;
  uv?: number;
}

export const autoPaletteColours: readonly ColourRecipe[] = [
  { name: 'White', red: 100, green: 100, blue: 100, white: 100 },
  { name: 'Red', red: 100, green: 0, blue: 0 },
  { name: 'Orange', red: 100, green: 42, blue: 0, amber: 80 },
  { name: 'Yellow', red: 100, green: 100, blue: 0, amber: 40 },
  { name: 'Light Green', red: 38, green: 100, blue: 0 },
  { name: 'Green', red: 0, green: 100, blue: 0 },
  { name: 'Cyan', red: 0, green: 100, blue: 100 },
  { name: 'Blue', red: 0, green: 0, blue: 100 },
  { name: 'Indigo', red: 26, green: 0, blue: 100 },
  { name: 'Purple', red: 58, green: 0, blue: 100 },
  { name: 'Pink-purple', red: 100, green: 0, blue: 82 },
  { name: 'Pink', red: 100, green: 18, blue: 55 },
  { name: 'UV', red: 40, green: 0, blue: 100, uv: 100 },
];

const autoPaletteDimmerLevels: readonly number[] = [0, 25, 50, 75, 100];

export function typePresets(personality: Personality, family: PresetFamily): PresetValue[] {
  const presets = presetsOfFamily[family](describedAttributes(personality), personality);
  return presets.filter((preset) => preset.name);
}

/** A colour as the type makes it: mixed, else with the slot of a wheel that is called so. */
export function colourOfType(personality: Personality, recipe: ColourRecipe): PresetValue[] {
  return colourPresets(describedAttributes(personality), personality, [recipe]);
}

/** Every family of every patch asks for them. */
const describedAttributes = memoised((personality: Personality) => {
  const lasers = lasersBeside(personality);
  return allPersonalityAttributes(personality)
    .filter((attribute) => !lasers.has(attribute))
    .map(describe);
});

const presetsOfFamily: Record<PresetFamily, (attributes: DescribedAttribute[], type: Personality) => PresetValue[]> = {
  colour: (attributes, type) => colourPresets(attributes, type, autoPaletteColours),
  intensity: (attributes, type) => [...dimmerPresets(attributes, type), ...strobePresets(type)],
  beam: (attributes) => attributes.flatMap(beamPresets),
  gobo: (attributes) => goboPresets(attributes.filter(({ family }) => family === 'gobo')),
};

export interface Slot {
  label: string;
  slotName?: string;
  value: number;
}

export interface DescribedAttribute extends Attribute {
  /** All its names in small letters. */
  text: string;
  family: string;
  slots: Slot[];
}

function describe(attribute: Attribute): DescribedAttribute {
  const { key, name, group, gdtf } = attribute;
  const names = [key, name, gdtf?.attributeName, gdtf?.originalName, gdtf?.displayName, gdtf?.functionName];
  const text = names.filter(Boolean).join(' ').toLowerCase();
  const shapesBeam = /\b(blade|framing|shaper)\b/.test(text) || (/\bframe\b/.test(text) && /\bshutter\b/.test(text));
  return { ...attribute, text, family: shapesBeam ? 'beam' : group, slots: slotsOf(attribute) };
}

function slotsOf(attribute: Attribute): Slot[] {
  const { gdtf, presets = [], min, max } = attribute;
  const named = gdtf?.channelSets?.length ? gdtf.channelSets : presets;
  const slots = new Map<string, Slot>();
  for (const range of named) {
    if (!range.label?.trim()) continue;
    const value = clampNumber(chosenPresetValue(attribute, range.value), min, max);
    const slot = { label: rangeName(range), slotName: range.slotName, value };
    const key = `${normalisePaletteName(slot.label)}:${slot.value.toFixed(4)}`;
    if (!slots.has(key)) slots.set(key, slot);
  }
  return [...slots.values()];
}

function preset(name: string, { key, min, max }: Attribute, value: number): PresetValue {
  return { name: name.trim(), attribute: key, value: clampNumber(value, min, max) };
}

/** White is white only without a filter before it. Any other colour leaves that in: it may correct the whole rig. */
function colourPresets(
  attributes: DescribedAttribute[],
  type: Personality,
  recipes: readonly ColourRecipe[],
): PresetValue[] {
  const colours = attributes.filter(({ family }) => family === 'colour');
  const filters = recipes.some(({ name }) => name === 'White') ? colours.filter(isColourTemperature) : [];
  return [
    ...filters.map((filter) => preset('White', filter, openColourWheel(filter))),
    ...plainColourPresets(colours, type, recipes),
  ];
}

function plainColourPresets(
  colours: DescribedAttribute[],
  type: Personality,
  recipes: readonly ColourRecipe[],
): PresetValue[] {
  const emitters = colours.filter(({ key }) => isColourMixKey(key));
  const hues = findHueMix(colours) ? colours.filter((attribute) => isHue(attribute) || isSaturation(attribute)) : [];
  const mixing = [...emitters, ...hues];
  const others = colours.filter((attribute) => !mixing.includes(attribute));
  if (mixing.length === 0) return wheelPresets(others, recipes);
  // What another palette or a hand has left in a wheel would colour the mix, or replace it.
  const wheels = others.filter(isColourWheel);
  const keys = commonEmitters(type);
  return recipes.flatMap((recipe) => {
    const mix = mixColour(recipe, keys);
    for (const attribute of hues) mix.set(attribute.key, hueMixValue(attribute, recipe));
    // Lamps that have only warm and cool light can't be red. Nobody wants them dark instead.
    if (hues.length === 0 && !emitters.some(({ key }) => isSubtractiveKey(key) || (mix.get(key) ?? 0) > 0)) {
      return recipe.name === 'White'
        ? emitters.map((attribute) => preset('White', attribute, virtualDimmerColourDefault(attribute, emitters)))
        : [];
    }
    return [
      ...mixing.map((attribute) => preset(recipe.name, attribute, mix.get(attribute.key) ?? 0)),
      ...wheels.map((wheel) => preset(recipe.name, wheel, openColourWheel(wheel))),
    ];
  });
}

function wheelPresets(wheels: DescribedAttribute[], recipes: readonly ColourRecipe[]): PresetValue[] {
  return recipes.flatMap(({ name }) => {
    const found = wheels.map((wheel) => {
      const named = wheel.slots.filter(({ label }) => normalisePaletteName(label) === normalisePaletteName(name));
      return named.length > 0 ? named : nearestSlot(wheel, name);
    });
    // Through the blue of another wheel no red would be seen.
    const isFiltered = found.some((slots) => slots.length > 0);
    return wheels.flatMap((wheel, place) => {
      const own = found[place] ?? [];
      const isOut = own.length === 0 && (isFiltered || name === 'White');
      return (isOut ? whiteOf(wheel) : own).map(({ value }) => preset(name, wheel, value));
    });
  });
}

/** Many makers have no word for the white that is there while no ready colour is chosen. */
function whiteOf(wheel: DescribedAttribute): Pick<Slot, 'value'>[] {
  const [named] = nearestSlot(wheel, 'White');
  if (named) return [named];
  return isColourWheel(wheel) ? [{ value: openColourWheel(wheel) }] : [];
}

/**
 * Makers write more than the colour: "Open", "Color 1 Deep Red - Positioning", "UV (Congo Blue)". Of several that end with it
 * the shortest is the plainest; "Light Green" is no green where it has a palette of its own. A tint that can be "Full Green"
 * but never white is no wheel: no palette would take the green out again.
 */
function nearestSlot({ slots }: DescribedAttribute, name: string): Slot[] {
  if (!slots.some(({ label }) => endsWithColour(label, 'White'))) return [];
  const finer = autoPaletteColours.filter((other) => other.name !== name && endsWithColour(other.name, name));
  const names = [name, makersNames.get(name) ?? name];
  const isNamed = (label: string) => names.some((own) => endsWithColour(label, own));
  return slots
    .filter(({ label }) => isNamed(label) && !finer.some((other) => endsWithColour(label, other.name)))
    .sort((a, b) => a.label.length - b.label.length)
    .slice(0, 1);
}

/** What wheels have in place of our words. */
const makersNames: ReadonlyMap<string, string> = new Map([
  ['Cyan', 'Turquoise'],
  ['Purple', 'Violet'],
  ['Pink-purple', 'Magenta'],
]);

function endsWithColour(label: string, colour: string): boolean {
  const name = label.replace(/\s-\s.*$|\(.*$/, '').replace('/', ' ');
  const words = ` ${normalisePaletteName(name)}`.replace(/ open$/, ' white');
  return words.endsWith(` ${normalisePaletteName(colour)}`);
}

/** None of its parts lacks them: pixels may mix their white while the lamp around them has an emitter for it. */
function commonEmitters({ attributes, segments = [] }: Personality): ReadonlySet<string> {
  const parts = [attributes, ...segments.map((cell) => cell.attributes)]
    .map((own) => own.map(({ key }) => key).filter(isColourMixKey))
    .filter((keys) => keys.length > 0);
  return new Set(parts[0]?.filter((key) => parts.every((keys) => keys.includes(key))));
}

/** White and UV come from their own emitters alone where a type has them. */
function mixColour(recipe: ColourRecipe, keys: ReadonlySet<string>): Map<string, number> {
  const { name, red, green, blue, white = 0, amber = 0, uv = 0 } = recipe;
  if (name === 'White' && keys.has('white')) return new Map([['white', 100]]);
  if (name === 'UV' && keys.has('uv')) return new Map([['uv', 100]]);
  return new Map([
    ['red', red],
    ['green', green],
    ['blue', blue],
    ['cyan', 100 - red],
    ['magenta', 100 - green],
    ['yellow', 100 - blue],
    ['white', white],
    ['amber', amber],
    ['uv', uv],
  ]);
}

/**
 * Behind a master the dimmers of parts are full: half of a half is a quarter, and a part at 0 would stay dark for good. What
 * a fixture file doesn't call a dimmer may close at 100 %.
 */
function dimmerPresets(attributes: DescribedAttribute[], type: Personality): PresetValue[] {
  const dimmers: Attribute[] = attributes.filter(
    (attribute) =>
      attribute.family === 'intensity' &&
      !attribute.text.includes('strobe') &&
      (!attribute.gdtf?.attributeName || isDimmer(attribute)),
  );
  const mixes = attributes.some(({ key }) => isColourMixKey(key));
  if (mixes && !dimmers.some(({ key }) => key === 'dimmer')) dimmers.push(virtualDimmerAttribute);
  const behind = dimmersBehindOthers(dimmers, type);
  return dimmers.flatMap((dimmer) =>
    autoPaletteDimmerLevels.map((level) => {
      const value = behind.has(dimmer) ? dimmer.max : within(dimmer, level / 100);
      return preset(`Dimmer ${level}%`, dimmer, value);
    }),
  );
}
