import type { RgbPercent } from '../core/colour';
import { clampPercent } from '../core/numbers';
import type { DmxFrame } from '../engine/records';
import { colourMixingKeys, subtractiveColourKeys } from '../fixtures/attributes';
import { channelFunctionDmxRange } from '../fixtures/channel-functions';
import type { Attribute, Personality } from '../fixtures/records';
import { dmxBreakOf } from '../fixtures/shared-channels';
import {
  applyColourTemperatureTint,
  type ColourTemperatureFilter,
  classifyColourTemperature,
} from '../palettes/colour-temperature';
import { fixtureBreakAddress } from '../patch/break-address';
import type { Fixture } from '../patch/records';
import type { Show } from '../show/records';
import { fixturePersonality } from '../show/show-index';
import {
  colouredSlots,
  colourFromDmx,
  intensityFromDmx,
  isCalledMaster,
  type ReadPercent,
} from '../visualiser/light-from-dmx';

/** What a lamp looks like. */
export interface DisplayColour {
  /** "rgb(...)" as it shines. */
  css: string;
  /** The same as if it were at full. */
  colour: string;
  /** 0 to 100. */
  intensity: number;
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
  return describe([new LampLight(attributes, fallback, masterDimmerChannel).read(read)]);
}

/** What the lamp of a fixture does on the wire, grand master and blackout included; over all cells when it has some. */
export function computeFixtureDisplayColour(
  show: Show,
  frames: ReadonlyMap<number, DmxFrame>,
  fixture: Fixture,
): DisplayColour {
  const read = (attribute: Attribute) => {
    const start = attribute.channel > 0 ? fixtureBreakAddress(fixture, dmxBreakOf(attribute)) : undefined;
    const level = start && frames.get(start.universe)?.channels[start.address + attribute.channel - 2];
    return level === undefined ? attribute.homeValue : (level / 255) * 100;
  };
  return describe(lampLights(fixturePersonality(show, fixture)).map((light) => light.read(read)));
}

const known = new WeakMap<Personality, readonly LampLight[]>();

/** The light of each cell, or the one light of a fixture without cells; worked out once for each fixture type. */
export function lampLights(personality: Personality): readonly LampLight[] {
  let lights = known.get(personality);
  if (!lights) {
    const { attributes, segments = [] } = personality;
    const cells = segments.map((cell) => new LampLight(cell.attributes, attributes, cell.masterDimmerChannel));
    lights = cells.length > 0 ? cells : [new LampLight(attributes)];
    known.set(personality, lights);
  }
  return lights;
}

/**
 * The colour and brightness of a fixture, or of one cell, which falls back on what its fixture has for all cells. It is
 * filled anew by every reading, so that thousands of lamps can change in every frame.
 */
export class LampLight implements RgbPercent {
  /** Percent, dimmers included. */
  red = 0;
  green = 0;
  blue = 0;
  intensity = 0;
  private readonly dimmers: readonly Attribute[];
  private readonly masters: ReadonlySet<Attribute>;
  private readonly isMaster = (attribute: Attribute) => this.masters.has(attribute);
  private readonly mixing: ReturnType<typeof mixingAttributes> | undefined;
  private readonly isSubtractive: boolean;
  private readonly filters: readonly Filter[];
  private readonly wheels: readonly Attribute[];
  private readonly sharedWheels: readonly Attribute[];

  constructor(
    own: readonly Attribute[],
    shared: readonly Attribute[] = noAttributes,
    masterDimmerChannel?: number | null,
  ) {
    const ownDimmers = own.filter(isDimmer);
    const sharedDimmers = shared.filter(isDimmer);
    const isOwn = ({ channel }: Attribute) => ownDimmers.some((dimmer) => dimmer.channel === channel);
    this.dimmers = [...ownDimmers, ...sharedDimmers.filter((dimmer) => !isOwn(dimmer))];
    this.masters = new Set(this.dimmers.filter(masterDimmerTest(sharedDimmers, masterDimmerChannel)));
    const mixing = [own, shared].find((list) => list.some(({ key }) => colourMixingKeys.has(key)));
    this.mixing = mixing && mixingAttributes(mixing);
    this.isSubtractive = mixing?.some(({ key }) => subtractiveColourKeys.has(key)) ?? false;
    const ownFilters = own.flatMap(findFilter);
    const kinds = new Set(ownFilters.map(({ kind }) => kind));
    this.filters = [...ownFilters, ...shared.flatMap(findFilter).filter(({ kind }) => !kinds.has(kind))];
    this.wheels = own.filter((attribute) => colouredSlots(attribute).length > 0);
    this.sharedWheels = shared.filter((attribute) => colouredSlots(attribute).length > 0);
  }

