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
export function strobeOfType(type: Personality, percent: number): Wanted {
  return flash(shuttersOf(type), percent);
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
 * place. What another one has left flashing on a second channel ends.
 */
export function strobePresets(type: Personality): { name: string; attribute: string; value: number }[] {
  const shutters = shuttersOf(type).filter((channel) => !hasReadyEffects(channel));
  const off = strobeOffOfType(type);
  if (flash(shutters, 0).length === 0) return [];
  const presets = (name: string, wanted: Wanted) => wanted.map(([attribute, value]) => ({ name, attribute, value }));
  return [
    ...presets('Strobe Off', off),
    ...strobePalettes.flatMap(({ name, percent, styles }) => {
      const on = flash(shutters, percent, styles);
      return on.length > 0 ? presets(name, [...new Map([...off, ...on])]) : [];
    }),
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
