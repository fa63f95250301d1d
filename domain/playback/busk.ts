// What an operator played by hand along to a song, as cues of its list. They hold no values, but where the playbacks stood.

import { mergeCloseCueTimes, quantiseCueTimes } from '../audio/snap';
import { snapSettingsOf } from '../audio/snap-settings';
import { createId } from '../core/ids';
import { createRecord, groupBy } from '../core/maps';
import { roundToThousandth } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import { placeInSong, stepTimecodeStart } from '../cues/clock';
import { effectiveValueTiming } from '../cues/cue-timing';
import { createCueListStep } from '../cues/factories';
import { suggestCueNumbers } from '../cues/numbers';
import { replaceCueListSteps, storeCue } from '../cues/steps';
import { cueListReleaseTime } from '../cues/transport';
import type { Cue, CueList, CueListStep, PlaybackReference } from '../records/cues';
import type { RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { isPlaybackAssigned } from './handles';
import { liveLevels } from './levels';

/** Seconds: a shorter step may begin and end between two pictures. */
const sameMoment = 0.1;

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

/** Puts the cues among those of the song, by their times. All others stay in their order. The list follows its clock from now on. */
export function addBuskCues(show: Show, cueListId: string, events: readonly BuskEvent[]): void {
  const cueList = show.cueLists.find(({ id }) => id === cueListId);
  if (!cueList) return;
  const steps = [...snapshot(cueList.steps)];
  const added = new Set<Cue>();
  // From the last, so that the places before it still hold.
  for (const [place, run] of [...groupBy(events, ({ time }) => placeInSong(cueList, time))].reverse()) {
    const numbers = suggestCueNumbers(steps, place, run.length);
    const played = run.map(({ time, state }, index): CueListStep => {
      const cue = createBuskCue(cueList, numbers[index] ?? 0, state);
      added.add(cue);
      return { ...createCueListStep(cue), timecodeStart: time, followMode: 'timecode' };
    });
    steps.splice(place, 0, ...played);
  }
  for (const [place, { cue }] of steps.entries()) if (added.has(cue)) cue.fixtureTimings = lampTimings(steps, place);
  for (const cue of added) storeCue(show, cue);
  replaceCueListSteps(cueList, steps);
  cueList.mode = 'timecode';
}

/**
 * A cue has no time itself, so that the faders move at once. Its lamps get what is left of a release before it, and the whole
 * time of a cue in the same moment, which it keeps from playing.
 */
function lampTimings(steps: readonly CueListStep[], place: number): Cue['fixtureTimings'] {
  const timings: Cue['fixtureTimings'] = createRecord();
  const lastPlace = steps.findLastIndex((step, each) => each < place && stepTimecodeStart(step) !== undefined);
  const last = steps[lastPlace];
  if (!last) return timings;
  const gone = (steps[place]?.timecodeStart ?? 0) - (stepTimecodeStart(last) ?? 0);
  const left = (cueListReleaseTime({ steps }, lastPlace - 1) || (last.fadeTime ?? 0)) - gone;
  if (last.release ? left <= 0 : gone > sameMoment) return timings;
  for (const targetId of steps.slice(0, lastPlace + 1).flatMap(({ cue }) => Object.keys(cue.values))) {
    timings[targetId] = last.release
      ? { fadeTime: roundToThousandth(left) }
      : effectiveValueTiming(last.cue, last, targetId, {});
  }
  return timings;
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
