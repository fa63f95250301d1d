/*
 * Checks what undo and redo may change while a show is running. Steps, faders and masters that
 * moved after an edit have to stay where they are when that edit is taken back, while a release, a
 * deletion or a cleared programmer has an entry and can return, unless something played since
 * rules it out. The tests build a desk, act on it, move its clock by hand and then compare the
 * show, the live levels and the programmer after undo and redo. The order of the presses matters
 * throughout, as they all work on one history.
 */
import { describe, expect, test } from 'vitest';
import { makeStep } from '../../../domain/cues/test-lists';
import { advanceCueList } from '../../../domain/cues/transport';
import { normaliseEffects } from '../../../domain/effects/instance';
import type { Show } from '../../../domain/records/show';
import { passOverIdle, recordUndoHistory, redoShow, undoShow } from '../../app/history';
import { redoProgrammer, undoProgrammer } from '../../app/programmer-changes';
import { updateSelection, updateShow, updateShowRuntime } from '../../app/show-changes';
import { editProgrammer, editShow, type TestApp } from '../../app/testing';
import { deleteMarkedItems } from '../modes/delete/delete-marked';
import { markForDelete } from '../modes/delete/marks';
import { toggleDeleteMode } from '../modes/global-modes';
import { resolvePlaybackMove } from '../modes/move/move';
import { toggleBlind } from '../programmer/blind';
import { clearProgrammer } from '../programmer/clear';
import { fadeOutPixelMap } from '../programmer/palettes/pixel-map';
import {
  jumpCueList,
  onBackCueList,
  onGoCueList,
  pauseCueList,
  releaseCueList,
  resumeCueList,
  setCueListTimecode,
  toggleCueListTimecode,
} from './cue-lists';
import { applyPlaybackFaderLevel, commitPlaybackFaderLevel, setPlaybackFader } from './faders';
import { setPlaybackFlash } from './flashes';
import { setBlackout, setGrandMaster, setOutputFreeze } from './grand-master';
import { createDesk, holdOn, levelsOf, listOf, ONE, playbackOf, saidBy, showOf, THREE, TWO } from './test-desk';

const rename = (app: TestApp) => edit(app, (show) => Object.assign(show, { name: 'Later' }));
const edit = (app: TestApp, recipe: Parameters<typeof updateShow>[1]) => {
  // A second passes on both sides, so the edit stands apart in time from whatever is done before
  // and after it. Tests that measure fades have to count these two seconds.
  app.clock.advance(1000);
  updateShow(app, recipe, 'Edit');
  app.clock.advance(1000);
};
const go = (app: TestApp, times = 1) => {
  for (let turn = 0; turn < times; turn += 1) onGoCueList(app, 'list');
};
/**
 * A whole movement of the hand: the level is applied first and then committed. Tests can therefore
 * look at the stored level of the handle as well as at the live one.
 */
const move = (app: TestApp, id: string, level: number) => {
  applyPlaybackFaderLevel(app, id, level);
  commitPlaybackFaderLevel(app, id, level);
};
/**
 * A list that is not active gives undefined, even if its index still points to a step. The tests
 * of a release or a deletion read that as stopped.
 */
const stepOf = (app: TestApp) => {
  const list = listOf(app);
  return list?.active ? list.steps[list.currentStepIndex]?.id : undefined;
};

