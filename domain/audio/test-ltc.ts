// Timecode as sound, for tests and measurements.

import { shiftTimecodeFrame, type TimecodeFrame } from './timecode';

/** The 80 bits of a frame. */
function bitsOf({ hours, minutes, seconds, frames, dropFrame }: TimecodeFrame): number[] {
  // Only 64 bits are filled here; the fixed 16 appended on return make up the 80.
  const bits = new Array<number>(64).fill(0);
  const write = (value: number, units: number, tens: number) => {
    for (let bit = 0; bit < 4; bit += 1) {
      bits[units + bit] = ((value % 10) >> bit) & 1;
      if (Math.floor(value / 10) >> bit) bits[tens + bit] = (Math.floor(value / 10) >> bit) & 1;
    }
  };
  write(frames, 0, 8);
  write(seconds, 16, 24);
  write(minutes, 32, 40);
  write(hours, 48, 56);
  // Frame tens go no higher than 2 and need bits 8 and 9 only, which leaves bit 10 free for this
  // flag.
  if (dropFrame) bits[10] = 1;
  return [...bits, ...'0011111111111101'].map(Number);
}

interface LtcOptions {
  sampleRate?: number;
  /** -1 runs backwards. */
  way?: 1 | -1;
}

/** So many frames as samples of ±0.5, with the edge that ends the last one. */
export function writeLtc(first: TimecodeFrame, count: number, { sampleRate = 48_000, way = 1 }: LtcOptions = {}) {
  const rate = first.frameRate === 29.97 ? 30_000 / 1001 : first.frameRate;
  const samples = new Float32Array(Math.ceil((count * sampleRate) / rate) + 8);
  // Each of the 80 bits has two halves, so at 25 frames a second and 48,000 samples a half lasts
  // 12 samples.
  const halfBit = sampleRate / rate / 160;
  let level = 0.5;
  let halves = 0;
  let written = 0;
  const hold = () => {
    halves += 1;
    // Rounds the running total, not each length, so that errors do not add up: halves of 12.5
    // samples end at 13, 25, 38, 50.
    const end = Math.round(halves * halfBit);
    samples.fill(level, written, end);
    written = end;
  };
  for (let index = 0; index < count; index += 1) {
    const bits = bitsOf(shiftTimecodeFrame(first, index * way));
    for (const bit of way > 0 ? bits : bits.reverse()) {
      // The level turns at the start of every bit and once more in the middle of a 1, so the bits
      // survive a swapped polarity.
      level = -level;
      hold();
      if (bit) level = -level;
      hold();
    }
  }
  // Without this last turn the final bit would have no edge to end it.
  samples.fill(-level, written);
  return samples;
}

/** The samples as a file of sound. */
export function writeWav(samples: Float32Array, sampleRate = 48_000): Uint8Array {
  const bytes = new Uint8Array(44 + samples.length * 2);
  const view = new DataView(bytes.buffer);
  const text = (at: number, letters: string) => {
    for (let index = 0; index < letters.length; index += 1) bytes[at + index] = letters.charCodeAt(index);
  };
  text(0, 'RIFF');
  view.setUint32(4, bytes.length - 8, true);
  text(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * 2, true);
  view.setUint16(32, 2, true);
  view.setUint16(34, 16, true);
  text(36, 'data');
  view.setUint32(40, samples.length * 2, true);
  // Expects samples within ±1, since setInt16 wraps larger values around. 0.5 becomes 16,383.
  for (const [index, sample] of samples.entries()) view.setInt16(44 + index * 2, sample * 32_767, true);
  return bytes;
}
