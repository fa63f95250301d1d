/*
 * Puts into words what a newly chosen setting of a cue does, with the lamps it affects where
 * tracking is concerned. `describeSetting` picks the sentence from the changed fields. For
 * tracking and release, `noteTracking` adds a second one, found by comparing the show with the one
 * before or by counting lamps under other tracking modes. Nothing here changes the show; the
 * counts work on copies of the cue list.
 */
import { counted, labelFromId } from '../../../domain/core/text';
import { currentStepIndex } from '../../../domain/cues/cue-timing';
import { storedLevel } from '../../../domain/cues/stored-level';
import { cueListStepLabel, nextCueListStepIndex } from '../../../domain/cues/transport';
import { drivenInStep, litTargets } from '../../../domain/engine/effect-outputs';
import { trackedStepValues } from '../../../domain/engine/tracking';
import type { Cue, CueList, CueListStep, TrackingMode } from '../../../domain/records/cues';
import type { Show } from '../../../domain/records/show';
import { baseFixtureId, byId, targetAttribute } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { noteChangedLamps } from './changed-lamps';

// What a setting of a cue does, said in the moment in which somebody chooses it.

/** `before` is the show without it. */
export function describeSetting(
  app: App,
  before: Show,
  cueList: CueList,
  step: CueListStep,
  { cue, delayTime, mark, release, trackingMode, followMode }: Partial<CueListStep>,
): string | undefined {
  const name = cueListStepLabel(step);
  // The first field that matches decides, so a change of several settings is described by one of
  // them only.
  if (followMode) return describeFollow(cueList, step);
  if (trackingMode) {
    return `Tracking of cue ${step.cue.number}: ${labelFromId(trackingMode)}${noteTracking(app, before, cueList.id, step.id)}`;
  }
  // Compared with undefined because false is a choice too: it takes the release off.
  if (release !== undefined) {
    const said = release ? `GO to cue ${name} releases its list` : `Took the release off cue ${name}`;
    return said + noteTracking(app, before, cueList.id, step.id);
  }
  if (mark) return `Marked cue ${name}: its dark lamps get ready in the cue before`;
  if (mark === false) return `Took the mark off cue ${name}`;
  return cue && delayTime !== undefined ? describeDelay(cue, delayTime) : undefined;
}

function describeDelay({ number, delayOut }: Cue, delayIn: number): string {
  const waits = `Cue ${number} waits ${delayIn} s`;
  return delayOut === delayIn
    ? waits
    : `${waits}, lights that go out ${delayOut} s: their Delay out is in the cue's editor`;
}

/** "After Previous" sounds as if it were about the cue itself. */
function describeFollow(cueList: CueList, step: CueListStep): string {
  const { number } = step.cue;
  if (step.followMode === 'timecode') return `Cue ${number} starts by timecode`;
  const place = cueList.steps.indexOf(step);
  // A copy that pretends to stand on this step. A next step that somebody has chosen is cleared,
  // as the sentence is about the cue that follows from here. If that is cue 3 after cue 2,
  // 'with-previous' gives "Cue 3 starts with cue 2".
  const onStep = { ...cueList, active: true, currentStepIndex: place, nextStepIndex: undefined };
  const next = cueList.steps[nextCueListStepIndex(onStep) ?? -1];
  const one = next ? `Cue ${next.cue.number}` : `A cue after ${number}`;
  if (step.followMode === 'wait-for-go') return `${one} waits for GO`;
  return step.followMode === 'with-previous'
    ? `${one} starts with cue ${number}`
    : `${one} starts by itself after cue ${number}`;
}

/** To be put after what is said of a cue that tracks otherwise now: what becomes of the light of earlier ones. */
export function noteTracking(app: App, before: Show, cueListId: string, stepId: string): string {
  const { show } = app.show.getState();
  const cueList = byId(show.cueLists).get(cueListId);
  const place = cueList?.steps.findIndex(({ id }) => id === stepId) ?? -1;
  if (!cueList || place < 0) return '';
  const changed = noteChangedLamps(app, before);
  const earlier = noteEarlierLamps(show, cueList, place);
  const isOnStage = cueList.active && currentStepIndex(cueList) === place;
  // Both notes may be empty, and then the other one is used. For a step on stage the count of
  // earlier lamps goes first, otherwise the lamps that have changed.
  return isOnStage ? earlier || changed : changed || earlier;
}

function noteEarlierLamps(show: Show, cueList: CueList, place: number): string {
  // The cast holds because `noteTracking` has turned away a place below 0.
  const step = cueList.steps[place] as CueListStep;
  const countAs = (trackingMode: TrackingMode) =>
    countLit(show, { ...cueList, steps: cueList.steps.with(place, { ...step, trackingMode }) }, place);
  // The step is counted as it is and as if it tracked by 'state' and by 'block'. With 5 lit under
  // 'state' and 2 now, 3 lamps of earlier cues are dark. With 5 now and under 'state' but 2 under
  // 'block', `dark` is 0 and the 3 that only earlier cues light are reported as lit.
  const lit = countAs(step.trackingMode);
  const dark = countAs('state') - lit;
  const count = dark || lit - countAs('block');
  if (count <= 0) return '';
  return `. ${counted(count, 'lamp')} of earlier cues ${count === 1 ? 'is' : 'are'} ${dark > 0 ? 'dark' : 'lit'} in it`;
}

/** The lamps that have light in a step. */
function countLit(show: Show, cueList: CueList, place: number): number {
  const values = trackedStepValues(cueList, place);
  const isDimmed = (id: string) => [id, baseFixtureId(id)].some((each) => targetAttribute(show, each, 'dimmer'));
  // Without a stored level a lamp with a dimmer counts as dark and one without as fully lit.
  const lit = Object.keys(values).filter((id) => (storedLevel(values, id) ?? (isDimmed(id) ? 0 : 100)) > 0);
  // Lamps that only an effect lights are added. Ids are reduced to their base fixture, so that
  // several parts of one fixture count once.
  return new Set([...lit, ...litTargets(drivenInStep(show, cueList, place, () => true))].map(baseFixtureId)).size;
}
