const SYSTEM_EXCLUSIVE = 0xf0;
const END_OF_EXCLUSIVE = 0xf7;
const TUNE_REQUEST = 0xf6;
const FIRST_REAL_TIME = 0xf8;

/** Cuts the bytes of one MIDI input into whole messages. System-exclusive messages are left out. */
export class MidiByteStreamParser {
  /** Kept between channel messages, which may leave it out; 0 for none. */
  private status = 0;
  private bytes: number[] = [];
  private inExclusive = false;

  push(bytes: readonly number[]): number[][] {
    return bytes.flatMap((byte) => this.read(byte) ?? []);
  }

  private read(byte: number): number[][] | undefined {
    // Clock and transport may stand anywhere, also inside another message.
    if (byte >= FIRST_REAL_TIME) return [[byte]];
    if (byte === SYSTEM_EXCLUSIVE) this.clear();
    if (byte === SYSTEM_EXCLUSIVE || byte === END_OF_EXCLUSIVE) {
      this.inExclusive = byte === SYSTEM_EXCLUSIVE;
      return undefined;
    }
    if (this.inExclusive) return undefined;
    if (byte === TUNE_REQUEST) {
      this.clear();
      return [[byte]];
    }
    if (byte >= 0x80) {
      this.status = byte;
      this.bytes = [byte];
      return undefined;
    }
    return this.readData(byte);
  }

  private readData(byte: number): number[][] | undefined {
    if (this.status === 0) return undefined;
    if (this.bytes.length === 0) this.bytes.push(this.status);
    this.bytes.push(byte);
    const length = messageLength(this.status);
    if (length === undefined) this.clear();
    if (length === undefined || this.bytes.length < length) return undefined;
    const message = this.bytes;
    this.bytes = [];
    if (this.status >= SYSTEM_EXCLUSIVE) this.status = 0;
    return [message];
  }

  private clear(): void {
    this.status = 0;
    this.bytes = [];
  }
}

function messageLength(status: number): number | undefined {
  if (status === 0xf1 || status === 0xf3) return 2;
  if (status === 0xf2) return 3;
  if (status >= SYSTEM_EXCLUSIVE) return undefined;
  return status >= 0xc0 && status <= 0xdf ? 2 : 3;
}
