// What an operator played by hand along to a song, as cues of its list. They hold no values, but where the playbacks stood.

import { mergeCloseCueTimes, quantiseCueTimes } from '../audio/snap';
import { snapSettingsOf } from '../audio/snap-settings';
import { createId } from '../core/ids';
import { createRecord } from '../core/maps';
import { roundToThousandth } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import { stepTimecodeStart } from '../cues/clock';
import { effectiveValueTiming, resolveTiming } from '../cues/cue-timing';
import { createCueListStep } from '../cues/factories';
import { firstFreeCueNumber } from '../cues/numbers';
import { replaceCueListSteps, storeCue } from '../cues/steps';
import { cueListReleaseTime } from '../cues/transport';
import { longestFade } from '../engine/cue-list-fades';
import { valueTracking } from '../engine/tracking';
import type { Cue, CueList, CueListStep, PlaybackReference } from '../records/cues';
import type { RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { isPlaybackAssigned } from './handles';
import { liveLevels } from './levels';

export interface BuskEvent {
  /** Seconds on the timeline. */
  time: number;
  state: { playbackReferences: PlaybackReference[] };
}

/** Where the playbacks stand. Masters and the list that is recorded are no part of it. */
export function readBuskState(show: Show, levels: RuntimeLevels, cueListId: string): BuskEvent['state'] {
  const playbackReferences: PlaybackReference[] = [];
  for (const playback of show.playbacks) {
    const { id: playbackId, assignedType, assignedId } = playback;
    if (assignedType === 'master' || !isPlaybackAssigned(playback)) continue;
    if (assignedType === 'cue-list' && assignedId === cueListId) continue;
    const { fader, flash } = liveLevels(playback, levels);
    const level = Math.max(fader, flash);
    if (level <= 0) continue;
    const cueList = assignedType === 'cue-list' ? byId(show.cueLists).get(assignedId ?? '') : undefined;
    const cueListStepId = cueList?.steps[cueList.currentStepIndex]?.id;
    playbackReferences.push({ playbackId, level, ...(cueListStepId && { cueListStepId }) });
  }
  return { playbackReferences };
}

/** The events that become cues: runs of quick changes are one, and each stands where the timeline lets it. */
export function tidyBuskEvents(cueList: CueList, events: readonly BuskEvent[]): BuskEvent[] {
  const snapped = quantiseCueTimes(mergeCloseCueTimes(events), snapSettingsOf(cueList));
  const byTime = new Map(snapped.map((event) => [Math.round(event.time * 1000), event]));
  return [...byTime.values()].sort((a, b) => a.time - b.time);
}

/** Puts the cues among the others, in the order of their times. The list follows its own clock from now on. */
export function addBuskCues(show: Show, cueListId: string, events: readonly BuskEvent[]): void {
  const cueList = show.cueLists.find(({ id }) => id === cueListId);
  if (!cueList) return;
  const steps = [...snapshot(cueList.steps)];
  const added = new Set<Cue>();
  for (const { time, state } of events) {
    const cue = createBuskCue(cueList, firstFreeCueNumber(steps.map((step) => step.cue.number)), state);
    steps.push({ ...createCueListStep(cue), timecodeStart: time, followMode: 'timecode' });
    added.add(cue);
  }
  steps.sort((a, b) => (a.timecodeStart ?? 0) - (b.timecodeStart ?? 0) || a.cue.number - b.cue.number);
  letFadesGoOn(steps, added);
  for (const cue of added) storeCue(show, cue);
  replaceCueListSteps(cueList, steps);
  cueList.mode = 'timecode';
  cueList.timecodeSource = 'internal';
  cueList.timecodeClockId = undefined;
}

/**
 * A cue takes over all that its list shows, and has no time itself, so that the faders move at once. Lamps that still fade
 * then get what is left of their time.
 */
function letFadesGoOn(steps: readonly CueListStep[], added: ReadonlySet<Cue>): void {
  let fading: Cue['fixtureTimings'] = createRecord();
  let last: { place: number; start: number } | undefined;
  for (const [place, step] of steps.entries()) {
    const start = stepTimecodeStart(step);
    if (start === undefined) continue;
    if (last) fading = fadesLeft(steps, last.place, Object.keys(fading), start - last.start);
    if (added.has(step.cue)) step.cue.fixtureTimings = fading;
    last = { place, start };
  }
}

/** What a step has not brought to its place after so many seconds. `before` was on its way when it began. */
function fadesLeft(
  steps: readonly CueListStep[],
  place: number,
  before: readonly string[],
  seconds: number,
): Cue['fixtureTimings'] {
  const left: Cue['fixtureTimings'] = createRecord();
  const step = steps[place] as CueListStep;
  const { cue, release, fadeTime } = step;
  const out = release ? resolveTiming(undefined, cueListReleaseTime({ steps }, place - 1) || fadeTime, 0) : undefined;
  if ((out?.fadeOutTime ?? longestFade(step)) <= seconds) return left;
  // What a step doesn't track on fades out.
  const moved = valueTracking(step, true) === 'add' ? [step] : steps.slice(0, place + 1);
  for (const targetId of new Set([...before, ...moved.flatMap((each) => Object.keys(each.cue.values))])) {
    const timing = out ?? effectiveValueTiming(cue, step, targetId, {});
    const { delayTime, delayOutTime, curve } = timing;
    const end = delayTime + timing.fadeTime - seconds;
    const endOut = delayOutTime + timing.fadeOutTime - seconds;
    if (Math.max(end, endOut) <= 0) continue;
    const [delayLeft, delayOutLeft] = [Math.max(0, delayTime - seconds), Math.max(0, delayOutTime - seconds)];
    left[targetId] = {
      delayTime: roundToThousandth(delayLeft),
      fadeTime: roundToThousandth(Math.max(0, end) - delayLeft),
      delayOutTime: roundToThousandth(delayOutLeft),
      fadeOutTime: roundToThousandth(Math.max(0, endOut) - delayOutLeft),
      curve,
    };
  }
  return left;
}

function createBuskCue(cueList: CueList, number: number, { playbackReferences }: BuskEvent['state']): Cue {
  const name = `Cue ${number}`;
  return {
    ...{ id: createId('cue'), number, name, legend: name, colour: '#f6c85f' },
    recordMode: 'stage',
    values: createRecord(),
    fixtureTimings: createRecord(),
    effects: [],
    playbackReferences: playbackReferences.map((reference) => ({ ...reference })),
    ...{ fadeIn: 0, fadeOut: 0, delayIn: 0, delayOut: 0 },
    priority: cueList.priority ?? 'normal',
    faderMode: cueList.faderMode ?? 'normal',
    releaseBehaviour: 'previous',
  };
}
