/*
 * Plays, edits, moves, records and deletes cues through the commands, and checks the show, the
 * status text and the undo history after them. Most tests start from a desk with one list of three
 * cues that the first playback holds, and change it before the app starts where they need more.
 * Helpers read list, playback and levels anew each time, since a command may put new records in
 * place of old ones. Many tests are sequences in which a step builds on the state left by the one
 * before, so their order cannot be changed freely.
 */
import { expect, test } from 'vitest';
import { cueListTimecodePosition } from '../../../domain/cues/clock';
import { draftCue } from '../../../domain/cues/editing';
import { normaliseShowCue } from '../../../domain/cues/show-cue-timeline';
import { startShowCue } from '../../../domain/cues/show-cues';
import { makeList, makeStep } from '../../../domain/cues/test-lists';
import { addValues } from '../../../domain/cues/value-rows';
import type { Cue, CueList, CueListStep } from '../../../domain/records/cues';
import { undoShow } from '../../app/history';
import { editProgrammer, editShow } from '../../app/testing';
import { deleteMarkedItems } from '../modes/delete/delete-marked';
import { markForDelete } from '../modes/delete/marks';
import { cancelGlobalMode, toggleGlobalMode, toggleModeLatch } from '../modes/global-modes';
import { isCueOnStage, resolveRecordConflict } from '../modes/record-conflict';
import {
  createEmptyCueList,
  goCueListByNumber,
  jumpCueList,
  onBackCueList,
  onGoCueList,
  openCueList,
  pauseCueList,
  releaseCueList,
  resumeCueList,
  setCueListNextCue,
  setCueListTimecode,
  toggleCueListTimecode,
  updateCueList,
  updateCueListStep,
} from './cue-lists';
import { moveCueListStep, recordIntoCueListStep, saveCueDraft, updateAudioTimelineCues } from './cue-steps';
import { movePlaybackFader, setPlaybackFader } from './faders';
import { setPlaybackRuntimeLevel } from './levels';
import { movePlaybackPage } from './pages';
import { createShowCue, deleteShowCue, runShowCueCommand, updateShowCue } from './show-cues';
import { createDesk, holdOn, levelsOf, listOf, ONE, playbackOf, saidBy, showOf, TWO } from './test-desk';

/**
 * Shows which commands can be taken back, so a test can also prove that playing has left no entry.
 */
const undoLabels = (app: ReturnType<typeof createDesk>) => app.history.getState().undo.map((entry) => entry.label);

test('the transport of a cue list', () => {
  const app = createDesk((show) => Object.assign(show.cueLists[0] ?? {}, { mode: 'timecode' }));
  // The rows run one after another on the same app. GO and jump warn while the fader is at 0%;
  // once it stands at 40, the next GO has nothing to add. That GO also goes to index 0, not on
  // from 1 to 2, because Next was set to the first cue.
  const steps: [() => void, string, Partial<CueList>][] = [
    [() => onGoCueList(app, 'list'), 'Cue list Go. Playback 1 is at 0%', { active: true, currentStepIndex: 0 }],
    [() => jumpCueList(app, 'list', 'step-3'), 'Jumped cue list. Playback 1 is at 0%', { currentStepIndex: 2 }],
    [() => onBackCueList(app, 'list'), 'Cue list Back', { currentStepIndex: 1 }],
    [() => setCueListNextCue(app, 'list', 'step-1'), 'Next cue set to 1 Cue 1', { nextStepIndex: 0 }],
    [() => setPlaybackRuntimeLevel(app, ONE, 'fader', 40), 'Next cue set to 1 Cue 1', {}],
    [() => goCueListByNumber(app, 1), 'Cue list Go', { currentStepIndex: 0 }],
    [() => pauseCueList(app, 'list'), 'Cue list paused', { paused: true, timecodeRunning: false }],
    [() => resumeCueList(app, 'list'), 'Cue list resumed', { paused: false, timecodeRunning: true }],
    [() => setCueListNextCue(app, 'list', 'gone'), 'Cue target not found', { nextStepIndex: undefined }],
    [() => goCueListByNumber(app, 9), 'Cue list 9 not found', { currentStepIndex: 0 }],
  ];
  for (const [act, status, fields] of steps) {
    app.clock.advance(600);
    act();
    expect(saidBy(app)).toBe(status);
    expect(listOf(app)).toMatchObject(fields);
  }
  // All that plays is not to be taken back.
  expect(undoLabels(app)).toEqual(['Set cue-list next cue']);
});

