/*
 * Presses executors on a test desk whose clock is moved by hand, and checks levels, stored
 * executor ids and status messages. Most cases build their executors with createExecutors, fire
 * them by number and let a chosen time pass, so a fade can be caught halfway. Two readings matter
 * throughout: levelsOf for the level that is running, and playbackOf for what the show has stored,
 * including which executor holds a channel. That stored holder decides what one executor may take
 * down from another.
 */
import { expect, test, vi } from 'vitest';
import { normaliseMacro } from '../../../domain/macros/normalise';
import { createMasterDraft, draftPlayback } from '../../../domain/playback/editing';
import { executorName, upsertExecutor } from '../../../domain/playback/executors';
import type { CueListStep } from '../../../domain/records/cues';
import type { Executor, Playback } from '../../../domain/records/playback';
import { createNewShow } from '../../../domain/show-file/new-show';
import { updateShowRuntime } from '../../app/show-changes';
import { toggleDeleteMode, toggleGlobalMode } from '../modes/global-modes';
import { saveExecutor } from './edit-executor';
import { savePlaybackDraft } from './edit-playback';
import { fireExecutor, pressFlashExecutor } from './executors';
import { setPlaybackFader } from './faders';
import { releasePlayback } from './release';
import { createDesk, holdOn, levelsOf, ONE, playbackOf, saidBy, THREE, TWO } from './test-desk';

function createExecutors(...executors: Partial<Executor>[]) {
  return createDesk((show) => {
    // Numbers count from 1 in the order of the arguments, so the third object is fired as executor
    // 3. An empty object gives an executor without a playback.
    for (const [index, fields] of executors.entries()) upsertExecutor(show, index + 1, fields);
  });
}

test('an executor turns its playback on and off, and takes down what other executors have raised', () => {
  const app = createExecutors(
    { playbackId: ONE, fadeOut: 2 },
    { playbackId: TWO, clearOtherExecutors: true },
    { playbackId: 'gone' },
    {},
    { playbackId: 'gone', action: 'flash', clearOtherExecutors: true },
  );
  // Raised without an executor id, so no link is stored and executor 2 must leave this one at 70.
  setPlaybackFader(app, THREE, 70);
  fireExecutor(app, 1);
  fireExecutor(app, 2);
  // Executor 2 fades playback ONE with the 2 s of executor 1, which had raised it. After 1 s it is
  // near 50, and a precision of -1 allows a difference of less than 5.
  app.clock.advance(1000);
  expect(levelsOf(app, ONE)?.fader).toBeCloseTo(50, -1);
  app.clock.advance(1100);
  const faders = () => [ONE, TWO, THREE].map((id) => levelsOf(app, id)?.fader);
  expect(faders()).toEqual([0, 100, 70]);
  expect(playbackOf(app, TWO)?.faderExecutorId).toBeDefined();
  // A key without a playback takes nothing down either.
  pressFlashExecutor(app, 5, 100);
  // TWO is still held by executor 2 here. It stays up because the press returns at the missing
  // playback, before other executors are cleared.
  expect(faders()).toEqual([0, 100, 70]);
  fireExecutor(app, 2);
  expect(faders()).toEqual([0, 0, 70]);
  expect(playbackOf(app, TWO)?.faderExecutorId).toBeUndefined();
  // Executor 3 names a playback that does not exist and executor 4 names none, which gives two
  // different answers.
  const answers = [3, 4].map((number) => {
    fireExecutor(app, number);
    return saidBy(app);
  });
  expect(answers).toEqual(['Executor playback is missing', 'Executor is empty']);
});

test('an executor says what it has taken off the stage, and that of a new show is called after what it plays', () => {
  const app = createExecutors({ playbackId: ONE }, { playbackId: ONE, fadeOut: 2 });
  // The list stays active when its fader goes down here. That is why the third press says "is up"
  // where the first one said "started", although both raise the fader from 0.
  const said = [1, 1, 2, 2].map((number) => {
    fireExecutor(app, number);
    return saidBy(app);
  });
  expect(said).toEqual([
    'Cue List 1 started',
    'Cue List 1 is off: Playback 1 is at 0%',
    'Cue List 1 is up',
    'Cue List 1 fades out: Playback 1 goes to 0%',
  ]);

  const show = createNewShow();
  const [executor] = show.executors as [Executor];
  expect(executorName(show, executor)).toBe('Demo Look');
  // With one step the executor carries the name of the look. A second step with a cue id of its
  // own makes it take the name of the list.
  const step = show.cueLists[0]?.steps[0] as CueListStep;
  show.cueLists = show.cueLists.map((list) => ({
    ...list,
    steps: [step, { ...step, id: 'own', cue: { ...step.cue, id: 'own' } }],
  }));
  expect(executorName(show, executor)).toBe('Demo Cues');
});

