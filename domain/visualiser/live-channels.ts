/*
 * Turns raw DMX bytes into attribute percentages, with the position of each byte worked out once.
 * The constructor lays the DMX breaks end to end in one block and notes each attribute's byte
 * offsets and scale, besides the block's home bytes. Both read methods write into the attribute
 * objects they were given, and `readLive` takes the value from there, so it is only as fresh as
 * the last read.
 */
import { attributeChannels, dmxBreakOf } from '../fixtures/shared-channels';
import type { Attribute } from '../records/fixture-types';
import { type LampChannels, lampUse } from './lamp-values';

/** An attribute with the value that its channels have at this moment. */
export interface LiveAttribute extends Attribute {
  percent: number;
}

/**
 * The cast is unchecked: an attribute that never was a `LiveAttribute` gives undefined here.
 */
export const readLive = (attribute: Attribute) => (attribute as LiveAttribute).percent;

interface LiveChannel {
  attribute: LiveAttribute;
  /** Where its bytes lie, coarse first. */
  offsets: readonly number[];
  /** From the raw value to percent. */
  scale: number;
}

/** The channels that some attributes are read from. */
export class LiveChannels {
  readonly breaks: readonly LampChannels[];
  readonly home: Uint8Array;
  /** What each byte has a say in, as `lampUse`. */
  readonly uses: Uint8Array;
  private readonly channels: readonly LiveChannel[];
  private readonly wayChannels: readonly LiveChannel[];

  /** `way` are those that only say where the head looks. */
  constructor(attributes: readonly LiveAttribute[], way: readonly Attribute[]) {
    this.breaks = breaksOf(attributes);
    this.home = new Uint8Array(this.breaks.reduce((sum, { length }) => sum + length, 0));
    this.channels = attributes.map((attribute) => {
      const start = startOf(this.breaks, dmxBreakOf(attribute));
      // Channels count from 1, offsets from 0: behind a break of 10 channels, channel 3 lies at 10
      // + 3 - 1 = 12.
      const offsets = attributeChannels(attribute).channels.map((channel) => start + channel - 1);
      const maximum = 256 ** offsets.length - 1;
      let raw = Math.round((attribute.homeValue / 100) * maximum);
      // Finest byte first, as the remainder gives the low digits. Home at 50 % in 16 bits is
      // 32768: fine 0, then coarse 128.
      for (const offset of offsets.toReversed()) {
        this.home[offset] = raw % 256;
        raw = Math.floor(raw / 256);
      }
      return { attribute, offsets, scale: 100 / maximum };
    });
    // Matched by object identity, so `way` has to hold the same objects as `attributes`, not
    // copies.
    this.wayChannels = this.channels.filter(({ attribute }) => way.includes(attribute));
    this.uses = new Uint8Array(this.home.length);
    for (const { attribute, offsets } of this.channels) {
      const use = way.includes(attribute) ? lampUse.way : lampUse.light;
      // Or-ed in, so that a byte shared by both kinds of attribute keeps both marks.
      for (const offset of offsets) this.uses[offset] = (this.uses[offset] ?? 0) | use;
    }
  }

  read(bytes: Uint8Array, start: number): void {
    readChannels(this.channels, bytes, start);
  }

  readWay(bytes: Uint8Array, start: number): void {
    readChannels(this.wayChannels, bytes, start);
  }
}

function readChannels(channels: readonly LiveChannel[], bytes: Uint8Array, start: number): void {
  for (const { attribute, offsets, scale } of channels) {
    let raw = 0;
    for (let index = 0; index < offsets.length; index++) {
      // A byte beyond the end of the array counts as 0.
      raw = raw * 256 + (bytes[start + (offsets[index] ?? 0)] ?? 0);
    }
    attribute.percent = raw * scale;
  }
}

function breaksOf(attributes: readonly Attribute[]): LampChannels[] {
  const lengths = new Map<number, number>();
  for (const attribute of attributes) {
    const dmxBreak = dmxBreakOf(attribute);
    const last = Math.max(...attributeChannels(attribute).channels);
    lengths.set(dmxBreak, Math.max(last, lengths.get(dmxBreak) ?? 0));
  }
  // Sorted by number, since the order here decides where each break starts in the block.
  return [...lengths].sort(([a], [b]) => a - b).map(([dmxBreak, length]) => ({ dmxBreak, length }));
}

function startOf(breaks: readonly LampChannels[], dmxBreak: number): number {
  let start = 0;
  for (const own of breaks) {
    if (own.dmxBreak === dmxBreak) return start;
    start += own.length;
  }
  return start;
}
