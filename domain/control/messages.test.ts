/*
 * Checks both directions of MIDI and OSC control through tables of cases: bytes or arguments in, a
 * control's value, press or option out, and a control's value back to bytes. The mappings all come
 * from normaliseMidiMapping, so the cases rest on its defaults as well as on the fields they set.
 * The echo check passes its own clock times, so nothing waits for real time.
 */
import { describe, expect, it } from 'vitest';
import type { MidiMapping } from '../records/control';
import { buildMidiFeedbackMessage, MidiEchoSuppressor } from './feedback';
import { normaliseMidiMapping } from './mappings';
import {
  isMidiPress,
  mappedControlValue,
  mappedOscValue,
  parseMidiMessage,
  readOscValue,
  resolveMappedOptionIndex,
} from './messages';

const fader = (parts: Partial<MidiMapping> = {}) =>
  normaliseMidiMapping({ targetId: 'global:clear', messageType: 'control-change', ...parts }) as MidiMapping;
const key = (parts: Partial<MidiMapping> = {}) => fader({ messageType: 'note', ...parts });

describe('what a controller says', () => {
  it.each([
    [key({ noteOnValue: 70, noteOffValue: 5 }), [0x95, 60, 1], 70, true],
    [key({ noteOnValue: 70, noteOffValue: 5 }), [0x95, 60, 0], 5, false],
    [key(), [0x85, 60, 64], 0, false],
    [fader(), [0xb5, 7, 127], 100, true],
    [fader({ controlMin: 20, controlMax: 300 }), [0xb5, 7, 0], 20, false],
    [fader({ inputMin: 127, inputMax: 0 }), [0xb5, 7, 0], 100, true],
    [fader({ inputMin: 100, inputMax: 100 }), [0xb5, 7, 120], 0, true],
    [fader({ inputMin: 0, inputMax: 64 }), [0xb5, 7, 100], 100, true],
  ])('case %#', (mapping, bytes, value, pressed) => {
    // The low half of the status counts channels from 0, so 0x95 and 0xb5 both give channel 6.
    const message = parseMidiMessage(bytes);
    expect(message).toMatchObject({ channel: 6, number: bytes[1] });
    // Only narrows the type: toMatchObject has already failed for undefined, so no case ends early
    // unnoticed.
    if (!message) return;
    expect(mappedControlValue(mapping, message)).toBe(value);
    expect(isMidiPress(mapping, message)).toBe(pressed);
  });

  it('presses a key from the middle of a fader on', () => {
    const presses = (mapping: MidiMapping, rawValue: number) => isMidiPress(mapping, { rawValue, noteOn: false });
    // 63/127 is 0.496 and 64/127 is 0.504, so the step over one half lies between them. Backwards,
    // 63 gives (63 - 127) / -127 = 0.504 and presses instead.
    expect([63, 64].map((value) => presses(fader(), value))).toEqual([false, true]);
    expect([63, 64].map((value) => presses(fader({ inputMin: 127, inputMax: 0 }), value))).toEqual([true, false]);
  });

  it('is nothing to the desk when it is neither note nor control change', () => {
    for (const bytes of [[], [0xf8], [0xe0, 1, 2], [0xf1, 0x20]]) expect(parseMidiMessage(bytes)).toBeUndefined();
  });

  it('may be one of several arguments over OSC', () => {
    // The first number or boolean decides even if it is useless: NaN gives nothing, and the 1
    // behind it isn't tried.
    expect([['go', 0.25, 1], [true], [], ['x'], [Number.NaN, 1]].map(readOscValue)).toEqual([0.25, 1, ...Array(3)]);
    const mapping = fader({ source: 'osc', inputMin: -1, inputMax: 1, controlMax: 10 });
    // 0 is half of -1 to 1, which already counts as pressed; -7 is held at the lower end.
    expect(mappedOscValue(mapping, 0)).toEqual({ value: 5, pressed: true });
    expect(mappedOscValue(mapping, -7)).toEqual({ value: 0, pressed: false });
  });

  it.each([
    [fader(), 50, 0, 2],
    [key(), 100, 4, 0],
    [key({ selectNoteAction: 'backward' }), 100, 0, 4],
    [key({ selectNoteAction: 'backward' }), 100, -1, 4],
    [key({ selectNoteAction: 'value', selectOptionNumber: 9 }), 100, 0, 4],
  ])('chooses one of five options, case %#', (mapping, value, current, chosen) => {
    // A fader at 50 of 100 gives 0.5 * 4 = 2. Keys step round the ends, and option 9 is held to
    // the last index, 4.
    expect(resolveMappedOptionIndex(mapping, value, current, 5, true)).toBe(chosen);
    if (mapping.messageType === 'note') {
      expect(resolveMappedOptionIndex(mapping, value, current, 5, false)).toBeUndefined();
    }
  });
});

describe('what a controller is told', () => {
  it.each([
    [key({ number: 36 }), 50, [0x90, 36, 100]],
    [key({ number: 36 }), 49, [0x80, 36, 0]],
    [key({ controlMin: 100, controlMax: 0, noteOnValue: 300 }), 50, [0x90, 0, 127]],
    [fader({ channel: 16, number: 7, inputMin: 127, inputMax: 0 }), 0, [0xbf, 7, 127]],
    [fader({ controlMin: 20, controlMax: 300 }), 160, [0xb0, 0, 64]],
    [fader({ controlMin: 5, controlMax: 5 }), 5, [0xb0, 0, 0]],
  ])('case %#', (mapping, value, bytes) => expect(buildMidiFeedbackMessage(mapping, value)).toEqual(bytes));

  it('comes back as an echo for 150 ms, and no more than 512 are remembered', () => {
    const echoes = new MidiEchoSuppressor();
    // Splits the index into two 7-bit numbers, so 0 to 512 give 513 different messages, one more
    // than are kept.
    const bytes = (index: number) => [0xb0, index % 128, Math.floor(index / 128)];
    echoes.mark('in', bytes(0), 1000);
    expect([1150, 1151].map((now) => echoes.isEcho('in', bytes(0), now))).toEqual([true, false]);
    for (let index = 0; index <= 512; index += 1) echoes.mark('in', bytes(index), 2000);
    expect([0, 1, 512].map((index) => echoes.isEcho('in', bytes(index), 2000))).toEqual([false, true, true]);
    // The same bytes count as an echo only on the input they were marked for.
    expect(echoes.isEcho('other', bytes(1), 2000)).toBe(false);
  });
});
