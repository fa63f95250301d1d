import { createRecord } from '../core/maps';
import { capitalise } from '../core/text';
import { attributeGroups } from '../fixtures/attributes';
import { attributeFamily, resolveAttributeDefinition } from '../programmer/attribute-banks';
import type { CueValue, CueValues } from '../records/cues';
import type { Attribute, AttributeGroup } from '../records/fixture-types';
import type { Palette, PaletteType } from '../records/palettes';
import type { Show } from '../records/show';
import { showIndex, targetFixture } from '../show/show-index';
import { paletteColourNames } from './colour';
import { describePaletteColour } from './look';

/** What each type of palette takes from the programmer. */
const recordedFamilies: Readonly<Record<PaletteType, readonly AttributeGroup[]>> = {
  colour: ['colour'],
  position: ['position'],
  beam: ['beam', 'focus', 'frost', 'prism'],
  gobo: ['gobo'],
  // Shutters and strobes are part of the intensity, whatever their own family says.
  intensity: ['intensity', 'shutter'],
  effects: ['effects'],
  'pixel-map': [],
  all: attributeGroups,
};

export function isOfPaletteType(attribute: Attribute, type: PaletteType): boolean {
  return recordedFamilies[type].includes(attributeFamily(attribute));
}

/** The part of recorded values that belongs into a palette of that type. */
export function paletteValuesToRecord(show: Show, type: PaletteType, values: CueValues): CueValues {
  const recorded: CueValues = createRecord();
  for (const [targetId, entries] of Object.entries(values)) {
    const fixture = targetFixture(show, targetId);
    if (!fixture) continue;
    const personality = showIndex(show).personality(fixture);
    const own = showIndex(show).target(targetId)?.unit.own;
    const kept = Object.entries(entries).flatMap(([key, { value }]): [string, CueValue][] => {
      const attribute = own?.get(key) ?? resolveAttributeDefinition(personality, key);
      return attribute && isOfPaletteType(attribute, type) ? [[key, { value }]] : [];
    });
    if (kept.length > 0) recorded[targetId] = createRecord(kept);
  }
  return recorded;
}

const numberedName = (type: PaletteType, number: number) => `${capitalise(type)} ${number}`;

/** A colour palette is called after its colour, every other one after its number. */
export function generatePaletteName(show: Show, type: PaletteType, number: number, values: CueValues): string {
  return (type === 'colour' && describePaletteColour(values, show)) || numberedName(type, number);
}

/** True for a name that nobody typed: a new recording may give it another one. */
export function hasGeneratedName({ name, type, number }: Pick<Palette, 'name' | 'type' | 'number'>): boolean {
  return name === numberedName(type, number) || paletteColourNames.has(name);
}
