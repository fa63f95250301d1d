// What a WebSocket puts around each message.

const TEXT = 1;
const CLOSE = 8;
const PING = 9;
const PONG = 10;

/** A phone has little to say. More than this would only fill the memory. */
const LONGEST = 1024 * 1024;

export type Frame =
  | { kind: 'text'; text: string }
  | { kind: 'close' }
  | { kind: 'ping'; payload: Buffer }
  | { kind: 'pong'; payload: Buffer }
  /** Longer than any message may be. What follows it can't be read any more. */
  | { kind: 'too-large' }
  /** A text beyond the limits of the reader. */
  | { kind: 'unread' }
  /** Nothing that a phone sends by itself. */
  | { kind: 'other' };

const kinds: Readonly<Record<number, 'close' | 'ping' | 'pong'>> = { [CLOSE]: 'close', [PING]: 'ping', [PONG]: 'pong' };

/** How much is read at once. What is longer is only counted, because copying it takes its time, too. */
interface Limits {
  frames: number;
  textBytes: number;
}

/** Takes bytes as they come, in pieces of any size, and gives the frames that are whole. */
export class FrameReader {
  private bytes = Buffer.alloc(0);
  private filled = 0;

  read(piece: Uint8Array, limits: Limits = { frames: LONGEST, textBytes: LONGEST }): Frame[] {
    this.add(piece);
    const frames: Frame[] = [];
    let start = 0;
    while (frames.length < limits.frames) {
      const frame = readFrame(this.bytes.subarray(start, this.filled), limits.textBytes);
      if (!frame) break;
      frames.push(frame.content);
      if (frame.content.kind === 'too-large') break;
      start += frame.length;
    }
    this.bytes.copyWithin(0, start, this.filled);
    this.filled -= start;
    // A long message must not hold its memory for as long as the phone is there.
    if (this.filled === 0) this.bytes = Buffer.alloc(0);
    return frames;
  }

  private add(piece: Uint8Array): void {
    const wanted = this.filled + piece.length;
    if (wanted > this.bytes.length) {
      const larger = Buffer.alloc(Math.max(wanted, 2 * this.bytes.length));
      this.bytes.copy(larger, 0, 0, this.filled);
      this.bytes = larger;
    }
    this.bytes.set(piece, this.filled);
    this.filled = wanted;
  }
}

/** Nothing while part of the frame is still on its way. */
function readFrame(bytes: Buffer, longest: number): { length: number; content: Frame } | undefined {
  if (bytes.length < 2) return undefined;
  const opcode = bytes.readUInt8(0) & 0x0f;
  const second = bytes.readUInt8(1);
  const isMasked = second > 127;
  let size = second & 127;
  let at = 2;
  if (size === 126) {
    if (bytes.length < 4) return undefined;
    size = bytes.readUInt16BE(2);
    at = 4;
  } else if (size === 127) {
    if (bytes.length < 10) return undefined;
    size = Number(bytes.readBigUInt64BE(2));
    at = 10;
  }
  if (size > LONGEST) return { length: 0, content: { kind: 'too-large' } };
  const from = at + (isMasked ? 4 : 0);
  const length = from + size;
  if (bytes.length < length) return undefined;
  if (size > longest) return { length, content: { kind: opcode === TEXT ? 'unread' : 'other' } };
  const payload = Buffer.from(bytes.subarray(from, length));
  if (isMasked) unmask(payload, bytes.subarray(at, from));
  return { length, content: contentOf(opcode, payload) };
}

/** Many times as fast as with the checked reading of a buffer. */
function unmask(payload: Uint8Array, key: Uint8Array): void {
  for (let i = 0; i < payload.length; i++) payload[i] = (payload[i] as number) ^ (key[i & 3] as number);
}

function contentOf(opcode: number, payload: Buffer): Frame {
  if (opcode === TEXT) return { kind: 'text', text: payload.toString('utf8') };
  const kind = kinds[opcode];
  return kind ? { kind, payload } : { kind: 'other' };
}

/** What goes before a text of so many bytes. */
export function textHeader(size: number): Buffer {
  const first = 0x80 | TEXT;
  if (size < 126) return Buffer.from([first, size]);
  const header = Buffer.alloc(size < 65536 ? 4 : 10);
  header[0] = first;
  if (size < 65536) {
    header[1] = 126;
    header.writeUInt16BE(size, 2);
  } else {
    header[1] = 127;
    header.writeBigUInt64BE(BigInt(size), 2);
  }
  return header;
}

/** Longer ones than 125 bytes are against the rules. */
const control = (opcode: number, payload: Uint8Array) =>
  Buffer.concat([Buffer.from([0x80 | opcode, Math.min(125, payload.length)]), payload.subarray(0, 125)]);

export const pong = (payload: Uint8Array) => control(PONG, payload);

/** Asks whether somebody is still there. The answer has the same payload. */
export const ping = (payload: Uint8Array) => control(PING, payload);
