import { dmxValuePercent } from '../fixtures/channel-functions';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import { isLaserType, isShutter, openShutter } from '../gdtf/shutters';
import type { Attribute, Personality } from '../records/fixture-types';
import { strobeFromDmx } from '../visualiser/beam-from-dmx';
import { type LampChannel, type LampStretch, lampChannel } from '../visualiser/lamp-functions';

// What a type has to flash, and to end it. Each maker puts the strobe, its kinds and the open places elsewhere.

type Wanted = [key: string, value: number][];

/** The plainest strobe that the type has, so far from its lowest value to its highest; empty when it can't flash. */
export function strobeOfType(type: Personality, percent: number): Wanted {
  const flashes = shuttersOf(type).flatMap((channel) => {
    const found = flashesOf(channel);
    return found.length > 0 ? [{ attribute: channel.attribute, found }] : [];
  });
  const best = Math.min(...flashes.flatMap(({ found }) => found.map(({ rank }) => rank)));
  return flashes.flatMap(({ attribute, found }) => {
    const plainest = found.filter(({ rank }) => rank === best).map(({ stretch }) => stretch);
    if (plainest.length === 0) return [];
    return [[attribute.key, dmxValuePercent(placeAmong(plainest, percent / 100), attribute)]];
  });
}

/** Each channel that could flash rests, and is open where it can be. A laser that rests behind its shutter goes back there. */
export function strobeOffOfType(type: Personality): Wanted {
  return shuttersOf(type)
    .filter((channel) => flashesOf(channel).length > 0)
    .map((channel) => {
      const { key, homeValue } = channel.attribute;
      return [key, (isLaserType(type) ? undefined : stillValue(channel, 'open')) ?? homeValue];
    });
}

/** Empty when the type has no such place. */
export function shutterOfType(type: Personality, stands: 'open' | 'closed'): Wanted {
  return shuttersOf(type).flatMap((channel) => {
    const { key, gdtf, presets = [] } = channel.attribute;
    const isDescribed = gdtf !== undefined || presets.length > 0;
    if (!isDescribed) return key === 'shutter' ? [[key, stands === 'open' ? 100 : 0]] : [];
    const value = stillValue(channel, stands);
    return value === undefined ? [] : [[key, value]];
  });
}

/** Copies, read by themselves: what other channels must say for one of their functions is left out. */
const shuttersOf = (type: Personality): LampChannel[] =>
  allPersonalityAttributes(type)
    .filter(isShutter)
    .map((own) => {
      const attribute = { ...own };
      return lampChannel(attribute, [attribute]);
    });

/** The lower the rank, the more it is what people call a strobe: first by its name, then by how it flashes. */
function flashesOf({ attribute, functions }: LampChannel): { stretch: LampStretch; rank: number }[] {
  return functions.flatMap(({ name, stretches }) =>
    stretches
      .filter(({ style }) => style && style !== 'open' && style !== 'closed')
      .map((stretch) => {
        const isNamed = /strobe\d*$/.test(name || attribute.key) || stretch.label.includes('strobe');
        return { stretch, rank: (isNamed ? 0 : 2) + (stretch.style === 'strobe' ? 0 : 1) };
      }),
  );
}

/** The raw value at that share of all of them, or the nearest one that lies in one. */
function placeAmong(stretches: readonly LampStretch[], share: number): number {
  const from = Math.min(...stretches.map((stretch) => stretch.from));
  const to = Math.max(...stretches.map((stretch) => stretch.to));
  const aim = from + (to - from) * share;
  const places = stretches.map((stretch) => Math.min(Math.max(aim, stretch.from), stretch.to));
  return places.reduce((best, next) => (Math.abs(next - aim) < Math.abs(best - aim) ? next : best));
}

/** As at home, if it can. */
function stillValue({ attribute, functions }: LampChannel, stands: 'open' | 'closed'): number | undefined {
  const { homeValue } = attribute;
  const ends = functions.flatMap(({ stretches }) => stretches.flatMap(({ from, to }) => [from, to]));
  const values = [
    stands === 'open' ? openShutter(attribute, homeValue) : homeValue,
    ...ends.map((raw) => dmxValuePercent(raw, attribute)),
  ];
  return values.find((value) => styleAt(attribute, value) === stands);
}

const styleAt = (attribute: Attribute, value: number) => strobeFromDmx([attribute], () => value).style;