describe('undo leaves the stage as it is', () => {
  test('after a GO and a fader, in the past and in what can be redone', () => {
    const app = createDesk();
    go(app);
    move(app, TWO, 80);
    rename(app);
    go(app);
    move(app, TWO, 0);
    // The edit was made in step-1 with the fader at 80. Undo goes back beyond the second GO and
    // the move to 0, but takes only the name with it.
    undoShow(app);
    expect([showOf(app).name, stepOf(app), playbackOf(app, TWO)?.level]).toEqual(['Kestrane Show', 'step-2', 0]);
    // The live level has to agree with the stored one, or the output would differ from what the
    // handle shows.
    expect(levelsOf(app, TWO)?.fader).toBe(0);
    go(app);
    move(app, TWO, 30);
    redoShow(app);
    expect([showOf(app).name, stepOf(app), playbackOf(app, TWO)?.level]).toEqual(['Later', 'step-3', 30]);
  });

  test('after all that plays a list', () => {
    const app = createDesk();
    go(app, 3);
    rename(app);
    const acts = [
      () => onBackCueList(app, 'list'),
      () => jumpCueList(app, 'list', 'step-1'),
      () => pauseCueList(app, 'list'),
      () => resumeCueList(app, 'list'),
      () => setCueListTimecode(app, 'list', 7),
      () => toggleCueListTimecode(app, 'list'),
    ];
    for (const act of acts) {
      app.clock.advance(1000);
      act();
    }
    // The list is compared as a whole, so its pause and timecode state must survive the undo too,
    // not just the running step.
    const played = listOf(app);
    undoShow(app);
    expect([showOf(app).name, listOf(app)]).toEqual(['Kestrane Show', played]);
  });

  test('while the steps of the list are put back', () => {
    const app = createDesk();
    go(app, 2);
    edit(app, ({ cueLists: [list] }) => list?.steps.unshift(makeStep(9)));
    // The insertion has shifted the list under the running step; the operator goes on to the last.
    updateShowRuntime(app, ({ cueLists: [list] }) => Object.assign(list ?? {}, { currentStepIndex: 3 }));
    // At index 3 of four steps stands step-3. Without the inserted step it stands at index 2, so
    // undo has to follow the step itself and not its number.
    undoShow(app);
    expect([listOf(app)?.steps.length, stepOf(app)]).toEqual([3, 'step-3']);
    // A step that is taken back can't go on playing: the list is again where it was.
    edit(app, ({ cueLists: [list] }) => list?.steps.push(makeStep(10)));
    go(app);
    expect(stepOf(app)).toBe('step-10');
    undoShow(app);
    expect(stepOf(app)).toBe('step-3');
  });

  test('with the opacity of a pixel layer', () => {
    const app = createDesk(({ pixelMapper }) => {
      pixelMapper.layers = [{ id: 'layer', opacity: 1 }] as Show['pixelMapper']['layers'];
    });
    rename(app);
    // A runtime update makes no undo entry of its own, so the next undo reaches the edit beneath
    // and has to leave the 0.3 alone.
    updateShowRuntime(app, ({ pixelMapper }) => Object.assign(pixelMapper.layers[0] ?? {}, { opacity: 0.3 }));
    undoShow(app);
    expect(showOf(app).pixelMapper.layers[0]?.opacity).toBe(0.3);
  });

  test('with the grand master, wherever it stood at the time of the edit', () => {
    const app = createDesk();
    setGrandMaster(app, 42);
    rename(app);
    // The master stood at 42 during the edit and stands at 100 now: undo must not go back to 42,
    // nor the later redo to 100.
    setGrandMaster(app, 100);
    undoShow(app);
    expect([showOf(app).name, showOf(app).grandMaster]).toEqual(['Kestrane Show', 100]);
    setGrandMaster(app, 60);
    redoShow(app);
    expect([showOf(app).name, showOf(app).grandMaster]).toEqual(['Later', 60]);
  });

  test('while a fader is on its way', () => {
    const app = createDesk();
    rename(app);
    setPlaybackFader(app, TWO, 100, { fadeIn: 4 });
    app.clock.advance(2000);
    // After 2 of 4 seconds the fader is at about 50. It has to reach 100 after the undo, which
    // shows that the movement was not cut off.
    undoShow(app);
    expect(levelsOf(app, TWO)?.fader).toBeCloseTo(50, 0);
    app.clock.advance(2100);
    expect(levelsOf(app, TWO)?.fader).toBe(100);
  });
});

