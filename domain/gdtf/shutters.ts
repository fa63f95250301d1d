import { mapUnchanged, withFields } from '../core/identity';
import type { Attribute, Personality, Segment } from '../records/fixture-types';
import { isDimmer, isOfLaser } from './dimmers';

/** Goes with the light of its look: a strobe that stayed behind would flash on all evening. */
export const isShutter = ({ group, gdtf }: Attribute): boolean =>
  group === 'shutter' || /^shutter\d*$/i.test(gdtf?.attributeName ?? '');

/** Where the light gets through: at that value, or where a shutter opens that would be closed there. */
export function openShutter(attribute: Attribute, value: number): number {
  const { gdtf, highlightValue } = attribute;
  if (!isShutter(attribute)) return value;
  const sets = (gdtf?.channelFunctions ?? [gdtf]).flatMap((own) => own?.channelSets ?? []);
  const current = sets.toSorted((a, b) => a.value - b.value).findLast((set) => set.value <= value);
  if (!/clos|off$|black ?out/i.test(current?.label ?? '')) return value;
  return sets.find(({ label }) => /open/i.test(label))?.value ?? highlightValue ?? value;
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
