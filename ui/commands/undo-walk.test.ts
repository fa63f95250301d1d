/*
 * Two random walks check that undo and redo leave a running show alone, except for what the undone
 * edit had changed. A seeded generator chooses between playing the show, editing it and stepping
 * through the history. The first walk notes for an undo entry which lists, handles or programmer
 * its edits touched, observes the app directly before and after a step through the history, and
 * compares whatever the note does not name. The second walk runs two windows on one clock and one
 * host. Its edits are mere renames, so there an undo or redo may move nothing at all.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../../domain/core/order';
import { normaliseShowCue } from '../../domain/cues/show-cue-timeline';
import { makeList } from '../../domain/cues/test-lists';
import { normaliseEffects } from '../../domain/effects/instance';
import { calculateDmxFrames } from '../../domain/engine/calculate';
import { liveLevels } from '../../domain/playback/levels';
import { createMaster } from '../../domain/playback/masters';
import { createEmptyProgrammer } from '../../domain/programmer/empty';
import type { Cue, CueList } from '../../domain/records/cues';
import type { Programmer } from '../../domain/records/programmer';
import type { Show } from '../../domain/records/show';
import { clearUndoHistory, redoShow, restoreUndoHistoryEntry, undoShow } from '../app/history';
import { createTestApp, createTestClock, createTestHost, editShow, pass, type TestApp } from '../app/testing';
import { startApp } from '../start/start';
import { resolvePlaybackMove } from './modes/move/move';
import * as lists from './playback/cue-lists';
import { moveCueListStep } from './playback/cue-steps';
import * as faders from './playback/faders';
import { setPlaybackFlash, timedFlashPlayback } from './playback/flashes';
import { setGrandMaster } from './playback/grand-master';
import { setMasterLevel } from './playback/masters';
import { addPlaybackPage } from './playback/pages';
import { followShowIdentity, releasePlayback } from './playback/release';
import { runShowCueCommand } from './playback/show-cues';
import { clearProgrammer } from './programmer/clear';
import { pressPalette } from './programmer/palettes/press';
import { recordCueToCueList, recordCueToPlayback } from './programmer/record/cue';
import { createDesk, select, setProgrammerValue, showOf, testPalette } from './programmer/test-desk';
import { startWatchers } from './watchers/watchers';

// Work at a desk on which lists, chases and faders run: now and then something is taken back or done again. Nothing may move
// then but what that step had moved. 4,000 steps are an hour of the show's time; `WALK=100000 WALK_SEED=any` goes on longer.

const steps = Number(import.meta.env.WALK ?? 1500);
/**
 * Both walks draw their choices from this seed. A failure names the seed and the step, so the same
 * seed with at least that many steps leads there again.
 */
const seed = String(import.meta.env.WALK_SEED ?? 'first');
const spots = ['1', '2', '3', '4'];

/**
 * Fills the given show in place. The first six handles get the four lists, the cue and the master
 * in that order; the walks pick among the first eight, so they also reach two handles that are
 * left as they were.
 */
function setUp(show: Show): void {
  // The remainder by 101 keeps values within 0 to 100. For seed 8 the third spot gets (296 + 46) %
  // 101 = 39 as dimmer and 424 % 101 = 20 as red. As 101 is prime, seeds less than 101 apart give
  // a spot different dimmers, so a wrong step shows in the light.
  const look = (seed: number): Partial<Cue> => ({
    fadeIn: 2,
    fadeOut: 2,
    values: Object.fromEntries(
      spots.map((id, place) => [
        id,
        { dimmer: { value: (seed * 37 + place * 23) % 101 }, red: { value: (seed * 53) % 101 } },
      ]),
    ),
  });
  show.cueLists = ['one', 'two', 'chase', 'clock'].map((id, place) => {
    const list = makeList([{}, {}, {}, {}], { id, name: id, number: place + 1, loop: true });
    list.steps.forEach((step, index) => {
      // Four steps to a list and a stride of 7 keep the seeds apart: 0 to 3, 7 to 10, 14 to 17 and
      // 21 to 24. The cue on its own uses 50. The step ids are unique across lists, because
      // observations name steps by id.
      Object.assign(step, { id: `${id}-${index}`, fadeTime: 2, cue: { ...step.cue, ...look(place * 7 + index) } });
      if (id === 'chase') Object.assign(step, { followMode: 'auto-follow', fadeTime: 0.2, waitTime: 0.1 });
      if (id === 'clock') Object.assign(step, { followMode: 'timecode', timecodeStart: index * 3 });
    });
    // Its steps start at 0, 3, 6 and 9, all below the duration of 12 that the song below gets.
    return id === 'clock' ? { ...list, mode: 'timecode' } : list;
  });
  // The id comes last so that it replaces the one copied from the first step's cue.
  const cue = { ...(show.cueLists[0] as CueList).steps[0]?.cue, ...look(50), id: 'cue' } as Cue;
  show.cues = [cue];
  show.masters = [{ ...createMaster('intensity', 1, 0), id: 'master', fixtureIds: ['1', '2'], level: 100 }];
  const held = [
    ...show.cueLists.map(({ id }) => ({ assignedType: 'cue-list' as const, assignedId: id })),
    { assignedType: 'cue' as const, assignedId: 'cue' },
    { assignedType: 'master' as const, assignedId: 'master', level: 100, active: true },
  ];
  for (const [place, contents] of held.entries()) Object.assign(show.playbacks[place] ?? {}, contents);
  const effects = normaliseEffects([{ id: 'wave', definitionId: 'dimmer-chase', fixtureIds: spots }]);
  show.palettes = [
    testPalette('Red', { red: 100 }),
    testPalette('Zoom', { zoom: 80 }, { number: 2, type: 'beam' }),
    testPalette('Wave', {}, { number: 3, type: 'effects', effects }),
  ];
  // The ids matter: the song drives the list "clock", and the live acts ask for "songs" and "song"
  // by name.
  const song = { id: 'song', name: 'Song', cueListId: 'clock', masterStartTime: 1, duration: 12, enabled: true };
  show.showCues = [normaliseShowCue({ id: 'songs', songs: [song] }, 0)];
}

