import { clampInteger, clampNumber, mapRange } from '../core/numbers';
import type { MidiMapping } from '../records/control';

// What is sent to a controller, so that its motors and lamps show the desk.

type MidiBytes = [status: number, number: number, value: number];

const dataByte = (value: number) => Math.round(clampNumber(value, 0, 127));

/** The position of a motor for a value of the control. */
export function midiFeedbackValue(mapping: MidiMapping, value: number): number {
  const { inputMin, inputMax, controlMin, controlMax } = mapping;
  return dataByte(mapRange(value, controlMin, controlMax, inputMin, inputMax));
}

export function buildMidiFeedbackMessage(mapping: MidiMapping, value: number): MidiBytes {
  const { messageType, controlMin, controlMax, noteOnValue, noteOffValue } = mapping;
  const channel = clampInteger(mapping.channel, 1, 1, 16) - 1;
  const number = dataByte(mapping.number);
  if (messageType === 'control-change') return [0xb0 + channel, number, midiFeedbackValue(mapping, value)];
  const middle = controlMin + (controlMax - controlMin) / 2;
  const isOn = controlMax >= controlMin ? value >= middle : value <= middle;
  return isOn ? [0x90 + channel, number, dataByte(noteOnValue)] : [0x80 + channel, number, dataByte(noteOffValue)];
}

/** The same for messages that show the same. */
export const controllerMessageKey = (bytes: MidiBytes): string => bytes.join(':');

const MOST_ECHOES = 512;

/** Some controllers send a value back that they were just sent. That is no hand on a fader. */
export class MidiEchoSuppressor {
  /** When each stops being an echo, the oldest first. */
  private readonly ends = new Map<string, number>();

  mark(inputId: string, bytes: ArrayLike<number>, now: number, window = 150): void {
    this.forgetOld(now);
    this.ends.set(echoKey(inputId, bytes), now + window);
    for (const key of this.ends.keys()) {
      if (this.ends.size <= MOST_ECHOES) break;
      this.ends.delete(key);
    }
  }

  isEcho(inputId: string, bytes: ArrayLike<number>, now: number): boolean {
    this.forgetOld(now);
    return this.ends.has(echoKey(inputId, bytes));
  }

  clear(): void {
    this.ends.clear();
  }

  private forgetOld(now: number): void {
    for (const [key, end] of this.ends) if (end < now) this.ends.delete(key);
  }
}

const echoKey = (inputId: string, bytes: ArrayLike<number>) =>
  `${inputId}\0${bytes[0] ?? ''}:${bytes[1] ?? ''}:${bytes[2] ?? ''}`;