describe('what the hand held before it was cleared', () => {
  const held = (app: TestApp) => Object.keys(app.programmer.getState().live.values);
  const labels = (app: TestApp) => app.history.getState().undo.map(({ label }) => label);
  // Leaves a programmer that was just cleared: a chase and a dimmer value on one lamp, then a
  // rename, then Clear. What is played after that decides whether the undo of Clear may put the
  // light back.
  const work = (setUp?: (show: Show) => void) => {
    const app = createDesk(setUp);
    const effects = normaliseEffects([
      { id: 'wave', definitionId: 'dimmer-chase', fixtureIds: ['spot'], paletteId: 'wave' },
    ]);
    edit(app, (show) => Object.assign(show, { effects }));
    editProgrammer(app, ({ values }) => {
      values.spot = { dimmer: { value: 100, source: 'manual', updatedAt: 0 } };
    });
    rename(app);
    clearProgrammer(app);
    app.clock.advance(1000);
    return app;
  };

  test.each<[string, (app: TestApp) => void]>([
    ['GO', go],
    ['a fader', (app) => move(app, TWO, 50)],
  ])('stays off the stage after %s: undo takes back the work beneath', (_, play) => {
    const app = work();
    play(app);
    // The selection is no part of what undo takes back here: the lamp must still be selected at
    // the end.
    updateSelection(app, ({ fixtures: [fixture] }) => Object.assign(fixture ?? {}, { selected: true }));
    edit(app, (show) => Object.assign(show, { name: 'Last' }));
    passOverIdle(app, 'undo', 'all');
    // These are the two renames, to Later and to Last. Clear and the edit that brought the chase
    // have dropped out, as undoing or redoing them would only concern what the hand no longer
    // holds.
    expect(labels(app)).toEqual(['Edit', 'Edit']);
    undoShow(app);
    undoShow(app);
    expect([showOf(app).name, held(app), showOf(app).effects]).toEqual(['Kestrane Show', [], []]);
    expect(showOf(app).fixtures[0]?.selected).toBe(true);
    // One redo gives Later and not the chase, since the entry of the chase is no longer in the
    // way.
    redoShow(app);
    expect([showOf(app).name, held(app)]).toEqual(['Later', []]);
  });

  test('comes back while somebody programmes, also beside a chase', () => {
    const app = work(({ cueLists: [list] }) => {
      for (const step of list?.steps ?? []) step.followMode = 'auto-follow';
      Object.assign(list ?? {}, { loop: true, active: true });
    });
    // The list moves on by itself here, without a GO or a hand on a fader. That must not count as
    // playing, or nobody could undo Clear while a chase runs.
    updateShowRuntime(app, ({ cueLists: [list] }) => list && advanceCueList(list, 1, app.clock.now()));
    undoShow(app);
    expect([saidBy(app), held(app), showOf(app).effects.length]).toEqual(['Undid Clear programmer', ['spot'], 1]);
  });
});

