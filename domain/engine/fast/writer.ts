import { memoised } from '../../core/identity';
import { fixtureBreakAddress } from '../../fixtures/break-address';
import { attributeChannels, dmxBreakOf, sharedChannels } from '../../fixtures/shared-channels';
import type { Attribute } from '../../records/fixture-types';
import type { Show } from '../../records/show';
import { LightKind, lightKind, percentToRaw, scaleLight } from '../dmx-values';
import { held, inherited, nobody } from './labels';
import { limit } from './merge-lists';
import { dimmedAbove, endsOf, type Plan, type UnitPlan } from './plan';

/** One attribute on its way to its channels. Channels count through all frames; -1 stands for one that is not written. */
export interface ChannelWrite {
  slot: number;
  fixture: number;
  bits: number;
  /** Most significant first. */
  channels: Int32Array;
  kind: LightKind;
  /** Slot of the virtual dimmer, or -1. */
  dimmer: number;
}

/** Which slot goes to which channel. The common cases lie in columns; whatever else there is comes singly. */
export interface Writer {
  universes: readonly number[];
  /** 8 bits that no master touches. */
  plain: { slot: Int32Array; channel: Int32Array };
  /** 16 bits that no master touches. */
  pairs: { slot: Int32Array; coarse: Int32Array; fine: Int32Array };
  /** 8 bits of light. */
  light: { slot: Int32Array; channel: Int32Array; fixture: Int32Array; dimmer: Int32Array; kind: Uint8Array };
  /** 8 bits of several attributes that no master touches: those of place n end at `ends[n]`, and one is written. */
  shared: { channel: Int32Array; ends: Int32Array; slot: Int32Array };
  others: readonly ChannelWrite[];
  /** Attributes that share a channel in any other way. */
  choices: readonly ChannelChoice[];
  /** For each channel the slot that writes it by itself, or -1. Choices may write over it. */
  owner: Int32Array;
}

export interface ChannelChoice {
  slots: Int32Array;
  writes: readonly ChannelWrite[];
}

/** An attribute's place in its DMX break. */
interface Member {
  attribute: Attribute;
  bits: number;
  channels: number[];
}

const membersOf = memoised((attributes: readonly Attribute[]): Member[][] =>
  sharedChannels(attributes).map((group) => group.map((attribute) => ({ attribute, ...attributeChannels(attribute) }))),
);

/** A group of attributes on one channel, with the addresses of this fixture. */
interface PlacedGroup {
  /** Counts through all groups in the order in which they are written. */
  order: number;
  fixture: number;
  unitPlan: UnitPlan;
  members: Member[];
  /** The channel before the first of the frame. */
  frame: number;
  /** Start address of the DMX break. */
  address: number;
}

function placeGroups(plan: Plan, show: Show): PlacedGroup[] {
  const frames = new Map(show.dmxUniverses.map(({ universe }, place) => [universe, place * 512 - 1]));
  const groups: PlacedGroup[] = [];
  for (const [fixture, record] of show.fixtures.entries()) {
    if (!frames.has(record.universe)) continue;
    for (const unitPlan of plan.types[fixture]?.units ?? []) {
      for (const members of membersOf(unitPlan.unit.attributes)) {
        const { attribute } = members[0] as Member;
        const start = fixtureBreakAddress(record, dmxBreakOf(attribute));
        const frame = start && frames.get(start.universe);
        if (!start || frame === undefined || !isAddress(start.address + attribute.channel - 1)) continue;
        groups.push({ order: groups.length, fixture, unitPlan, members, frame, address: start.address });
      }
    }
  }
  return groups;
}

const isAddress = (address: number) => address >= 1 && address <= 512;

function channelOf({ frame, address }: PlacedGroup, channel: number): number {
  const at = address + channel - 1;
  return channel > 0 && isAddress(at) ? frame + at : -1;
}

