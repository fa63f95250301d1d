/*
 * Follows levels on their way between the stage and the show for fades, controller moves, drags on
 * the screen and flashes. The tests act on a desk, move its clock by an exact time and compare the
 * running level with the stored one, which may differ for a while: a fade stores its target first,
 * a moved fader stores its level last. Other cases check what hangs on a level, such as cue lists,
 * music, masters and messages, and that nothing pending survives a release or another show.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { testFixture, testPersonality } from '../../../domain/patch/test-records';
import { createMasterDraft, draftPlayback } from '../../../domain/playback/editing';
import type { Show } from '../../../domain/records/show';
import { createNewShow } from '../../../domain/show-file/new-show';
import { replaceShow } from '../../app/files/open-show';
import { undoShow } from '../../app/history';
import { OutputLoop } from '../../app/output/output-loop';
import { updateShow } from '../../app/show-changes';
import { watch } from '../../app/store';
import { editShow, settle } from '../../app/testing';
import { loneWindow } from '../../app/window-context';
import { audioElementFor } from '../../shared/page/audio-elements';
import { savePlaybackDraft } from './edit-playback';
import { applyPlaybackFaderLevel, beginFaderDrag, endFaderDrag, movePlaybackFader, setPlaybackFader } from './faders';
import { endLostFlashes, holdPlaybackFlash, setPlaybackFlash, timedFlashPlayback } from './flashes';
import { followShowIdentity, releasePlayback } from './release';
import { createDesk, holdOn, levelsOf, listOf, ONE, playbackOf, saidBy, showOf, THREE, TWO } from './test-desk';

test('a fader starts its cue list when it comes up, and only then', () => {
  const app = createDesk();
  movePlaybackFader(app, ONE, 30);
  movePlaybackFader(app, ONE, 60);
  expect(listOf(app)).toMatchObject({ active: true, currentStepIndex: 0 });
  // The list starts with the first move above 0, while the stored level waits for the fader to
  // rest. The move to 60 restarts that wait of 180 ms, so 30 is not stored.
  expect(playbackOf(app, ONE)).toMatchObject({ active: true, level: 0 });
  app.clock.advance(180);
  expect(playbackOf(app, ONE)).toMatchObject({ active: true, level: 60 });
});

test('a fader of a cue without a dimmer says why its lamps stay dark', async () => {
  const app = createDesk((show) => {
    show.personalities = [testPersonality('par', 'dimmer red')];
    show.fixtures = [testFixture('lamp', { personalityId: 'par', address: 1 })];
    const cue = { effects: [], fixtureTimings: {} };
    // One cue without a dimmer, one with its dimmer at 100 and one with its dimmer at 0, to tell a
    // forgotten dimmer from an intended blackout.
    show.cues = [
      { ...cue, id: 'cue', values: { lamp: { red: { value: 100 } } } },
      { ...cue, id: 'lit', values: { lamp: { dimmer: { value: 100 } } } },
      { ...cue, id: 'black', values: { lamp: { dimmer: { value: 0 } } } },
    ] as never;
    holdOn(show, TWO, { label: 'Red' });
    holdOn(show, THREE, { assignedType: 'cue', assignedId: 'lit', level: 0 });
    holdOn(show, 'pb-1-4', { assignedType: 'cue', assignedId: 'black' });
  });
  const loop = new OutputLoop(app);
  const raise = async (id: string) => {
    // Emptied first, so that an empty answer means this raise has said nothing.
    app.status.say('');
    beginFaderDrag(app, id);
    applyPlaybackFaderLevel(app, id, 80);
    // Some messages wait for the output or for a timer, so promises and clock take turns before
    // the hand lets go.
    for (let wait = 0; wait < 3; wait++) {
      await settle();
      app.clock.advance(100);
    }
    endFaderDrag(app, id, 80);
    return saidBy(app);
  };
  expect(await raise(TWO)).toContain('Red sets no dimmer');
  // A dimmer that is set to 0 is set all the same, and its darkness needs no explanation.
  expect(await raise('pb-1-4')).toBe('');
  expect(await raise(THREE)).toBe('');
  // Now another cue lights them.
  expect(await raise(TWO)).toBe('');
  loop.stop();
});

test('a fade leaves from the level on stage, writes 30 times a second at most, and arrives exactly', () => {
  const app = createDesk((show) => holdOn(show, TWO, { level: 20, active: true }));
  const levels: (number | undefined)[] = [];
  watch(
    app.playback,
    (state) => state.levels[TWO]?.fader,
    (level) => levels.push(level),
  );
  setPlaybackFader(app, TWO, 90.3, { fadeIn: 1 });
  // The show holds the target from the start, while the running level is still on its way.
  expect(playbackOf(app, TWO)?.level).toBe(90.3);
  app.clock.advance(990);
  // The first write is the level the fader already had. The next is one thirtieth of the way,
  // about 20 + 70.3 / 30 = 22.3. One starting write and 30 steps make the limit of 31.
  expect(levels[0]).toBe(20);
  expect(levels[1]).toBeLessThan(24);
  expect(levels.length).toBeLessThanOrEqual(31);
  expect(levels).toEqual(levels.toSorted((a = 0, b = 0) => a - b));
  app.clock.advance(40);
  // The last write is the target itself, not the nearest step before it.
  expect(levels.at(-1)).toBe(90.3);
});

test('of two fades of a fader only the last one arrives', () => {
  const app = createDesk((show) => holdOn(show, ONE, { level: 100, active: true, releaseCueListOnFaderZero: true }));
  editShow(app, ({ cueLists }) => Object.assign(cueLists[0] ?? {}, { active: true }));
  setPlaybackFader(app, ONE, 0, { fadeOut: 1 });
  app.clock.advance(500);
  // Replaces the first fade halfway. If that one still ended, its arrival at 0 would release the
  // list and the last expectation would fail.
  setPlaybackFader(app, ONE, 100, { fadeIn: 1 });
  app.clock.advance(3000);
  expect(levelsOf(app, ONE)?.fader).toBe(100);
  expect(listOf(app)?.active).toBe(true);
});

test.each([
  [
    'a fade to 0 releases the list when it has ended',
    (app) => setPlaybackFader(app, ONE, 0, { fadeOut: 1 }),
    'releases',
  ],
  ['a hand at 0 stops it', (app) => [beginFaderDrag(app, ONE), endFaderDrag(app, ONE, 0)], 'stops'],
  ['so does the release of the playback', (app) => releasePlayback(app, ONE), 'stops'],
  ['not when the list plays elsewhere', (app) => releasePlayback(app, ONE, { preserveCueList: true }), 'goes on'],
  [
    'a flash that ends leaves it alone',
    (app) => [setPlaybackFlash(app, ONE, 100), setPlaybackFlash(app, ONE, 0)],
    'goes on',
  ],
] satisfies [string, (app: ReturnType<typeof createDesk>) => unknown, string][])('%s', (_, act, outcome) => {
  const app = createDesk((show) => {
    holdOn(show, ONE, { level: 100, active: true, releaseCueListOnFaderZero: true });
    // The timecode starts when the clock of the desk does, so the 2000 ms below put it at exactly
    // 2 s.
    const playing = {
      active: true,
      mode: 'timecode',
      timecodeRunning: true,
      timecodeStartedAt: Date.UTC(2024, 0, 1, 20),
    };
    Object.assign(show.cueLists[0] ?? {}, playing);
  });
  app.clock.advance(2000);
  act(app);
  const list = listOf(app);
  // With a fade of 1 s the list must still be playing right after the call. The 1100 ms that
  // follow take it past the end.
  if (outcome === 'releases') expect(list?.active).toBe(true);
  app.clock.advance(1100);
  const after = listOf(app);
  expect(after?.active).toBe(outcome === 'goes on');
  expect(after?.timecodeRunning).toBe(outcome === 'goes on');
  // Release and stop both end the list, and the release state tells them apart.
  expect(after?.releaseState !== undefined).toBe(outcome === 'releases');
  if (outcome === 'stops') expect(after?.timecodePausedAt).toBe(2);
});

test('a move of a controller does not come back after the playback was released', () => {
  const app = createDesk();
  movePlaybackFader(app, TWO, 80);
  // Of the 180 ms before the level is stored, 100 have passed. The release has to cancel the rest,
  // or 80 would be written during the next 300 ms.
  app.clock.advance(100);
  releasePlayback(app, TWO);
  app.clock.advance(300);
  expect(playbackOf(app, TWO)).toMatchObject({ level: 0, active: false });
  updateShow(app, (show) => holdOn(show, THREE, { label: 'Other' }), 'Rename');
  // Undo takes back the rename alone. Levels change outside the history, so the raised fader must
  // not return with it.
  undoShow(app);
  expect(playbackOf(app, TWO)).toMatchObject({ level: 0, active: false });
});

test('a raised handle that gets other contents stands where they begin', () => {
  const app = createDesk();
  movePlaybackFader(app, TWO, 80);
  const playback = playbackOf(app, TWO);
  if (!playback) throw new Error('The desk has no such handle.');
  const draft = draftPlayback(showOf(app), playback);
  const master = createMasterDraft(showOf(app), 'speed');
  savePlaybackDraft(app, TWO, { ...draft, contents: 'master', master, masterMin: 0, masterMax: 200 });
  // Half of the range from 0 to 200 is 100, so the speed master begins in the middle and not at
  // the 80 of the old contents.
  expect(levelsOf(app, TWO)).toEqual({ fader: 50, flash: 0 });
  savePlaybackDraft(app, TWO, { ...draft, contents: 'empty' });
  // The clock has stood still since the move to 80, whose commit was still waiting. After 300 ms
  // it would have shown up.
  app.clock.advance(300);
  expect([levelsOf(app, TWO)?.fader, playbackOf(app, TWO)?.level]).toEqual([0, 0]);
});

test('the music of a list stops with it', () => {
  const pause = vi.fn();
  vi.stubGlobal(
    'Audio',
    class {
      pause = pause;
      load() {}
    },
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  const app = createDesk();
  audioElementFor('list', 'overture.mp3');
  // Forgets calls made while the element was set up, so that the count below belongs to the
  // release.
  pause.mockClear();
  movePlaybackFader(app, ONE, 80);
  expect(pause).not.toHaveBeenCalled();
  releasePlayback(app, ONE);
  expect(pause).toHaveBeenCalledOnce();
});

test('the keyboard only commits what it has moved', () => {
  const app = createDesk((show) => holdOn(show, TWO, { level: 33.4, active: true }));
  const before = showOf(app);
  // No drag has begun, so this end is ignored and the finer 33.4 is not replaced by 33. The show
  // stays the same object.
  endFaderDrag(app, TWO, 33);
  expect(showOf(app)).toBe(before);
  beginFaderDrag(app, TWO);
  applyPlaybackFaderLevel(app, TWO, 34);
  endFaderDrag(app, TWO, 34);
  expect(playbackOf(app, TWO)?.level).toBe(34);
});

test('a master follows the fader that was touched last, also when it goes to 0', () => {
  const app = createDesk((show) => holdOn(show, TWO, { assignedType: 'master', assignedId: 'master', level: 50 }));
  const touches: [number, () => void][] = [
    [1000, () => beginFaderDrag(app, TWO)],
    [2000, () => movePlaybackFader(app, TWO, 20)],
    [3000, () => setPlaybackFader(app, TWO, 0)],
  ];
  for (const [time, touch] of touches) {
    app.clock.advance(1000);
    touch();
    // The three ways to move a fader each renew the time of activation, one second apart, and the
    // last of them does so on its way to 0.
    expect(playbackOf(app, TWO)?.activatedAt).toBe(Date.UTC(2024, 0, 1, 20) + time);
  }
});

test('a timed flash goes up, holds and comes down; another press begins anew', () => {
  const app = createDesk();
  const at = (milliseconds: number) => {
    app.clock.advance(milliseconds);
    return Math.round(levelsOf(app, TWO)?.flash ?? 0);
  };
  const flash = () => timedFlashPlayback(app, TWO, { fadeIn: 0.2, duration: 1, fadeOut: 0.5 });
  flash();
  // The message counts 0.2 s of rising and 1 s of holding, without the fade out.
  expect(saidBy(app)).toBe('Handle 2 flashes for 1.2 s');
  // Readings at 240 and 1140 ms lie between the end of the rise at 200 and the start of the fall
  // at 1200. At 1450 ms half of the fall is over, so the level is near 50.
  expect([at(240), at(900)]).toEqual([100, 100]);
  expect(at(310)).toBeLessThan(70);
  flash();
  // The second flash counts from its own press: still up at 1150 ms, gone at 1750, since 1.2 s and
  // 0.5 s are over at 1700.
  expect(at(1150)).toBe(100);
  expect(at(600)).toBe(0);
  expect(playbackOf(app, TWO)?.active).toBe(false);
  flash();
  app.clock.advance(500);
  // A flash that is set takes the channel from the timed one, whose end must not switch it off
  // later.
  setPlaybackFlash(app, TWO, 100);
  expect(at(5000)).toBe(100);
});

test.each<[string, string, string[]]>([
  ['its window loads anew', 'window-2', ['window-1', 'window-2']],
  ['its window closes', 'window-1', ['window-1']],
])('a held flash goes out when %s, and one that was set stays', (_, windowId, open) => {
  const app = createDesk((show) => holdOn(show, TWO, { flashFadeOut: 1 }));
  // One desk plays several windows: this changes which window it is and which ones are open.
  const lookFrom = (id: string, ids: string[]) => {
    const windows = ids.map((each) => ({ windowId: each, isPrimary: false, displayId: 0, displayLabel: '' }));
    const context = { ...loneWindow(id), isPrimary: id === 'window-1', windows };
    app.window.setState({ context, sharedStateReady: true, recoveryCheckDone: true });
  };
  lookFrom('window-2', ['window-1', 'window-2']);
  holdPlaybackFlash(app, TWO, 100);
  // Set and not held, so it depends on no window and has to survive both cases.
  setPlaybackFlash(app, THREE, 100);
  lookFrom('window-1', ['window-1', 'window-2']);
  onTestFinished(endLostFlashes(app));
  expect(levelsOf(app, TWO)?.flash).toBe(100);

  lookFrom(windowId, open);
  // A window that loads anew is still in the list of open ones, so its own start has to end what
  // it held before.
  if (windowId === 'window-2') onTestFinished(endLostFlashes(app));
  app.clock.advance(1100);
  expect([levelsOf(app, TWO)?.flash, levelsOf(app, THREE)?.flash]).toEqual([0, 100]);
});

test.each([
  ['the next one', () => createNewShow({ name: 'Next' })],
  ['the same one from its file', (show: Show) => show],
])('nothing of a show goes on in %s', (_, next) => {
  const app = createDesk();
  const stored = showOf(app);
  followShowIdentity(app);
  // Three things are left pending: a fade of 5 s, a timed flash and a level that waits to be
  // stored. Ten seconds outlast them all.
  setPlaybackFader(app, TWO, 100, { fadeIn: 5 });
  timedFlashPlayback(app, ONE);
  movePlaybackFader(app, THREE, 70);
  app.playback.setState({ selectedPlaybackId: ONE });
  replaceShow(app, next(stored), '');
  const opened = showOf(app);
  app.clock.advance(10_000);
  expect(app.playback.getState()).toMatchObject({ levels: {}, selectedPlaybackId: null });
  // Still the same object, so no late timer has written into the opened show.
  expect(showOf(app)).toBe(opened);
});
