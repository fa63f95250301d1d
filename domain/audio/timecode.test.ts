/*
 * Checks timecode arithmetic, the two decoders and the choice of clocks. Sound is generated by
 * writeLtc and handed to the LTC decoder in small blocks, while MIDI messages are assembled here
 * byte by byte. Results are mostly compared as formatted text, so rate and drop frame need checks
 * of their own. A decoder remembers what it was given, so a test that shares one between calls
 * depends on their order.
 */
import { describe, expect, it } from 'vitest';
import type { FrameRate, TimecodeClock } from '../records/cues';
import { LtcDecoder, type LtcFrame } from './ltc';
import { MtcDecoder } from './mtc';
import { writeLtc } from './test-ltc';
import {
  clocksForFrame,
  formatTimecodeFrame,
  type ReceivedTimecodeFrame,
  shiftTimecodeFrame,
  type TimecodeFrame,
} from './timecode';

function at(text: string, frameRate: FrameRate, dropFrame = false): TimecodeFrame {
  const [hours = 0, minutes = 0, seconds = 0, frames = 0] = text.split(':').map(Number);
  return { hours, minutes, seconds, frames, frameRate, dropFrame };
}

const texts = (frames: readonly TimecodeFrame[]) => frames.map(formatTimecodeFrame);

/**
 * Blocks of 128 samples make frames straddle the calls to push. Pass a decoder to carry its state
 * from one sound to the next; otherwise each call starts with a new one.
 */
function read(samples: Float32Array, decoder = new LtcDecoder(48_000)): LtcFrame[] {
  const frames: LtcFrame[] = [];
  for (let place = 0; place < samples.length; place += 128) {
    frames.push(...decoder.push(samples.subarray(place, place + 128)));
  }
  return frames;
}

/** The same noise each time. */
function noise(): () => number {
  let state = 1;
  return () => {
    // The product stays below 2 ** 53, so it is exact, and a state that starts at 1 never reaches
    // 0, where it would stick.
    state = (state * 48_271) % 2_147_483_647;
    return (state / 2_147_483_647) * 2 - 1;
  };
}

// In drop frame, numbers 00 and 01 are skipped at each minute except every tenth. 00:00:59:29 is
// frame 1799; one more is 1800, to which the shift adds 2, giving 00:01:00:02.
it.each([
  ['00:59:59:23', 25, false, 2, '01:00:00:00'],
  ['23:59:59:23', 24, false, 1, '00:00:00:00'],
  ['00:00:00:00', 30, false, -1, '23:59:59:29'],
  ['00:00:59:29', 29.97, true, 1, '00:01:00:02'],
  ['00:09:59:29', 29.97, true, 1, '00:10:00:00'],
  ['00:11:00:02', 29.97, true, -1, '00:10:59:29'],
  ['23:59:59:29', 29.97, true, 1, '00:00:00:00'],
] as const)('%s at %s, drop frame %s, and %s frame(s) on is %s', (text, rate, dropFrame, count, expected) => {
  expect(formatTimecodeFrame(shiftTimecodeFrame(at(text, rate, dropFrame), count))).toBe(expected);
});

describe('timecode as sound', () => {
  it.each([
    [24, false],
    [25, false],
    [29.97, true],
    [29.97, false],
    [30, false],
  ] as const)(
    'is read whole at %s, drop frame %s, in either polarity, with noise and at changing level',
    (rate, drop) => {
      // 150 frames last at least 5 s, so a start at second 58 carries each rate over the minute,
      // where drop frame skips numbers.
      const samples = writeLtc(at('00:00:58:00', rate, drop), 150);
      const hiss = noise();
      // The negative factor swaps the polarity, and its size swings between 0.2 and 1, so the
      // signal falls from 0.5 to 0.1 at its quietest.
      const damaged = samples.map(
        (sample, place) => (sample + hiss() * 0.08) * -(0.2 + 0.8 * Math.cos(place / 3e4) ** 2),
      );
      for (const sound of [samples, damaged]) {
        const frames = read(sound);
        const expected = Array.from({ length: 150 }, (_, index) =>
          shiftTimecodeFrame(at('00:00:58:00', rate, drop), index),
        );
        expect(texts(frames)).toEqual(texts(expected));
        // The written bits do not hold the rate: 29.97 without drop frame and 30 differ in speed
        // alone, so the decoder has to measure it.
        expect(frames.at(-1)).toMatchObject({ frameRate: rate, dropFrame: drop });
      }
    },
  );

  it('is read backwards, past midnight, and after a jump to another rate as soon as two frames agree', () => {
    // Shared by both reads, so the second sound arrives while the decoder still follows the first,
    // backwards and at 25.
    const decoder = new LtcDecoder(48_000);
    expect(texts(read(writeLtc(at('00:00:00:01', 25), 4, { way: -1 }), decoder))).toEqual([
      ...['00:00:00:01', '00:00:00:00', '23:59:59:24', '23:59:59:23'],
    ]);
    const jumped = read(writeLtc(at('10:00:00:00', 30), 40), decoder);
    // Leaves out the first of the 40 frames, which has no second one to agree with yet.
    expect(texts(jumped).slice(-39)).toEqual(
      texts(Array.from({ length: 39 }, (_, index) => shiftTimecodeFrame(at('10:00:00:01', 30), index))),
    );
    expect(jumped.at(-1)?.frameRate).toBe(30);
  });

  it('does not go anywhere with a single misread frame, half a frame, or noise', () => {
    // Five good frames, one stray frame, then 2,820 samples: a whole frame of 1,920 and 900 of the
    // next, just under half. Cutting off 8 samples removes the closing edge, so the parts join
    // directly.
    const parts = [
      writeLtc(at('01:00:00:00', 25), 5).subarray(0, -8),
      writeLtc(at('09:00:00:05', 25), 1).subarray(0, -8),
      writeLtc(at('01:00:00:06', 25), 3).subarray(0, 48_000 / 25 + 900),
    ];
    const hiss = noise();
    const sound = new Float32Array([...parts.flatMap((part) => [...part]), ...Array.from({ length: 48_000 }, hiss)]);
    const last = texts(read(sound));
    expect(last.every((text) => text.startsWith('01:00:00'))).toBe(true);
    // Needed beside the check above, which an empty list would pass too.
    expect(last).toContain('01:00:00:03');
  });
});