type Pick = <T>(from: readonly T[]) => T;

/** What is done while a show runs, and can't be taken back. */
function liveActs(app: TestApp, pick: Pick): (() => void)[] {
  // Lists and handles are picked inside functions, at the moment of the act. An undo can replace
  // the records, so one picked earlier could be stale.
  const list = () => pick(showOf(app).cueLists);
  const handle = () => pick(showOf(app).playbacks.slice(0, 8));
  const fade = () => ({ fadeIn: pick([0, 1, 3]), fadeOut: pick([0, 1, 3]) });
  const level = () => pick([0, 0, 30, 70, 100]);

  // An entry that stands twice is drawn twice as often: "run" comes up in two of six draws, level
  // 0 in two of five.
  return [
    () => lists.onGoCueList(app, list().id),
    () => pick([lists.onBackCueList, lists.pauseCueList, lists.resumeCueList])(app, list().id),
    () => {
      const { id, steps: own } = list();
      lists.jumpCueList(app, id, pick(own)?.id ?? '');
    },
    () => faders.movePlaybackFader(app, handle().id, level()),
    () => faders.setPlaybackFader(app, handle().id, level(), fade()),
    () => setPlaybackFlash(app, handle().id, pick([0, 100]), fade()),
    () => timedFlashPlayback(app, handle().id),
    () => releasePlayback(app, handle().id),
    () => setMasterLevel(app, 'intensity', 1, level()),
    () => setGrandMaster(app, pick([60, 100])),
    () => runShowCueCommand(app, 'songs', pick(['run', 'run', 'pause', 'stop', 'go-song', 'jump-song']), 'song'),
  ];
}

/** What an undo entry may move: these lists and handles, and the programmer. */
type Touched = ReadonlySet<string>;