test('a release takes down every fader that holds the list', () => {
  // The list is now on two handles, and a release through the list has to reach both.
  const app = createDesk((show) => holdOn(show, TWO, { assignedType: 'cue-list', assignedId: 'list' }));
  movePlaybackFader(app, ONE, 100);
  movePlaybackFader(app, TWO, 50);
  app.clock.advance(200);
  releaseCueList(app, 'list');
  expect(listOf(app)).toMatchObject({ active: false, releaseState: { behaviour: 'timed' } });
  for (const id of [ONE, TWO]) {
    // The level stands in the show and in the playback state. Both must be 0, or a fader would
    // seem to hold a list that is off.
    expect(playbackOf(app, id)).toMatchObject({ level: 0, flashLevel: 0, active: false });
    expect(levelsOf(app, id)).toEqual({ fader: 0, flash: 0 });
  }
});

test('whoever takes a list in hand takes it off its show cue', () => {
  const app = createDesk((show) => {
    const songs = [{ id: 'song', name: 'Overture', cueListId: 'list', masterStartTime: 0 }];
    const showCue = normaliseShowCue({ id: 'tour', songs }, 0);
    show.showCues = [showCue];
    startShowCue(show, showCue, Date.UTC(2024, 0, 1, 20));
  });
  // The show cue runs for 3 s before the GO takes its list, so it stops with its position at 3.
  app.clock.advance(3000);
  onGoCueList(app, 'list');
  expect(showOf(app).showCues[0]).toMatchObject({ running: false, playbackMode: 'manual', position: 3 });
  const commands: [Parameters<typeof runShowCueCommand>[2], string][] = [
    ['go-song', 'Manual Song: Overture'],
    ['jump-song', 'Prepared Overture'],
    ['stop', 'Show Cue stop'],
  ];
  for (const [command, status] of commands) {
    runShowCueCommand(app, 'tour', command, 'song');
    expect(saidBy(app)).toBe(status);
  }
  expect(app.playback.getState().selectedCueListId).toBe('list');
  // With external timecode the same jump can only prepare the song, as its start hangs on a signal
  // from outside.
  editShow(app, ({ showCues }) => Object.assign(showCues[0] ?? {}, { timecodeSource: 'ltc' }));
  runShowCueCommand(app, 'tour', 'jump-song', 'song');
  expect(saidBy(app)).toBe('Prepared Overture; waiting for external timecode');
});

test('a show cue is made, edited and deleted; its cue lists stay', () => {
  const app = createDesk(({ cueLists }) => Object.assign(cueLists[0]?.steps[0] ?? {}, { timecodeStart: 0 }));
  const id = createShowCue(app);
  const songs = [{ id: 'song', name: '', cueListId: '', masterStartTime: 0, enabled: true, notes: '' }];
  updateShowCue(app, id, { songs });
  // The song has no name of its own, so it ends up with the name of the list it is given.
  updateShowCue(app, id, { songs: songs.map((song) => ({ ...song, cueListId: 'list' })) });
  expect(showOf(app).showCues).toMatchObject([
    { id, name: 'Show Cue 1', running: false, songs: [{ name: 'Cue List 1' }] },
  ]);
  expect(listOf(app)?.active).toBe(false);
  runShowCueCommand(app, id, 'run');
  app.clock.advance(1000);
  // An edit pauses a running show cue, but its list stays active on stage.
  updateShowCue(app, id, { name: 'Tour' });
  expect(showOf(app).showCues).toMatchObject([{ name: 'Tour', running: false }]);
  expect(listOf(app)).toMatchObject({ active: true, showCuePlayback: { running: false } });
  expect(saidBy(app)).toBe('Show Cue pause');
  // It would go on where its clock is by now.
  undoShow(app);
  expect(showOf(app).showCues).toMatchObject([{ name: 'Show Cue 1', running: false }]);
  openCueList(app, 'list');
  deleteShowCue(app, id);
  // The list loses its tie to the show cue and stays selected, so it can be played by hand at
  // once.
  expect([showOf(app).showCues, listOf(app)?.showCuePlayback]).toEqual([[], undefined]);
  expect(app.playback.getState().selectedCueListId).toBe('list');
});

