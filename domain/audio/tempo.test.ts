/*
 * Feeds synthetic drum hits, then silence, to the beat finder; a tempo judged to be doubled is
 * halved before it is compared.
 */
import { expect, it } from 'vitest';
import { MUSIC_RATE } from './input-messages';
import { findBeats, isDoubled } from './tempo';

const RATE = MUSIC_RATE;

/** A drum on each beat of so many a minute, and softer ones between them. */
function drum(bpm: number, between: number): Float32Array {
  const samples = new Float32Array(RATE * 12);
  const hit = (second: number, strength: number) => {
    for (let place = 0; place < RATE / 12; place += 1) {
      const at = Math.round(second * RATE) + place;
      // Overwrites instead of adding. Hits last 1/12 s, and even at 140 beats a minute the
      // half-beats lie 0.214 s apart, so none cuts off another.
      if (at < samples.length) samples[at] = strength * Math.sin(place * 0.9) * Math.exp(-place / 150);
    }
  };
  for (let beat = 0; (beat * 60) / bpm < 12; beat += 1) {
    hit((beat * 60) / bpm, 0.8);
    if (between > 0) hit(((beat + 0.5) * 60) / bpm, between);
  }
  return samples;
}

it.each([
  [95, 0.3],
  [128, 0.4],
  [140, 0.4],
])('finds %s beats a minute', (bpm, between) => {
  const found = findBeats(drum(bpm, between), RATE);
  expect(found).toBeDefined();
  if (!found) return;
  // A precision of -0.5 allows a difference of 10 ** 0.5 / 2, about 1.58 beats a minute.
  expect(isDoubled(found) ? found.bpm / 2 : found.bpm).toBeCloseTo(bpm, -0.5);
  expect(found.beats.length).toBeGreaterThan(10);
});

it('finds none in silence', () => {
  expect(findBeats(new Float32Array(RATE * 12), RATE)).toBeUndefined();
});
