import { mapUnchanged, memoised, withFields } from '../core/identity';
import type { Attribute, AttributePreset, Personality, Segment } from '../records/fixture-types';
import { channelList, dmxToPercent, highestDmx, percentToDmx } from './channels';
import { isDimmer, isOfLaser } from './dimmers';

/** Of a function that opens, closes or flashes, and not of how fast or how long another one does. */
const isShutterName = (name = '') => /^(shutter\d*(strobe\w*)?|strobe(frequency|mode\w*)?)$/i.test(name);

export function isShutter(attribute: Attribute): boolean {
  const { group, gdtf } = attribute;
  const functions = [gdtf, ...(gdtf?.channelFunctions ?? [])];
  return group === 'shutter' || (functions.some((own) => isShutterName(own?.attributeName)) && !isDimmer(attribute));
}

const placesOf = ({ gdtf }: Attribute) =>
  (gdtf?.channelFunctions ?? [gdtf]).flatMap((own) =>
    (own?.channelSets ?? []).map((set) => ({ ...set, stands: standsAt(set.label, own?.attributeName) })),
  );

const placeAt = <Place extends AttributePreset>(places: readonly Place[], value: number) =>
  places.toSorted((a, b) => a.value - b.value).findLast((place) => place.value <= value);

/** Nothing where it flashes. "Off" closes a shutter, and ends a strobe. */
function standsAt(label = '', functionName = ''): 'open' | 'closed' | undefined {
  if (/puls|ramp/i.test(label)) return undefined;
  const isOff = /off$/i.test(label);
  if (/clos|black ?out/i.test(label) || (isOff && !/strobe/i.test(functionName + label))) return 'closed';
  return isOff || /open/i.test(label) ? 'open' : undefined;
}

const isFlashing = (text = '') => /\b(strob|flash|puls|random)/i.test(text);
const isWithout = (label = '') => /^no (strobe|function|effect)/i.test(label);

/** What opens, closes or flashes by itself, whatever other channels say. */
const ownFunctions = ({ gdtf }: Attribute) =>
  (gdtf?.channelFunctions ?? [gdtf]).flatMap((own) =>
    own && !own.modeMaster && isShutterName(own.attributeName) ? [own] : [],
  );

const rawAt = (attribute: Attribute, value: number) => percentToDmx(value, highestDmx(channelList(attribute)));

function ownFunctionAt(attribute: Attribute, value: number) {
  const raw = rawAt(attribute, value);
  return ownFunctions(attribute).find(({ dmxFrom = 0, dmxTo = Infinity }) => raw >= dmxFrom && raw <= dmxTo);
}

function flashesAt(attribute: Attribute, value: number): boolean {
  const own = ownFunctionAt(attribute, value);
  const label = placeAt(own?.channelSets ?? [], value)?.label;
  if (!own || isWithout(label) || standsAt(label, own.attributeName)) return false;
  // A strobe without names stands still at 0.
  if (!label && rawAt(attribute, value) === 0) return false;
  return isFlashing(label) || /strobe/i.test(own.attributeName ?? '');
}

/** Where a channel that can flash lets the light through. Beside a strobe, a shutter without names is open at its upper end. */
function stillPlace(attribute: Attribute): number | undefined {
  const functions = ownFunctions(attribute);
  const named = functions
    .flatMap(({ channelSets = [], attributeName }) => channelSets.map((set) => ({ ...set, attributeName })))
    .find(({ label, attributeName }) => isWithout(label) || standsAt(label, attributeName) === 'open');
  if (named) return named.value;
  const plain = functions.find(({ attributeName = '', functionName = '', channelSets = [], physicalTo }) => {
    // Many are named after their channel: "Shutter1Strobe 1".
    const isNamed =
      channelSets.some(({ label }) => label) || (isFlashing(functionName) && !/^shutter/i.test(functionName));
    return /^shutter\d*$/i.test(attributeName) && !isNamed && standsAt(functionName) !== 'closed' && physicalTo !== 0;
  });
  return plain?.dmxTo === undefined ? undefined : dmxToPercent(plain.dmxTo, highestDmx(channelList(attribute)));
}

/** Where the light gets through: at that value, or where a shutter opens that would be closed or flash there. */
export function openShutter(attribute: Attribute, value: number): number {
  if (!isShutter(attribute)) return value;
  if (flashesAt(attribute, value)) return stillPlace(attribute) ?? value;
  const places = placesOf(attribute);
  if (placeAt(places, value)?.stands !== 'closed') return value;
  return places.find(({ stands }) => stands === 'open')?.value ?? attribute.highlightValue ?? value;
}

/**
 * Where the shutter of another lamp is open or closed like this one: at home, if it can. Nothing where this one flashes, and
 * no laser that rests behind its shutter comes out.
 */
export function sameShutter(own: Attribute, value: number, other: Attribute): number | undefined {
  const stands = placeAt(placesOf(own), value)?.stands;
  if (!stands) return undefined;
  const places = placesOf(other);
  if (placeAt(places, other.homeValue)?.stands === stands) return other.homeValue;
  return stands === 'closed' ? places.find((place) => place.stands === stands)?.value : undefined;
}

