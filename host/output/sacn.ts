import { clampInteger } from '../../domain/core/numbers';
import { highestUniverse } from '../../domain/output/universes';

export const SACN_PORT = 5568;

const CHANNELS = 512;
const SIZE = 126 + CHANNELS;
const ROOT_LAYER = 16;
const FRAMING_LAYER = 38;
const DMP_LAYER = 115;
const SOURCE_NAME = 44;
const DEFAULT_CID = Buffer.alloc(16, 0x4b);

interface SacnOptions {
  priority?: number;
  sequence?: number;
  /** Sixteen bytes that tell this source from all others. */
  cid?: Uint8Array;
}

export function makeSacnPacket(universe: number, channels: Uint8Array, options: SacnOptions = {}): Buffer {
  const { priority, sequence, cid } = options;
  const packet = Buffer.alloc(SIZE);
  packet.writeUInt16BE(0x0010, 0);
  packet.write('ASC-E1.17', 4, 'ascii');

  writeLayerLength(packet, ROOT_LAYER);
  packet.writeUInt32BE(4, 18);
  packet.set(cid?.length === 16 ? cid : DEFAULT_CID, 22);

  writeLayerLength(packet, FRAMING_LAYER);
  packet.writeUInt32BE(2, 40);
  packet.write('Kestrane', SOURCE_NAME, 'ascii');
  packet[108] = clampInteger(priority || 100, 100, 0, 200);
  packet[111] = clampInteger(sequence, 0, 0, 255);
  packet.writeUInt16BE(sacnUniverse(universe), 113);

  writeLayerLength(packet, DMP_LAYER);
  packet[117] = 0x02; // set property
  packet[118] = 0xa1;
  packet.writeUInt16BE(1, 121);
  packet.writeUInt16BE(1 + CHANNELS, 123);
  packet.set(channels.length > CHANNELS ? channels.subarray(0, CHANNELS) : channels, SIZE - CHANNELS);
  return packet;
}

/** A layer reaches from where it begins to the end of the packet. */
function writeLayerLength(packet: Buffer, start: number): void {
  packet.writeUInt16BE(0x7000 | (SIZE - start), start);
}

/** The group that receivers of a universe join. */
export function sacnMulticastAddress(universe: number): string {
  const number = sacnUniverse(universe);
  return `239.255.${number >> 8}.${number & 0xff}`;
}

export function sacnUniverse(universe: number): number {
  return clampInteger(universe, 1, 1, highestUniverse);
}

/**
 * Numbers the packets of all universes in one row. Receivers drop a packet whose number is up to 19 behind the last one of
 * its universe, and 237 packets or more in between make a later one look like that: then it takes the number after that
 * last one.
 */
export class SacnSequence {
  private number = 0;
  private readonly last = new Map<number | string, number>();

  next(universe: number, address: string): number {
    this.number = (this.number + 1) % 256;
    const ofUniverse = this.last.get(universe);
    // A universe can go to several addresses, and each receiver hears only its own.
    const receiver = `${universe} ${address}`;
    const isNew = isAhead(this.number, ofUniverse) && isAhead(this.number, this.last.get(receiver));
    const number = isNew ? this.number : ((ofUniverse ?? 0) + 1) % 256;
    this.last.set(universe, number).set(receiver, number);
    return number;
  }
}

function isAhead(number: number, last: number | undefined): boolean {
  const step = last === undefined ? 1 : (number - last + 256) % 256;
  return step >= 1 && step <= 236;
}
