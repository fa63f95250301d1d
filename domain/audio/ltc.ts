// Timecode as sound. Each bit begins with a change of the wave; a one has another change in its middle. So neither the
// level nor the polarity matters, and it can be read forwards and backwards.

import type { FrameRate } from '../records/cues';
import { countFrames, framesOfDay, type TimecodeFrame } from './timecode';

/** The last 16 of the 80 bits of a frame, as they come forwards and backwards. */
const SYNC = 0x3ffd;
const SYNC_BACKWARDS = 0xbffc;
const BITS = 80;

/** Of the span between the highest and the lowest sample: so far the wave has to go beyond its middle to count. */
const HYSTERESIS = 0.2;
/** A wave lower than this is silence. */
const LEAST_SPAN = 0.002;

export interface LtcFrame extends TimecodeFrame {
  /** The sample with which the frame ended, counted from the first. */
  endsAt: number;
}

export class LtcDecoder {
  private sample = 0;
  private high = 0;
  private low = 0;
  private isHigh = false;
  private changedAt = 0;
  /** Samples of one bit. */
  private period: number;
  private readonly usualPeriod: number;
  private readonly envelopeDecay: number;
  /** The first half of a one has been heard. */
  private halfSince: number | undefined;
  private readonly bits = new Uint8Array(BITS);
  private readonly bitEnds = new Float64Array(BITS);
  private place = 0;
  private count = 0;
  private latest = 0;
  /** Bits still to come of a frame that began with its end. */
  private backwardsLeft = 0;
  private before: LtcFrame | undefined;
  private held: LtcFrame | undefined;
  /** Frames in a second as they are counted: known for sure once a second has ended. */
  private counted: number | undefined;
  private runFrom: LtcFrame | undefined;

  constructor(private readonly sampleRate: number) {
    this.usualPeriod = sampleRate / (BITS * 27);
    this.period = this.usualPeriod;
    this.envelopeDecay = 1 / (this.usualPeriod * 10);
  }

  /**
   * Takes the next samples. Answers with the frames that they complete. One that does not follow the frame before it waits
   * for the next to confirm it: a single misread frame would take the light somewhere else for a moment.
   */
  push(samples: ArrayLike<number>): LtcFrame[] {
    const frames: LtcFrame[] = [];
    for (let index = 0; index < samples.length; index += 1) {
      const value = samples[index] ?? 0;
      this.sample += 1;
      const sink = (this.high - this.low) * this.envelopeDecay;
      this.high = Math.max(value, this.high - sink);
      this.low = Math.min(value, this.low + sink);
      const span = this.high - this.low;
      if (span < LEAST_SPAN) continue;
      const beyond = value - (this.high + this.low) / 2;
      if (this.isHigh ? beyond > -span * HYSTERESIS : beyond < span * HYSTERESIS) continue;
      this.isHigh = !this.isHigh;
      this.takeChange(frames);
    }
    return frames;
  }

  private takeChange(frames: LtcFrame[]): void {
    const length = this.sample - this.changedAt;
    this.changedAt = this.sample;
    if (length > this.period * 1.6) {
      this.startOver();
    } else if (length > this.period * 0.75) {
      // A long one after half a bit: the halves were paired wrongly until now.
      this.halfSince = undefined;
      this.takeBit(0, length, frames);
    } else if (this.halfSince === undefined) {
      this.halfSince = length;
    } else {
      const whole = this.halfSince + length;
      this.halfSince = undefined;
      this.takeBit(1, whole, frames);
    }
  }

  private startOver(): void {
    this.period = this.usualPeriod;
    this.halfSince = undefined;
    this.count = 0;
    this.backwardsLeft = 0;
    this.latest = 0;
  }

  private takeBit(bit: 0 | 1, length: number, frames: LtcFrame[]): void {
    this.period += (length - this.period) / 16;
    const duration = this.sample - (this.bitEnds[this.place] ?? 0);
    this.bits[this.place] = bit;
    this.bitEnds[this.place] = this.sample;
    this.place = (this.place + 1) % BITS;
    this.count = Math.min(BITS + 1, this.count + 1);
    this.latest = ((this.latest << 1) | bit) & 0xffff;
    if (this.backwardsLeft > 0) {
      this.backwardsLeft -= 1;
      if (this.backwardsLeft === 0) this.finish(true, duration, frames);
    } else if (this.latest === SYNC && this.count >= BITS) this.finish(false, duration, frames);
    else if (this.latest === SYNC_BACKWARDS && this.count >= 16) this.backwardsLeft = BITS - 16;
  }

  private finish(isBackwards: boolean, duration: number, frames: LtcFrame[]): void {
    const read = (first: number, length: number) => {
      let value = 0;
      for (let index = 0; index < length; index += 1) {
        const bit = first + index;
        const place = isBackwards ? this.place + BITS - 1 - bit : this.place + bit;
        value |= (this.bits[place % BITS] ?? 0) << index;
      }
      return value;
    };
    const digits = (units: number, tens: number, length: number) => read(units, 4) + 10 * read(tens, length);
    const time = {
      hours: digits(48, 56, 2),
      minutes: digits(32, 40, 3),
      seconds: digits(16, 24, 3),
      frames: digits(0, 8, 2),
    };
    if (time.hours > 23 || time.minutes > 59 || time.seconds > 59 || time.frames > 29) return;
    const dropFrame = read(10, 1) === 1;
    // The very first bit has no one before it to measure from.
    const measured = this.count > BITS ? this.sampleRate / duration : this.sampleRate / (this.period * BITS);
    const frame: LtcFrame = {
      ...time,
      dropFrame,
      frameRate: this.rateOf(time, dropFrame, measured),
      endsAt: this.sample,
    };
    this.confirm(frame, frames);
  }

  private rateOf({ frames }: { frames: number }, dropFrame: boolean, measured: number): FrameRate {
    const { before } = this;
    // The highest number in a second says more than a tape's speed does.
    if (before && frames === 0 && before.frames >= 23) this.counted = before.frames + 1;
    if (this.counted !== undefined && frames >= this.counted) this.counted = undefined;
    const count =
      this.counted ?? [24, 25, 30].reduce((a, b) => (Math.abs(b - measured) < Math.abs(a - measured) ? b : a));
    if (dropFrame) return 29.97;
    if (count <= 24 && frames < 24) return 24;
    if (count <= 25 && frames < 25) return 25;
    return this.runsSlowly() ? 29.97 : 30;
  }

  /** 30 numbers in a second that lasts a thousandth longer: only many frames together tell. */
  private runsSlowly(): boolean {
    const { runFrom, before } = this;
    if (!runFrom || !before) return false;
    const count = Math.abs(countFrames(before) - countFrames(runFrom));
    if (count < 60) return before.frameRate === 29.97;
    return (count * this.sampleRate) / (before.endsAt - runFrom.endsAt) < 29.985;
  }

  private confirm(frame: LtcFrame, frames: LtcFrame[]): void {
    const { before, held } = this;
    this.held = undefined;
    if (before && isNext(before, frame)) frames.push(frame);
    else if (held && isNext(held, frame)) {
      frames.push(held, frame);
      this.runFrom = held;
      this.counted = undefined;
    } else {
      this.held = frame;
      return;
    }
    this.before = frame;
  }
}

/** One frame further, in either way, and soon after it. */
function isNext(before: LtcFrame, frame: LtcFrame): boolean {
  const apart = Math.abs(countFrames({ ...before, frameRate: frame.frameRate }) - countFrames(frame));
  return apart === 1 || apart === framesOfDay(frame) - 1;
}
