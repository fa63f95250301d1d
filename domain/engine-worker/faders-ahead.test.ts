/*
 * Drives FadersAhead through one playback that has two motor faders, an OSC fader and a key that
 * turns the page. Each test gets a fresh set from start and then mixes controller messages with
 * levels from the page. The helpers share one levels variable, so messages are judged by the
 * page's newest levels.
 */
import { expect, it } from 'vitest';
import { normaliseMidiMapping } from '../control/mappings';
import type { MidiMapping } from '../records/control';
import type { RuntimeLevels } from '../records/playback';
import { FadersAhead } from './faders-ahead';

const mapped = (mapping: object) =>
  normaliseMidiMapping({ targetId: 'playback:one:level', messageType: 'control-change', ...mapping }) as MidiMapping;

const wing = mapped({ number: 7, feedbackEnabled: true });
const other = mapped({ number: 7, channel: 2, feedbackEnabled: true });
const nextPage = mapped({ targetId: 'playback-page:next', messageType: 'note', number: 7 });
const tablet = mapped({ source: 'osc', oscAddress: '/one' });

function start(fader: number) {
  const ahead = new FadersAhead();
  ahead.faders = [wing, other, tablet, nextPage].map((mapping) => ({
    mapping,
    playbackId: mapping === nextPage ? '' : 'one',
  }));
  let levels: RuntimeLevels = {};
  const page = (level: number, now = 0) => {
    // The old levels have to be kept, because follow notes the place that a fader leaves.
    const before = levels;
    levels = { one: { fader: level, flash: 5 } };
    ahead.follow(before, levels, now);
  };
  page(fader);
  return {
    ahead,
    page,
    osc: (value: number) => ahead.hear({ address: '/one', args: [value] }, levels, 0),
    midi: (value: number, now = 0, status = 0xb0) =>
      ahead.hear({ inputId: 'any', bytes: [status, 7, value] }, levels, now),
    shown: () => ahead.over(levels).one,
  };
}

it('moves a fader until the page has heard the same', () => {
  const { ahead, page, osc, shown } = start(50);
  expect(osc(0.7)).toBe(true);
  expect(osc(0.8)).toBe(true);
  expect(shown()).toEqual({ fader: 80, flash: 5 });
  // It has dealt with the first of them.
  page(70);
  // The fader carries the number of its last message, 2, so dealing with 1 leaves it ahead.
  ahead.forget(1);
  expect(shown()?.fader).toBe(80);
  page(80);
  ahead.forget(2);
  expect([ahead.isAhead, shown()?.fader]).toEqual([false, 80]);
});

it('leaves the beginning and the end of a playback to the page', () => {
  const { ahead, page, osc, midi, shown } = start(0);
  expect([osc(0.5), midi(64), shown()?.fader]).toEqual([false, false, 0]);
  page(50);
  expect([osc(0.3), osc(0), shown()?.fader]).toEqual([true, false, 30]);
  page(0);
  // The order counts: showing the levels drops the moved fader once its playback is at zero, and
  // only then is nothing ahead.
  expect([shown()?.fader, ahead.isAhead]).toEqual([0, false]);
});

it('waits for the page that a key has turned', () => {
  const { ahead, osc, midi, shown } = start(50);
  osc(0.4);
  midi(127, 0, 0x90);
  expect([osc(0.3), shown()?.fader, ahead.isAhead]).toEqual([false, 40, true]);
  // The OSC value was message 1 and the key message 2, so this clears both.
  ahead.forget(2);
  expect([ahead.isAhead, osc(0.3), shown()?.fader]).toEqual([false, true, 30]);
});

it('knows a motor that says where it was sent from a hand', () => {
  const { page, midi, shown } = start(20);
  page(40, 100);
  page(60, 200);
  // At 210 the page stands at 60 and has left 20 and 40 less than 200 ms ago, so values from about
  // 25 to 76 may come from the motor.
  expect([midi(51, 210), midi(60, 210), midi(76, 210)]).toEqual([false, false, false]);
  // By 900 those places have lapsed, and only 60, about 76, still counts as an echo.
  expect([midi(51, 900), shown()?.fader]).toEqual([true, expect.closeTo(40, 0)]);
  // Now it is the hand that moves it, back as well.
  expect([midi(76, 901), shown()?.fader]).toEqual([true, expect.closeTo(60, 0)]);
  // The motor of another controller comes after it.
  expect([midi(25, 902), midi(51, 903, 0xb1), shown()?.fader]).toEqual([true, false, expect.closeTo(20, 0)]);
});
