import { clampNumber } from '../core/numbers';
import { dmxValuePercent } from '../fixtures/channel-functions';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import { isLaserType, isShutter, openShutter } from '../gdtf/shutters';
import type { Attribute, Personality } from '../records/fixture-types';
import { strobeFromDmx } from '../visualiser/beam-from-dmx';
import { type LampChannel, type LampStretch, lampChannel } from '../visualiser/lamp-functions';
import type { StrobeStyle } from '../visualiser/lamp-output';

// What a type has to flash, and to end it. Each maker puts the strobe, its kinds and the open places elsewhere.

type Wanted = [key: string, value: number][];

/** The plainest strobe that the type has, so far from its slowest to its fastest; empty when it can't flash. */
export const strobeOfType = (type: Personality, percent: number): Wanted => strobe(type, shuttersOf(type), percent);

/** What another one has left flashing or closed on a second channel ends. */
function strobe(type: Personality, shutters: readonly LampChannel[], ...wanted: [number, (readonly StrobeStyle[])?]) {
  const on = flash(shutters, ...wanted);
  return on.length > 0 ? [...new Map([...strobeOffOfType(type), ...on])] : [];
}

/** Only in one of these ways, if any are given: the first that the lamp has. */
function flash(shutters: readonly LampChannel[], percent: number, styles?: readonly StrobeStyle[]): Wanted {
  const all = shutters.map((channel) => ({ channel, found: flashesOf(channel) }));
  const has = (style: StrobeStyle) => all.some(({ found }) => found.some(({ stretch }) => stretch.style === style));
  const wanted = styles?.find(has);
  if (styles && !wanted) return [];
  const best = Math.min(...all.flatMap(({ found }) => found.map(({ rank }) => rank)));
  const isMeant = ({ stretch, rank }: Flash) => (wanted ? stretch.style === wanted : rank === best);
  return all.flatMap(({ channel: { attribute }, found }) => {
    const plainest = found.filter(isMeant).map(({ stretch }) => stretch);
    if (plainest.length === 0) return [];
    const share = isSlowing(attribute, plainest) ? 1 - percent / 100 : percent / 100;
    return [[attribute.key, dmxValuePercent(placeAmong(plainest, share), attribute)]];
  });
}

/** Whether higher values flash slower. Names tell more than figures, which many files leave out. */
function isSlowing(attribute: Attribute, stretches: readonly LampStretch[]): boolean {
  const sorted = stretches.toSorted((a, b) => a.from - b.from);
  const [first, last] = [sorted[0], sorted.at(-1)];
  if (!first || !last) return false;
  const isOnly = (word: RegExp, other: RegExp, { label }: LampStretch) => word.test(label) && !other.test(label);
  if (isOnly(/slow/, /fast/, first) || isOnly(/fast/, /slow/, last)) return false;
  if (isOnly(/fast/, /slow/, first) || isOnly(/slow/, /fast/, last)) return true;
  const speedAt = (raw: number) => strobeFromDmx([attribute], () => dmxValuePercent(raw, attribute)).hz;
  return speedAt(first.from) > speedAt(last.to);
}

const strobePalettes: readonly { name: string; percent: number; styles?: readonly StrobeStyle[] }[] = [
  { name: 'Strobe Slow', percent: 25 },
  { name: 'Strobe Medium', percent: 60 },
  { name: 'Strobe Fast', percent: 100 },
  { name: 'Strobe Random Slow', percent: 25, styles: ['random', 'random-pulse'] },
  { name: 'Strobe Random Fast', percent: 100, styles: ['random', 'random-pulse'] },
  { name: 'Strobe Pulse Slow', percent: 25, styles: ['pulse', 'pulse-open', 'pulse-close'] },
  { name: 'Strobe Pulse Fast', percent: 100, styles: ['pulse', 'pulse-open', 'pulse-close'] },
];

/**
 * The same few for every type, so that one palette flashes a whole rig: makers name each step of a shutter, and its closed
 * place.
 */
export function strobePresets(type: Personality): { name: string; attribute: string; value: number }[] {
  const shutters = shuttersOf(type).filter((channel) => !hasReadyEffects(channel));
  if (flash(shutters, 0).length === 0) return [];
  const presets = (name: string, wanted: Wanted) => wanted.map(([attribute, value]) => ({ name, attribute, value }));
  return [
    ...presets('Strobe Off', strobeOffOfType(type)),
    ...strobePalettes.flatMap(({ name, percent, styles }) => presets(name, strobe(type, shutters, percent, styles))),
  ];
}

/** A list of fire, lightning and running colours has no speed. */
const hasReadyEffects = ({ functions }: LampChannel) =>
  functions.filter(({ name }) => name.endsWith('strobeeffect')).length > 2;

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
    const value = standingValue(channel, stands);
    return value === undefined ? [] : [[channel.attribute.key, value]];
  });
}

function standingValue(channel: LampChannel, stands: 'open' | 'closed'): number | undefined {
  const { key, gdtf, presets = [] } = channel.attribute;
  if (gdtf || presets.length > 0) return stillValue(channel, stands);
  return key === 'shutter' ? (stands === 'open' ? 100 : 0) : undefined;
}

/** The value at which another lamp is open or closed like this one, or flashes in its way; nothing where it can't. */
export function sameStrobe(own: Attribute, value: number, other: Attribute): number | undefined {
  const [from, to] = [channelOf(own), channelOf(other)];
  const style = styleAt(from.attribute, value);
  if (style === 'open' || style === 'closed') {
    return styleAt(to.attribute, value) === style ? value : standingValue(to, style);
  }
  const alike = flashesOf(from).flatMap(({ stretch }) => (stretch.style === style ? [stretch] : []));
  const [first, last] = [
    Math.min(...alike.map((stretch) => stretch.from)),
    Math.max(...alike.map(({ to: end }) => end)),
  ];
  const share = last > first ? clampNumber(((value / 100) * from.maximum - first) / (last - first), 0, 1) : 1;
  const percent = 100 * (isSlowing(from.attribute, alike) ? 1 - share : share);
  const [flashing] = [flash([to], percent, [style]), flash([to], percent)].flat();
  return flashing?.[1];
}

const shuttersOf = (type: Personality): LampChannel[] =>
  allPersonalityAttributes(type).filter(isShutter).map(channelOf);

/** A copy, read by itself: what other channels must say for one of its functions is left out. */
function channelOf(own: Attribute): LampChannel {
  const attribute = { ...own };
  return lampChannel(attribute, [attribute]);
}

interface Flash {
  stretch: LampStretch;
  rank: number;
}

/** The lower the rank, the more it is what people call a strobe: first by its name, then by how it flashes. */
function flashesOf({ attribute, functions }: LampChannel): Flash[] {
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