describe('Blind', () => {
  /** A cue corrected in Blind, step by step: nothing, a value, the show, Clear. */
  const correct = () => {
    const app = createDesk();
    // Puts an entry beneath the work in Blind, so that a test can undo past Blind and see that it
    // stays off.
    rename(app);
    toggleBlind(app);
    setRed(app);
    edit(app, (show) => Object.assign(show, { name: 'Corrected' }));
    clearProgrammer(app);
    app.clock.advance(1000);
    return app;
  };
  const setRed = (app: TestApp) => {
    app.clock.advance(1000);
    editProgrammer(app, ({ values }) => {
      values.spot = { red: { value: 100, source: 'manual', updatedAt: 0 } };
    });
    app.clock.advance(1000);
  };
  // Looks at one lamp only: any value on it reads as red, which is enough as nothing else is set
  // here.
  const state = (app: TestApp) => {
    const { blind, values } = app.programmer.getState().live;
    return `${blind ? 'blind' : 'live'}, ${values.spot ? 'red' : 'empty'}`;
  };
  // The presses follow one another on the same desk, and the state is read after each. A result
  // therefore rests on all the presses before it.
  const statesAfter = (app: TestApp, ...presses: ((app: TestApp) => void)[]) =>
    presses.map((press) => {
      press(app);
      return state(app);
    });

  test('that was left stays off after GO', () => {
    const app = correct();
    toggleBlind(app);
    // The GO comes after Blind was left. Bringing the red back now would disturb what plays, so
    // both presses leave the programmer live and empty.
    go(app);
    expect(statesAfter(app, undoShow, redoShow)).toEqual(['live, empty', 'live, empty']);
    expect(showOf(app).name).toBe('Corrected');
  });

  test('that was left comes back with what it kept off the stage, and goes with it', () => {
    const app = correct();
    toggleBlind(app);
    // The first undo takes back Clear and the leaving of Blind together, the second the name
    // Corrected, the third the red along with Blind, and the fourth the first rename. Red never
    // shows up live on the way.
    expect(statesAfter(app, undoShow, undoShow, undoShow, undoShow)).toEqual([
      'blind, red',
      'blind, red',
      'live, empty',
      'live, empty',
    ]);
    expect(showOf(app).name).toBe('Kestrane Show');
    // The same four steps forwards: the rename, the red with Blind, the name Corrected, then Clear
    // with Blind off again.
    expect(statesAfter(app, redoShow, redoShow, redoShow, redoShow)).toEqual([
      'live, empty',
      'blind, red',
      'blind, red',
      'live, empty',
    ]);
  });

  test('that was left comes back and goes in the same way with the undo of the programmer', () => {
    const app = correct();
    toggleBlind(app);
    expect(statesAfter(app, undoShow, undoProgrammer)).toEqual(['blind, red', 'live, empty']);
    // First Blind comes and goes with the red. Then a hand switches it on while the programmer is
    // empty, and from there undo takes the red only and leaves Blind on.
    const presses = [redoProgrammer, undoProgrammer, toggleBlind, redoProgrammer, undoProgrammer];
    expect(statesAfter(app, ...presses)).toEqual([
      'blind, red',
      'live, empty',
      'blind, empty',
      'blind, red',
      'blind, empty',
    ]);
  });

  test('that is on stays on, also for what was on stage before', () => {
    const app = createDesk();
    setRed(app);
    clearProgrammer(app);
    toggleBlind(app);
    setRed(app);
    // The second undo brings back the red that was live before Clear. As Blind is on now, it
    // returns in Blind and so stays off the stage.
    expect(statesAfter(app, undoShow, undoShow, undoShow, redoShow)).toEqual([
      'blind, empty',
      'blind, red',
      'blind, empty',
      'blind, red',
    ]);
  });

  test('is a step of its own where it takes light off the stage or puts it there', () => {
    const app = createDesk();
    setRed(app);
    // The red is live when Blind comes on, so this press alone changes the light. It gets its own
    // entry, and undo reaches it in spite of the GO.
    toggleBlind(app);
    go(app);
    expect(statesAfter(app, undoShow, redoShow, undoShow, undoShow)).toEqual([
      'live, red',
      'blind, red',
      'live, red',
      'live, empty',
    ]);
  });
});

