import type { FrameRate } from '../records/cues';
import { twoDigits } from './text';

/** In the order in which devices number them. */
export const timecodeFrameRates: readonly FrameRate[] = [24, 25, 29.97, 30];

export function normaliseFrameRate(value: unknown): FrameRate {
  return timecodeFrameRates.find((rate) => rate === Number(value)) ?? 25;
}

/** Whole frames in a second: 30 at a rate of 29.97, and 25 where the rate is not known. */
export function framesPerSecond(frameRate: number | undefined): number {
  return Math.max(1, Math.round(frameRate || 25));
}

/** "HH:MM:SS:FF". The hours go on after 24. */
export function formatTimecodeText(seconds: number, frameRate: number | undefined): string {
  const count = framesPerSecond(frameRate);
  const time = Number.isFinite(seconds) ? Math.max(0, seconds) : 0;
  let whole = Math.floor(time);
  let frames = Math.round((time - whole) * count);
  if (frames >= count) {
    whole += 1;
    frames = 0;
  }
  return [Math.floor(whole / 3600), Math.floor((whole % 3600) / 60), whole % 60, frames].map(twoDigits).join(':');
}

/** Seconds from "90", "1:30", "0:01:30" or "0:01:30:12"; null for anything else. */
export function parseTimecodeInput(text: string, frameRate: number | undefined): number | null {
  const trimmed = text.trim();
  if (trimmed === '') return 0;
  if (/^\d+(\.\d*)?$/.test(trimmed)) return Number(trimmed);
  const parts = trimmed.split(':').map(Number);
  if (parts.length < 2 || parts.length > 4 || !parts.every(Number.isFinite)) return null;
  const frames = parts.length === 4 ? (parts.pop() ?? 0) / framesPerSecond(frameRate) : 0;
  const seconds = parts.reduce((sum, part) => sum * 60 + part, 0);
  return Math.max(0, seconds + frames);
}
