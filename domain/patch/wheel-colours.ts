import { cmyToRgbPercent, colourDistance, filterOfLight, hexToRgbPercent, type RgbPercent } from '../core/colour';
import { createRecord, ownValue } from '../core/maps';
import { cmyKeys, isColourMixKey, isRgbKey, isSubtractiveKey, rgbKeys } from '../fixtures/attributes';
import { chosenPresetValue, dmxMaximumValue } from '../fixtures/channel-functions';
import { isColourWheel, letsMixThrough, openColourWheels } from '../fixtures/colour-wheels';
import { findHueMix, type HueMix, hueMixColour, hueMixValue } from '../fixtures/hue';
import { percentToDmx } from '../gdtf/channels';
import type { Attribute, CelledType } from '../records/fixture-types';
import { emitterLights } from '../visualiser/display-colour';

interface Wheel {
  attribute: Attribute;
  /** In the order in which they begin. */
  slots: Slot[];
}

interface Slot {
  value: number;
  /** Raw, as lamps compare it. */
  from: number;
  /** At full. Nothing where the wheel turns, or where its file doesn't say. */
  colour: RgbPercent | undefined;
  /** How much of the light gets through. */
  brightness: number;
}

type Values = Readonly<Record<string, { value: number }>>;

interface ConvertedColour {
  /** The attribute that the colour comes from. */
  from: string;
  levels: ReadonlyMap<string, number>;
}

type Conversion = (values: Values) => ConvertedColour | undefined;

/**
 * Shows a colour on a lamp that makes its colours in another way: by mixing, by hue or by wheels. White stays white. `rename`
 * gives the values that the new lamp has by the names of its attributes and their places.
 */
export function createColourConversion(
  source: CelledType,
  target: CelledType,
  rename: (values: Values) => Values,
): Conversion {
  const convert = createMixConversion(source, target);
  const wheels = isMixing(source) ? findWheels(source).filter(({ attribute }) => isColourWheel(attribute)) : [];
  const newWheels = findWheels(target);
  const mixes = isMixing(target);
  // Another mode of the lamp, as a rule.
  const hasSame = (wheel: Wheel) =>
    wheel.slots.every(({ value, colour }) => {
      const named = rename({ [wheel.attribute.key]: { value } });
      const there = newWheels.filter(({ attribute }) => ownValue(named, attribute.key));
      const found = there.length > 0 ? colourBehind(there, named) : undefined;
      return !colour || (found !== undefined && colourDistance(found, colour) < 10);
    });
  if (wheels.length === 0 || (mixes && wheels.every(hasSame))) return convert;
  const readMix = createReading(source, findHues(source));
  const isFiltering = findMixingKeys(source).some(isSubtractiveKey);
  const show = createShow(target, findMixingKeys(target), findHues(target));
  const open = mixes ? openColourWheels(target.attributes) : [];
  return (values) => {
    const set = wheels.filter(({ attribute }) => ownValue(values, attribute.key));
    const covering = set.filter(({ attribute }) => hidesMix(attribute, values));
    const mix = readMix(values)?.light;
    const [first] = covering.length > 0 || mix ? covering : set;
    if (!first) return convert(values);
    const colour = colourBehind(covering, values);
    // A wheel that turns goes on where the new lamp has the same.
    if (!colour) return newWheels.length > 0 && !mixes ? undefined : convert(values);
    const levels = show(isFiltering ? through(mix ?? white, colour) : colour, values);
    return levels ? { from: first.attribute.key, levels: new Map([...open, ...levels]) } : convert(values);
  };
}

const isMixing = (type: CelledType) => findMixingKeys(type).length > 0 || findHues(type) !== undefined;

function hidesMix(wheel: Attribute, values: Values): boolean {
  const { value } = ownValue(values, wheel.key) ?? {};
  return value !== undefined && !letsMixThrough(wheel, value);
}

