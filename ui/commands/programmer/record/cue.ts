/*
 * Takes the present look, with its values, running effects and pixel layers, and stores it as a
 * cue. Each command that records starts with createRecordedCue and stops there when it returns
 * nothing. A target that is in use is asked about before the show changes; otherwise updateShow
 * writes the cue and its place as one change. What is said afterwards is read from the changed
 * show, and ending the record mode comes last. Handles refer to a cue by its id, while steps hold
 * the cue itself, so recording over one has to reach both.
 */
import { placeInSong } from '../../../../domain/cues/clock';
import { createCueFromProgrammer, createCueList, createCueListStep } from '../../../../domain/cues/factories';
import { firstFreeCueNumber, suggestInsertCueNumber } from '../../../../domain/cues/numbers';
import { mergeCueRecording } from '../../../../domain/cues/recording';
import { insertCueListStep } from '../../../../domain/cues/steps';
import { snapshotRunningEffects } from '../../../../domain/effects/snapshots';
import { stopAbandonedCueLists } from '../../../../domain/playback/abandoned-lists';
import { executorPlayback, upsertExecutor } from '../../../../domain/playback/executors';
import { emptyHandle } from '../../../../domain/playback/handles';
import { givesLightAlone } from '../../../../domain/playback/list-handles';
import type { Cue, CueList, RecordMode } from '../../../../domain/records/cues';
import type { Playback } from '../../../../domain/records/playback';
import type { Show } from '../../../../domain/records/show';
import { byId } from '../../../../domain/show/show-index';
import { createPlaybackHandle } from '../../../../domain/show-file/defaults';
import type { App } from '../../../app/app';
import { ask } from '../../../app/ask';
import { latestOutput } from '../../../app/output/latest-output';
import { updateShow } from '../../../app/show-changes';
import { endRecordMode } from '../../modes/global-modes';
import { askRecordOver, cancelRecording } from '../../modes/record-conflict';
import { pauseAudioOfStoppedLists } from '../../playback/audio';
import { takeStoredLevels } from '../../playback/levels';
import { cueValuesToRecord, pixelMapperSnapshot, type RecordedOver, showsPixelMap } from './contents';
import { noteCueOnHandle, noteDarkLamps, noteStep } from './notes';

// The look that the programmer makes becomes a cue: on a playback handle, on an executor, or as a step of a cue list.

const firstSteps: Record<RecordMode, string> = {
  channel: 'set a level or a colour first',
  fixture: 'select lamps first',
  stage: 'light a lamp first',
};

function firstStep(app: App): string {
  const { recordMode } = app.modes.getState();
  const isHandEmpty = Object.keys(app.programmer.getState().live.values).length === 0;
  // A target without a dimmer entry counts as 0, so colour alone doesn't make the stage lit.
  const isStageLit = Object.values(latestOutput(app).activeSources).some(({ dimmer = 0 }) => dimmer > 0);
  // Whoever records with an empty hand may want what a cue has lit.
  const mayCopy = recordMode === 'channel' && isHandEmpty && isStageLit;
  return mayCopy ? 'set a level, or record in Stage mode to copy the look' : firstSteps[recordMode];
}

/** The present look as a cue; nothing, and a word about it, when there is none. */
export function createRecordedCue(app: App, number: number, over?: RecordedOver): Cue | undefined {
  const { show } = app.show.getState();
  const { recordMode } = app.modes.getState();
  const hasPixels = showsPixelMap(app);
  const effects = snapshotRunningEffects(show.effects);
  // `over` lets the collection know what the cue that is being replaced gives to the stage itself.
  const values = cueValuesToRecord(app, over);
  // One of the three is enough: a cue may hold only running effects or only pixels.
  if (Object.keys(values).length === 0 && effects.length === 0 && !hasPixels) {
    const dark = noteDarkLamps(app, values);
    app.status.say(`No values match the ${recordMode} record mode${dark}: ${firstStep(app)}`);
    return undefined;
  }
  const pixels = hasPixels ? pixelMapperSnapshot(show) : undefined;
  const programmer = app.programmer.getState().live;
  return createCueFromProgrammer(programmer, number, undefined, effects, pixels, recordMode, values);
}

/**
 * Cues inside steps count as well as those of the show, so a number that is used in a list isn't
 * given to a new cue on a handle.
 */
function nextFreeCueNumber({ cues, cueLists }: Show): number {
  return firstFreeCueNumber(
    [...cues, ...cueLists.flatMap((list) => list.steps.map((step) => step.cue))].map((cue) => cue.number),
  );
}

