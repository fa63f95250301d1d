import { memoised } from '../core/identity';
import type { Attribute } from '../records/fixture-types';
import { activeFunction, lampChannel, stretchAt } from './lamp-functions';
import { readOptics } from './lamp-optics';

// How wide, open, far or frosted a lamp is at a value, and the other way round. Makers put the ends where they like, and other
// things than zoom and frost on the same channel.

export type BeamDevice = 'zoom' | 'iris' | 'focus' | 'frost';

/** What an attribute gives from 0 for narrow, near or clear to 1 for wide, far or frosted. */
const valueAt: Record<BeamDevice, (attribute: Attribute, share: number) => number> = {
  zoom: zoomValue,
  iris: irisValue,
  focus: focusValue,
  frost: frostValue,
};

/** A copy is read by itself, whatever other channels say. */
export const beamValue = (device: BeamDevice, attribute: Attribute, share: number): number =>
  valueAt[device]({ ...attribute }, share);

function zoomValue(zoom: Attribute, share: number): number {
  return within(zoom, isWideFirst(zoom) ? 1 - share : share);
}

const isWideFirst = memoised((zoom: Attribute): boolean => {
  const alone = [{ ...zoom }];
  const angleAt = (percent: number) => readOptics(alone, () => percent).zoom ?? 0;
  return angleAt(zoom.min) > angleAt(zoom.max);
});

function focusValue(focus: Attribute, share: number): number {
  return within(focus, isFarFirst(focus) ? 1 - share : share);
}

/** Only names tell. */
const isFarFirst = memoised((stored: Attribute): boolean => {
  const focus = { ...stored };
  return /\b(far|distant|infinity)\b/.test(labelOf(focus, focus.min)) || /\bnear\b/.test(labelOf(focus, focus.max));
});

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

export function beamShare(device: BeamDevice, attribute: Attribute, value: number): number {
  if (device === 'iris' || device === 'frost') return readOptics([{ ...attribute }], () => value)[device];
  const place = placeIn(attribute, value);
  return (device === 'zoom' ? isWideFirst : isFarFirst)(attribute) ? 1 - place : place;
}

/** The value at which the zoom of another lamp is as wide, or its focus as far; any other value stays as it is. */
export function sameBeam(own: Attribute, value: number, other: Attribute): number {
  const isTurned = own.key === 'zoom' ? isWideFirst : own.key === 'focus' ? isFarFirst : undefined;
  if (!isTurned || isTurned(own) === isTurned(other)) return value;
  return within(other, 1 - placeIn(own, value));
}

const placeIn = ({ min, max }: Attribute, value: number) => (max > min ? (value - min) / (max - min) : 0);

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
