import type { Attribute } from '../records/fixture-types';
import { activeFunction, lampChannel, stretchAt } from '../visualiser/lamp-functions';
import { readOptics } from '../visualiser/lamp-optics';

// Zoom, iris, focus and frost as their names promise. Makers put the wide or the far end where they like, and other things
// than zoom and frost on the same channel.

/** With the words of all its names. */
type NamedAttribute = Attribute & { text: string };

/** What an attribute gives from 0 for the first name to 1 for the last. */
type ValueAt = (attribute: Attribute, share: number) => number;

const beams: readonly { device: string; names: readonly string[]; valueAt: ValueAt }[] = [
  { device: 'zoom', names: ['Zoom Narrow', 'Zoom Medium', 'Zoom Wide'], valueAt: zoomValue },
  { device: 'iris', names: ['Iris Narrow', 'Iris Medium', 'Iris Wide'], valueAt: irisValue },
  { device: 'focus', names: ['Focus Near', 'Focus Mid', 'Focus Far'], valueAt: focusValue },
  { device: 'frost', names: ['No Frost', 'Light Frost', 'Heavy Frost'], valueAt: frostValue },
];

export function beamPresets(attribute: NamedAttribute): { name: string; attribute: string; value: number }[] {
  const { names = [], valueAt = within } = beams.find(({ device }) => isDevice(attribute, device)) ?? {};
  return names.map((name, step) => ({ name, attribute: attribute.key, value: valueAt(attribute, step / 2) }));
}

/** How fast a zoom moves, or what an autofocus aims at, has its word in the name as well. */
function isDevice(attribute: NamedAttribute, device: string): boolean {
  const { text, gdtf } = attribute;
  if (!new RegExp(`\\b${device}\\d*\\b`).test(text)) return false;
  const { functions } = lampChannel(attribute, [attribute]);
  return gdtf?.attributeName
    ? functions.some(({ role }) => role?.device === device) && !text.includes('autofocus')
    : !/\b(time|speed)\b/.test(text);
}

function zoomValue(zoom: Attribute, share: number): number {
  return within(zoom, isWideFirst(zoom) ? 1 - share : share);
}

function isWideFirst(zoom: Attribute): boolean {
  const alone = [zoom];
  const angleAt = (percent: number) => readOptics(alone, () => percent).zoom ?? 0;
  return angleAt(zoom.min) > angleAt(zoom.max);
}

function focusValue(focus: Attribute, share: number): number {
  return within(focus, isFarFirst(focus) ? 1 - share : share);
}

/** Only names tell. */
const isFarFirst = (focus: Attribute): boolean =>
  /\b(far|distant|infinity)\b/.test(labelOf(focus, focus.min)) || /\bnear\b/.test(labelOf(focus, focus.max));

/** Most irises close with higher values, and pulse above those. */
function irisValue(iris: Attribute, opening: number): number {
  const alone = [iris];
  return nearest(percents, opening, (percent) => readOptics(alone, () => percent).iris);
}

/** Many pulse, or run by themselves, above their frosts. What has a single frost is never without it where some is wanted. */
function frostValue(frost: Attribute, share: number): number {
  const alone = [frost];
  const still = percents.filter((percent) => !/ramp|puls|macro|speed/.test(labelOf(frost, percent)));
  return nearest(share > 0 ? still.toReversed() : still, share, (percent) => readOptics(alone, () => percent).frost);
}

/** The other way round: how wide, far or frosted the lamp is at a value, from 0 to 1. */
export function beamShare(kind: 'zoom' | 'iris' | 'focus' | 'frost', stored: Attribute, value: number): number {
  // A copy is read by itself, whatever other channels say.
  const attribute = { ...stored };
  if (kind === 'iris' || kind === 'frost') return readOptics([attribute], () => value)[kind];
  const { min, max } = attribute;
  const place = max > min ? (value - min) / (max - min) : 0;
  return (kind === 'zoom' ? isWideFirst : isFarFirst)(attribute) ? 1 - place : place;
}

const percents = Array.from({ length: 101 }, (_, percent) => percent);

/** The first of them that comes closest. */
function nearest(values: readonly number[], wanted: number, read: (percent: number) => number): number {
  const misses = values.map((value) => Math.abs(read(value) - wanted));
  return values[misses.indexOf(Math.min(...misses))] ?? 0;
}

/** The names of what the channel does there, in small letters. */
function labelOf(attribute: Attribute, percent: number): string {
  const channel = lampChannel(attribute, [attribute]);
  const raw = Math.round((percent / 100) * channel.maximum);
  const active = activeFunction(channel, raw, () => percent);
  return `${active?.name ?? ''} ${(active && stretchAt(active, raw)?.label) ?? ''}`;
}

/** The value at a fraction of the attribute's range. */
export function within({ min, max }: Pick<Attribute, 'min' | 'max'>, fraction: number): number {
  return min + (max - min) * fraction;
}
