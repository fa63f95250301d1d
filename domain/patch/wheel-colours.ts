import { cmyToRgbPercent, filterOfLight, hexToRgbPercent, type RgbPercent } from '../core/colour';
import { ownValue } from '../core/maps';
import { isColourMixKey, rgbKeys } from '../fixtures/attributes';
import { chosenPresetValue } from '../fixtures/channel-functions';
import type { Attribute, CelledType } from '../records/fixture-types';

interface Wheel {
  attribute: Attribute;
  /** In the order in which they begin. */
  slots: { value: number; colour: RgbPercent }[];
}

type Values = Readonly<Record<string, { value: number }>>;

interface ConvertedColour {
  /** The attribute that the colour comes from. */
  from: string;
  levels: ReadonlyMap<string, number>;
}

/** Shows the colours of a wheel on a lamp that mixes its colours, and the other way round. */
export function createColourConversion(
  source: CelledType,
  target: CelledType,
): (values: Values) => ConvertedColour | undefined {
  const mixed = findMixingKeys(source);
  const mixing = findMixingKeys(target);
  if (mixed.length > 0 === mixing.length > 0) return () => undefined;
  if (mixing.length > 0) {
    const wheels = findWheels(source);
    return (values) => {
      const turned = wheels.filter(({ attribute }) => ownValue(values, attribute.key));
      const [first] = turned;
      return first && { from: first.attribute.key, levels: mixColour(mixing, colourBehind(turned, values)) };
    };
  }
  const wheels = findWheels(target);
  return (values) => {
    const light = wheels.length > 0 ? mixedColour(values) : undefined;
    const from = ownValue(values, 'red') ? 'red' : 'cyan';
    return light && { from, levels: turnWheels(wheels, light, values) };
  };
}

/** None for lamps that can't mix all colours. */
function findMixingKeys({ attributes, segments = [] }: CelledType): string[] {
  const all = [attributes, ...segments.map((cell) => cell.attributes)].flat().map(({ key }) => key);
  const keys = [...new Set(all)].filter(isColourMixKey);
  const mixesAll = rgbKeys.every((key) => keys.includes(key) || keys.includes(filterOfLight.get(key) ?? ''));
  return mixesAll ? keys : [];
}

function findWheels({ attributes }: CelledType): Wheel[] {
  return attributes.flatMap((attribute): Wheel[] => {
    if (attribute.group !== 'colour' || isColourMixKey(attribute.key)) return [];
    const slots = (attribute.presets ?? [])
      .flatMap(({ value, colour }) => (colour?.hex ? [{ value, colour: atFull(hexToRgbPercent(colour.hex)) }] : []))
      .sort((a, b) => a.value - b.value);
    return slots.length > 1 ? [{ attribute, slots }] : [];
  });
}

/** How bright it is belongs to the dimmer. */
function atFull({ red, green, blue }: RgbPercent): RgbPercent {
  const most = Math.max(red, green, blue);
  const share = (value: number) => (most > 0 ? (value / most) * 100 : 100);
  return { red: share(red), green: share(green), blue: share(blue) };
}

const slotAt = ({ slots }: Wheel, value: number) => slots.findLast((slot) => slot.value <= value + 1e-6) ?? slots[0];

/** The light goes through all wheels. */
function colourBehind(wheels: readonly Wheel[], values: Values): RgbPercent {
  const light = { red: 100, green: 100, blue: 100 };
  for (const wheel of wheels) {
    const filter = slotAt(wheel, values[wheel.attribute.key]?.value ?? 0)?.colour;
    if (!filter) continue;
    light.red *= filter.red / 100;
    light.green *= filter.green / 100;
    light.blue *= filter.blue / 100;
  }
  return atFull(light);
}

function mixColour(keys: readonly string[], { red, green, blue }: RgbPercent): Map<string, number> {
  const filters = { cyan: 100 - red, magenta: 100 - green, yellow: 100 - blue };
  const mix: Record<string, number> = { red, green, blue, ...filters, white: Math.min(red, green, blue) };
  return new Map(keys.map((key) => [key, mix[key] ?? 0]));
}

function mixedColour(values: Values): RgbPercent | undefined {
  const read = (keys: readonly string[]) => keys.flatMap((key) => ownValue(values, key)?.value ?? []);
  const [red = 0, green = 0, blue] = read(rgbKeys);
  const white = ownValue(values, 'white')?.value ?? 0;
  if (blue !== undefined) return atFull({ red: red + white, green: green + white, blue: blue + white });
  const [cyan = 0, magenta = 0, yellow] = read(['cyan', 'magenta', 'yellow']);
  return yellow === undefined ? undefined : atFull(cmyToRgbPercent(cyan, magenta, yellow));
}

/** The first wheel takes the colour, and the others open. */
function turnWheels(wheels: readonly Wheel[], light: RgbPercent, values: Values): Map<string, number> {
  const levels = wheels.map((wheel, place): [string, number] => {
    const { attribute, slots } = wheel;
    const wanted = place === 0 ? light : { red: 100, green: 100, blue: 100 };
    const distance = ({ colour }: Wheel['slots'][0]) =>
      Math.hypot(colour.red - wanted.red, colour.green - wanted.green, colour.blue - wanted.blue);
    const nearest = slots.reduce((best, slot) => (distance(slot) < distance(best) ? slot : best));
    // What a lamp brings back from an exchange stays as it was recorded: between two slots, or turning.
    const before = ownValue(values, attribute.key)?.value;
    const isThere = before !== undefined && distance(slotAt(wheel, before) ?? nearest) === distance(nearest);
    return [attribute.key, isThere ? before : chosenPresetValue(attribute, nearest.value)];
  });
  return new Map(levels);
}
