import { MtcDecoder } from '../../../domain/audio/mtc';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { handleTimecodeFrame } from './timecode';

const decoders = perApp(() => new Map<string, MtcDecoder>());

/** To be given every message of a MIDI input. True when it was one of timecode, and no controller's. */
export function hearMidiTimecode(app: App, inputId: string, bytes: ArrayLike<number>): boolean {
  if (bytes[0] !== 0xf1 && bytes[0] !== 0xf0) return false;
  let decoder = decoders(app).get(inputId);
  if (!decoder) {
    decoder = new MtcDecoder();
    decoders(app).set(inputId, decoder);
  }
  const frame = decoder.push(bytes);
  if (frame) handleTimecodeFrame(app, { ...frame, inputId });
  return true;
}
