import { hexToRgbPercent, rgbToHsv } from '../core/colour';
import { memoised } from '../core/identity';
import { isColourMixKey } from '../fixtures/attributes';
import { isColourWheel } from '../fixtures/colour-wheels';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import { isHue } from '../fixtures/hue';
import { cieOfFilter, filterColourFromCie } from '../gdtf/colour';
import { namePaletteColour } from '../palettes/colour';
import type { Attribute, Personality } from '../records/fixture-types';
import type { Fixture, FixtureVisualiserSettings } from '../records/patch';
import { gelCatalogue, normaliseFixtureVisualiserSettings } from '../visualiser/visualiser-settings';

// Plans have a colour for each lamp. For one that makes none itself it is that of the gel before it.

type Gel = NonNullable<FixtureVisualiserSettings['gel']>;

const whites = ['white', 'warmWhite', 'coolWhite'];

/** With what a lamp makes colours itself. */
export const colourMakers = memoised((type: Personality): Attribute[] =>
  allPersonalityAttributes(type).filter(
    (attribute) =>
      (isColourMixKey(attribute.key) && !whites.includes(attribute.key)) ||
      isColourWheel(attribute) ||
      isHue(attribute),
  ),
);

const makesColours = (type: Personality) => colourMakers(type).length > 0;

/** Of 255, in each of red, green and blue: files round their numbers. */
const sameShade = 8;

function isSameColour(one: string, other: string): boolean {
  const [a, b] = [one, other].map((hex) => Number.parseInt(hex.slice(1), 16)) as [number, number];
  return [16, 8, 0].every((shift) => Math.abs(((a >> shift) & 255) - ((b >> shift) & 255)) <= sameShade);
}

/** Also where both lamps have none. */
export const isSameGel = (one: Gel | undefined, other: Gel | undefined): boolean =>
  one && other ? isSameColour(one.colour, other.colour) : one === other;

/** Percent of saturation. Programs write one white or another for lamps without a gel. */
const leastSaturation = 20;

/** The gel of which a plan has the colour; nothing for white. */
export function gelOfColour(cie: string | undefined): Gel | undefined {
  const colour = filterColourFromCie(cie);
  if (!colour) return undefined;
  const known = gelCatalogue.find((gel) => isSameColour(gel.colour, colour));
  if (known) return { ...known };
  const { red, green, blue } = hexToRgbPercent(colour);
  const { hue, saturation, brightness } = rgbToHsv(red, green, blue);
  if (saturation < leastSaturation) return undefined;
  const isAmber = hue >= 24 && hue < 46;
  const name = isAmber
    ? 'Amber'
    : namePaletteColour({ gel: { red: { value: red }, green: { value: green }, blue: { value: blue } } });
  const shade = brightness < 60 ? 'Dark ' : saturation < 50 ? 'Light ' : '';
  return { name: shade + name, colour };
}

/**
 * How a lamp looks with the gel of its plan. A plan without one takes out only what the former plan had put in: most
 * programs know nothing of what the crew has cut.
 */
export function lookOfPlan(
  { visualiserSettings: look }: Pick<Fixture, 'visualiserSettings'>,
  type: Personality | undefined,
  colour: string | undefined,
  formerColour?: string,
): FixtureVisualiserSettings | undefined {
  const gel = type && !makesColours(type) ? gelOfColour(colour) : undefined;
  if (isSameGel(look?.gel, gel) || (!gel && !isSameGel(look?.gel, gelOfColour(formerColour)))) return look;
  return normaliseFixtureVisualiserSettings({ ...look, gel });
}

/** What a lamp's colour is in the plan now, "" for none; nothing where that of the office still holds. */
export function colourForPlan(
  { visualiserSettings }: Pick<Fixture, 'visualiserSettings'>,
  type: Personality | undefined,
  colour: string | undefined,
  gaveGels: boolean | undefined,
): string | undefined {
  const gel = visualiserSettings?.gel;
  // Nobody knows what a lamp without a type makes.
  if (type ? makesColours(type) || !(gel || gaveGels) : !gel) return undefined;
  if (isSameGel(gel, gelOfColour(colour))) return undefined;
  return gel ? cieOfFilter(gel.colour) : '';
}