// A cue moved down lands behind its target, one moved up lands before it: 1 onto 3 gives 2, 3, 1,
// and 3 onto 1 gives 3, 1, 2.
test.each([
  ['step-1', 'step-3', ['step-2', 'step-3', 'step-1']],
  ['step-3', 'step-1', ['step-3', 'step-1', 'step-2']],
])('%s moved onto %s: the list goes on with the same cues', (source, target, order) => {
  const app = createDesk((show) => {
    // Indexes 0, 1 and 2 stand for the present cue, the next one and the one being released, so
    // each of the three places is watched by one field.
    const releaseState = { behaviour: 'preserve', stepIndex: 2, startedAt: 0, duration: 0 };
    Object.assign(show.cueLists[0] ?? {}, { currentStepIndex: 0, nextStepIndex: 1, releaseState });
  });
  app.modes.setState({ globalMode: 'move' });
  moveCueListStep(app, 'list', source, target);
  const list = listOf(app);
  const idAt = (index = -1) => list?.steps[index]?.id;
  expect(list?.steps.map(({ id }) => id)).toEqual(order);
  // The indexes are turned back into ids, as it is the cues that must stay the same. With step-1
  // moved to the end, the indexes 0, 1, 2 have to become 2, 0, 1.
  expect([list?.currentStepIndex, list?.nextStepIndex, list?.releaseState?.stepIndex].map(idAt)).toEqual([
    ...['step-1', 'step-2', 'step-3'],
  ]);
  expect([saidBy(app), app.modes.getState().globalMode]).toEqual(['Moved cue', 'none']);
  moveCueListStep(app, 'list', source, 'gone');
  expect(saidBy(app)).toBe('Cue target not found');
});

test('a cue that is moved, deleted or tracked otherwise tells how many lamps change with it in the cue on stage', () => {
  const look = (...levels: [string, number][]) => ({
    values: Object.fromEntries(levels.map(([id, value]) => [id, { dimmer: { value } }])),
  });
  const app = createDesk((show) => {
    // The first cue lights lamps 1 and 2 at 70, the second takes them to 0, and the third, which
    // is on stage, sets only lamp 3. So the order of the first two decides what tracks into it.
    const cues = [look(['1', 70], ['2', 70]), look(['1', 0], ['2', 0]), look(['3', 50])];
    const steps = cues.map((cue, place) => makeStep(place + 1, {}, cue as Partial<Cue>));
    Object.assign(show.cueLists[0] ?? {}, { steps, active: true, currentStepIndex: 2 });
  });
  const move = () => moveCueListStep(app, 'list', 'step-1', 'step-2');
  // Lamps 1 and 2 now track into the third cue at 70 instead of 0. The fader is still down, so no
  // lamps are mentioned.
  move();
  expect(saidBy(app)).toBe('Moved cue');
  setPlaybackFader(app, ONE, 100);
  // The same call moves the cue back, as step-1 now stands behind step-2. The two lamps fall from
  // 70 to 0, this time with the fader up.
  move();
  expect(saidBy(app)).toBe('Moved cue. 2 lamps on stage change with it');
  // Without the cue that took them to 0, the lamps are at 70 again in the cue on stage.
  markForDelete(app, 'cue-list-step', ['list:step-2']);
  deleteMarkedItems(app, true);
  expect(saidBy(app)).toBe('Deleted or cleared 1 item(s). 2 lamps on stage change with it');
  // Block keeps the 70 of the first cue out of the third, State lets it in again, and Cue Only on
  // the first cue stops it from tracking on.
  const edits = [
    ['step-3', 'block', 'Tracking of cue 3: Block. 2 lamps of earlier cues are dark in it'],
    ['step-3', 'state', 'Tracking of cue 3: State. 2 lamps of earlier cues are lit in it'],
    ['step-1', 'cue-only', 'Tracking of cue 1: Cue Only. 2 lamps on stage change with it'],
  ] as const;
  for (const [step, trackingMode, said] of edits) {
    updateCueListStep(app, 'list', step, { trackingMode });
    expect(saidBy(app)).toBe(said);
  }
  // The first cue no longer tracks, so the third has only its own lamp 3 left to change.
  const draft = { ...draftCue(listOf(app)?.steps[1] as CueListStep), release: true };
  saveCueDraft(app, 'list', 'step-3', draft);
  expect(saidBy(app)).toBe('Updated cue 3. 1 lamp on stage changes with it');
});

