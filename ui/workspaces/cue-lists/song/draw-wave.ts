import { beatsWithin } from '../../../../domain/audio/bars';
import { PEAKS_PER_SECOND } from '../../../../domain/audio/peaks';
import type { AudioAnalysis } from '../../../../domain/records/audio';

/** Pixels from one bar of the wave to the next, and what of them it fills. */
const PITCH = 2;
const BAR = 1.4;

/** Beats closer than this are no help. */
const CLOSEST_BEATS = 5;

const unplayed = '#808890';
const played = '#6fd3f7';

interface DrawnWave {
  canvas: HTMLCanvasElement;
  peaks: Uint8Array | undefined;
  analysis: AudioAnalysis;
  /** Seconds. */
  from: number;
  span: number;
  /** What has been played is lit. */
  now: number;
}

/** Draws the part of a song that is in sight. */
export function drawWave({ canvas, peaks, analysis, from, span, now }: DrawnWave): void {
  const scale = devicePixelRatio;
  const width = Math.round(canvas.clientWidth * scale);
  const height = Math.round(canvas.clientHeight * scale);
  const context = canvas.getContext('2d');
  if (!context || width === 0 || height === 0) return;
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  context.clearRect(0, 0, width, height);
  const placeOf = (time: number) => ((time - from) / span) * width;

  const beats = beatsWithin(analysis, from, from + span);
  const isSparse = beats.length * CLOSEST_BEATS * scale < width;
  for (const { time, beat } of beats) {
    if (beat !== 1 && !isSparse) continue;
    context.fillStyle = beat === 1 ? 'rgb(255 255 255 / 0.2)' : 'rgb(255 255 255 / 0.07)';
    context.fillRect(Math.round(placeOf(time)), 0, Math.ceil(scale), height);
  }
  if (!peaks) return;

  // The bars belong to the song, not to the screen: they don't shimmer while it scrolls.
  const step = (PITCH * scale * span) / width;
  for (let index = Math.floor(from / step); index * step < from + span; index += 1) {
    const start = Math.floor(index * step * PEAKS_PER_SECOND);
    if (start >= peaks.length) break;
    const end = Math.max(start + 1, Math.floor((index + 1) * step * PEAKS_PER_SECOND));
    let peak = 0;
    for (let place = start; place < end; place += 1) peak = Math.max(peak, peaks[place] ?? 0);
    const bar = Math.max(scale, (height * peak) / 255);
    // One by one: a path of them all takes fifty times as long.
    context.fillStyle = index * step < now ? played : unplayed;
    context.fillRect(placeOf(index * step), (height - bar) / 2, BAR * scale, bar);
  }
}
