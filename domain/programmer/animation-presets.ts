/*
 * Gives animation wheels a description in words, matched from the start of a preset's label, and a
 * lookup from a wheel picture to its animation system, gathered from the wheels of the given
 * fixture types.
 */
import type { Personality } from '../records/fixture-types';
import type { AnimationSystem, WheelSlotLook } from '../records/gdtf';

/** By the label's first words. */
const movements: readonly (readonly [RegExp, string])[] = [
  [/^smooth\b/, 'Moves the wheel steadily and linearly for a calm, even texture flow.'],
  [/^organic\b/, 'Adds small, intentional speed variations so the movement feels less mechanical.'],
  [/^metronome\b/, 'Rocks the wheel back and forth in a regular, metronomic rhythm.'],
  [/^run forwards?,? fast rewind\b/, 'Runs forward at a steady pace, then quickly rewinds to repeat the cycle.'],
  [
    /^run backwards?,? fast rewind\b/,
    'Runs backward at a steady pace, then quickly rewinds forward to repeat the cycle.',
  ],
  [/^random bounce\b/, 'Changes direction and distance at irregular intervals for a jagged, unpredictable movement.'],
  [
    /^interference\b/,
    'Creates a fractured, clashing texture through small animation-wheel movements against other gobo patterns.',
  ],
];

/** What a movement of an animation wheel looks like. */
export function describeAnimationPreset(label: string): string | undefined {
  // The patterns are lower case with single spaces and match at the start, so "  Run  Forwards,
  // Fast Rewind" must first become "run forwards, fast rewind".
  const text = label
    .replace(/[\u2010-\u2015]/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase();
  return movements.find(([start]) => start.test(text))?.[1];
}

/** The pictures of animation wheels, and the piece of each that lies in the light. */
export function animationSystemsByImage(types: readonly Personality[]): ReadonlyMap<string, AnimationSystem> {
  const slots: WheelSlotLook[] = types.flatMap(({ metadata }) =>
    (metadata?.wheels ?? []).flatMap((wheel) => wheel.slots),
  );
  // Slots without a picture or without an animation system are left out. Where several slots share
  // a picture, the last one wins.
  return new Map(
    slots.flatMap(({ imageUrl, animationSystem }) =>
      imageUrl && animationSystem ? [[imageUrl, animationSystem]] : [],
    ),
  );
}
