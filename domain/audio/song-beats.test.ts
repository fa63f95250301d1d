/*
 * Runs beat finding and peak finding on samples built in memory, with silence as the case where no
 * beats come back.
 */
import { expect, it } from 'vitest';
import { findPeaks } from './peaks';
import { findSongBeats } from './song-beats';
import { makeSong } from './test-song';

const RATE = 12_000;

it('finds the tempo of a song, its beats and where its bars begin', () => {
  const song = findSongBeats(makeSong(125, 30, RATE), RATE);
  expect(song?.bpm).toBeCloseTo(125, 0);
  const bars = song?.beats.filter(({ beat }) => beat === 1).map(({ time }) => time) ?? [];
  expect(bars.length).toBeGreaterThan(10);
  // The drum comes with the third beat, every 1.92 s.
  for (const time of bars) expect(Math.abs(((time - 0.96 + 0.96) % 1.92) - 0.96)).toBeLessThan(0.04);
  expect(findSongBeats(new Float32Array(10 * RATE), RATE)).toBeUndefined();
});

it('a wave is as high as its song is loud', () => {
  const samples = new Float32Array(360).fill(0.1, 0, 120).fill(-0.4, 120, 240);
  // Heights are relative to the loudest stretch, whatever its sign: 0.1 / 0.4 * 255 is 63.75,
  // hence 64. Silence alone has to give 0.
  expect([...findPeaks(samples, RATE)]).toEqual([64, 255, 0]);
  expect([...findPeaks(new Float32Array(120), RATE)]).toEqual([0]);
});
