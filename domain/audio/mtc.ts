import { readTimecodeFrame, shiftTimecodeFrame, type TimecodeFrame } from './timecode';

/** Reads the timecode of one MIDI input. */
export class MtcDecoder {
  /** The eight parts of a time: low and high halves of frames, seconds, minutes and hours. */
  private readonly parts = new Uint8Array(8);
  private last = -1;
  /** How many parts have come one after the other, forwards or backwards. */
  private run = 0;
  private way = 0;

  /** Takes one MIDI message. Answers with the time when it completes one. */
  push(bytes: ArrayLike<number>): TimecodeFrame | undefined {
    if (bytes[0] === 0xf1) return this.takeQuarter(bytes[1] ?? 0);
    if (bytes[0] !== 0xf0 || bytes[1] !== 0x7f || bytes[3] !== 1 || bytes[4] !== 1 || bytes.length < 10) {
      return undefined;
    }
    // The whole time in one message: the other side has gone somewhere else.
    this.run = 0;
    this.last = -1;
    return readTime(bytes[5] ?? 0, bytes[6] ?? 0, bytes[7] ?? 0, bytes[8] ?? 0);
  }

  private takeQuarter(data: number): TimecodeFrame | undefined {
    const part = (data >> 4) & 7;
    const way = this.last < 0 ? 0 : part === (this.last + 1) % 8 ? 1 : part === (this.last + 7) % 8 ? -1 : 0;
    this.run = way !== 0 && (way === this.way || this.run === 1) ? this.run + 1 : 1;
    this.way = way;
    this.last = part;
    this.parts[part] = data & 15;
    if (this.run < 8 || part !== (way > 0 ? 7 : 0)) return undefined;
    const byte = (index: number) => (this.parts[index] ?? 0) | ((this.parts[index + 1] ?? 0) << 4);
    const frame = readTime(byte(6), byte(4), byte(2), byte(0));
    // It is the time at which the first of the eight was sent, and they take two frames.
    return frame && shiftTimecodeFrame(frame, 2 * way);
  }
}

/** The hours share their byte with the rate. */
function readTime(hoursAndRate: number, minutes: number, seconds: number, frames: number): TimecodeFrame | undefined {
  return readTimecodeFrame(hoursAndRate & 31, minutes, seconds, frames, (hoursAndRate >> 5) & 3);
}
