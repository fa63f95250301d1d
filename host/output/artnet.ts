import { type ReceivedTimecodeFrame, readTimecodeFrame, timecodeFrameSeconds } from '../../domain/audio/timecode';
import { clampInteger } from '../../domain/core/numbers';
import { highestArtnetUniverse } from '../../domain/output/universes';
import type { OutputDevice, OutputPort } from '../../domain/records/output';

export const ARTNET_PORT = 6454;

const ID = Buffer.from('Art-Net\0', 'ascii');
const PROTOCOL_VERSION = 14;
const OP_POLL = 0x2000;
const OP_POLL_REPLY = 0x2100;
const OP_DMX = 0x5000;
const OP_TIME_CODE = 0x9700;

const CHANNELS = 512;
const DMX_HEADER = 18;

export function makeArtDmxPacket(universe: number, channels: Uint8Array): Buffer {
  const packet = makePacket(DMX_HEADER + CHANNELS, OP_DMX);
  packet.writeUInt16LE(clampInteger(universe, 0, 0, highestArtnetUniverse), 14);
  packet.writeUInt16BE(CHANNELS, 16);
  packet.set(channels.length > CHANNELS ? channels.subarray(0, CHANNELS) : channels, DMX_HEADER);
  return packet;
}

export function makeArtPollPacket(): Buffer {
  const packet = makePacket(14, OP_POLL);
  packet[13] = 0x0e; // the lowest priority of diagnostics, which are not asked for
  return packet;
}

function makePacket(size: number, operation: number): Buffer {
  const packet = Buffer.alloc(size);
  packet.set(ID);
  packet.writeUInt16LE(operation, 8);
  packet.writeUInt16BE(PROTOCOL_VERSION, 10);
  return packet;
}

function isPacket(packet: Buffer, operation: number, minimumSize: number): boolean {
  return packet.length >= minimumSize && packet.readUInt16LE(8) === operation && packet.subarray(0, 8).equals(ID);
}

/** A node with more than four ports answers once for each four; this counts the answers, from 1. */
export function bindIndex(reply: Buffer): number {
  return reply[211] || 1;
}

/** The answers of one node as one device. Routes name the ports of the first one by their ids, so these stay. */
export function joinPollReplies(replies: ReadonlyMap<number, OutputDevice>): OutputDevice | undefined {
  const [first, ...others] = [...replies].sort(([a], [b]) => a - b);
  if (!first) return undefined;
  const [, device] = first;
  const ports = [...device.ports];
  for (const [index, { id, ports: more }] of others) {
    for (const port of more) {
      const label = `Port ${ports.length + 1}`;
      ports.push({ ...port, id: `${id}-bind-${index}-port-${port.portIndex + 1}`, label });
    }
  }
  return { ...device, ports };
}

/** What a node says about itself. Its address is the one in the packet, whoever passed that on. */
export function parseArtPollReply(packet: Buffer): OutputDevice | undefined {
  if (!isPacket(packet, OP_POLL_REPLY, 194)) return undefined;
  const ipAddress = packet.subarray(10, 14).join('.');
  const id = `artnet-${ipAddress}`;
  const shortName = readName(packet, 26, 18);
  return {
    id,
    name: readName(packet, 44, 64) || shortName || `Art-Net ${ipAddress}`,
    shortName,
    type: 'artnet',
    connection: 'discovered',
    ipAddress,
    networkInterface: 'default',
    manufacturer: packet.readUInt16LE(24).toString(16).padStart(4, '0'),
    firmware: `${packet[16]}.${packet[17]}`,
    online: true,
    lastSeen: new Date().toISOString(),
    manual: false,
    ports: readPorts(packet, id),
  };
}

function readPorts(packet: Buffer, deviceId: string): OutputPort[] {
  const net = packet.readUInt8(18) & 0x7f;
  const subnet = packet.readUInt8(19) & 0x0f;
  const count = Math.min(4, packet.readUInt16BE(172)) || 1;
  return Array.from({ length: count }, (_, portIndex) => {
    const type = packet.readUInt8(174 + portIndex);
    const canOutput = (type & 0x80) !== 0;
    const canInput = (type & 0x40) !== 0;
    return {
      id: `${deviceId}-port-${portIndex + 1}`,
      label: `Port ${portIndex + 1}`,
      protocol: 'artnet',
      universe: (net << 8) | (subnet << 4) | packet.readUInt8(190 + portIndex),
      net,
      subnet,
      portIndex,
      direction: canOutput ? (canInput ? 'bidirectional' : 'output') : 'input',
      enabled: canOutput,
    };
  });
}

function readName(packet: Buffer, start: number, size: number): string {
  const [name = ''] = packet.toString('ascii', start, start + size).split('\0', 1);
  return name.trim();
}

export function parseArtTimeCodePacket(packet: Buffer): ReceivedTimecodeFrame | undefined {
  if (!isPacket(packet, OP_TIME_CODE, 19)) return undefined;
  const [frames = 0, seconds = 0, minutes = 0, hours = 0, type = 0] = packet.subarray(14, 19);
  const frame = readTimecodeFrame(hours, minutes, seconds, frames, type & 3);
  return frame && { ...frame, source: 'artnet', totalSeconds: timecodeFrameSeconds(frame) };
}