test('an executor that is pressed again while its playback fades out brings it back from where it is', () => {
  const app = createExecutors({ playbackId: TWO, fadeIn: 2, fadeOut: 2 });
  // Each press turns round while a fade is under way, because the toggle then looks at the stored
  // target and not at the level on stage. Up for 2 s gives 100, down for 1 s gives 50, up from
  // there for 1 s gives 75. Down for 0.5 s, a quarter of the fade, gives about 56, and the last
  // press arrives at 100.
  const levels = [2000, 1000, 1000, 500, 2000].map((pause) => {
    fireExecutor(app, 1);
    app.clock.advance(pause);
    // Rounding to steps of 5 absorbs the distance between two writes of a fade, so 56.25 reads as
    // 55.
    return Math.round((levelsOf(app, TWO)?.fader ?? 0) / 5) * 5;
  });
  expect(levels).toEqual([100, 50, 75, 55, 100]);
});

test('a timed flash that is over belongs to no executor', () => {
  const app = createExecutors({ playbackId: TWO, action: 'timed-flash', timedDuration: 1, fadeOut: 0.5 });
  fireExecutor(app, 1);
  // At 0.9 s the flash still holds. It ends after 1 s and needs 0.5 s to go out, so the next
  // reading at 1.9 s lies well behind both.
  app.clock.advance(900);
  expect([levelsOf(app, TWO)?.flash, playbackOf(app, TWO)?.flashExecutorId]).toEqual([100, expect.any(String)]);
  app.clock.advance(1000);
  expect([levelsOf(app, TWO)?.flash, playbackOf(app, TWO)?.flashExecutorId]).toEqual([0, undefined]);
});

test('an executor knows what those of other windows have raised, and what hands there have taken over', () => {
  const app = createExecutors(
    { playbackId: ONE },
    { playbackId: TWO, clearOtherExecutors: true },
    { playbackId: THREE },
  );
  fireExecutor(app, 3);
  const [first] = app.show.getState().show.executors;
  // Written straight into the show, as a change from another window would arrive. No executor of
  // this desk has been fired for ONE, so the stored id is all that executor 2 can go by. THREE
  // loses its id as if a hand had taken it, and stays up.
  updateShowRuntime(app, (show) => {
    holdOn(show, ONE, { level: 100, active: true, faderExecutorId: first?.id });
    holdOn(show, THREE, { faderExecutorId: undefined });
  });
  fireExecutor(app, 2);
  expect([ONE, TWO, THREE].map((id) => levelsOf(app, id)?.fader)).toEqual([0, 100, 100]);
});

test('a playback that becomes a master leaves its executor', () => {
  const app = createExecutors({ playbackId: TWO }, { playbackId: THREE, clearOtherExecutors: true });
  fireExecutor(app, 1);
  const { show } = app.show.getState();
  const draft = draftPlayback(show, playbackOf(app, TWO) as Playback);
  const master = createMasterDraft(show, 'grand');
  // Had the link to executor 1 outlived this edit, executor 2 would fade the new grand master to 0
  // and darken everything under it.
  savePlaybackDraft(app, TWO, { ...draft, contents: 'master', master, masterMin: 0, masterMax: 100 });
  fireExecutor(app, 2);
  expect([TWO, THREE].map((id) => levelsOf(app, id)?.fader)).toEqual([100, 100]);
});

test('of two flash executors on one playback the one that was pressed last holds the light', () => {
  const app = createExecutors({ playbackId: TWO, action: 'flash' }, { playbackId: TWO, action: 'flash' });
  const flash = () => levelsOf(app, TWO)?.flash;
  pressFlashExecutor(app, 1, 100);
  pressFlashExecutor(app, 2, 80);
  // The stored flash holder is executor 2 by now, so letting go of executor 1 returns without
  // touching the 80.
  pressFlashExecutor(app, 1, 0);
  expect(flash()).toBe(80);
  // Somebody presses Record meanwhile.
  app.modes.setState({ globalMode: 'record' });
  pressFlashExecutor(app, 1, 100);
  expect(flash()).toBe(80);
  // A mode blocks new presses but not the release, otherwise the light would stay on after the key
  // is up.
  pressFlashExecutor(app, 2, 0);
  expect(flash()).toBe(0);
});

