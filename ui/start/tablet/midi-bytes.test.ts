import { expect, test } from 'vitest';
import { MidiByteStreamParser } from './midi-bytes';

test.each([
  ['running status', '90 3C 64 3E 00', '90 3C 64 | 90 3E 00'],
  ['two-byte channel messages', 'C5 07 D0 40', 'C5 07 | D0 40'],
  ['the clock inside a note', '90 3C F8 64', 'F8 | 90 3C 64'],
  ['system-exclusive messages are left out', 'F0 7E F8 01 F7 80 10 00', 'F8 | 80 10 00'],
  ['no running status after a system message', 'F1 25 33 F2 01 02 F6 44', 'F1 25 | F2 01 02 | F6'],
  ['a system message ends the running status', '90 3C 64 F6 3E 00', '90 3C 64 | F6'],
  ['data before any status', '3C 64 B0 07 7F', 'B0 07 7F'],
  ['unknown status', 'F4 01 02 90 01 02', '90 01 02'],
])('%s', (_name, bytes, messages) => {
  const parser = new MidiByteStreamParser();
  const read = bytes.split(' ').flatMap((byte) => parser.push([Number.parseInt(byte, 16)]));
  const hex = (byte: number) => byte.toString(16).toUpperCase().padStart(2, '0');
  expect(read.map((message) => message.map(hex).join(' ')).join(' | ')).toBe(messages);
});