export function buildWriter(plan: Plan, show: Show): Writer {
  const groups = placeGroups(plan, show);
  const channelCount = show.dmxUniverses.length * 512;
  // Where fixtures overlap, the later one wins. Only what is sure to be written counts: attributes that share a channel
  // may have different fine channels.
  const lastWriter = new Int32Array(channelCount).fill(-1);
  for (const group of groups) {
    const [first] = group.members;
    const certain = group.members.length === 1 ? (first?.channels ?? []) : [first?.attribute.channel ?? 0];
    for (const channel of certain) {
      const at = channelOf(group, channel);
      if (at >= 0) lastWriter[at] = group.order;
    }
  }
  const columns = new WriterColumns(channelCount);
  for (const group of groups) {
    const write = (member: Member): ChannelWrite => {
      const { unit, slots } = group.unitPlan;
      const base = plan.base[group.fixture] as number;
      const kind = lightKind(member.attribute, unit);
      return {
        slot: base + (slots.get(member.attribute.key) as number),
        fixture: group.fixture,
        bits: member.bits,
        channels: Int32Array.from(member.channels, (channel) => {
          const at = channelOf(group, channel);
          return at >= 0 && (lastWriter[at] as number) <= group.order ? at : -1;
        }),
        kind,
        dimmer: kind !== LightKind.none && unit.needsVirtualDimmer ? base + (slots.get('dimmer') as number) : -1,
      };
    };
    const writes = group.members.map(write);
    if (writes.length === 1) columns.addSingle(writes[0] as ChannelWrite);
    else columns.addShared(writes);
  }
  return columns.finish(show.dmxUniverses.map(({ universe }) => universe));
}

class WriterColumns {
  private readonly choices: ChannelChoice[] = [];
  private readonly shared: ChannelWrite[][] = [];
  private readonly plain: ChannelWrite[] = [];
  private readonly pairs: ChannelWrite[] = [];
  private readonly light: ChannelWrite[] = [];
  private readonly others: ChannelWrite[] = [];
  private readonly owner: Int32Array;

  constructor(channelCount: number) {
    this.owner = new Int32Array(channelCount).fill(-1);
  }

  addSingle(write: ChannelWrite): void {
    const { slot, bits, channels, kind } = write;
    for (const channel of channels) if (channel >= 0) this.owner[channel] = slot;
    if (!channels.some((channel) => channel >= 0)) return;
    if (bits === 8) (kind === LightKind.none ? this.plain : this.light).push(write);
    else if (bits === 16 && kind === LightKind.none && !channels.includes(-1)) this.pairs.push(write);
    else this.others.push(write);
  }

  addShared(writes: ChannelWrite[]): void {
    const isSimple = writes.every(({ bits, kind }) => bits === 8 && kind === LightKind.none);
    if (!isSimple) this.choices.push({ slots: Int32Array.from(writes, ({ slot }) => slot), writes });
    else if ((writes[0]?.channels[0] ?? -1) >= 0) this.shared.push(writes);
  }

  finish(universes: number[]): Writer {
    const channel = (place: number) => (write: ChannelWrite) => write.channels[place] as number;
    const { plain, pairs, light, shared, others, choices, owner } = this;
    return {
      universes,
      plain: { slot: Int32Array.from(plain, ({ slot }) => slot), channel: Int32Array.from(plain, channel(0)) },
      pairs: {
        slot: Int32Array.from(pairs, ({ slot }) => slot),
        coarse: Int32Array.from(pairs, channel(0)),
        fine: Int32Array.from(pairs, channel(1)),
      },
      light: {
        slot: Int32Array.from(light, ({ slot }) => slot),
        channel: Int32Array.from(light, channel(0)),
        fixture: Int32Array.from(light, ({ fixture }) => fixture),
        dimmer: Int32Array.from(light, ({ dimmer }) => dimmer),
        kind: Uint8Array.from(light, ({ kind }) => kind),
      },
      shared: {
        channel: Int32Array.from(shared, ([first]) => first?.channels[0] ?? 0),
        ends: endsOf(shared),
        slot: Int32Array.from(shared.flat(), ({ slot }) => slot),
      },
      others,
      choices,
      owner,
    };
  }
}