  /** What it is read from. */
  get attributes(): Attribute[] {
    const filters = this.filters.map(({ attribute }) => attribute);
    const mixing = Object.values(this.mixing ?? {}).filter((attribute) => attribute !== undefined);
    return [...this.dimmers, ...mixing, ...filters, ...this.wheels, ...this.sharedWheels];
  }

  read(read: ReadPercent): this {
    const factor = this.dimmers.length > 0 ? intensityFromDmx(this.dimmers, read, this.isMaster) / 100 : 1;
    const wheel = colourFromDmx(this.wheels, read) ?? colourFromDmx(this.sharedWheels, read);
    if (this.mixing) this.mix(this.mixing, read);
    else this.set(100, 100, 100);
    if (wheel) {
      const isLeftToTheWheel = !this.isSubtractive && this.red + this.green + this.blue === 0;
      if (isLeftToTheWheel) this.set(100, 100, 100);
      this.set((this.red * wheel.red) / 100, (this.green * wheel.green) / 100, (this.blue * wheel.blue) / 100);
    }
    this.set(this.red * factor, this.green * factor, this.blue * factor);
    for (const filter of this.filters) {
      filter.value = read(filter.attribute);
      if (filter.value <= filter.min) continue;
      const { red, green, blue } = applyColourTemperatureTint(this, [filter]);
      this.set(red, green, blue);
    }
    const largest = Math.max(this.red, this.green, this.blue);
    const scale = largest > 100 ? 100 / largest : 1;
    this.set(this.red * scale, this.green * scale, this.blue * scale);
    this.intensity = this.dimmers.length > 0 ? factor * 100 : Math.min(100, largest);
    return this;
  }

  private mix(mixing: ReturnType<typeof mixingAttributes>, read: ReadPercent): void {
    const white = levelOf(mixing.white, read);
    const amber = levelOf(mixing.amber, read);
    const uv = levelOf(mixing.uv, read);
    const isSubtractive = this.isSubtractive;
    const red = isSubtractive ? 100 - levelOf(mixing.cyan, read) : levelOf(mixing.red, read);
    const green = isSubtractive ? 100 - levelOf(mixing.magenta, read) : levelOf(mixing.green, read);
    const blue = isSubtractive ? 100 - levelOf(mixing.yellow, read) : levelOf(mixing.blue, read);
    this.set(red + white + amber + 0.35 * uv, green + white + 0.55 * amber, blue + white + uv);
  }

  private set(red: number, green: number, blue: number): void {
    this.red = red;
    this.green = green;
    this.blue = blue;
  }
}

const levelOf = (attribute: Attribute | undefined, read: ReadPercent) => (attribute ? read(attribute) : 0);

function mixingAttributes(attributes: readonly Attribute[]) {
  const find = (wanted: string) => attributes.findLast(({ key }) => key === wanted);
  return {
    ...{ red: find('red'), green: find('green'), blue: find('blue') },
    ...{ cyan: find('cyan'), magenta: find('magenta'), yellow: find('yellow') },
    ...{ white: find('white'), amber: find('amber'), uv: find('uv') },
  };
}

interface Filter extends ColourTemperatureFilter {
  attribute: Attribute;
}

function findFilter(attribute: Attribute): Filter[] {
  const kind = classifyColourTemperature(attribute);
  return kind ? [{ kind, attribute, value: 0, ...attributeRange(attribute) }] : [];
}

const isDimmer = ({ group, channel }: Attribute) => group === 'intensity' && channel > 0;

/** Without a choice of its own, a cell is dimmed by what all cells share, and a fixture by what is called a master. */
function masterDimmerTest(shared: readonly Attribute[], channel: number | null | undefined) {
  if (channel === null) return () => false;
  if (channel !== undefined) return (attribute: Attribute) => attribute.channel === channel;
  return shared.length > 0 ? (attribute: Attribute) => shared.includes(attribute) : isCalledMaster;
}

/** The mean of all cells. */
function describe(lights: readonly LampLight[]): DisplayColour {
  const mean = (key: 'red' | 'green' | 'blue' | 'intensity') =>
    lights.reduce((sum, light) => sum + light[key], 0) / lights.length;
  const [red, green, blue, intensity] = [mean('red'), mean('green'), mean('blue'), mean('intensity')];
  const css = (factor: number) =>
    `rgb(${[red, green, blue].map((channel) => Math.round(clampPercent(channel * factor) * 2.55)).join(', ')})`;
  const full = Math.min(100 / intensity, 100 / Math.max(red, green, blue));
  return { css: css(1), colour: css(Number.isFinite(full) ? full : 1), intensity: Math.round(intensity) };
}