test('a cancelled batch of moves brings cues and pages back into their order', () => {
  const app = createDesk((show) => Object.assign(show.cueLists[0] ?? {}, { currentStepIndex: 1 }));
  const order = () => [
    listOf(app)?.steps.map(({ id }) => id),
    listOf(app)?.currentStepIndex,
    showOf(app).playbackPages.map(({ number }) => number),
  ];
  const before = order();
  toggleGlobalMode(app, 'move');
  // Without the latch, one move ends the mode, and there would be no batch to cancel.
  toggleModeLatch(app);
  moveCueListStep(app, 'list', 'step-1', 'step-3');
  movePlaybackPage(app, 'page-3', 'page-1', 'before');
  // The present cue is still step-2, now at index 0. The pages keep their places in the array and
  // get new numbers: page 3 becomes 1, and the other two become 2 and 3.
  expect([order(), app.modes.getState().moveCount]).toEqual([[['step-2', 'step-3', 'step-1'], 0, [2, 3, 1]], 2]);
  cancelGlobalMode(app);
  expect(order()).toEqual(before);
});

test('a recording into a cue waits for the answer, and tells when the cue is gone', () => {
  const app = createDesk();
  // The programmer is empty, so the recording ends here and asks nothing.
  recordIntoCueListStep(app, 'list', 'step-2');
  expect(saidBy(app)).toContain('No values match the channel record mode');
  editProgrammer(app, ({ values }) => {
    values.lamp = { dimmer: { value: 40, source: 'manual', updatedAt: 0 } };
  });
  // The cue has values in its place already, so this only opens the question. The show changes
  // once it is answered.
  recordIntoCueListStep(app, 'list', 'step-2');
  expect(app.dialogs.getState().recordConflict).toMatchObject({ targetName: 'Cue 2 Cue 2' });
  // Takes the list's current step and a level above 0: at 50 the first cue is on stage and the
  // second is not, and at 0 neither is the first.
  const isOnStage = (targetId: string) =>
    isCueOnStage(showOf(app), app.playback.getState().levels, { kind: 'cue-list-step', targetId });
  setPlaybackFader(app, ONE, 50);
  expect(['step-1', 'step-2'].map(isOnStage)).toEqual([true, false]);
  setPlaybackFader(app, ONE, 0);
  expect(isOnStage('step-1')).toBe(false);
  resolveRecordConflict(app, 'replace');
  const cue = listOf(app)?.steps[1]?.cue;
  expect(cue).toMatchObject({ number: 2, values: { lamp: { dimmer: { value: 40 } } } });
  // Compares by identity: list and show must hold the same record, not two equal ones.
  expect(showOf(app).cues).toContain(cue);
  expect(saidBy(app)).toBe('Replaced Cue 2 Cue 2');
  recordIntoCueListStep(app, 'list', 'step-2');
  // The list goes away while the question is open, so the answer has to look for its target again.
  editShow(app, ({ cueLists }) => cueLists.splice(0));
  resolveRecordConflict(app, 'merge');
  expect(saidBy(app)).toBe('Cue target not found');
});

