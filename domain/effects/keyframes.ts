// The drawn curve of one attribute: keyframes over a cycle, and what lies between them.

import { effectColourToHex } from '../core/colour';
import { clampNumber, isFiniteNumber } from '../core/numbers';
import { asObject, finiteOr, textOr } from '../core/read';
import type { CustomEffectTrack, EffectColour, EffectKeyframe, KeyframeCurve } from '../records/effects';
import { rotatingAttributes } from './shaping';

/** The track that drives red, green and blue together. */
export const colourTrack = 'colour';

const keyframeCurves: readonly KeyframeCurve[] = [
  'linear',
  'snap-in',
  'snap-out',
  'ease-in',
  'ease-out',
  'ease-in-out',
];

/**
 * Rest, peak, rest at 0, 0.5 and 1. Both ends have the same value, so the cycle repeats without a
 * jump.
 */
export function defaultKeyframes(attribute: string): EffectKeyframe[] {
  const [rest, peak] = defaultValues(attribute);
  return [rest, peak, rest].map((value, place) => ({
    id: `keyframe-${place + 1}`,
    position: place / 2,
    value,
    curve: 'ease-in-out',
  }));
}

function defaultValues(attribute: string): [number, number] | [string, string] {
  if (attribute === colourTrack) return ['#ff0000', '#0000ff'];
  // Rotating attributes have a direction, so they swing from -1 to 1 where the others go from 0 to
  // 1.
  return rotatingAttributes.has(attribute) ? [-1, 1] : [0, 1];
}

export function normaliseKeyframe(stored: unknown, place: number, attribute: string): EffectKeyframe {
  const fields = asObject(stored);
  // There are three defaults; a fourth or later keyframe borrows from the third, so without a
  // position of its own it lands at 1.
  const defaults = defaultKeyframes(attribute)[Math.min(place, 2)] as EffectKeyframe;
  return {
    id: textOr(fields.id, `keyframe-${place + 1}`),
    position: clampNumber(finiteOr(fields.position, defaults.position), 0, 1),
    value: normaliseValue(fields.value, attribute) ?? defaults.value,
    curve: keyframeCurves.find((curve) => curve === fields.curve) ?? defaults.curve,
  };
}

function normaliseValue(value: unknown, attribute: string): number | string | undefined {
  if (attribute === colourTrack) {
    // Returns nothing for a bad colour so that the caller can put in the default of that place.
    // Good ones are stored in lower case: `#FF8000` becomes `#ff8000`.
    return typeof value === 'string' && hexColour.test(value) ? value.toLowerCase() : undefined;
  }
  return isFiniteNumber(value) ? limitKeyframeValue(value, attribute) : undefined;
}

/**
 * Has no global flag, so repeated tests don't carry a position over from one text to the next.
 */
const hexColour = /^#[0-9a-f]{6}$/i;

/** Limits a value to what the attribute can take in effect scale. */
export function limitKeyframeValue(value: number, attribute: string): number {
  return clampNumber(value, rotatingAttributes.has(attribute) ? -1 : 0, 1);
}

/** Red, green and blue 0..1; what is no colour counts as black. */
function keyframeColour(value: number | string): EffectColour {
  if (typeof value !== 'string' || !hexColour.test(value)) return { red: 0, green: 0, blue: 0 };
  // Start 1 skips the hash sign. `#ff8000` gives 1, 128 / 255 (about 0.502) and 0.
  const channel = (start: number) => Number.parseInt(value.slice(start, start + 2), 16) / 255;
  return { red: channel(1), green: channel(3), blue: channel(5) };
}

/**
 * Maps the share of time to the share of the change. Halfway, ease-in has made 0.25 of it,
 * ease-out 0.75 and ease-in-out 0.5. A snap-in jumps as soon as the segment is entered, a snap-out
 * holds until its very end.
 */
function keyframeCurve(curve: KeyframeCurve, fraction: number): number {
  const x = clampNumber(fraction, 0, 1);
  switch (curve) {
    case 'snap-in':
      return x === 0 ? 0 : 1;
    case 'snap-out':
      return x === 1 ? 1 : 0;
    case 'ease-in':
      return x * x;
    case 'ease-out':
      return 1 - (1 - x) * (1 - x);
    case 'ease-in-out':
      return x * x * (3 - 2 * x);
    default:
      return x;
  }
}

interface KeyframeSegment {
  from: EffectKeyframe;
  to: EffectKeyframe;
  /** How far the value has come from the one to the other, 0..1. */
  amount: number;
}

/**
 * Needs at least one keyframe. Before the first and after the last the curve holds their value,
 * without blending across the end of the cycle.
 */
export function keyframeSegmentAt(track: Pick<CustomEffectTrack, 'keyframes'>, position: number): KeyframeSegment {
  const keyframes = inOrder(track.keyframes);
  const first = keyframes[0] as EffectKeyframe;
  const last = keyframes[keyframes.length - 1] as EffectKeyframe;
  if (position <= first.position) return { from: first, to: first, amount: 0 };
  if (position >= last.position) return { from: last, to: last, amount: 0 };
  // The position now lies strictly between the first and the last, so the search finds a keyframe
  // and it isn't the first. With keyframes at 0, 0.5 and 1, position 0.25 gives the segment 0 to
  // 0.5 and a fraction of 0.5. Two keyframes at one position make a jump: the position itself
  // takes the earlier one, and what follows starts from the later one.
  const next = keyframes.findIndex((keyframe) => keyframe.position >= position);
  const from = keyframes[next - 1] as EffectKeyframe;
  const to = keyframes[next] as EffectKeyframe;
  const fraction = (position - from.position) / Math.max(1e-6, to.position - from.position);
  // The curve belongs to the keyframe that the segment leaves, so the curve of the last keyframe
  // has no effect.
  return { from, to, amount: keyframeCurve(from.curve, fraction) };
}

