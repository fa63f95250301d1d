import { clampNumber, isFiniteNumber, mapRange } from '../core/numbers';
import type { MidiMapping } from '../records/control';

// What a controller says, and what it means for a control. Values are absolute: a control goes at once to where the
// controller stands.

export interface MidiMessage {
  messageType: MidiMapping['messageType'];
  /** 1 to 16. */
  channel: number;
  /** Of the note or the controller. */
  number: number;
  rawValue: number;
  noteOn: boolean;
}

/** Nothing for what is neither a note nor a control change. */
export function parseMidiMessage([status = 0, number = 0, rawValue = 0]: Iterable<number>): MidiMessage | undefined {
  const kind = status & 0xf0;
  if (kind !== 0x80 && kind !== 0x90 && kind !== 0xb0) return undefined;
  return {
    messageType: kind === 0xb0 ? 'control-change' : 'note',
    channel: (status & 0x0f) + 1,
    number,
    rawValue,
    // Many keyboards let a key go with a velocity of 0.
    noteOn: kind === 0x90 && rawValue > 0,
  };
}

export function matchesMidiMessage(mapping: MidiMapping, inputId: string, message: MidiMessage): boolean {
  return (
    mapping.source !== 'osc' &&
    (mapping.inputId === '*' || mapping.inputId === inputId) &&
    mapping.messageType === message.messageType &&
    mapping.channel === message.channel &&
    mapping.number === message.number
  );
}

type Message = Pick<MidiMessage, 'rawValue' | 'noteOn'>;

/** The value of the control that the message stands for. A range that runs backwards turns the control round. */
export function mappedControlValue(mapping: MidiMapping, { rawValue, noteOn }: Message): number {
  const { messageType, inputMin, inputMax, controlMin, controlMax } = mapping;
  if (messageType === 'note') return noteOn ? mapping.noteOnValue : mapping.noteOffValue;
  return mapRange(rawValue, inputMin, inputMax, controlMin, controlMax);
}

/** A fader presses a key when it gets past the middle. */
export function isMidiPress({ messageType, inputMin, inputMax }: MidiMapping, { rawValue, noteOn }: Message): boolean {
  if (messageType === 'note') return noteOn;
  if (inputMin === inputMax) return rawValue >= inputMin;
  return (rawValue - inputMin) / (inputMax - inputMin) >= 0.5;
}

/** The first argument that says how much. */
export function readOscValue(args: readonly unknown[]): number | undefined {
  const value = args.find((argument) => typeof argument === 'number' || typeof argument === 'boolean');
  const number = typeof value === 'boolean' ? Number(value) : value;
  return isFiniteNumber(number) ? number : undefined;
}

export function mappedOscValue({ inputMin, inputMax, controlMin, controlMax }: MidiMapping, value: number) {
  const fraction = mapRange(value, inputMin, inputMax, 0, 1);
  return { value: controlMin + fraction * (controlMax - controlMin), pressed: fraction >= 0.5 };
}

/** Which option of a list a controller chooses; nothing when it leaves the choice as it is. `current` is -1 for none. */
export function resolveMappedOptionIndex(
  mapping: MidiMapping,
  value: number,
  current: number,
  count: number,
  pressEdge: boolean,
): number | undefined {
  if (count < 1) return undefined;
  const { messageType, source, selectNoteAction, selectOptionNumber, controlMin, controlMax } = mapping;
  if (messageType !== 'note' || source === 'osc') {
    return Math.round(mapRange(value, controlMin, controlMax, 0, 1) * (count - 1));
  }
  if (!pressEdge) return undefined;
  if (selectNoteAction === 'value') return clampNumber((selectOptionNumber || 1) - 1, 0, count - 1);
  const isBack = selectNoteAction === 'backward';
  if (current < 0) return isBack ? count - 1 : 0;
  return (current + (isBack ? count - 1 : 1)) % count;
}
