/*
 * Checks the light that undo and redo leave on lamps, above all on those that keep a value after
 * the programmer has let go of it. walk builds a desk with one lamp, does the acts in order while
 * an output loop runs, and compares the output with the numbers beside each act. The rows of a
 * table depend on each other: each starts from the programmer, history and light that the row
 * before has left.
 */
import { expect, it } from 'vitest';
import { testAttribute, testFixture, testPersonality } from '../../../domain/patch/test-records';
import { createPlaybackHandle } from '../../../domain/show-file/defaults';
import { redoShow, restoreUndoHistoryEntry, undoShow } from '../../app/history';
import { latestOutput } from '../../app/output/latest-output';
import { OutputLoop } from '../../app/output/output-loop';
import { redoProgrammer, undoProgrammer } from '../../app/programmer-changes';
import { settle, type TestApp } from '../../app/testing';
import { clearProgrammer } from './clear';
import { locateFixtures } from './locate';
import { createDesk, select, setProgrammerValue } from './test-desk';

/**
 * Places 4 and 5 follow the strip's own red, green and blue.
 */
const cells = ['a', 'b'].map((id, index) => ({ id, name: id, attributes: [testAttribute('red', index + 4)] }));
const types = [
  testPersonality('head', 'dimmer pan:position zoom:beam'),
  testPersonality('rgb', 'red green blue'),
  testPersonality('strip', 'red green blue', { segments: cells }),
];

/** Goes through acts, each with what these attributes show after it. */
async function walk(type: string, shown: string[], steps: [act: (app: TestApp) => void, ...values: number[]][]) {
  const app = createDesk((show) => {
    show.personalities = types;
    show.fixtures = [testFixture('lamp', { personalityId: type, address: 1 })];
    show.cues = [
      { id: 'cue', name: '', values: { lamp: { pan: { value: 30 } } }, effects: [], fixtureTimings: {} },
    ] as never;
    const playback = createPlaybackHandle('page-1', 1);
    // The playback is active at level 0, so pan 30 from its cue does not show until a step raises
    // the fader.
    show.playbacks = [{ ...playback, id: 'pb', assignedType: 'cue', assignedId: 'cue', level: 0, active: true }];
  });
  const loop = new OutputLoop(app);
  select(app, 'lamp');
  const seen: number[][] = [];
  for (const [act] of steps) {
    act(app);
    await settle();
    app.clock.advance(1000);
    await settle();
    seen.push(
      shown.map((name) => {
        // "red a" reads red of the target "lamp.a", plain "pan" reads the lamp itself. A missing
        // value becomes NaN, which matches no expected number and so cannot pass for 0.
        const [key = '', cell] = name.split(' ');
        return Math.round(latestOutput(app).value(cell ? `lamp.${cell}` : 'lamp', key) ?? Number.NaN);
      }),
    );
  }
  loop.stop();
  expect(seen).toEqual(steps.map(([, ...values]) => values));
}

const set =
  (key: string, value: number, target = 'lamp') =>
  (app: TestApp) =>
    setProgrammerValue(app, target, key, value);
/**
 * The place counts from the oldest undo entry.
 */
const restore = (place: number) => (app: TestApp) =>
  restoreUndoHistoryEntry(app, app.history.getState().undo[place]?.id ?? '');
/**
 * Goes straight to the playback store and leaves no undo entry, so the next undo reaches the
 * change before it.
 */
const fader = (level: number) => (app: TestApp) =>
  app.playback.setState({ levels: { pb: { fader: level, flash: 0 } } });

// Clear leaves pan at 74, as nothing else drives it. Undoing the later 20 must therefore bring
// back 74, and only undoing the very first change returns the lamp to 0.
it('undo brings back where lamps stood that nobody else drives, and redo the change', async () => {
  await walk(
    'head',
    ['pan', 'zoom'],
    [
      [set('pan', 74), 74, 0],
      [clearProgrammer, 74, 0],
      [set('pan', 20), 20, 0],
      [set('zoom', 60), 20, 60],
      [undoShow, 20, 0],
      [undoShow, 74, 0],
      // It was in the hand then.
      [undoShow, 74, 0],
      [undoShow, 0, 0],
      [redoShow, 74, 0],
      [redoShow, 74, 0],
      [redoShow, 20, 0],
      [restore(1), 0, 0],
      [locateFixtures, 50, 0],
      [undoShow, 0, 0],
      [set('zoom', 60), 0, 60],
      [undoProgrammer, 0, 0],
      [redoProgrammer, 0, 60],
    ],
  );
});

// Pan stood at 0 before it was set, but the fader has gone up since, so undo has to give way to
// the cue's 30.
it('what plays meanwhile counts after undo', async () => {
  await walk(
    'head',
    ['pan'],
    [
      [set('pan', 74), 74],
      [fader(100), 74],
      [undoShow, 30],
    ],
  );
});

it('after undo a colour stands as if nobody had set it', async () => {
  await walk(
    'rgb',
    ['red', 'green', 'blue'],
    [
      [set('dimmer', 100), 100, 100, 100],
      [set('red', 50), 50, 0, 0],
      [undoShow, 100, 100, 100],
      [set('green', 50), 0, 50, 0],
    ],
  );
  // Red on the whole strip reaches both cells, so 50 covers the 80 that cell a was left with. Undo
  // has to part them again.
  await walk(
    'strip',
    ['red', 'red a', 'red b'],
    [
      [set('red', 80, 'lamp.a'), 0, 80, 0],
      [clearProgrammer, 0, 80, 0],
      [set('red', 50), 50, 50, 50],
      [undoShow, 0, 80, 0],
    ],
  );
});