describe.each([
  ['blackout', setBlackout],
  ['freezeOutput', setOutputFreeze],
] as const)('%s', (field, set) => {
  const state = (app: TestApp) => [showOf(app).name, showOf(app)[field]];

  test('goes with one undo when it was switched on by accident, and nothing with it', () => {
    const app = createDesk();
    editShow(app, (show) => Object.assign(show, { name: 'Tour' }));
    set(app, true);
    // Switching on what is already on must leave no second entry, else the second undo below would
    // still find it on.
    set(app, true);
    editShow(app, (show) => Object.assign(show, { name: 'Later' }));
    expect(state(app)).toEqual(['Later', true]);
    undoShow(app);
    expect(state(app)).toEqual(['Tour', true]);
    undoShow(app);
    expect(state(app)).toEqual(['Tour', false]);
    redoShow(app);
    expect(state(app)).toEqual(['Tour', true]);
  });

  test('never comes back by itself once it was switched off', () => {
    const app = createDesk();
    rename(app);
    set(app, true);
    edit(app, (show) => Object.assign(show, { name: 'In the dark' }));
    edit(app, (show) => Object.assign(show, { name: 'Last' }));
    undoShow(app);
    // Switching off takes the entry of the switching on out of the history: only the edits to
    // Later and In the dark are left to undo. What can be redone is kept.
    set(app, false);
    expect(app.history.getState().undo.map(({ label }) => label)).toEqual(['Edit', 'Edit']);
    // The edit to Last was made while the field was on, yet redo brings back just the name.
    redoShow(app);
    expect(state(app)).toEqual(['Last', false]);
    undoShow(app);
    undoShow(app);
    expect(state(app)).toEqual(['Later', false]);
    undoShow(app);
    expect(state(app)).toEqual(['Kestrane Show', false]);
  });
});

