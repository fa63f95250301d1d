import { cmyToRgbPercent, type RgbPercent } from '../core/colour';
import { clampPercent } from '../core/numbers';
import type { DmxFrame } from '../engine/records';
import { colourMixingKeys, subtractiveColourKeys } from '../fixtures/attributes';
import { channelFunctionDmxRange } from '../fixtures/channel-functions';
import type { Attribute } from '../fixtures/records';
import { dmxBreakOf } from '../fixtures/shared-channels';
import {
  applyColourTemperatureTint,
  type ColourTemperatureKind,
  classifyColourTemperature,
} from '../palettes/colour-temperature';
import { fixtureBreakAddress } from '../patch/break-address';
import type { Fixture } from '../patch/records';
import type { Show } from '../show/records';
import { fixturePersonality } from '../show/show-index';
import { colourFromDmx, intensityFromDmx, type ReadPercent } from '../visualiser/light-from-dmx';

/** What a lamp looks like. */
export interface DisplayColour {
  /** "rgb(...)" as it shines. */
  css: string;
  /** The same as if it were at full. */
  colour: string;
  /** 0 to 100. */
  intensity: number;
}

interface Filter {
  kind: ColourTemperatureKind;
  attribute: Attribute;
  min: number;
  max: number;
}

interface Roles {
  mixing: ReadonlyMap<string, Attribute>;
  filters: readonly Filter[];
  dimmers: readonly Attribute[];
}

const roles = new WeakMap<readonly Attribute[], Roles>();

/** Which attributes make the light, worked out once for each fixture type. */
function rolesOf(attributes: readonly Attribute[]): Roles {
  let found = roles.get(attributes);
  if (!found) {
    const filters = attributes.flatMap((attribute) => {
      const kind = classifyColourTemperature(attribute);
      return kind ? [{ kind, attribute, ...attributeRange(attribute) }] : [];
    });
    found = {
      mixing: new Map(attributes.filter(({ key }) => colourMixingKeys.has(key)).map((own) => [own.key, own])),
      filters,
      dimmers: attributes.filter(({ group, channel }) => group === 'intensity' && channel > 0),
    };
    roles.set(attributes, found);
  }
  return found;
}

/** In percent: the part of the channel that belongs to the attribute. */
export function attributeRange(attribute: Attribute): { min: number; max: number } {
  const { dmxFrom, dmxTo } = attribute.gdtf ?? {};
  if (dmxFrom === undefined || dmxTo === undefined) return { min: attribute.min, max: attribute.max };
  return channelFunctionDmxRange(attribute, { dmxFrom, dmxTo });
}

const noAttributes: readonly Attribute[] = [];

/** The light of a fixture or of one cell, which falls back on what its fixture has for all cells. */
export function computeDisplayColour(
  read: ReadPercent,
  attributes: readonly Attribute[],
  fallback: readonly Attribute[] = noAttributes,
  masterDimmerChannel?: number | null,
): DisplayColour {
  return describe([lightOf(read, attributes, fallback, masterDimmerChannel)]);
}

/** What the lamp of a fixture does on the wire, grand master and blackout included; over all cells when it has some. */
export function computeFixtureDisplayColour(
  show: Show,
  frames: ReadonlyMap<number, DmxFrame>,
  fixture: Fixture,
): DisplayColour {
  const { attributes, segments = [] } = fixturePersonality(show, fixture);
  const read = (attribute: Attribute) => {
    const start = attribute.channel > 0 ? fixtureBreakAddress(fixture, dmxBreakOf(attribute)) : undefined;
    const level = start && frames.get(start.universe)?.channels[start.address + attribute.channel - 2];
    return level === undefined ? attribute.homeValue : (level / 255) * 100;
  };
  if (segments.length === 0) return computeDisplayColour(read, attributes);
  return describe(segments.map((cell) => lightOf(read, cell.attributes, attributes, cell.masterDimmerChannel)));
}

interface Light extends RgbPercent {
  intensity: number;
}