test('an executor runs the macro of its playback', async () => {
  const app = createDesk((show) => {
    // A toggle shows how often the macro has run: once turns the blackout on or off, twice would
    // leave it as it was.
    const steps = [{ kind: 'action', actionId: 'output.blackout.set', input: { value: 'toggle' } }];
    show.macros = [normaliseMacro({ id: 'dark', steps }, 0)];
    Object.assign(show.playbacks.find(({ id }) => id === TWO) ?? {}, { assignedType: 'macro', assignedId: 'dark' });
    upsertExecutor(show, 1, { playbackId: TWO });
    upsertExecutor(show, 2, { playbackId: TWO, action: 'flash' });
  });
  const isDark = () => app.show.getState().show.blackout;
  fireExecutor(app, 1);
  // The macro finishes asynchronously, so the blackout has to be waited for.
  await vi.waitFor(() => expect(isDark()).toBe(true));
  // A click on one that flashes also says when it is pressed and let go.
  pressFlashExecutor(app, 2, 100);
  pressFlashExecutor(app, 2, 0);
  // The press at 100 has run the macro already. This click must not run it again, or the blackout
  // would be back on.
  fireExecutor(app, 2);
  await vi.waitFor(() => expect(isDark()).toBe(false));
  expect([levelsOf(app, TWO)?.fader ?? 0, levelsOf(app, TWO)?.flash ?? 0]).toEqual([0, 0]);
});

test('Edit mode makes an executor on a free slot, and its editor says what it refuses', () => {
  const app = createExecutors({ playbackId: TWO });
  app.modes.setState({ globalMode: 'edit' });
  fireExecutor(app, 4);
  const { executors } = app.show.getState().show;
  const made = executors[1] as Executor;
  expect(made).toMatchObject({ number: 4, action: 'toggle', fadeIn: 0, fadeOut: 0, timedDuration: 0.6 });
  expect(app.dialogs.getState().itemEditor).toEqual({ kind: 'executor', id: made.id });
  // Making or opening an executor uses up Edit mode, so the next press fires again.
  expect([saidBy(app), app.modes.getState().globalMode]).toEqual(['Created executor 4', 'none']);
  app.modes.setState({ globalMode: 'edit' });
  fireExecutor(app, 1);
  expect([app.dialogs.getState().itemEditor?.id, app.modes.getState().globalMode]).toEqual([executors[0]?.id, 'none']);

  const refusals: [Partial<Executor>, string][] = [
    [{ name: ' ' }, 'Name cannot be empty'],
    [{ number: 1 }, 'Executor slot 1 is already used'],
    [{ playbackId: 'gone' }, 'Choose a valid playback'],
  ];
  for (const [fields, problem] of refusals) expect(saveExecutor(app, made.id, { ...made, ...fields })).toBe(problem);
  // The same array object proves that none of the three refusals has written anything.
  expect(app.show.getState().show.executors).toBe(executors);
  // Saving trims the name, limits a fade of 75 s to 60 and rounds 1.26 to 1.3.
  saveExecutor(app, made.id, { ...made, name: ' Storm ', number: 2, playbackId: THREE, fadeIn: 75, fadeOut: 1.26 });
  const stored = { id: made.id, name: 'Storm', number: 2, playbackId: THREE, fadeIn: 60, fadeOut: 1.3 };
  expect(app.show.getState().show.executors[1]).toMatchObject(stored);
});

test('no mode fires an executor: Delete asks about it, and Move says how it is moved', () => {
  const app = createExecutors({ playbackId: TWO }, { playbackId: TWO, action: 'timed-flash' }, {});
  const [executor] = app.show.getState().show.executors;
  toggleGlobalMode(app, 'move');
  for (const number of [1, 2]) fireExecutor(app, number);
  expect(saidBy(app)).toBe('Move mode: an executor is moved by its slot number, in Edit');
  toggleDeleteMode(app);
  fireExecutor(app, 3);
  // An executor without a playback counts as an empty slot, so there is nothing to confirm.
  expect([saidBy(app), app.modes.getState().deleteConfirmationOpen]).toEqual(['Executor is empty', false]);
  fireExecutor(app, 1);
  expect(app.modes.getState()).toMatchObject({
    deleteConfirmationOpen: true,
    deleteMarks: { executor: [executor?.id] },
  });
  // Neither a running level nor a stored one exists after five presses in two modes.
  expect([levelsOf(app, TWO), playbackOf(app, TWO)?.level]).toEqual([undefined, 0]);
});

test('a release frees the playback of its executor', () => {
  const app = createExecutors({ playbackId: TWO });
  fireExecutor(app, 1);
  releasePlayback(app, TWO);
  expect(playbackOf(app, TWO)).toMatchObject({ level: 0, faderExecutorId: undefined });
  // An upsert on a used number changes the given fields and keeps the rest, here the playback.
  updateShowRuntime(app, (show) => upsertExecutor(show, 1, { name: 'Storm' }));
  expect(app.show.getState().show.executors).toMatchObject([{ number: 1, name: 'Storm', playbackId: TWO }]);
});
