/*
 * Checks the sentence that warns when values, effects or a pixel map in the hand hide what a cue
 * wants from its lamps. Cues are recorded from the programmer, something is left in the hand, and
 * GO, a release or a fader at 0 is pressed. The sentence is then read from the status line, so
 * each press waits and moves the clock on first. An output loop runs meanwhile, as the warning
 * depends on what drives each channel in the latest output.
 */
import { expect, it } from 'vitest';
import { testPersonality } from '../../../domain/patch/test-records';
import { OutputLoop } from '../../app/output/output-loop';
import { editShow, settle, type TestApp } from '../../app/testing';
import { startEffect } from '../effects/start';
import { mapSelectedFixtures } from '../pixel-mapper/layouts';
import { clearProgrammer } from '../programmer/clear';
import { recordCueToCueList } from '../programmer/record/cue';
import { createDesk, saidBy, select, setProgrammerValue, showOf } from '../programmer/test-desk';
import { onGoCueList, releaseCueList } from './cue-lists';
import { applyPlaybackFaderLevel, beginFaderDrag, endFaderDrag } from './faders';

it('GO says that a hand holds lamps which the new cue would change', async () => {
  const app = createDesk();
  const loop = new OutputLoop(app);
  const set = (key: string, value: number, ids = ['1', '2']) => {
    for (const id of ids) setProgrammerValue(app, id, key, value);
  };
  const go = async () => {
    onGoCueList(app, showOf(app).cueLists[0]?.id ?? '');
    await settle();
    app.clock.advance(600);
    return saidBy(app);
  };
  // Three cues with dimmer 50 for both lamps; red is 100, 100 and then 50.
  for (const red of [100, 100, 50]) {
    set('dimmer', 50);
    set('red', red);
    recordCueToCueList(app, showOf(app).cueLists[0]?.id);
  }
  editShow(app, ({ cueLists }) => {
    // GO is read 600 ms later, a fifth of the way into this fade, so the warning has to go by the
    // stored values and not by what the lamps have reached.
    for (const { cue } of cueLists[0]?.steps ?? []) cue.fadeIn = 3;
  });
  clearProgrammer(app);
  // What it holds is in the cue as well, or gives way to its higher level.
  set('red', 100);
  set('dimmer', 30);
  expect(await go()).toBe('Cue list Go');
  // Lamp 2 holds red at 20 where cue 2 wants 100. Lamp 1 still holds 100, which is the same as the
  // cue, so one lamp is named.
  set('red', 20, ['2']);
  expect(await go()).toBe('Cue list Go. 2.Spot 2 stays as you set it: Clear lets go of it');
  // 80 is above the 50 of cue 3, so now the hand wins on both dimmers. The 30 from before lost to
  // the cue and was not worth a word.
  set('dimmer', 80);
  expect(await go()).toBe('Cue list Go. 1.Spot 1 and 1 more stay as you set them: Clear lets go of them');
  // Beside a hint it goes first.
  const hint = 'No cue follows 3 Cue 3';
  expect(await go()).toContain(`Cue list Go. 1.Spot 1 and 1 more stay as you set them: Clear lets go of them. ${hint}`);
  clearProgrammer(app);
  expect(await go()).toContain(`Cue list Go. ${hint}`);
  loop.stop();
});

const startChase = (app: TestApp) => void startEffect(app, 'dimmer-chase');

function startPixelMap(app: TestApp) {
  mapSelectedFixtures(app);
  editShow(app, ({ pixelMapper }) => {
    pixelMapper.enabled = true;
  });
}

it.each([
  ['a chase', 'dimmer red green blue', startChase],
  ['a chase of lamps without a dimmer', 'red green blue', startChase],
  ['a pixel map', 'dimmer red green blue', startPixelMap],
])('GO, a release and a fader at 0 say that %s in the hand goes on', async (_, attributes, start) => {
  const app = createDesk((show) => {
    show.personalities = show.personalities.with(0, testPersonality('spot', attributes));
  });
  const loop = new OutputLoop(app);
  const record = (dimmer: number) => {
    for (const id of ['1', '2']) {
      setProgrammerValue(app, id, 'dimmer', dimmer);
      setProgrammerValue(app, id, 'red', 100);
    }
    recordCueToCueList(app, showOf(app).cueLists[0]?.id);
  };
  const press = async (key: typeof onGoCueList) => {
    key(app, showOf(app).cueLists[0]?.id ?? '');
    await settle();
    app.clock.advance(600);
    return saidBy(app);
  };
  select(app, '1', '2');
  start(app);
  record(100);
  const { effects, pixelMapper } = showOf(app);
  clearProgrammer(app);
  record(0);
  clearProgrammer(app);
  // Clear took the chase or the map out of the show. Putting them back makes them run on in the
  // hand, while cue 2 was recorded without them.
  editShow(app, (show) => Object.assign(show, { effects, pixelMapper }));
  // The first cue has the same.
  expect(await press(onGoCueList)).toBe('Cue list Go');
  const held = '1.Spot 1 and 1 more stay as you set them: Clear lets go of them';
  // Cue 2 wants the lamps at 0, but what runs in the hand is not its own and keeps them going.
  expect(await press(onGoCueList)).toBe(`Cue list Go. ${held}`);
  expect(await press(releaseCueList)).toBe(`Cue list released. ${held}`);
  const { id = '' } = showOf(app).playbacks[0] ?? {};
  editShow(app, ({ playbacks, cueLists }) => {
    Object.assign(playbacks[0] ?? {}, { assignedType: 'cue-list', assignedId: cueLists[0]?.id, level: 100 });
  });
  const lower = () => {
    beginFaderDrag(app, id);
    applyPlaybackFaderLevel(app, id, 0);
    endFaderDrag(app, id, 0);
  };
  // The status line still has the sentence from the release, which would pass for a new one.
  app.status.say('');
  expect(await press(lower)).toBe(held);
  loop.stop();
});