function lightOf(
  read: ReadPercent,
  attributes: readonly Attribute[],
  fallback: readonly Attribute[],
  masterDimmerChannel?: number | null,
): Light {
  const own = rolesOf(attributes);
  const shared = rolesOf(fallback);
  const dimmers = [
    ...own.dimmers,
    ...shared.dimmers.filter(({ channel }) => !own.dimmers.some((dimmer) => dimmer.channel === channel)),
  ];
  const isMaster = masterDimmerTest(shared, masterDimmerChannel);
  const factor = dimmers.length > 0 ? intensityFromDmx(dimmers, read, isMaster) / 100 : 1;

  const { mixing } = own.mixing.size > 0 ? own : shared;
  const kinds = new Set(own.filters.map(({ kind }) => kind));
  const filters = [...own.filters, ...shared.filters.filter(({ kind }) => !kinds.has(kind))];
  const wheel = colourFromDmx(attributes, read) ?? colourFromDmx(fallback, read);
  const mixed = mixing.size > 0 ? mixLight(mixing, read) : openWhite;
  const isLeftToTheWheel = wheel && !isSubtractive(mixing) && mixed.red + mixed.green + mixed.blue === 0;
  const seen = throughFilter(isLeftToTheWheel ? openWhite : mixed, wheel ?? openWhite);
  const { red, green, blue } = applyColourTemperatureTint(
    { red: seen.red * factor, green: seen.green * factor, blue: seen.blue * factor },
    filters.map(({ attribute, ...filter }) => ({ ...filter, value: read(attribute) })),
  );
  const largest = Math.max(red, green, blue);
  const scale = largest > 100 ? 100 / largest : 1;
  const intensity = dimmers.length > 0 ? factor * 100 : Math.min(100, largest);
  return { red: red * scale, green: green * scale, blue: blue * scale, intensity };
}

const openWhite: RgbPercent = { red: 100, green: 100, blue: 100 };

const isSubtractive = (mixing: ReadonlyMap<string, Attribute>) =>
  [...subtractiveColourKeys].some((key) => mixing.has(key));

function mixLight(mixing: ReadonlyMap<string, Attribute>, read: ReadPercent): RgbPercent {
  const level = (key: string) => {
    const attribute = mixing.get(key);
    return attribute ? read(attribute) : 0;
  };
  const [white, amber, uv] = [level('white'), level('amber'), level('uv')];
  const base = isSubtractive(mixing)
    ? cmyToRgbPercent(level('cyan'), level('magenta'), level('yellow'))
    : { red: level('red'), green: level('green'), blue: level('blue') };
  return {
    red: base.red + white + amber + 0.35 * uv,
    green: base.green + white + 0.55 * amber,
    blue: base.blue + white + uv,
  };
}

const throughFilter = (light: RgbPercent, filter: RgbPercent): RgbPercent => ({
  red: (light.red * filter.red) / 100,
  green: (light.green * filter.green) / 100,
  blue: (light.blue * filter.blue) / 100,
});

/** Without a choice of its own, a cell is dimmed by what all cells share, and a fixture by what is called a master. */
function masterDimmerTest({ dimmers: shared }: Roles, channel: number | null | undefined) {
  if (channel === null) return () => false;
  if (channel !== undefined) return (attribute: Attribute) => attribute.channel === channel;
  return shared.length > 0 ? (attribute: Attribute) => shared.includes(attribute) : undefined;
}

/** The mean of all cells. */
function describe(lights: readonly Light[]): DisplayColour {
  const mean = (key: keyof Light) => lights.reduce((sum, light) => sum + light[key], 0) / lights.length;
  const [red, green, blue, intensity] = [mean('red'), mean('green'), mean('blue'), mean('intensity')];
  const css = (factor: number) =>
    `rgb(${[red, green, blue].map((channel) => Math.round(clampPercent(channel * factor) * 2.55)).join(', ')})`;
  const full = Math.min(100 / intensity, 100 / Math.max(red, green, blue));
  return { css: css(1), colour: css(Number.isFinite(full) ? full : 1), intensity: Math.round(intensity) };
}