describe('timecode over MIDI', () => {
  const quarters = (frame: TimecodeFrame) => {
    const rate = [24, 25, 29.97, 30].indexOf(frame.frameRate);
    const { frames, seconds, minutes, hours } = frame;
    // The rate shares a byte with the hours, which need only the lower five bits.
    const bytes = [frames, seconds, minutes, hours | (rate << 5)];
    // Two parts to a byte, low half first, with the part's number in the upper four bits. Frame 24
    // is 0x18, sent as 0x08 and then 0x11.
    return Array.from({ length: 8 }, (_, part) => {
      const byte = bytes[part >> 1] ?? 0;
      return [0xf1, (part << 4) | (part & 1 ? byte >> 4 : byte & 15)];
    });
  };
  const push = (decoder: MtcDecoder, messages: number[][]) =>
    messages.flatMap((message) => decoder.push(message) ?? []).map(formatTimecodeFrame);

  it('comes in eight parts, and is two frames late when the last one is there', () => {
    const messages = [...quarters(at('01:02:03:24', 30)), ...quarters(at('01:02:03:26', 30))];
    expect(push(new MtcDecoder(), messages)).toEqual(['01:02:03:26', '01:02:03:28']);
    // Starts in the middle of a group: the five parts left of the first frame must give nothing.
    expect(push(new MtcDecoder(), messages.slice(3))).toEqual(['01:02:03:28']);
    // Parts in reverse order mean that time runs backwards, so the two frames are taken off: 10
    // becomes 08.
    expect(push(new MtcDecoder(), quarters(at('01:02:03:10', 25)).reverse())).toEqual(['01:02:03:08']);
  });

  it('can come whole, and never from a part that is missing', () => {
    const decoder = new MtcDecoder();
    // The hour byte is (1 << 5) | 10, which is 42: rate number 1, thus 25, and hour 10.
    const whole = [0xf0, 0x7f, 0x7f, 1, 1, (1 << 5) | 10, 20, 30, 12, 0xf7];
    expect(decoder.push(whole)).toEqual(at('10:20:30:12', 25));
    expect(push(decoder, quarters(at('00:00:00:00', 25)).toSpliced(4, 1))).toEqual([]);
  });
});

it('a clock takes what comes from its own input or sender, or from anywhere when it names none', () => {
  const clock = (id: string, fields: Partial<TimecodeClock>): TimecodeClock => ({
    id,
    name: id,
    source: 'artnet',
    ...fields,
  });
  const clocks = [
    clock('any', {}),
    clock('desk', { senderAddress: '10.0.0.7' }),
    clock('midi', { source: 'mtc', inputId: 'in-1' }),
    clock('ltc', { source: 'ltc' }),
  ];
  const taken = (fields: Partial<ReceivedTimecodeFrame>) =>
    clocksForFrame(clocks, { ...at('00:00:00:00', 25), ...fields }).map(({ id }) => id);
  expect(taken({ source: 'artnet', senderAddress: '10.0.0.7' })).toEqual(['any', 'desk']);
  expect(taken({ source: 'artnet', senderAddress: '10.0.0.8' })).toEqual(['any']);
  expect(taken({ source: 'mtc', inputId: 'in-2' })).toEqual([]);
  // The frame names the clock that heard it, so another clock of the same source must leave it
  // alone.
  expect(taken({ source: 'ltc', clockId: 'other' })).toEqual([]);
});
