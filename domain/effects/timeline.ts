// What an operator adds to the timeline of a custom effect.

import { createId } from '../core/ids';
import type { CustomEffectTrack, EffectKeyframe } from '../records/effects';
import { normaliseCustomTrack } from './custom-effect';

export function createTrack(): CustomEffectTrack {
  const track = normaliseCustomTrack(undefined, 0);
  return {
    ...track,
    id: createId('effect-track'),
    keyframes: track.keyframes.map((keyframe) => ({ ...keyframe, id: createId('effect-keyframe') })),
  };
}

/** A new keyframe in the middle of the widest gap, on the way from one neighbour to the other. */
export function addKeyframe(keyframes: readonly EffectKeyframe[]): EffectKeyframe[] {
  const ordered = keyframes.toSorted((a, b) => a.position - b.position);
  const gapBefore = (place: number) => (ordered[place]?.position ?? 0) - (ordered[place - 1]?.position ?? 0);
  let widest = 1;
  for (let place = 2; place < ordered.length; place++) if (gapBefore(place) > gapBefore(widest)) widest = place;
  const [from, to] = [ordered[widest - 1], ordered[widest]];
  if (!from || !to) return ordered;
  const areNumbers = typeof from.value === 'number' && typeof to.value === 'number';
  const added: EffectKeyframe = {
    id: createId('effect-keyframe'),
    position: (from.position + to.position) / 2,
    value: areNumbers ? (Number(from.value) + Number(to.value)) / 2 : from.value,
    curve: 'linear',
  };
  return ordered.toSpliced(widest, 0, added);
}
