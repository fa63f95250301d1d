import { type RgbPercent, rgbToHsv } from '../core/colour';
import {
  applyColourTemperatureTint,
  type ColourTemperatureFilter,
  type ColourTemperatureKind,
  colourTemperatureOfName,
} from '../core/colour-temperature';
import { meanOf } from '../core/numbers';
import type { CueValues } from '../records/cues';

/** The mean of each attribute over all targets that have it. */
export function averageValues(values: CueValues): Map<string, number> {
  const sums = new Map<string, { total: number; count: number }>();
  for (const target of Object.values(values)) {
    for (const [key, { value }] of Object.entries(target)) {
      const sum = sums.get(key) ?? { total: 0, count: 0 };
      sum.total += value;
      sum.count += 1;
      sums.set(key, sum);
    }
  }
  return new Map([...sums].map(([key, { total, count }]) => [key, total / count]));
}

interface Mix {
  /** All emitters together, which may be more than 100 %. */
  light: RgbPercent;
  filters: readonly ColourTemperatureFilter[];
  amber: number;
  uv: number;
  /** How far the filters are in. */
  cto: number;
  ctb: number;
}

function mixOf(values: CueValues): Mix {
  const averages = averageValues(values);
  const has = (...keys: string[]) => keys.some((key) => averages.has(key));
  const average = (key: string) => averages.get(key) ?? 0;
  const filterOf = (kind: ColourTemperatureKind) => {
    const found = [...averages].filter(([key]) => colourTemperatureOfName(key) === kind).map(([, value]) => value);
    return found.length > 0 ? meanOf(found) : undefined;
  };
  const [cto, ctb, white, amber, uv] = [
    filterOf('cto'),
    filterOf('ctb'),
    average('white'),
    average('amber'),
    average('uv'),
  ];

  const isAdditive = has('red', 'green', 'blue');
  const isSubtractive = has('cyan', 'magenta', 'yellow');
  const base = (additive: string, subtractive: string) => {
    if (isAdditive) return average(additive);
    if (isSubtractive) return 100 - average(subtractive);
    return cto === undefined && ctb === undefined ? white : 100;
  };
  const light = {
    red: base('red', 'cyan') + white + 0.85 * amber,
    green: base('green', 'magenta') + white + 0.55 * amber,
    blue: base('blue', 'yellow') + white + 0.65 * uv,
  };
  const filters: ColourTemperatureFilter[] = [
    { kind: 'cto', value: cto ?? 0, min: 0, max: 100 },
    { kind: 'ctb', value: ctb ?? 0, min: 0, max: 100 },
  ];
  return { light, filters, amber, uv, cto: cto ?? 0, ctb: ctb ?? 0 };
}

/** The colour that a palette makes, over all its fixtures: as their tiles show it. */
export function computePaletteColour(values: CueValues): RgbPercent {
  const { light, filters } = mixOf(values);
  const seen = applyColourTemperatureTint(light, filters);
  const scale = 100 / Math.max(100, seen.red, seen.green, seen.blue);
  return eachChannel(seen, (channel) => channel * scale);
}

const eachChannel = ({ red, green, blue }: RgbPercent, change: (channel: number) => number): RgbPercent => ({
  red: change(red),
  green: change(green),
  blue: change(blue),
});

/** In degrees of hue: up to here it is called so. */
const hueNames: readonly (readonly [number, string])[] = [
  [12, 'Red'],
  [28, 'Orange'],
  [48, 'Yellow'],
  [82, 'Yellow Green'],
  [155, 'Green'],
  [185, 'Cyan'],
  [210, 'Teal'],
  [252, 'Blue'],
  [285, 'Purple'],
  [318, 'Pink Purple'],
  [338, 'Magenta'],
  [345, 'Pink'],
  [361, 'Red'],
];

const greyNames = ['Black', 'White', 'Warm White', 'Cool White', 'Grey', 'Dark Grey', 'Amber', 'UV'];

/** The name of a palette whose lamps have different ones. */
export const severalColours = 'Mixed';

/** Every name that a palette gets by its colour. */
export const paletteColourNames: ReadonlySet<string> = new Set([
  ...greyNames,
  ...hueNames.map(([, name]) => name),
  severalColours,
]);

export function namePaletteColour(values: CueValues): string {
  const { light, filters, amber, uv, cto, ctb } = mixOf(values);
  // A name goes by what each channel reaches: white with a little amber is still a white.
  const reached = eachChannel(light, (channel) => Math.min(100, channel));
  const { red, green, blue } = applyColourTemperatureTint(reached, filters);
  const { hue, saturation, brightness } = rgbToHsv(red, green, blue);
  if (brightness < 5) return 'Black';
  if (saturation < 12) {
    if (cto > 20 || amber > 20) return 'Warm White';
    if (ctb > 20 || blue > red + 12) return 'Cool White';
    if (brightness > 78) return 'White';
    return brightness > 38 ? 'Grey' : 'Dark Grey';
  }
  if (uv > 45 && blue >= red && blue >= green) return 'UV';
  const name = hueNames.find(([end]) => hue < end)?.[1] ?? 'Red';
  return name === 'Orange' && amber > 55 ? 'Amber' : name;
}