/** Finds the wheels and ready colours of a whole lamp that hide what its cells mix. */
export function createCover({ attributes, segments = [] }: CelledType) {
  const mixes = segments.some((cell) => cell.attributes.some(({ key }) => isColourMixKey(key)));
  const wheels = mixes ? attributes.filter(isColourWheel) : [];
  if (wheels.length === 0) return undefined;
  return <T extends { value: number }>(values: Readonly<Record<string, T>>): Record<string, T> | undefined => {
    const covering = wheels.filter((wheel) => hidesMix(wheel, values));
    return covering.length > 0 ? createRecord(covering.map(({ key }) => [key, values[key] as T])) : undefined;
  };
}

function createMixConversion(source: CelledType, target: CelledType): Conversion {
  const convert = createLightConversion(source, target);
  const mixed = findMixingKeys(source);
  const open = isMixing(target) ? openColourWheels(target.attributes) : [];
  if (open.length === 0) return convert;
  const wheels = mixed.length > 0 ? source.attributes.filter(isColourWheel) : [];
  return (values) => {
    const colour = convert(values);
    const from = colour?.from ?? mixed.find((key) => ownValue(values, key));
    if (!from || wheels.some((wheel) => hidesMix(wheel, values))) return colour;
    // The new lamp may rest in a white of its own, which would hide the colour.
    return { from, levels: new Map([...open, ...(colour?.levels ?? [])]) };
  };
}

function createLightConversion(source: CelledType, target: CelledType): Conversion {
  const mixed = findMixingKeys(source);
  const mixing = findMixingKeys(target);
  const [hues, newHues] = [findHues(source), findHues(target)];
  const makeAnew = () => {
    const read = createReading(source, hues);
    const show = createShow(target, mixing, newHues);
    return (values: Values) => {
      const colour = read(values);
      const levels = colour && show(colour.light, values);
      return levels && { from: colour.from, levels };
    };
  };
  if (hues || newHues) return makeAnew();
  if (mixing.length > 0 && mixed.length > 0) {
    const isBasic = (key: string) => isRgbKey(key) || isSubtractiveKey(key);
    const basic = mixing.filter(isBasic);
    const lost = mixed.includes('red') ? mixed.filter((key) => !mixing.includes(key) && !isBasic(key)) : [];
    const losesWhite = lost.includes('white') && mixing.includes('red');
    // At home they shine on many lamps, and into every colour.
    const more = mixing.filter((key) => !mixed.includes(key) && !isBasic(key));
    const off = new Map(more.map((key) => [key, 0]));
    return (values) => {
      const shining = lost.find((key) => key !== 'white' && (ownValue(values, key)?.value ?? 0) > 0);
      const replaced = losesWhite && ownValue(values, 'white') ? 'white' : shining;
      if (replaced) return { from: replaced, levels: new Map([...off, ...mixColour(basic, lightOf(values, lost))]) };
      const from = off.size > 0 && mixed.find((key) => ownValue(values, key));
      return from ? { from, levels: off } : undefined;
    };
  }
  if (mixing.length > 0) {
    const wheels = findWheels(source);
    const isAlwaysWhite = wheels.length === 0 && isDarkAtHome(target);
    return (values) => {
      const turned = wheels.filter(({ attribute }) => ownValue(values, attribute.key));
      const [first] = turned;
      if (first) return { from: first.attribute.key, levels: mixColour(mixing, colourBehind(turned, values) ?? white) };
      const from = ['dimmer', 'white'].find((key) => ownValue(values, key));
      return isAlwaysWhite && from ? { from, levels: mixColour(mixing, white) } : undefined;
    };
  }
  if (mixed.length > 0 && colourAttributes(target).some(({ key }) => key === 'white')) {
    return (values) => {
      const from = [...rgbKeys, 'white'].find((key) => ownValue(values, key));
      const { red, green, blue } = lightOf(values, ['white']);
      const brightest = Math.max(red, green, blue);
      return from ? { from, levels: new Map([['white', brightest]]) } : undefined;
    };
  }
  return makeAnew();
}