// Of 100 turns about 45 play the show, 30 edit it and 25 go through the history. The time limit
// grows with the walk: 1,500 steps may take 170 seconds.
test('a night of undo and redo moves nothing that it need not', { timeout: 20_000 + steps * 100 }, () => {
  const random = seededRandom(seed);
  // The cast hides that an empty array gives undefined, which is why callers write `?.id ?? ''`
  // where a list might have no steps.
  const pick: Pick = (from) => from[Math.floor(random() * from.length)] as never;
  const app = createDesk(setUp);
  // Empties the history before the walk, so that an undo cannot reach back behind the show that
  // was set up.
  clearUndoHistory(app);
  followShowIdentity(app);
  startWatchers(app);
  const live = liveActs(app, pick);
  const list = () => pick(showOf(app).cueLists);
  const handle = () => pick(showOf(app).playbacks.slice(0, 8));
  const level = () => pick([0, 0, 30, 70, 100]);
  const heldBy = (id: string) => showOf(app).playbacks.flatMap((held) => (held.assignedId === id ? [held.id] : []));

  // For edits of a whole list. Its handles count as touched too, since their levels may move with
  // it; they are looked up after the act.
  const onList = (act: (list: CueList) => void) => () => {
    const chosen = list();
    act(chosen);
    return [chosen.id, ...heldBy(chosen.id)];
  };
  // For edits that touch just what is named. With no names, as for a rename, taking the edit back
  // must leave lists, levels and light exactly as they are.
  const only =
    (act: () => void, ...touches: string[]) =>
    () => {
      act();
      return touches;
    };
  // Each edit returns the ids that its undo is allowed to move. An id left out here makes the walk
  // fail, and one too many makes it blind to a real jump.
  const edits: (() => string[])[] = [
    only(() => lists.updateCueList(app, list().id, { name: `List ${random()}` }, 'Rename')),
    only(() => editShow(app, (show) => Object.assign(show, { name: `Show ${random()}` }))),
    only(() => editShow(app, ({ playbacks }) => Object.assign(pick(playbacks), { label: 'Renamed' }))),
    only(() => addPlaybackPage(app)),
    onList(({ id }) => lists.releaseCueList(app, id)),
    onList(({ id, steps: own }) => lists.setCueListNextCue(app, id, pick(own)?.id ?? '')),
    onList(({ id, steps: own }) => moveCueListStep(app, id, pick(own)?.id ?? '', pick(own)?.id ?? '')),
    onList(({ id, steps: own }) => recordCueToCueList(app, id, { index: Math.floor(random() * own.length) })),
    only(() => setProgrammerValue(app, pick(spots), 'dimmer', level()), 'programmer'),
    only(() => clearProgrammer(app), 'programmer'),
    () => {
      select(app, pick(spots), pick(spots));
      app.timing.setState({ fadeTime: pick([0, 3, 9]) });
      pressPalette(app, pick(showOf(app).palettes));
      return ['programmer'];
    },
    () => {
      // Both draws can give the same handle. The id of what the target held is read from the
      // record picked before the move, while the handles holding it are looked up afterwards.
      const [source, target] = [handle(), handle()];
      app.modes.setState({ playbackMove: { sourceId: source.id, targetId: target.id, targetLabel: '' } });
      resolvePlaybackMove(app, pick(['swap', 'replace']));
      return [source.id, target.id, target.assignedId ?? '', ...heldBy(target.assignedId ?? '')];
    },
    () => {
      // An empty handle gives an empty id, which matches no list or handle in the comparison.
      const { id, assignedId = '' } = handle();
      recordCueToPlayback(app, id);
      return [id, assignedId];
    },
  ];

  // Maps the id of a history entry to everything that going through it may move.
  const touched = new Map<string, Touched>();
  // Flattens whatever arrays the history state holds, the undo stack among them.
  const entries = () => Object.values(app.history.getState()).flatMap((value) => (Array.isArray(value) ? value : []));
  for (let step = 0; step < steps; step += 1) {
    const turn = random();
    if (turn < 0.45) {
      pick(live)();
      app.clock.advance(random() * 900);
    } else if (turn < 0.75) {
      app.clock.advance(600);
      const ids = pick(edits)();
      // An edit may join the newest entry or add none. Then the same id comes back, and its ids
      // are added to those already noted instead of replacing them.
      const newest = app.history.getState().undo.at(-1)?.id ?? '';
      touched.set(newest, new Set([...(touched.get(newest) ?? []), ...ids]));
      app.clock.advance(random() * 2000);
    } else {
      const known = new Set(entries().map(({ id }) => id));
      // The clock stands still between the two observations, so running fades cannot explain a
      // difference: it comes from the step through the history.
      const before = observe(app);
      const { undo } = app.history.getState();
      // Within this branch, turns below 0.9 undo, those below 0.97 redo, and the rest restore an
      // entry from anywhere in the stack. With an empty stack nothing is chosen and the turn
      // becomes a redo.
      const chosen = turn < 0.97 ? undefined : undo[Math.floor(random() * undo.length)];
      if (chosen) restoreUndoHistoryEntry(app, chosen.id);
      else if (turn < 0.9) undoShow(app);
      else redoShow(app);
      const left = new Set(entries().map(({ id }) => id));
      // Restoring an entry also takes back all that came after it: with a, b, c and d on the
      // stack, choosing b gives b, c and d.
      const jump = chosen ? undo.slice(undo.indexOf(chosen)).map(({ id }) => id) : [];
      // What was gone through is what has left the history, together with the entries jumped over,
      // which may still be in it.
      const gone = [...known].filter((id) => !left.has(id) || jump.includes(id));
      const taken = new Set(gone.flatMap((id) => [...(touched.get(id) ?? [])]));
      // Entries that appear now lead back the other way, so they inherit the same ids. Without
      // this a later redo would be judged as if it touched nothing.
      for (const id of left) if (!known.has(id) || jump.includes(id)) touched.set(id, taken);
      const where = `seed ${seed}, step ${step}, ${app.status.store.getState().text}`;
      compare(before, observe(app), taken, where);
      app.clock.advance(random() * 500);
    }
    // Every hundredth step, beginning with step 0, goes on to the check at rest.
    if (step % 100 > 0) continue;
    // Once all has come to rest, the show knows where the faders are.
    app.clock.advance(12_000);
    const { levels } = app.playback.getState();
    for (const playback of showOf(app).playbacks) {
      const { fader } = liveLevels(playback, levels);
      // Masters are left out; for other handles the level in the show must equal the live fader.
      if (playback.assignedType !== 'master') expect(playback.level, `${playback.id} at step ${step}`).toBe(fader);
    }
  }
});