test('says what a setting of a cue does, and that a GO has found no further cue', () => {
  // Takes the list off its handle, so a GO does not add that the playback is at 0%.
  const app = createDesk((show) => holdOn(show, ONE, { assignedId: undefined }));
  // The follow mode of a step says how the cue after it starts, which is why the answer speaks of
  // cue 3.
  updateCueListStep(app, 'list', 'step-2', { followMode: 'after-previous' });
  expect(saidBy(app)).toBe('Cue 3 starts by itself after cue 2');
  updateCueListStep(app, 'list', 'step-2', { followMode: 'with-previous' });
  expect(saidBy(app)).toBe('Cue 3 starts with cue 2');
  updateCueListStep(app, 'list', 'step-2', { followMode: 'wait-for-go' });
  expect(saidBy(app)).toBe('Cue 3 waits for GO');
  updateCueListStep(app, 'list', 'step-2', { trackingMode: 'cue-only' });
  expect(saidBy(app)).toBe('Tracking of cue 2: Cue Only');
  updateCueListStep(app, 'list', 'step-2', { mark: true });
  expect(saidBy(app)).toBe('Marked cue 2 Cue 2: its dark lamps get ready in the cue before');
  updateCueListStep(app, 'list', 'step-2', { mark: false });
  expect(saidBy(app)).toBe('Took the mark off cue 2 Cue 2');
  const cue = listOf(app)?.steps[1]?.cue as Cue;
  // Both delays are 1 s, so one number says it. With 2 s and 1 s below, the lights that go out
  // have to be told apart.
  updateCueListStep(app, 'list', 'step-2', { delayTime: 1, cue: { ...cue, delayOut: 1 } });
  expect(saidBy(app)).toBe('Cue 2 waits 1 s');
  updateCueListStep(app, 'list', 'step-2', { delayTime: 2, cue: { ...cue, delayOut: 1 } });
  expect(saidBy(app)).toBe("Cue 2 waits 2 s, lights that go out 1 s: their Delay out is in the cue's editor");
  // Three cues take three GOs. The fourth finds none behind the last and says how to choose one.
  const said = [1, 2, 3, 4].map(() => {
    onGoCueList(app, 'list');
    return saidBy(app);
  });
  const none = 'No cue follows 3 Cue 3: tap an empty part of a cue row to set Next';
  expect(said).toEqual(['Cue list Go', 'Cue list Go', 'Cue list Go', `Cue list Go. ${none}`]);
});

test('an edited cue is the same in the list and among the cues of the show', () => {
  const app = createDesk();
  const cue = listOf(app)?.steps[0]?.cue;
  if (!cue) throw new Error('The list has no cue.');
  updateCueListStep(app, 'list', 'step-1', { label: 'Storm', cue: { ...cue, name: 'Storm' } });
  expect(showOf(app).cues).toContain(listOf(app)?.steps[0]?.cue);
  // The edit has put a new record in place and left the old one as it was, which undo and
  // comparisons with the show before lean on.
  expect(cue.name).toBe('Cue 1');
  // A start time makes the second cue follow timecode. The first gets only an end and still waits
  // for GO.
  updateAudioTimelineCues(app, 'list', [
    { stepId: 'step-1', fields: { timecodeEnd: 4 } },
    { stepId: 'step-2', fields: { timecodeStart: 4 } },
  ]);
  expect(listOf(app)?.steps.map((step) => step.followMode)).toEqual(['wait-for-go', 'timecode', 'wait-for-go']);
  expect(createEmptyCueList(app)).toBe(showOf(app).cueLists[1]?.id);
  expect(saidBy(app)).toBe('Created cue list 2');
  // Number 2 belongs to the list just created, so the edit is refused and the first list stays
  // number 1.
  updateCueList(app, 'list', { number: 2 }, 'Edit cue list 1');
  expect([listOf(app)?.number, saidBy(app)]).toEqual([1, 'Cue list ID 2 is already used']);
  const [, made] = showOf(app).cueLists;
  // The list still has the name it was made with, and that name follows the number.
  updateCueList(app, made?.id ?? '', { number: 7 }, 'Edit cue list 2');
  expect(showOf(app).cueLists[1]).toMatchObject({ number: 7, name: 'Cue List 7' });
  // A handle that bears the list's name bears the new one; one with a name of its own keeps it.
  editShow(app, (show) => {
    holdOn(show, ONE, { label: listOf(app)?.name });
    holdOn(show, TWO, { assignedType: 'cue-list', assignedId: 'list', label: 'Act 1' });
  });
  updateCueList(app, 'list', { name: 'Musical' }, 'Edit cue list 1');
  expect([ONE, TWO].map((id) => playbackOf(app, id)?.label)).toEqual(['Musical', 'Act 1']);
});

