import { describe, expect, it } from 'vitest';
import { makeArtDmxPacket, makeArtPollPacket, parseArtPollReply, parseArtTimeCodePacket } from './artnet';
import { makeSacnPacket, sacnMulticastAddress } from './sacn';

const hex = (packet: Buffer, start: number, end: number) => packet.subarray(start, end).toString('hex');
const ramp = (length: number) => Uint8Array.from({ length }, (_, index) => index + 1);

describe('Art-Net', () => {
  it('sends a universe as ArtDmx', () => {
    const packet = makeArtDmxPacket(0x123, ramp(600));
    expect(packet).toHaveLength(530);
    expect(hex(packet, 0, 18)).toBe('4172742d4e6574000050000e000023010200');
    expect([packet[18], packet[529]]).toEqual([1, 0]);
    expect(hex(makeArtDmxPacket(1, new Uint8Array()), 14, 530)).toBe(`01000200${'00'.repeat(512)}`);
  });

  it.each([
    [40000, 32767],
    [-3, 0],
    [2.6, 3],
    [Number.NaN, 0],
  ])('sends universe %d as %d', (universe, sent) => {
    expect(makeArtDmxPacket(universe, ramp(1)).readUInt16LE(14)).toBe(sent);
  });

  it('asks the nodes who they are', () => {
    expect(makeArtPollPacket().toString('hex')).toBe('4172742d4e6574000020000e000e');
  });

  function pollReply(ports: number, length = 239): Buffer {
    const packet = Buffer.alloc(length);
    packet.write('Art-Net\0', 'ascii');
    packet.writeUInt16LE(0x2100, 8);
    packet.set([10, 0, 0, 7], 10);
    packet.set([1, 4, 0x81, 0x12], 16);
    packet.writeUInt16LE(0x0a2b, 24);
    packet.write('Short', 26, 'ascii');
    packet.write(' Stage left \0rest', 44, 'ascii');
    packet.writeUInt16BE(ports, 172);
    packet.set([0xc0, 0x40, 0x00, 0x80], 174);
    packet.set([3, 4, 5, 6].slice(0, length - 190), 190);
    return packet;
  }

  it('reads what a node says about itself', () => {
    const device = parseArtPollReply(pollReply(7));
    expect(device).toMatchObject({
      id: 'artnet-10.0.0.7',
      name: 'Stage left',
      shortName: 'Short',
      ipAddress: '10.0.0.7',
      manufacturer: '0a2b',
      firmware: '1.4',
      online: true,
      manual: false,
    });
    expect(device?.ports.map((port) => [port.id, port.universe, port.direction, port.enabled])).toEqual([
      ['artnet-10.0.0.7-port-1', 0x123, 'bidirectional', true],
      ['artnet-10.0.0.7-port-2', 0x124, 'input', false],
      ['artnet-10.0.0.7-port-3', 0x125, 'input', false],
      ['artnet-10.0.0.7-port-4', 0x126, 'output', true],
    ]);
    expect(parseArtPollReply(pollReply(0, 194))?.ports).toHaveLength(1);
    expect(parseArtPollReply(pollReply(1, 194).subarray(0, 193))).toBeUndefined();
    expect(parseArtPollReply(makeArtDmxPacket(0, ramp(512)))).toBeUndefined();
  });

  function timecode(type: number, hours: number, minutes: number, seconds: number, frames: number): Buffer {
    const packet = Buffer.alloc(19);
    packet.write('Art-Net\0', 'ascii');
    packet.writeUInt16LE(0x9700, 8);
    packet.set([frames, seconds, minutes, hours, type], 14);
    return packet;
  }

  it('reads timecode, and refuses times that no clock shows', () => {
    expect(parseArtTimeCodePacket(timecode(0x06, 1, 2, 3, 29))).toEqual({
      hours: 1,
      minutes: 2,
      seconds: 3,
      frames: 29,
      frameRate: 29.97,
      dropFrame: true,
      source: 'artnet',
      totalSeconds: 3723 + 29 / 29.97,
    });
    expect(parseArtTimeCodePacket(timecode(1, 23, 59, 59, 24))).toMatchObject({ frameRate: 25, dropFrame: false });
    const refused = [timecode(2, 0, 0, 0, 30), timecode(1, 0, 0, 0, 25), timecode(0, 24, 0, 0, 0)];
    refused.push(timecode(3, 0, 60, 0, 0), timecode(3, 0, 0, 60, 0), timecode(3, 0, 0, 0, 0).subarray(0, 18));
    for (const packet of refused) expect(parseArtTimeCodePacket(packet)).toBeUndefined();
  });
});

describe('sACN', () => {
  it('sends a universe as E1.31', () => {
    const packet = makeSacnPacket(0x102, ramp(600), { sequence: 7 });
    expect(packet).toHaveLength(638);
    expect(hex(packet, 0, 44)).toBe(
      `00100000${'4153432d45312e3137000000'}726e00000004${'4b'.repeat(16)}7258${'00000002'}`,
    );
    expect(packet.toString('ascii', 44, 108)).toBe('Kestrane'.padEnd(64, '\0'));
    expect(hex(packet, 108, 127)).toBe('6400000700' + '0102' + '720b02a1000000010201' + '0001');
    expect(packet[637]).toBe(0);
  });

  it('keeps every field within its limits', () => {
    const packet = makeSacnPacket(70000, ramp(1), { priority: 250, sequence: 300 });
    expect([packet[108], packet[111], packet.readUInt16BE(113)]).toEqual([200, 255, 63999]);
    const missing = makeSacnPacket(0, ramp(1), { priority: 0 });
    expect([missing[108], missing[111], missing.readUInt16BE(113)]).toEqual([100, 0, 1]);
  });

  it.each([
    [0, '239.255.0.1'],
    [256, '239.255.1.0'],
    [63999, '239.255.249.255'],
  ])('sends universe %d to %s', (universe, group) => {
    expect(sacnMulticastAddress(universe)).toBe(group);
  });
});