// Takes a fifth of the steps, 300 by default, under the same time limit.
test('and so it is with two windows on one show', { timeout: 20_000 + steps * 100 }, async () => {
  const random = seededRandom(seed);
  const pick: Pick = (from) => from[Math.floor(random() * from.length)] as never;
  const clock = createTestClock();
  const host = createTestHost(clock);
  const open = async (id: string) => {
    const app = createTestApp({ clock, bridge: host.connect(id) });
    startApp(app);
    await pass(clock, 100);
    return app;
  };
  const first = await open('window-1');
  // The show is built at a separate desk and put into the first window. The second opens only
  // after time has passed, so that it joins a show already there.
  first.show.setState({ show: showOf(createDesk(setUp)), lastChange: 'opened' });
  await pass(clock, 200);
  const second = await open('window-2');
  for (let step = 0; step < steps / 5; step += 1) {
    const app = pick([first, second]);
    const turn = random();
    if (turn < 0.5) pick(liveActs(app, pick))();
    else if (turn < 0.75) editShow(app, (show) => Object.assign(show, { name: `Show ${random()}` }));
    else {
      const before = observe(app);
      if (turn < 0.92) undoShow(app);
      else redoShow(app);
      const where = `seed ${seed}, step ${step}, ${app.status.store.getState().text}`;
      // The empty set means that no list, level or channel is excused.
      compare(before, observe(app), new Set(), where);
    }
    // In two of five draws no time passes, so the windows also act right after each other.
    await pass(clock, pick([0, 0, 20, 100, 700]));
  }
  // What moves is always some milliseconds ahead in the window that moves it.
  runShowCueCommand(first, 'songs', 'stop', 'song');
  for (const { id } of showOf(first).cueLists) lists.pauseCueList(first, id);
  await pass(clock, 12_000);
  expect(observe(second)).toEqual(observe(first));
});

type Observation = ReturnType<typeof observe>;

/**
 * Takes down what the audience could see move, as plain values that can be compared later.
 */
function observe(app: TestApp) {
  const show = showOf(app);
  const { levels } = app.playback.getState();
  const { live } = app.programmer.getState();
  const light = (stage: Show, programmer: Programmer) => {
    const { frames } = calculateDmxFrames(stage, programmer, levels, app.clock.now() / 1000);
    // The channels of all frames become one flat list, compared by place; those after the first
    // 120 of a frame are ignored.
    return frames.flatMap(({ channels }) => [...channels.slice(0, 120)]);
  };
  // Steps are named by id, not by index, so reordering a list does not look like a jump while the
  // same step plays on. The step and its start count only while the list is active.
  const standing = ({ steps: own, currentStepIndex, active, paused, stepStartedAt, releaseState }: CueList) => ({
    active,
    paused,
    ...(active && { step: own[currentStepIndex]?.id, stepStartedAt }),
    ...(releaseState && { ...releaseState, stepIndex: own[releaseState.stepIndex]?.id }),
  });
  // The light is worked out twice. The second time leaves out the programmer and the effects, so
  // that playback can still be checked when an undo rightly changes the programmer.
  return {
    light: light(show, live),
    lightOfPlaybacks: light({ ...show, effects: [] }, createEmptyProgrammer()),
    lists: new Map(show.cueLists.map((cueList) => [cueList.id, standing(cueList)])),
    levels: new Map(show.playbacks.map((playback) => [playback.id, liveLevels(playback, levels)])),
  };
}

/**
 * Ids that no longer exist afterwards are skipped, and new ones are not looked at.
 */
function compare(before: Observation, after: Observation, taken: Touched, where: string): void {
  for (const part of ['lists', 'levels'] as const) {
    for (const [id, value] of before[part]) {
      if (!taken.has(id) && after[part].has(id)) expect(after[part].get(id), `${where}: ${id}`).toEqual(value);
    }
  }
  // The largest change of any channel; one that is missing afterwards counts as 0. With no
  // channels at all the maximum is minus infinity, so the check fails instead of passing on
  // nothing.
  const difference = (part: 'light' | 'lightOfPlaybacks') =>
    Math.max(...before[part].map((value, place) => Math.abs(value - (after[part][place] ?? 0))));
  // If only the programmer was touched, the playbacks' light must still be equal but the whole
  // light may differ. If a list or handle was touched, neither light is checked, just the other
  // lists and levels.
  const isPlaying = [...taken].some((touched) => touched !== 'programmer');
  if (!isPlaying) expect(difference('lightOfPlaybacks'), `${where}: light of playbacks`).toBe(0);
  if (taken.size === 0) expect(difference('light'), `${where}: light`).toBe(0);
}
