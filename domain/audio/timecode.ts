// Frames of timecode from outside, over whatever way they come.

import { twoDigits } from '../core/text';
import { timecodeFrameRates } from '../core/timecode';
import type { FrameRate, TimecodeClock } from '../records/cues';

export interface TimecodeFrame {
  hours: number;
  minutes: number;
  seconds: number;
  frames: number;
  frameRate: FrameRate;
  dropFrame: boolean;
}

/** A frame with what is known of its way. */
export interface ReceivedTimecodeFrame extends TimecodeFrame {
  /** Absent from a MIDI input. */
  source?: TimecodeClock['source'];
  totalSeconds?: number;
  /** The MIDI or audio input. */
  inputId?: string;
  /** The clock whose own input heard it. */
  clockId?: string;
  senderAddress?: string;
}

/** A time as devices send it, with the number of its rate. Nothing for one that no clock shows. */
export function readTimecodeFrame(
  hours: number,
  minutes: number,
  seconds: number,
  frames: number,
  rate: number,
): TimecodeFrame | undefined {
  const frameRate = timecodeFrameRates[rate] ?? 30;
  if (hours > 23 || minutes > 59 || seconds > 59 || frames >= Math.ceil(frameRate)) return undefined;
  return { hours, minutes, seconds, frames, frameRate, dropFrame: frameRate === 29.97 };
}

export function timecodeFrameSeconds({ hours, minutes, seconds, frames, frameRate }: TimecodeFrame): number {
  return hours * 3600 + minutes * 60 + seconds + frames / frameRate;
}

/** "HH:MM:SS:FF", as it came. */
export function formatTimecodeFrame({ hours, minutes, seconds, frames }: TimecodeFrame): string {
  return [hours, minutes, seconds, frames].map(twoDigits).join(':');
}

const MINUTES_OF_DAY = 24 * 60;

/** Frames since midnight. Drop frame leaves out two numbers in each minute but every tenth. */
export function countFrames({ hours, minutes, seconds, frames, frameRate, dropFrame }: TimecodeFrame): number {
  const minute = hours * 60 + minutes;
  return (minute * 60 + seconds) * Math.round(frameRate) + frames - (dropFrame ? droppedBefore(minute) : 0);
}

const droppedBefore = (minute: number) => 2 * (minute - Math.floor(minute / 10));

export function framesOfDay({ frameRate, dropFrame }: Pick<TimecodeFrame, 'frameRate' | 'dropFrame'>): number {
  return MINUTES_OF_DAY * 60 * Math.round(frameRate) - (dropFrame ? droppedBefore(MINUTES_OF_DAY) : 0);
}

/** The frame so many frames later. After midnight comes midnight. */
export function shiftTimecodeFrame(frame: TimecodeFrame, count: number): TimecodeFrame {
  const day = framesOfDay(frame);
  let number = (((countFrames(frame) + count) % day) + day) % day;
  const rate = Math.round(frame.frameRate);
  if (frame.dropFrame) {
    const tenMinutes = rate * 600 - 18;
    const within = number % tenMinutes;
    number += Math.floor(number / tenMinutes) * 18;
    // The first minute of ten has all its numbers.
    if (within >= rate * 60) number += 2 * (1 + Math.floor((within - rate * 60) / (rate * 60 - 2)));
  }
  const whole = Math.floor(number / rate);
  return {
    ...frame,
    hours: Math.floor(whole / 3600),
    minutes: Math.floor(whole / 60) % 60,
    seconds: whole % 60,
    frames: number % rate,
  };
}

/**
 * The clocks that take a frame: those of its source whose input, or sender, is the one that it came from. A clock that
 * names none takes any.
 */
export function clocksForFrame(clocks: readonly TimecodeClock[], frame: ReceivedTimecodeFrame): TimecodeClock[] {
  return clocks.filter(({ id, source, inputId, senderAddress }) => {
    if (source !== frame.source) return false;
    if (source === 'ltc') return frame.clockId === undefined || frame.clockId === id;
    if (source === 'mtc') return !inputId || inputId === frame.inputId;
    return !senderAddress || senderAddress === frame.senderAddress;
  });
}