/**
 * The value at which the shutter of another lamp does the same. Nothing where it can't: a strobe of one maker lies where
 * another one's shutter is closed.
 */
export function lentShutter(own: Attribute, value: number, other: Attribute): number | undefined {
  if (!own.gdtf || !other.gdtf) return value;
  const [flash, same] = [own, other].map(
    (shutter) => flashesAt(shutter, value) && ownFunctionAt(shutter, value)?.attributeName,
  );
  return flash && flash === same ? value : sameShutter(own, value, other);
}

/** Where Reset brings an attribute. A shutter that the desk keeps open at home must not put the lamp out. */
export const resetValue = (attribute: Attribute): number =>
  isShutter(attribute) ? attribute.homeValue : attribute.defaultValue;

/**
 * What a shutter does from each of these values on: it is closed or open, or flashes in the way of that function of its
 * channel.
 */
const statesOf = memoised((attribute: Attribute): { from: number; state: string }[] => {
  if (!isShutter(attribute)) return [];
  const { gdtf, presets = [] } = attribute;
  const functions = gdtf?.channelFunctions ?? [];
  const highest = highestDmx(channelList(attribute));
  const starts = functions.map(({ dmxFrom }) => dmxToPercent(dmxFrom, highest));
  const values = [0, ...starts, ...[...placesOf(attribute), ...presets].map(({ value }) => value)];
  return [...new Set(values)]
    .sort((a, b) => a - b)
    .map((from) => {
      const raw = percentToDmx(from, highest);
      const place = functions.findIndex(({ dmxFrom, dmxTo }) => raw >= dmxFrom && raw <= dmxTo);
      const own = functions[place] ?? gdtf;
      const stands = standsAt(placeAt(own?.channelSets ?? presets, from)?.label, own?.attributeName);
      return { from, state: `${stands ?? 'flashes'} ${place}` };
    });
});

const stateAt = (attribute: Attribute, value: number) =>
  statesOf(attribute).findLast(({ from }) => from <= value)?.state ?? '';

/** When a value goes over that has nothing between its old place and its new one: as a fade begins, or as it ends. */
export type Turn = 'first' | 'last';

/**
 * When a shutter goes over that has nothing to show on its way, as other strobes lie there: it opens or flashes as the fade
 * begins, and closes as that ends, when the light has gone. A strobe that only gets faster or slower fades.
 */
export function shutterTurn(attribute: Attribute, from: number, to: number): Turn | undefined {
  if (from === to) return undefined;
  const after = stateAt(attribute, to);
  if (stateAt(attribute, from) === after) return undefined;
  return after.startsWith('closed') ? 'last' : 'first';
}

export const isLaserType = ({ model }: Personality): boolean => /\blaser/i.test(model);

/**
 * Many files rest a lamp behind a closed shutter, where no dimmer can light it. Here such a shutter is open at home if the
 * dimmer keeps the lamp dark, and one that would flash stands still. Lasers stay behind theirs, and a home that somebody has
 * set stays as well.
 */
export function restOpen(type: Personality): Personality {
  const { attributes, segments = [] } = type;
  if (isLaserType(type)) return type;
  const isMasterOf = (cell: Segment) => (own: Attribute) => own.channel === cell.masterDimmerChannel;
  const lightOf = (cell: Segment) => [...cell.attributes, ...attributes.filter(isMasterOf(cell))];
  const open = (own: Attribute[], lights: () => readonly Attribute[][]) =>
    mapUnchanged(own, (attribute) => {
      const { defaultValue, homeValue } = attribute;
      const value = homeValue === defaultValue ? openShutter(attribute, homeValue) : homeValue;
      if (value === homeValue) return attribute;
      const mayOpen = flashesAt(attribute, homeValue)
        ? !isOfLaser(attribute)
        : lights().every((light) => isDimmedOut(light, attribute));
      return mayOpen ? { ...attribute, homeValue: value } : attribute;
    });
  const isWhole = segments.length === 0 || attributes.some(isDimmer);
  return withFields(type, {
    attributes: open(attributes, () => (isWhole ? [attributes] : segments.map(lightOf))),
    segments:
      type.segments &&
      mapUnchanged(segments, (cell) => withFields(cell, { attributes: open(cell.attributes, () => [lightOf(cell)]) })),
  });
}

/** At rest, by the dimmers of the part that the shutter belongs to, or else by all. */
function isDimmedOut(light: readonly Attribute[], { gdtf }: Attribute): boolean {
  const dimmers = light.filter(isDimmer);
  const beside = dimmers.filter((dimmer) => dimmer.gdtf?.geometry === gdtf?.geometry);
  const own = beside.length > 0 ? beside : dimmers;
  return own.length > 0 && own.every((dimmer) => dimmer.homeValue === 0 && !isOfLaser(dimmer));
}