/**
 * Onto a handle. One that holds a cue asks first, and so does one whose list would take the light of the stage along;
 * anything else makes room. `note` goes behind what is said then.
 */
export function recordCueToPlayback(app: App, playbackId: string, number?: number, note = ''): void {
  const { show } = app.show.getState();
  const playback = show.playbacks.find(({ id }) => id === playbackId);
  const over = { kind: 'playback', targetId: playbackId } as const;
  // The look is taken before any question is asked, so a later answer stores what was there when
  // recording began, not what is on stage by then.
  const cue = playback && createRecordedCue(app, number ?? nextFreeCueNumber(show), over);
  if (!cue) return;
  // A handle whose cue is no longer in the show doesn't count as holding one, and is recorded to
  // without this question.
  if (playback.assignedType === 'cue' && show.cues.some(({ id }) => id === playback.assignedId)) {
    const resolve = (choice: 'merge' | 'replace') => recordOverPlayback(app, playbackId, cue, choice);
    const note = () => noteCueOnHandle(app, playbackId);
    askRecordOver(app, { ...over, targetName: playback.label, resolve, note });
  } else if (givesLightAlone(show, app.playback.getState().levels, playback)) {
    void askToStopList(app, playback).then((yes) =>
      yes ? storeOnHandle(app, playbackId, cue, note) : cancelRecording(app),
    );
  } else storeOnHandle(app, playbackId, cue, note);
}

function askToStopList(app: App, { label }: Playback): Promise<boolean> {
  return ask(app, {
    title: `Record over ${label}?`,
    text: 'Its cue list is on stage and will stop.',
    action: 'Replace',
    isDangerous: true,
  });
}

function storeOnHandle(app: App, playbackId: string, cue: Cue, note: string): void {
  const { show } = app.show.getState();
  updateShow(
    app,
    (draft) => {
      draft.cues.push(cue);
      const handle = draft.playbacks.find(({ id }) => id === playbackId);
      if (handle) holdCue(handle, cue);
      // Has to follow holdCue: a list is abandoned only once the handle has let go of it, which
      // shows by comparison with the playbacks from before the change.
      stopAbandonedCueLists(draft, show.playbacks, app.clock.now());
    },
    `Record Cue ${cue.number} to playback`,
  );
  pauseAudioOfStoppedLists(app, show);
  takeStoredLevels(app, [playbackId]);
  // The note looks up the handle and its cue in the show, so it can only be made after the update.
  app.status.say(`Recorded Cue ${cue.number} to playback${note}${noteCueOnHandle(app, playbackId)}`);
  endRecordMode(app);
}

/** Whatever else the handle played is gone. */
function holdCue(handle: Playback, { id, legend, colour }: Cue): void {
  // Emptying comes first; the other way round it would wipe out the new assignment.
  emptyHandle(handle);
  Object.assign(handle, { assignedType: 'cue', assignedId: id, label: legend, colour, activatedAt: 0 });
}

/** False when the handle no longer holds a cue. */
function recordOverPlayback(app: App, playbackId: string, recorded: Cue, choice: 'merge' | 'replace'): boolean {
  // Looks everything up afresh, because the handle may have been emptied or given something else
  // while the question was open.
  const { show: before } = app.show.getState();
  const { cues, playbacks } = before;
  const playback = playbacks.find(({ id }) => id === playbackId);
  const existing = playback?.assignedType === 'cue' ? cues.find(({ id }) => id === playback.assignedId) : undefined;
  if (!existing) return false;
  const cue = mergeCueRecording(before, existing, recorded, choice);
  updateShow(
    app,
    (show) => {
      // `existing` was found in this same array, so the index is never -1 and the cue keeps its
      // place.
      show.cues[cues.indexOf(existing)] = cue;
      // It may stand in cue lists as well, and is the same cue there.
      for (const { steps } of show.cueLists) {
        for (const step of steps) if (step.cue.id === cue.id) step.cue = cue;
      }
    },
    `Record over ${playback?.label}`,
  );
  return true;
}

