import MusicTempo from 'music-tempo';

/** A piece of music, as one channel. */
export interface TempoOrder {
  id: number;
  samples: Float32Array<ArrayBuffer>;
  sampleRate: number;
}

export interface MusicBeats {
  bpm: number;
  /** Seconds from the beginning. */
  beats: number[];
  /** How much begins half-way between the beats, against the beats themselves. */
  between: number;
}

export interface TempoAnswer {
  id: number;
  /** Absent where nothing beats. */
  found?: MusicBeats;
}

const STEPS_PER_SECOND = 100;

export function findBeats(samples: Float32Array, sampleRate: number): MusicBeats | undefined {
  const hopSize = Math.round(sampleRate / STEPS_PER_SECOND);
  const bufferSize = 2 ** Math.round(Math.log2(sampleRate / 22));
  const timeStep = hopSize / sampleRate;
  try {
    const { beats, beatInterval, spectralFlux } = new MusicTempo(samples, { bufferSize, hopSize, timeStep });
    const strength = (times: readonly number[]) => meanStrength(spectralFlux, times, timeStep);
    const between = strength(beats.map((time) => time + beatInterval / 2)) / strength(beats);
    return { bpm: 60 / beatInterval, beats, between: Number.isFinite(between) ? between : 1 };
  } catch {
    return undefined;
  }
}

function meanStrength(flux: readonly number[], times: readonly number[], timeStep: number): number {
  let sum = 0;
  for (const time of times) {
    const step = Math.round(time / timeStep);
    sum += Math.max(0, ...flux.slice(Math.max(0, step - 2), step + 3));
  }
  return sum / times.length;
}

/** Slow songs are found twice as fast as they are: then next to nothing happens between the beats. */
export function isDoubled({ bpm, between }: Pick<MusicBeats, 'bpm' | 'between'>): boolean {
  return bpm > 150 && between < 0.25;
}