test('the clock of a list runs from where it stands, with the cue that it has reached', () => {
  const app = createDesk((show) => {
    const steps = [0, 30, 90].map((timecodeStart) => ({ followMode: 'timecode' as const, timecodeStart }));
    show.cueLists = [makeList(steps, { id: 'list', mode: 'timecode' })];
  });
  // The cues start at 0, 30 and 90 s. At 60 s the second is the last one reached, so the list has
  // to begin with index 1.
  setCueListTimecode(app, 'list', 60);
  toggleCueListTimecode(app, 'list');
  expect(listOf(app)).toMatchObject({ active: true, currentStepIndex: 1, timecodeRunning: true });
  // Five seconds on from 60 make the pause at 65.
  app.clock.advance(5000);
  toggleCueListTimecode(app, 'list');
  expect(listOf(app)).toMatchObject({ timecodePausedAt: 65, timecodeRunning: false });

  // Set back while it runs, it runs on.
  toggleCueListTimecode(app, 'list');
  // The position must count from the moment of the change, not from the earlier start: 2 s later
  // it is 2.
  setCueListTimecode(app, 'list', 0);
  app.clock.advance(2000);
  expect(cueListTimecodePosition(listOf(app) as CueList, app.clock.now())).toBe(2);
});

test('a cue gets no number that another one of its list has, and keeps one that was there twice', () => {
  const app = createDesk();
  const numbers = () => listOf(app)?.steps.map(({ cue }) => cue.number);
  const edit = (place: number, fields: Partial<Cue>) => {
    const step = listOf(app)?.steps[place] as CueListStep;
    // Sends the whole cue, as the editor would, so a number that was not touched comes along with
    // each edit.
    updateCueListStep(app, 'list', step.id, { cue: { ...step.cue, ...fields } });
  };
  // The third cue already has number 3, so the edit is refused and the numbers stay 1, 2, 3. The
  // answer offers 2.1, which fits between cues 2 and 3.
  edit(1, { number: 3 });
  expect([saidBy(app), numbers()]).toEqual(['Cue number 3 is already used by “Cue 3”. 2.1 is free', [1, 2, 3]]);
  edit(1, { number: 2.1 });
  expect([saidBy(app), numbers()]).toEqual(['Cue 2 is now cue 2.1', [1, 2.1, 3]]);
  // Writes the double number straight into the show, past the check in the command.
  editShow(app, ({ cueLists: [cueList] }) => Object.assign(cueList?.steps[1]?.cue ?? {}, { number: 3 }));
  // The edit leaves the number alone, so the double must not block it: the fade is stored and the
  // 3 stays.
  edit(2, { fadeOut: 4 });
  expect(listOf(app)?.steps[2]?.cue).toMatchObject({ number: 3, fadeOut: 4 });
});

test('saving a cue is one step back, and its record stands in both places', () => {
  const app = createDesk();
  const step = listOf(app)?.steps[0] as CueListStep;
  // One dimmer row at 40 for a single fixture, which the draft turns into a cue value when it is
  // saved.
  const rows = addValues([], ['spot'], 'dimmer', 40);
  saveCueDraft(app, 'list', step.id, { ...draftCue(step), name: 'Rain', rows });
  expect(undoLabels(app)).toEqual(['Edit cue-list cue']);
  const stored = listOf(app)?.steps[0]?.cue;
  expect(stored).toMatchObject({ name: 'Rain', values: { spot: { dimmer: { value: 40 } } } });
  // The cue is found by its id in the show and must be the very record that the list holds, or a
  // later edit would reach only one of them.
  expect(showOf(app).cues.find(({ id }) => id === step.cue.id)).toBe(stored);
});

test.each([
  ['ltc', 'Cue List 1 started. Cue 1 is on until timecode reaches a cue'],
  ['internal', 'Cue List 1 started'],
] as const)('a fader that brings in a cue before its time on %s timecode says so', (timecodeSource, said) => {
  // The first cue is due at 1 s, so the fader brings it in too early. An internal clock gets there
  // by itself, but an external one may not be running yet, so only then is the user told.
  const app = createDesk(({ cueLists: [cueList] }) => {
    Object.assign(cueList ?? {}, { mode: 'timecode', timecodeSource });
    Object.assign(cueList?.steps[0] ?? {}, { followMode: 'timecode', timecodeStart: 1 });
  });
  movePlaybackFader(app, ONE, 100);
  expect(saidBy(app)).toBe(said);
});
