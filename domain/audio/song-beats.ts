import { clampNumber, meanOf, roundToThousandth } from '../core/numbers';
import type { AudioAnalysis, AudioBeat } from '../records/audio';
import { placeInBar } from './bars';
import { findBeats, isDoubled } from './tempo';

/** Beats over which the tempo is taken: one alone is found to a hundredth of a second only. */
const SPAN = 16;

/** The kick drum tells where a bar begins. */
const KICK_FREQUENCY = 150;
const STEPS_PER_SECOND = 100;

const BEATS_PER_BAR = 4;

export type SongBeats = Pick<AudioAnalysis, 'bpm' | 'beatOffset' | 'beats'>;

/** The beats of a whole song, each with its place in the bar. Nothing where nothing beats. */
export function findSongBeats(samples: Float32Array, sampleRate: number): SongBeats | undefined {
  const found = findBeats(samples, sampleRate);
  if (!found || found.beats.length < 2) return undefined;
  const kicks = findKicks(samples, sampleRate);
  // Over a whole song the figure is surer than over a few bars.
  const isSlow = isDoubled({ bpm: found.bpm, between: found.between - 0.1 });
  const times = isSlow ? everyNth(found.beats, 2, strongest(found.beats, 2, kicks)) : found.beats;
  const first = strongest(times, BEATS_PER_BAR, kicks);
  const beats = times.map(
    (time, index): AudioBeat => ({
      time: roundToThousandth(time),
      beat: placeInBar(index - first, BEATS_PER_BAR),
    }),
  );
  return { bpm: tempoOf(times), beatOffset: beats[first]?.time ?? 0, beats };
}

function tempoOf(times: readonly number[]): number {
  const span = Math.min(SPAN, times.length - 1);
  const lengths = times.slice(span).map((time, index) => time - (times[index] ?? 0));
  lengths.sort((a, b) => a - b);
  const length = lengths[Math.floor(lengths.length / 2)] ?? 0;
  return clampNumber(Math.round((60 * span * 10) / length) / 10, 1, 400);
}

const everyNth = (times: readonly number[], count: number, first: number) =>
  times.filter((_, index) => index % count === first);

/** Which beat of so many has the strongest kicks. */
function strongest(times: readonly number[], count: number, kicks: (time: number) => number): number {
  const strengths = Array.from({ length: Math.min(count, times.length) }, (_, first) => {
    return meanOf(everyNth(times, count, first).map(kicks));
  });
  return strengths.indexOf(Math.max(...strengths));
}

/** How much the lowest notes swell around a time. */
function findKicks(samples: Float32Array, sampleRate: number): (time: number) => number {
  const stepLength = sampleRate / STEPS_PER_SECOND;
  const energy = new Float32Array(Math.ceil(samples.length / stepLength));
  const share = 1 - Math.exp((-2 * Math.PI * KICK_FREQUENCY) / sampleRate);
  let low = 0;
  for (let index = 0; index < samples.length; index += 1) {
    low += share * ((samples[index] ?? 0) - low);
    const step = Math.floor(index / stepLength);
    energy[step] = (energy[step] ?? 0) + low * low;
  }
  const sum = (from: number) => {
    let total = 0;
    for (let step = from; step < from + 6; step += 1) total += energy[step] ?? 0;
    return Math.log1p(total * 10);
  };
  return (time) => {
    const step = Math.round(time * STEPS_PER_SECOND);
    return Math.max(0, sum(step) - sum(step - 6));
  };
}