/** The bytes of all frames. */
export function writeChannels(
  writer: Writer,
  value: Float64Array,
  source: Int32Array,
  scales: Float64Array,
  blackout: boolean,
  output: Uint8Array,
): void {
  const { plain, pairs, light, shared, others, choices } = writer;
  // Storing into bytes cuts off the fraction, so 0.5 more rounds halves up.
  for (let place = 0; place < plain.slot.length; place++) {
    const percent = value[plain.slot[place] as number] as number;
    output[plain.channel[place] as number] = (limit(percent) / 100) * 255 + 0.5;
  }
  for (let place = 0; place < pairs.slot.length; place++) {
    const percent = value[pairs.slot[place] as number] as number;
    const raw = ((limit(percent) / 100) * 65535 + 0.5) | 0;
    output[pairs.coarse[place] as number] = raw >> 8;
    output[pairs.fine[place] as number] = raw;
  }
  for (let place = 0; place < light.slot.length; place++) {
    const dimmer = virtualDimmer(value, light.dimmer[place] as number);
    const scale = scales[light.fixture[place] as number] as number;
    const percent = scaleLight(
      value[light.slot[place] as number] as number,
      light.kind[place] as LightKind,
      scale,
      dimmer,
      blackout,
    );
    output[light.channel[place] as number] = (limit(percent) / 100) * 255 + 0.5;
  }
  let first = 0;
  for (let place = 0; place < shared.channel.length; place++) {
    const end = shared.ends[place] as number;
    const percent = value[writtenSlot(shared.slot, first, end, source)] as number;
    output[shared.channel[place] as number] = (limit(percent) / 100) * 255 + 0.5;
    first = end;
  }
  for (const write of others) writeSingle(write, value, scales, blackout, output);
  for (const choice of choices) writeSingle(chosenWrite(choice, source), value, scales, blackout, output);
}

function virtualDimmer(value: Float64Array, slot: number): number {
  return slot < 0 ? 1 : limit(value[slot] as number) / 100;
}

/** The percentage that leaves on the channels of an attribute. */
export function writtenPercent(
  { slot, kind, fixture, dimmer }: ChannelWrite,
  value: Float64Array,
  scales: Float64Array,
  blackout: boolean,
): number {
  return scaleLight(value[slot] as number, kind, scales[fixture] as number, virtualDimmer(value, dimmer), blackout);
}

function writeSingle(
  write: ChannelWrite,
  value: Float64Array,
  scales: Float64Array,
  blackout: boolean,
  output: Uint8Array,
): void {
  const { bits, channels } = write;
  let raw = percentToRaw(writtenPercent(write, value, scales, blackout), bits);
  for (let place = channels.length - 1; place >= 0; place--) {
    const channel = channels[place] as number;
    if (channel >= 0) output[channel] = raw % 256;
    raw = Math.floor(raw / 256);
  }
}

/** Of several functions on one channel a driven one goes first, then a held one. */
export function writtenSlot(slots: Int32Array, first: number, end: number, source: Int32Array): number {
  let heldSlot = -1;
  for (let place = first; place < end; place++) {
    const slot = slots[place] as number;
    const by = (source[slot] as number) & ~inherited;
    if (by > held) return slot;
    if (by === held && heldSlot < 0) heldSlot = slot;
  }
  return heldSlot < 0 ? (slots[first] as number) : heldSlot;
}

export function chosenWrite({ slots, writes }: ChannelChoice, source: Int32Array): ChannelWrite {
  return writes[slots.indexOf(writtenSlot(slots, 0, slots.length, source))] as ChannelWrite;
}

/**
 * What a whole fixture holds reaches the cells that have nothing of their own. Calls `run` with these values in place,
 * and takes them back.
 */
export function withFixtureValues<T>(plan: Plan, value: Float64Array, source: Int32Array, run: () => T): T {
  const { cells, parent, flags } = plan;
  const lent: { slot: number; own: number }[] = [];
  for (let place = 0; place < cells.length; place++) {
    const slot = cells[place] as number;
    const from = parent[slot] as number;
    if (source[slot] !== nobody || source[from] === nobody) continue;
    lent.push({ slot, own: value[slot] as number });
    value[slot] = (flags[slot] as number) & dimmedAbove ? 100 : (value[from] as number);
    source[slot] = (source[from] as number) | inherited;
  }
  const result = run();
  for (const { slot, own } of lent) {
    value[slot] = own;
    source[slot] = nobody;
  }
  return result;
}
