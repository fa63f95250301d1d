import { describe, expect, it } from 'vitest';
import { parsePacket } from './packet';

const text = (value: string) => Buffer.from(value + '\0'.repeat(4 - (Buffer.byteLength(value) % 4)));
const message = (address: string, tags: string, ...args: Buffer[]) =>
  Buffer.concat([text(address), text(`,${tags}`), ...args]);

function bundle(...elements: Buffer[]): Buffer {
  const sized = elements.map((element) => Buffer.concat([number('writeUInt32BE', element.length), element]));
  return Buffer.concat([text('#bundle'), Buffer.alloc(8, 1), ...sized]);
}

function number(write: 'writeInt32BE' | 'writeUInt32BE' | 'writeFloatBE' | 'writeDoubleBE', value: number): Buffer {
  const bytes = Buffer.alloc(write === 'writeDoubleBE' ? 8 : 4);
  bytes[write](value);
  return bytes;
}

const level = message('/level', 'f', number('writeFloatBE', 0.5));

it('reads every type that controllers send, whatever the lengths of the texts before it', () => {
  const args = ['ab', 'abc', 'abcd', 'ä'].map(text);
  const packet = message(
    '/kestrane/1',
    'ifdssssTFN',
    number('writeInt32BE', -7),
    number('writeFloatBE', 0.25),
    number('writeDoubleBE', 1e300),
    ...args,
  );
  expect(parsePacket(packet)).toEqual([
    { address: '/kestrane/1', args: [-7, 0.25, 1e300, 'ab', 'abc', 'abcd', 'ä', true, false, null] },
  ]);
});

it('takes the messages of a bundle and of those within it in their order', () => {
  const packet = bundle(message('/1', ''), bundle(message('/2', 'T')), message('/3', ''));
  expect(parsePacket(Buffer.concat([packet, Buffer.alloc(3)])).map(({ address }) => address)).toEqual([
    '/1',
    '/2',
    '/3',
  ]);
});

describe('refuses a whole datagram', () => {
  const lying = (size: number) => {
    const packet = bundle(level, level);
    packet.writeUInt32BE(size, 20 + level.length);
    return packet;
  };
  let nested: Buffer = level;
  while (nested.length < 60_000) nested = bundle(nested);

  it.each<[string, Buffer]>([
    ['OSC string is unterminated', Buffer.alloc(0)],
    ['OSC string is unterminated', text('/level')],
    ['OSC addresses must begin with /', text('level')],
    ['OSC type tag is missing', Buffer.concat([text('/level'), text('f')])],
    ['Unsupported OSC type tag b', bundle(level, message('/level', 'ib', Buffer.alloc(8)))],
    ['OSC argument is not a finite number', message('/level', 'f', number('writeFloatBE', Number.NaN))],
    ['OSC argument is not a finite number', message('/level', 'd', number('writeDoubleBE', -Infinity))],
    ['Invalid OSC bundle element', lying(0)],
    ['Invalid OSC bundle element', lying(level.length + 1)],
    ['Invalid OSC bundle element', lying(0xffffffff)],
    ['OSC argument is cut off', lying(level.length - 4)],
    ['OSC bundles are nested too deeply', nested],
  ])('%s', (reason, packet) => {
    expect(() => parsePacket(packet)).toThrow(reason);
  });

  it('that was cut anywhere', () => {
    const long = message('/a/level', 'isd', number('writeInt32BE', 1), text('abc'), number('writeDoubleBE', 2));
    for (let length = 0; length < long.length; length++) {
      expect(() => parsePacket(long.subarray(0, length))).toThrow();
      // The size that stands before it tells more than there is.
      expect(() => parsePacket(bundle(level, long).subarray(0, 24 + level.length + length))).toThrow();
    }
  });
});
