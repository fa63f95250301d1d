import type { Steps } from './steps';

const base64Characters = new TextEncoder().encode('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/');

const paddingCharacter = '='.charCodeAt(0);

export const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) => new DataView(buffer, byteOffset, byteLength);

/** What newer engines do by themselves, ten times as fast. Node.js doesn't yet. */
const native = Uint8Array as { fromBase64?: (text: string) => Uint8Array<ArrayBuffer> };

/** So many characters take a page less than a millisecond. They are whole groups of four. */
const SLICE = 1 << 18;

/** Fixture files have tens of megabytes, and btoa wants them as a text first: this takes a tenth of the time. */
export function bytesToBase64(bytes: Uint8Array & { toBase64?: () => string }): string {
  if (bytes.toBase64) return bytes.toBase64();
  const text = new Uint8Array(Math.ceil(bytes.length / 3) * 4);
  let end = 0;
  for (let index = 0; index < bytes.length; index += 3) {
    const bits = ((bytes[index] ?? 0) << 16) | ((bytes[index + 1] ?? 0) << 8) | (bytes[index + 2] ?? 0);
    text[end] = base64Characters[bits >> 18] ?? 0;
    text[end + 1] = base64Characters[(bits >> 12) & 63] ?? 0;
    text[end + 2] = base64Characters[(bits >> 6) & 63] ?? 0;
    text[end + 3] = base64Characters[bits & 63] ?? 0;
    end += 4;
  }
  const missing = (3 - (bytes.length % 3)) % 3;
  return new TextDecoder().decode(text.fill(paddingCharacter, text.length - missing));
}

export function base64ToBytes(base64: string): Uint8Array<ArrayBuffer> {
  if (native.fromBase64) return native.fromBase64(base64);
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index += 1) bytes[index] = text.charCodeAt(index);
  return bytes;
}

/** Answers how many bytes it has put there. */
function putBase64(base64: string, place: Uint8Array & { setFromBase64?(text: string): { written: number } }): number {
  if (place.setFromBase64) return place.setFromBase64(base64).written;
  const bytes = base64ToBytes(base64);
  place.set(bytes);
  return bytes.length;
}

/** The bytes of a data address in steps. Nothing when they aren't plain base64. */
export function* dataUrlToBytesInSteps(dataUrl: string): Steps<Uint8Array<ArrayBuffer> | undefined> {
  const start = dataUrl.indexOf(',') + 1;
  if (!/^data:[^,]*;base64,/.test(dataUrl.slice(0, start)) || (dataUrl.length - start) % 4 > 0) return undefined;
  const padding = dataUrl.endsWith('==') ? 2 : Number(dataUrl.endsWith('='));
  const bytes = new Uint8Array(((dataUrl.length - start) / 4) * 3 - padding);
  let filled = 0;
  try {
    for (let from = start; from < dataUrl.length; from += SLICE) {
      const expected = Math.min((SLICE / 4) * 3, bytes.length - filled);
      // Blanks between the characters would move all that follows.
      if (putBase64(dataUrl.slice(from, from + SLICE), bytes.subarray(filled)) !== expected) return undefined;
      filled += expected;
      yield;
    }
  } catch {
    return undefined;
  }
  return bytes;
}

export function bytesToDataUrl(bytes: Uint8Array, mediaType: string): string {
  return `data:${mediaType};base64,${bytesToBase64(bytes)}`;
}

export function dataUrlToBytes(dataUrl: string): Uint8Array<ArrayBuffer> {
  const comma = dataUrl.indexOf(',');
  if (comma < 0) throw new Error('Invalid data URL.');
  const data = dataUrl.slice(comma + 1);
  try {
    if (dataUrl.slice(0, comma).includes(';base64')) return base64ToBytes(data);
    return new TextEncoder().encode(decodeURIComponent(data));
  } catch {
    throw new Error('Invalid data URL.');
  }
}

export function bytesToHex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

export function joinBytes(pieces: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(pieces.reduce((sum, piece) => sum + piece.length, 0));
  let end = 0;
  for (const piece of pieces) {
    bytes.set(piece, end);
    end += piece.length;
  }
  return bytes;
}