function inOrder(keyframes: readonly EffectKeyframe[]): readonly EffectKeyframe[] {
  const ordered = keyframes.every((keyframe, place) => {
    const before = keyframes[place - 1];
    return !before || before.position <= keyframe.position;
  });
  // Tracks that are in order are used without a copy. Otherwise toSorted makes a new array and the
  // caller's stays untouched.
  return ordered ? keyframes : keyframes.toSorted((a, b) => a.position - b.position);
}

export function segmentColour({ from, to, amount }: KeyframeSegment): EffectColour {
  const a = keyframeColour(from.value);
  const b = keyframeColour(to.value);
  return {
    red: a.red + (b.red - a.red) * amount,
    green: a.green + (b.green - a.green) * amount,
    blue: a.blue + (b.blue - a.blue) * amount,
  };
}

export function segmentValue({ from, to, amount }: KeyframeSegment, attribute: string): number {
  const a = typeof from.value === 'number' ? from.value : 0;
  // If the end isn't a number, the segment holds its start value.
  const b = typeof to.value === 'number' ? to.value : a;
  return limitKeyframeValue(a + (b - a) * amount, attribute);
}

/** The value of a track at a place in its cycle: "#rrggbb" for colours, a number in effect scale for the others. */
export function sampleEffectTrack(
  track: Pick<CustomEffectTrack, 'attribute' | 'keyframes'>,
  position: number,
): number | string {
  // Positions are clamped, not wrapped: 1.2 reads the end of the cycle, not the place 0.2.
  const segment = keyframeSegmentAt(track, clampNumber(position, 0, 1));
  return track.attribute === colourTrack
    ? effectColourToHex(segmentColour(segment))
    : segmentValue(segment, track.attribute);
}

const tolerance = 0.005;

/** Drops the keyframes that lie on a straight line between their neighbours, within the tolerance. */
export function simplifyKeyframes(keyframes: EffectKeyframe[]): EffectKeyframe[] {
  // Expects the keyframes in order of position. The two ends are kept from the start; the keyframe
  // farthest from the line between two kept ones is added, and the spans on both sides of it are
  // checked in turn. Values 0, 0.5, 1 at even distances lose the middle one, while 0, 1, 0 keep
  // it.
  if (keyframes.length <= 2) return keyframes;
  const kept = new Set([0, keyframes.length - 1]);
  const spans: [number, number][] = [[0, keyframes.length - 1]];
  for (let span = spans.pop(); span; span = spans.pop()) {
    const [start, end] = span;
    let farthest = -1;
    // Starts at the tolerance, so a keyframe has to be farther off than 0.005 to count; later ones
    // have to beat the farthest so far.
    let distance = tolerance;
    for (let place = start + 1; place < end; place++) {
      const deviation = keyframeDeviation(
        keyframes[place] as EffectKeyframe,
        keyframes[start] as EffectKeyframe,
        keyframes[end] as EffectKeyframe,
      );
      if (deviation > distance) {
        farthest = place;
        distance = deviation;
      }
    }
    if (farthest < 0) continue;
    kept.add(farthest);
    // Both parts are shorter than the span they come from, so the loop runs out of spans.
    spans.push([start, farthest], [farthest, end]);
  }
  return keyframes.filter((_, place) => kept.has(place));
}

function keyframeDeviation(keyframe: EffectKeyframe, start: EffectKeyframe, end: EffectKeyframe): number {
  const length = end.position - start.position;
  // Ends at the same position leave no line to divide by; the keyframe is then measured against
  // the start value.
  const fraction = length === 0 ? 0 : clampNumber((keyframe.position - start.position) / length, 0, 1);
  const from = channels(start.value);
  const to = channels(end.value);
  const deviations = channels(keyframe.value).map((channel, place) => {
    const a = from[place] ?? 0;
    return Math.abs(channel - (a + ((to[place] ?? 0) - a) * fraction));
  });
  // For colours the channel that is farthest off decides, so a change in blue alone keeps the
  // keyframe.
  return Math.max(...deviations);
}

function channels(value: number | string): number[] {
  if (typeof value === 'number') return [value];
  const { red, green, blue } = keyframeColour(value);
  return [red, green, blue];
}

/** Keeps a dragged keyframe between its neighbours. */
export function clampKeyframePosition(keyframes: readonly EffectKeyframe[], id: string, position: number): number {
  const ordered = inOrder(keyframes);
  const place = ordered.findIndex((keyframe) => keyframe.id === id);
  if (place < 0) return clampNumber(position, 0, 1);
  // At the ends of the list 0 and 1 stand in for the missing neighbour. Between neighbours at 0.25
  // and 0.75, a drag to 0.9 stops at 0.75, so the order stays as it is.
  return clampNumber(position, ordered[place - 1]?.position ?? 0, ordered[place + 1]?.position ?? 1);
}
