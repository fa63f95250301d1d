import type { OscMessage } from '../../bridge/channels';

export type OscContent = Pick<OscMessage, 'address' | 'args'>;

/** Far more than any controller sends; a datagram has room for thousands. */
const DEEPEST_BUNDLE = 32;

/** The messages of a datagram, in order; those of a bundle all count at once. Throws when any part of it is damaged. */
export function parsePacket(packet: Buffer): OscContent[] {
  const messages: OscContent[] = [];
  readElement(packet, 0, messages);
  return messages;
}

function readElement(bytes: Buffer, depth: number, messages: OscContent[]): void {
  const reader = new Reader(bytes);
  const address = reader.string();
  if (address === '#bundle') {
    readBundle(bytes, reader.offset, depth, messages);
    return;
  }
  if (!address.startsWith('/')) throw new Error('OSC addresses must begin with /');
  const [comma, ...tags] = reader.string();
  if (comma !== ',') throw new Error('OSC type tag is missing');
  messages.push({ address, args: tags.map((tag) => reader.argument(tag)) });
}

function readBundle(bytes: Buffer, start: number, depth: number, messages: OscContent[]): void {
  if (depth === DEEPEST_BUNDLE) throw new Error('OSC bundles are nested too deeply');
  // Its time, which nobody waits for.
  let offset = start + 8;
  if (offset > bytes.length) throw new Error('Invalid OSC bundle element');
  while (bytes.length - offset >= 4) {
    const size = bytes.readUInt32BE(offset);
    offset += 4;
    if (size === 0 || size > bytes.length - offset) throw new Error('Invalid OSC bundle element');
    readElement(bytes.subarray(offset, offset + size), depth + 1, messages);
    offset += size;
  }
}

class Reader {
  offset = 0;

  constructor(private readonly bytes: Buffer) {}

  /** Ends with a zero byte, and fills up to a multiple of four. */
  string(): string {
    const start = this.offset;
    const end = this.bytes.indexOf(0, start);
    if (end < 0) throw new Error('OSC string is unterminated');
    this.offset = (end + 4) & ~3;
    return this.bytes.toString('utf8', start, end);
  }

  argument(tag: string): OscContent['args'][number] {
    switch (tag) {
      case 'i':
        return this.bytes.readInt32BE(this.skip(4));
      case 'f':
        return finite(this.bytes.readFloatBE(this.skip(4)));
      case 'd':
        return finite(this.bytes.readDoubleBE(this.skip(8)));
      case 's':
        return this.string();
      case 'T':
        return true;
      case 'F':
        return false;
      case 'N':
        return null;
      default:
        throw new Error(`Unsupported OSC type tag ${tag}`);
    }
  }

  private skip(size: number): number {
    const start = this.offset;
    this.offset += size;
    if (this.offset > this.bytes.length) throw new Error('OSC argument is cut off');
    return start;
  }
}

function finite(value: number): number {
  if (!Number.isFinite(value)) throw new Error('OSC argument is not a finite number');
  return value;
}
