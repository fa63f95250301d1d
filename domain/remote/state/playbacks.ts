/*
 * Describes groups, playbacks and cue lists with their present levels, cues and clocks. Runtime
 * levels go before those stored in the show, and button drawings are looked up by id among the
 * pictures. A playback that holds a cue list carries a small window on its cues, while
 * `remoteCueLists` gives the lists in full. Steps are memoised, but the audio position is worked
 * out afresh from the desk's time.
 */
import { memoised } from '../../core/identity';
import { ownValue } from '../../core/maps';
import { cueListTimecodePosition } from '../../cues/clock';
import { adjacentCueListSteps, cueListStepLabel, nextCueListStepIndex } from '../../cues/transport';
import { loweredHandle } from '../../playback/list-handles';
import { readLevel } from '../../playback/master-levels';
import { isGroupFullySelected } from '../../programmer/selection';
import type { CueList, CueListStep } from '../../records/cues';
import { byId } from '../../show/show-index';
import type { RemoteAudioTimeline, RemoteCueList, RemoteGroup, RemotePlayback } from '../snapshot';
import type { StateInputs } from './inputs';

export function remoteGroups({ show, pictures }: StateInputs): RemoteGroup[] {
  return show.groups.map((group) => {
    const { id, number, name, fixtureIds, buttonDrawingId = '' } = group;
    const buttonImageUrl = ownValue(pictures, buttonDrawingId);
    return { id, number, name, fixtureIds, buttonImageUrl, selected: isGroupFullySelected(show, group) };
  });
}

/** After all others. */
const NO_PAGE = 999;

export function remotePlaybacks({ show, levels, pictures }: StateInputs): RemotePlayback[] {
  const pages = byId(show.playbackPages);
  const cueLists = byId(show.cueLists);
  const pageNumber = ({ pageId }: { pageId: string }) => pages.get(pageId)?.number ?? NO_PAGE;
  // `toSorted` makes a new array and leaves the show's own order alone. The page decides, and the
  // handle number where the difference is 0: page 1 handle 7 comes before page 2 handle 1.
  const sorted = show.playbacks.toSorted((a, b) => pageNumber(a) - pageNumber(b) || a.handleNumber - b.handleNumber);
  return sorted.map((playback) => {
    const { id, handleNumber, label, colour, assignedType, assignedId = '', pageId, locked } = playback;
    const live = ownValue(levels, id);
    // The higher of fader and flash counts: a fader at 40 with a flash at 100 gives 100, and 40
    // again once the flash is at 0. A live fader at 0 still replaces the stored level.
    const level = Math.max(live?.fader ?? playback.level, live?.flash ?? playback.flashLevel ?? 0);
    const cueList = assignedType === 'cue-list' ? cueLists.get(assignedId) : undefined;
    // A playback counts as active as soon as its level is above 0, even if the show does not mark
    // it so.
    return {
      id,
      handleNumber,
      label,
      colour,
      assignedType,
      pageId,
      locked,
      buttonImageUrl: ownValue(pictures, playback.buttonDrawingId ?? ''),
      hideButtonText: Boolean(playback.buttonDrawingId) && playback.hideButtonText !== false,
      level,
      masterLevel: assignedType === 'master' ? readLevel(show, playback, levels) : undefined,
      active: playback.active || level > 0,
      cueListWindow: cueList && cueListWindow(cueList),
    };
  });
}

function cueListWindow(cueList: CueList): RemotePlayback['cueListWindow'] {
  const { previous, current, next, boundaryBefore } = adjacentCueListSteps(cueList);
  return {
    previousCue: cueListStepLabel(previous),
    currentCue: cueListStepLabel(current),
    nextCue: cueListStepLabel(next),
    boundaryBefore,
    active: cueList.active,
  };
}

export function remoteCueLists({ show, levels, desk }: StateInputs): RemoteCueList[] {
  return show.cueLists.map((cueList) => {
    const { id, number, name, mode, active, paused, timecodeSource, timecodeClockId, steps } = cueList;
    // With no next step the index becomes -1, which reads undefined from the array, so
    // `cueListStepLabel` must accept a missing step.
    return {
      id,
      number,
      name,
      mode: mode ?? 'manual',
      active,
      paused,
      timecodeSource: timecodeSource ?? 'internal',
      timecodeClockId,
      currentCue: currentCue(cueList),
      nextCue: cueListStepLabel(steps[nextCueListStepIndex(cueList) ?? -1]),
      loweredHandle: loweredHandle(show.playbacks, levels, cueList),
      audioTimeline: remoteAudioTimeline(cueList, desk.now),
      steps: remoteSteps(steps),
    };
  });
}

/** Empty while the list does not run. */
export const currentCue = (cueList: CueList | undefined): string =>
  cueList?.active ? cueListStepLabel(cueList.steps[cueList.currentStepIndex]) : '';

/**
 * Memoised on the array of steps, so nothing that changes with time or levels may go in. An empty
 * label gives way to the cue's name.
 */
const remoteSteps = memoised((steps: readonly CueListStep[]) =>
  steps.map(({ id, label, cue }) => ({ id, number: cue.number, name: label || cue.name })),
);

function remoteAudioTimeline(cueList: CueList, now: number): RemoteAudioTimeline | undefined {
  const { asset, settings, analysis } = cueList.audioTimeline ?? {};
  // A timeline without a sound file counts as none. Past this point `asset` is present, though its
  // name and duration may still be missing.
  if (!asset) return undefined;
  return {
    name: asset.name ?? '',
    duration: asset.duration ?? 0,
    currentTime: cueListTimecodePosition(cueList, now),
    running: Boolean(cueList.timecodeRunning),
    muted: Boolean(settings?.muted),
    runWithTimecode: Boolean(settings?.runWithTimecode),
    bpm: analysis?.bpm,
    missing: asset.missing,
  };
}