/** Nothing for lamps that mix their colours. */
const findHues = (type: CelledType): HueMix | undefined =>
  findMixingKeys(type).length > 0 ? undefined : findHueMix(type.attributes);

/** The colour that a lamp shows, and an attribute that it comes from. */
function createReading(type: CelledType, hues: HueMix | undefined) {
  const wheels = findMixingKeys(type).length > 0 ? [] : findWheels(type);
  return (values: Values): { from: string; light: RgbPercent } | undefined => {
    const firstOf = (keys: readonly string[]) => keys.find((key) => ownValue(values, key));
    if (hues) {
      const from = firstOf([hues.hue.key, hues.saturation.key]);
      const read = ({ key, homeValue }: Attribute) => ownValue(values, key)?.value ?? homeValue;
      return from === undefined ? undefined : { from, light: hueMixColour(hues, read) };
    }
    const mixed = mixedColour(values);
    const from = firstOf(mixed ? [...rgbKeys, ...cmyKeys] : wheels.map(({ attribute }) => attribute.key));
    if (from === undefined) return undefined;
    const turned = wheels.filter(({ attribute }) => ownValue(values, attribute.key));
    const light = mixed ?? colourBehind(turned, values);
    return light && { from, light };
  };
}

/** How a lamp makes a colour; nothing for one that has only white. */
function createShow(type: CelledType, mixing: readonly string[], hues: HueMix | undefined) {
  const wheels = findWheels(type);
  return (light: RgbPercent, values: Values): ReadonlyMap<string, number> | undefined => {
    if (mixing.length > 0) return mixColour(mixing, light);
    if (hues) return new Map([hues.hue, hues.saturation].map((own) => [own.key, hueMixValue(own, light)]));
    return wheels.length > 0 ? turnWheels(wheels, light, values) : undefined;
  };
}

const white: RgbPercent = { red: 100, green: 100, blue: 100 };

const furtherEmitters = [...emitterLights.keys()].filter((key) => !isRgbKey(key) && !isSubtractiveKey(key));

const colourAttributes = ({ attributes, segments = [] }: CelledType) =>
  [attributes, ...segments.map((cell) => cell.attributes)].flat().filter(({ key }) => isColourMixKey(key));

/** Such a lamp shines only once somebody has given it a colour. */
const isDarkAtHome = (type: CelledType) => {
  const emitters = colourAttributes(type).filter(({ key }) => rgbKeys.includes(key) || key === 'white');
  return emitters.length > 0 && emitters.every(({ homeValue }) => homeValue < 1);
};

/** Red, green and blue, with what these emitters bring into the light beside them. */
function lightOf(values: Values, beside: readonly string[]): RgbPercent {
  const read = (key: string) => ownValue(values, key)?.value ?? 0;
  const white = beside.includes('white') ? read('white') : 0;
  const most = Math.max(100, ...rgbKeys.map((key) => read(key) + white));
  const coloured = beside.filter((key) => key !== 'white' && read(key) > 0);
  // Most lamps burn them all for white, which must not turn into their colour.
  const level = (key: keyof RgbPercent) =>
    Math.max(
      ((read(key) + white) / most) * 100,
      ...coloured.map((own) => read(own) * (emitterLights.get(own)?.[key] ?? 0)),
    );
  return { red: level('red'), green: level('green'), blue: level('blue') };
}

/** None for lamps that can't mix all colours. */
function findMixingKeys(type: CelledType): string[] {
  const keys = [...new Set(colourAttributes(type).map(({ key }) => key))];
  const mixesAll = rgbKeys.every((key) => keys.includes(key) || keys.includes(filterOfLight.get(key) ?? ''));
  return mixesAll ? keys : [];
}

