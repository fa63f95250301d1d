import { viewOf } from '../core/bytes';
import { encodeJson } from '../core/json';

// The binary form of glTF: a description in JSON, and the data that it speaks of.

const magic = 0x46546c67;
const version = 2;
export const glbJsonChunk = 0x4e4f534a;
export const glbBinaryChunk = 0x004e4942;

interface GlbChunk {
  type: number;
  data: Uint8Array;
}

/** Takes a file apart that is to be passed on. Throws what is wrong with it. */
export function readGlbChunks(bytes: Uint8Array): GlbChunk[] {
  if (bytes.length < 20) throw new Error('The GLB file is incomplete.');
  const view = viewOf(bytes);
  if (view.getUint32(0, true) !== magic || view.getUint32(4, true) !== version) {
    throw new Error('The GLB file is not version 2.');
  }
  const end = view.getUint32(8, true);
  if (end > bytes.length || end < 20) throw new Error('The GLB file length is invalid.');
  const chunks: GlbChunk[] = [];
  let offset = 12;
  while (offset + 8 <= end) {
    const length = view.getUint32(offset, true);
    const start = offset + 8;
    if (start + length > end) throw new Error('A GLB chunk is incomplete.');
    chunks.push({ type: view.getUint32(offset + 4, true), data: bytes.subarray(start, start + length) });
    offset = start + length;
  }
  if (offset !== end) throw new Error('The GLB chunk table is invalid.');
  return chunks;
}

export function writeGlb(chunks: readonly GlbChunk[]): Uint8Array<ArrayBuffer> {
  const length = chunks.reduce((sum, { data }) => sum + 8 + data.length, 12);
  const bytes = new Uint8Array(length);
  const view = viewOf(bytes);
  view.setUint32(0, magic, true);
  view.setUint32(4, version, true);
  view.setUint32(8, length, true);
  let offset = 12;
  for (const { type, data } of chunks) {
    view.setUint32(offset, data.length, true);
    view.setUint32(offset + 4, type, true);
    bytes.set(data, offset + 8);
    offset += 8 + data.length;
  }
  return bytes;
}

/** The text of a JSON chunk, filled up with spaces as the format wants it. */
export function glbJsonBytes(document: unknown): Uint8Array<ArrayBuffer> {
  const text = encodeJson(document);
  const bytes = new Uint8Array(Math.ceil(text.length / 4) * 4).fill(0x20);
  bytes.set(text);
  return bytes;
}

export const parseGlbJson = (data: Uint8Array): unknown =>
  JSON.parse(new TextDecoder().decode(data).replace(/[\0 ]+$/, ''));

/** The description of a file that is only looked at: one that was cut off may still have it. */
export function readGlbJson(bytes: Uint8Array): unknown {
  if (bytes.length < 20) return undefined;
  const view = viewOf(bytes);
  if (view.getUint32(0, true) !== magic || view.getUint32(4, true) !== version) return undefined;
  const end = Math.min(view.getUint32(8, true), bytes.length);
  for (let offset = 12; offset + 8 <= end; ) {
    const next = offset + 8 + view.getUint32(offset, true);
    if (next > end) return undefined;
    if (view.getUint32(offset + 4, true) === glbJsonChunk) return parseGlbJson(bytes.subarray(offset + 8, next));
    offset = next;
  }
  return undefined;
}
