import type { Attribute } from '../records/fixture-types';
import type { RgbPercent } from './colour';
import { clampNumber } from './numbers';

/** A filter that makes the white of a lamp warmer (CTO) or colder (CTB). */
export type ColourTemperatureKind = 'cto' | 'ctb';

export interface ColourTemperatureFilter {
  kind: ColourTemperatureKind;
  value: number;
  min: number;
  max: number;
}

const tints: Readonly<Record<ColourTemperatureKind, RgbPercent>> = {
  cto: { red: 1, green: 0.74, blue: 0.34 },
  ctb: { red: 0.52, green: 0.76, blue: 1 },
};

export function classifyColourTemperature({ key, name, gdtf }: Attribute): ColourTemperatureKind | undefined {
  const { attributeName, originalName, displayName, functionName } = gdtf ?? {};
  return colourTemperatureOfName([key, name, attributeName, originalName, displayName, functionName].join(''));
}

export function colourTemperatureOfName(name: string): ColourTemperatureKind | undefined {
  const letters = name.toLowerCase().replace(/[^a-z0-9]/g, '');
  if (/ctb|colou?rtemperatureblue/.test(letters)) return 'ctb';
  return /cto|colou?rtemperatureorange/.test(letters) ? 'cto' : undefined;
}

/** Also a channel that goes from cold to warm, whichever of its ends is which. */
export const isColourTemperature = ({ name, gdtf }: Pick<Attribute, 'name' | 'gdtf'>): boolean =>
  /\b(ct[bco]|cct)\b|colou?r.?temp/i.test(`${name} ${gdtf?.attributeName ?? ''}`);

export function applyColourTemperatureTint(
  colour: RgbPercent,
  filters: readonly ColourTemperatureFilter[],
): RgbPercent {
  return filters.reduce((tinted, { kind, value, min, max }) => {
    const strength = max === min ? 0 : clampNumber((value - min) / (max - min), 0, 1);
    const tint = tints[kind];
    const channel = (key: keyof RgbPercent) => tinted[key] * (1 - (1 - tint[key]) * strength);
    return { red: channel('red'), green: channel('green'), blue: channel('blue') };
  }, colour);
}