describe('undo takes back what has an entry, light included', () => {
  test('the release of a list with its fader', () => {
    const app = createDesk();
    move(app, ONE, 70);
    go(app, 2);
    // The fader has started the list at step-1, so two GOs lead to step-3.
    app.clock.advance(1000);
    releaseCueList(app, 'list');
    expect([stepOf(app), levelsOf(app, ONE)?.fader]).toEqual([undefined, 0]);
    move(app, TWO, 40);
    // The release goes back with its step and its fader at 70. The other fader was moved after it
    // and stays at 40.
    undoShow(app);
    expect([stepOf(app), levelsOf(app, ONE)?.fader, levelsOf(app, TWO)?.fader]).toEqual(['step-3', 70, 40]);
    // Enough time for a release that kept its old start to be told from one that starts now.
    app.clock.advance(10_000);
    redoShow(app);
    // Its light goes out again, in its time.
    expect(listOf(app)?.releaseState?.startedAt).toBe(app.clock.now());
    // The fader of a controller still stands at 70, and its flash key is down.
    setPlaybackFlash(app, ONE, 100);
    app.clock.advance(1000);
    releaseCueList(app, 'list');
    setPlaybackFlash(app, ONE, 0);
    move(app, ONE, 0);
    // The key was let go and the fader pulled down after the release, so neither level may come
    // back with the undo.
    undoShow(app);
    expect(levelsOf(app, ONE)).toEqual({ fader: 0, flash: 0 });
  });

  test.each<[string, (app: TestApp) => void, number]>([
    ['plays again', go, 0],
    ['is jumped into', (app) => jumpCueList(app, 'list', 'step-2'), 0],
    ['has its handle up again', (app) => move(app, ONE, 20), 20],
  ])('but not the release of a list that %s', (_, play, level) => {
    // A second handle holds the same list, to see that undo does not push up its fader either.
    const app = createDesk((show) => holdOn(show, THREE, { assignedType: 'cue-list', assignedId: 'list' }));
    move(app, ONE, 70);
    move(app, THREE, 70);
    rename(app);
    releaseCueList(app, 'list');
    app.clock.advance(1000);
    play(app);
    const step = stepOf(app);
    undoShow(app);
    // The release is passed over and the rename beneath it is undone. The list stays in the step
    // that it was in before the press.
    expect([saidBy(app), stepOf(app)]).toEqual(['Undid Edit', step]);
    expect([ONE, THREE].map((id) => levelsOf(app, id)?.fader)).toEqual([level, 0]);
  });

  test('a deleted handle', () => {
    const app = createDesk();
    // No GO is needed: raising the fader starts the list, which is why step-1 is expected after
    // the undo.
    move(app, ONE, 70);
    app.clock.advance(1000);
    toggleDeleteMode(app);
    markForDelete(app, 'playback', [ONE]);
    deleteMarkedItems(app, true);
    expect([playbackOf(app, ONE)?.assignedType, stepOf(app)]).toEqual(['empty', undefined]);
    undoShow(app);
    expect([levelsOf(app, ONE)?.fader, stepOf(app)]).toEqual([70, 'step-1']);
  });

  test('a deleted cue, which comes in again in its time, and goes again in its time', () => {
    const app = createDesk();
    move(app, ONE, 70);
    app.clock.advance(1000);
    toggleDeleteMode(app);
    // The mark joins the id of the list and that of the step. The step is the running one, so its
    // deletion stops the list and takes the fader to 0.
    markForDelete(app, 'cue-list-step', ['list:step-1']);
    deleteMarkedItems(app, true);
    expect([stepOf(app), levelsOf(app, ONE)?.fader]).toEqual([undefined, 0]);
    app.clock.advance(10_000);
    undoShow(app);
    expect([stepOf(app), levelsOf(app, ONE)?.fader]).toEqual(['step-1', 70]);
    // The step starts anew at the moment of the undo. With its old start, ten seconds back, it
    // would not come in over its time.
    expect(listOf(app)?.stepStartedAt).toBe(app.clock.now());
    app.clock.advance(10_000);
    redoShow(app);
    expect(listOf(app)?.releaseState?.startedAt).toBe(app.clock.now());
  });

  test('a macro, but not a GO in it', () => {
    const app = createDesk();
    // Plays the part of a macro: the entry is made before its first action, and the count of
    // running macros stays at 1 until its last one is done.
    recordUndoHistory(app, 'Run macro Start', { always: true });
    app.history.setState({ runningMacros: 1 });
    go(app);
    editShow(app, (show) => Object.assign(show, { name: 'Started' }));
    app.history.setState({ runningMacros: 0 });
    undoShow(app);
    // The name that was set during the macro goes back, while the step that its GO has started
    // plays on.
    expect([showOf(app).name, stepOf(app)]).toEqual(['Kestrane Show', 'step-1']);
  });

  test('a handle that another one took the place of', () => {
    const app = createDesk();
    move(app, ONE, 70);
    app.clock.advance(1000);
    app.modes.setState({ playbackMove: { sourceId: TWO, targetId: ONE, targetLabel: '' } });
    // The handle loses its list to what is moved there, and the list stops. Undo has to bring back
    // the assignment, the level and the running step together.
    resolvePlaybackMove(app, 'replace');
    expect([playbackOf(app, ONE)?.assignedType, stepOf(app)]).toEqual(['empty', undefined]);
    undoShow(app);
    expect([playbackOf(app, ONE)?.assignedType, levelsOf(app, ONE)?.fader, stepOf(app)]).toEqual([
      'cue-list',
      70,
      'step-1',
    ]);
  });

  test('a pixel map that fades out, also half-way', () => {
    const app = createDesk(({ pixelMapper }) => Object.assign(pixelMapper, { enabled: true, masterOpacity: 1 }));
    rename(app);
    recordUndoHistory(app, 'Release Map');
    fadeOutPixelMap(app, 4);
    // The rename takes two seconds, half of the fade of 4, so the opacity is near 0.5 at the undo
    // and goes on falling.
    rename(app);
    undoShow(app);
    expect(showOf(app).pixelMapper.masterOpacity).toBeCloseTo(0.5, 1);
    app.clock.advance(2100);
    // Once the fade is over the map is off and its opacity is 1 again, so that it is not dark when
    // it is enabled the next time.
    expect(showOf(app).pixelMapper).toMatchObject({ enabled: false, masterOpacity: 1 });
    undoShow(app);
    expect(showOf(app).pixelMapper).toMatchObject({ enabled: true, masterOpacity: 1 });
    redoShow(app);
    expect(showOf(app).pixelMapper).toMatchObject({ enabled: false, masterOpacity: 1 });
  });
});