function findWheels({ attributes }: CelledType): Wheel[] {
  return attributes.flatMap((attribute): Wheel[] => {
    if (attribute.group !== 'colour' || isColourMixKey(attribute.key)) return [];
    const slotOf = (value: number, light: RgbPercent | undefined): Slot => ({
      value,
      from: rawValue(attribute, value),
      colour: light && atFull(light),
      brightness: light ? Math.max(light.red, light.green, light.blue) : 0,
    });
    const slots = (attribute.presets ?? [])
      .filter(({ label, colour }) => colour?.hex || label?.trim())
      .map(({ value, colour }) => {
        const open = letsMixThrough(attribute, value) ? white : undefined;
        return slotOf(value, colour?.hex ? hexToRgbPercent(colour.hex) : open);
      })
      .sort((a, b) => a.value - b.value);
    const [first] = slots;
    // Ready colours that begin further up are out below.
    if (first && first.value > attribute.homeValue) slots.unshift(slotOf(attribute.homeValue, white));
    return slots.filter(({ colour }) => colour).length > 1 ? [{ attribute, slots }] : [];
  });
}

const rawValue = (attribute: Attribute, value: number) => percentToDmx(value, dmxMaximumValue(attribute));

/** How bright it is belongs to the dimmer. */
function atFull({ red, green, blue }: RgbPercent): RgbPercent {
  const most = Math.max(red, green, blue);
  const share = (value: number) => (most > 0 ? (value / most) * 100 : 100);
  return { red: share(red), green: share(green), blue: share(blue) };
}

function slotAt({ attribute, slots }: Wheel, value: number): Slot | undefined {
  const raw = rawValue(attribute, value);
  return slots.findLast((slot) => slot.from <= raw) ?? slots[0];
}

/** The light goes through all wheels. Nobody can tell its colour while one of them turns. */
function colourBehind(wheels: readonly Wheel[], values: Values): RgbPercent | undefined {
  let light = white;
  for (const wheel of wheels) {
    const slot = slotAt(wheel, values[wheel.attribute.key]?.value ?? 0);
    if (!slot?.colour) return undefined;
    light = through(light, slot.colour);
  }
  return light;
}

const through = (light: RgbPercent, filter: RgbPercent) =>
  atFull({
    red: (light.red * filter.red) / 100,
    green: (light.green * filter.green) / 100,
    blue: (light.blue * filter.blue) / 100,
  });

function mixColour(keys: readonly string[], { red, green, blue }: RgbPercent): Map<string, number> {
  const filters = { cyan: 100 - red, magenta: 100 - green, yellow: 100 - blue };
  const mix: Record<string, number> = { red, green, blue, ...filters, white: Math.min(red, green, blue) };
  return new Map(keys.map((key) => [key, mix[key] ?? 0]));
}

function mixedColour(values: Values): RgbPercent | undefined {
  if (rgbKeys.every((key) => ownValue(values, key))) return atFull(lightOf(values, furtherEmitters));
  const [cyan = 0, magenta = 0, yellow] = cmyKeys.flatMap((key) => ownValue(values, key)?.value ?? []);
  return yellow === undefined ? undefined : atFull(cmyToRgbPercent(cyan, magenta, yellow));
}

/** The first wheel takes the colour, and the others open. */
function turnWheels(wheels: readonly Wheel[], light: RgbPercent, values: Values): Map<string, number> {
  const levels = wheels.map((wheel, place): [string, number] => {
    const { attribute, slots } = wheel;
    const wanted = place === 0 ? light : white;
    const missesBy = (slot: Slot | undefined) => (slot?.colour ? colourDistance(slot.colour, wanted) : Infinity);
    // Of a red and a deep red, the one that gives more light.
    const [nearest] = slots.toSorted((a, b) => missesBy(a) - missesBy(b) || b.brightness - a.brightness);
    // What a lamp brings back from an exchange stays as it was recorded: between two slots, or turning.
    const before = ownValue(values, attribute.key)?.value;
    const isThere = before !== undefined && missesBy(slotAt(wheel, before)) === missesBy(nearest);
    return [attribute.key, isThere ? before : chosenPresetValue(attribute, nearest?.value ?? attribute.homeValue)];
  });
  return new Map(levels);
}