/** Always a new cue, onto a free handle of the page that is open, which the executor then fires. What it fired stays. */
export function recordCueToExecutor(app: App, executorNumber: number): void {
  const { show } = app.show.getState();
  const { activePageId } = app.playback.getState();
  const cue = createRecordedCue(app, nextFreeCueNumber(show));
  if (!cue) return;
  const executor = show.executors.find(({ number }) => number === executorNumber);
  const before = executorPlayback(show, executor);
  const stays = before ? `. ${before.label} stays on playback ${before.handleNumber}` : '';
  // filter makes a new array, so sorting it doesn't reorder the playbacks of the show.
  const onPage = show.playbacks
    .filter((playback) => playback.pageId === activePageId)
    .sort((a, b) => a.handleNumber - b.handleNumber);
  const free = onPage.find((playback) => playback.assignedType === 'empty');
  // Without an empty handle the page gets one behind its last: handles 1, 2 and 5 lead to 6, not
  // 3, and a page without handles starts at 1.
  const added = free ? undefined : createPlaybackHandle(activePageId, (onPage.at(-1)?.handleNumber ?? 0) + 1);
  const playbackId = (free ?? added)?.id ?? '';
  updateShow(
    app,
    (draft) => {
      draft.cues.push(cue);
      // A new handle must be in the draft before the lookup below, or the cue would find no handle
      // to go to.
      if (added) draft.playbacks.push(added);
      const handle = draft.playbacks.find(({ id }) => id === playbackId);
      if (handle) holdCue(handle, cue);
      const fields = { playbackId, name: `Executor ${executorNumber}` };
      upsertExecutor(draft, executorNumber, fields, app.clock.now());
    },
    `Record Cue ${cue.number} to executor ${executorNumber}`,
  );
  takeStoredLevels(app, [playbackId]);
  app.status.say(`Recorded Cue ${cue.number} to executor ${executorNumber}${noteCueOnHandle(app, playbackId)}${stays}`);
  endRecordMode(app);
}

/**
 * When both index and timecode are given, the index decides the place, and the step still gets the
 * timecode.
 */
interface StepPlace {
  /** Of the cue. Without one it gets the next that fits. */
  number?: number;
  /** From 0. */
  index?: number;
  /** Seconds on the clock of the list. */
  timecode?: number;
}

/** As a step of a cue list: at its end, unless a place is given. Without a list it begins a new one. */
export function recordCueToCueList(
  app: App,
  cueListId?: string,
  { number: wanted, index, timecode }: StepPlace = {},
): void {
  const { show } = app.show.getState();
  const cueList = show.cueLists.find(({ id }) => id === cueListId);
  // Stays undefined without a list or a usable place. The step then goes to the end, and the
  // message says Recorded instead of Inserted.
  const place = cueList && insertPlace(cueList, { index, timecode });
  const steps = cueList?.steps ?? [];
  const cue = createRecordedCue(app, wanted ?? suggestInsertCueNumber(steps, place ?? steps.length));
  if (!cue) return;
  const step = createCueListStep(cue);
  // A time before the start becomes 0, so -2 is stored as 0. NaN or an infinite time is ignored
  // here as it is in insertPlace, and the step keeps its usual follow mode.
  if (timecode !== undefined && Number.isFinite(timecode)) {
    Object.assign(step, { timecodeStart: Math.max(0, timecode), followMode: 'timecode' });
  }
  // One above the highest number: lists 1 and 4 lead to 5. The 0 covers a show without lists,
  // where Math.max would otherwise give -Infinity.
  const added = cueList ? undefined : createCueList(Math.max(0, ...show.cueLists.map((list) => list.number)) + 1);
  updateShow(
    app,
    (draft) => {
      if (added) draft.cueLists.push(added);
      const list = draft.cueLists.find(({ id }) => id === (added ?? cueList)?.id);
      if (list) insertCueListStep(list, step, place ?? list.steps.length);
      // The cue stands among the cues of the show as well as in its step, under the same id, by
      // which recordOverPlayback finds both.
      draft.cues.push(cue);
    },
    `Record Cue ${cue.number}`,
  );
  // Read again after the update, because `cueList` is the list from before and doesn't have the
  // new step that noteStep looks for.
  const list = byId(app.show.getState().show.cueLists).get((cueList ?? added)?.id ?? '');
  const verb = place === undefined ? 'Recorded' : 'Inserted';
  app.status.say(`${verb} ${step.label} into ${list?.name || 'cue list'}${noteStep(app, list, step.id)}`);
  endRecordMode(app);
}

function insertPlace(cueList: CueList, { index, timecode }: StepPlace): number | undefined {
  // Keeps the place within the list: with 4 steps, 9 becomes 4 (the end), -1 becomes 0 and 2.7
  // becomes 2.
  if (index !== undefined) return Math.min(cueList.steps.length, Math.max(0, Math.trunc(index)));
  if (timecode === undefined || !Number.isFinite(timecode)) return undefined;
  return placeInSong(cueList, timecode);
}
