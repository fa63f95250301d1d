import { mapUnchanged, memoised, withFields } from '../core/identity';
import type { Attribute, AttributePreset, Personality, Segment } from '../records/fixture-types';
import { channelList, dmxToPercent, highestDmx, percentToDmx } from './channels';
import { isDimmer, isOfLaser } from './dimmers';

/** Goes with the light of its look: a strobe that stayed behind would flash on all evening. */
export const isShutter = ({ group, gdtf }: Attribute): boolean =>
  group === 'shutter' || /^shutter\d*$/i.test(gdtf?.attributeName ?? '');

const setsOf = ({ gdtf }: Attribute) => (gdtf?.channelFunctions ?? [gdtf]).flatMap((own) => own?.channelSets ?? []);

const placeAt = (places: readonly AttributePreset[], value: number) =>
  places.toSorted((a, b) => a.value - b.value).findLast((place) => place.value <= value);

const isClosed = (label = '') => /clos|off$|black ?out/i.test(label);

/** Where the light gets through: at that value, or where a shutter opens that would be closed there. */
export function openShutter(attribute: Attribute, value: number): number {
  if (!isShutter(attribute)) return value;
  const sets = setsOf(attribute);
  if (!isClosed(placeAt(sets, value)?.label)) return value;
  return sets.find(({ label }) => /open/i.test(label))?.value ?? attribute.highlightValue ?? value;
}

/**
 * What a shutter does from each of these values on: it is closed or open, or flashes in the way of that function of its
 * channel.
 */
const statesOf = memoised((attribute: Attribute): { from: number; state: string }[] => {
  const { gdtf, presets = [] } = attribute;
  const functions = gdtf?.channelFunctions ?? [];
  const highest = highestDmx(channelList(attribute));
  const starts = functions.map(({ dmxFrom }) => dmxToPercent(dmxFrom, highest));
  const values = [0, ...starts, ...[...setsOf(attribute), ...presets].map(({ value }) => value)];
  return [...new Set(values)]
    .sort((a, b) => a - b)
    .map((from) => {
      const raw = percentToDmx(from, highest);
      const place = functions.findIndex(({ dmxFrom, dmxTo }) => raw >= dmxFrom && raw <= dmxTo);
      const { label = '' } = placeAt((functions[place] ?? gdtf)?.channelSets ?? presets, from) ?? {};
      const stands = !/puls|ramp/i.test(label) && (isClosed(label) ? 'closed' : /open/i.test(label) && 'open');
      return { from, state: `${stands || 'flashes'} ${place}` };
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
  if (from === to || !isShutter(attribute)) return undefined;
  const after = stateAt(attribute, to);
  if (stateAt(attribute, from) === after) return undefined;
  return after.startsWith('closed') ? 'last' : 'first';
}

/**
 * Many files rest a lamp behind a closed shutter, where no dimmer can light it. Here such a shutter is open at home if the
 * dimmer keeps the lamp dark. Lasers stay behind theirs, and a home that somebody has set stays as well.
 */
export function restOpen(type: Personality): Personality {
  const { attributes, segments = [], model } = type;
  if (/\blaser/i.test(model)) return type;
  const isMasterOf = (cell: Segment) => (own: Attribute) => own.channel === cell.masterDimmerChannel;
  const lightOf = (cell: Segment) => [...cell.attributes, ...attributes.filter(isMasterOf(cell))];
  const open = (own: Attribute[], lights: () => readonly Attribute[][]) =>
    mapUnchanged(own, (attribute) => {
      const { defaultValue, homeValue } = attribute;
      const value = homeValue === defaultValue ? openShutter(attribute, homeValue) : homeValue;
      if (value === homeValue || !lights().every((light) => isDimmedOut(light, attribute))) return attribute;
      return { ...attribute, homeValue: value };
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
