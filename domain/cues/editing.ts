// What the editor of a cue changes: how its step follows the others, its times, and all that it holds.

import { clampTenths, highestItemNumber, isFiniteNumber } from '../core/numbers';
import type { CueList, CueListStep } from '../records/cues';
import { delayInOf, fadeInOf, followTimeIn } from './cue-timing';
import { cueNumberKey, findCueStep, suggestCueNumbers } from './numbers';
import { contentsOfCue, type StoredContents, withContents } from './stored-contents';

type StepField = 'trackingMode' | 'followMode' | 'followTime' | 'waitTime' | 'mark' | 'release';

/** A cue and its step while they are edited. Nothing of it is in the show yet. What is typed and no number is `NaN`. */
export interface CueDraft extends Pick<CueListStep, StepField>, StoredContents {
  name: string;
  /** An empty one counts as 0. */
  number?: number;
  fadeIn: number;
  /** Absent: as long as the fade in. */
  fadeOut?: number;
  delayIn: number;
  delayOut: number;
  timecodeStart: number;
}

const LONGEST_TIME = 3600;
const DAY = 86_400;

export function draftCue(step: CueListStep): CueDraft {
  const { cue, trackingMode, followMode, followTime = 0, waitTime = 0, mark, release } = step;
  const hasFadeOut = isFiniteNumber(cue.fadeOut) && (cue.fadeOut !== 0 || cue.fadeIn !== 0);
  return {
    ...{ trackingMode, followMode, followTime, waitTime, mark, release },
    name: step.label || cue.name,
    number: cue.number,
    fadeIn: fadeInOf(step),
    fadeOut: hasFadeOut ? cue.fadeOut : undefined,
    delayIn: delayInOf(step),
    delayOut: cue.delayOut ?? 0,
    timecodeStart: step.timecodeStart ?? 0,
    ...contentsOfCue(cue),
  };
}

export function withFadeIn(step: CueListStep, fadeIn: number): Pick<CueListStep, 'fadeTime' | 'cue'> {
  const { cue } = step;
  return { fadeTime: fadeIn, cue: { ...cue, fadeIn, fadeOut: followTimeIn(cue.fadeOut, fadeInOf(step), fadeIn) } };
}

export function withDelayIn(step: CueListStep, delayIn: number): Pick<CueListStep, 'delayTime' | 'cue'> {
  const { cue } = step;
  const delayOut = followTimeIn(cue.delayOut ?? 0, delayInOf(step), delayIn);
  return { delayTime: delayIn, cue: { ...cue, delayIn, delayOut } };
}

export interface CueDraftProblem {
  field: 'name' | 'number' | 'fadeOut';
  text: string;
}

/** Why a cue can't get this number, in words for the operator. It may keep its own, which a show can have twice. */
export function findCueNumberProblem(
  cueList: Pick<CueList, 'steps'>,
  stepId: string,
  number: number,
): string | undefined {
  const { steps } = cueList;
  const index = steps.findIndex(({ id }) => id === stepId);
  const own = steps[index]?.cue.number ?? number;
  const other = findCueStep(cueList, number);
  if (!other || cueNumberKey(own) === cueNumberKey(number)) return undefined;
  const [free] = suggestCueNumbers(steps, number > own ? index + 1 : index, 1);
  return `Cue number ${number} is already used by “${other.label || other.cue.name}”. ${free} is free`;
}

/** Why the draft of a step can't be saved, in words for the operator. */
export function findCueDraftProblem(
  { name, number = 0, fadeOut }: CueDraft,
  cueList: Pick<CueList, 'steps'>,
  stepId: string,
): CueDraftProblem | undefined {
  if (!name.trim()) return { field: 'name', text: 'Name cannot be empty' };
  if (!Number.isFinite(number)) return { field: 'number', text: 'Cue number must be a number' };
  if (Math.abs(number) > highestItemNumber) {
    return { field: 'number', text: `Cue number must be at most ${highestItemNumber}` };
  }
  const taken = findCueNumberProblem(cueList, stepId, number);
  if (taken) return { field: 'number', text: taken };
  if (Number.isNaN(fadeOut)) return { field: 'fadeOut', text: 'Fade out must be a number or blank' };
  return undefined;
}

/**
 * What the draft makes of the step. Only one that follows the clock gets a time there: with any other a list on timecode
 * would jump to it.
 */
export function editedStep({ cue }: CueListStep, draft: CueDraft): Partial<CueListStep> & Pick<CueListStep, 'cue'> {
  const { trackingMode, followMode, mark, release, number = 0 } = draft;
  const seconds = (time: number) => clampTenths(time, LONGEST_TIME);
  const name = draft.name.trim();
  const fadeIn = seconds(draft.fadeIn);
  const delayIn = seconds(draft.delayIn);
  return {
    ...{ label: name, trackingMode, followMode, mark, release, fadeTime: fadeIn, delayTime: delayIn },
    followTime: seconds(draft.followTime),
    waitTime: seconds(draft.waitTime),
    ...(followMode === 'timecode' && { timecodeStart: clampTenths(draft.timecodeStart, DAY) }),
    cue: {
      ...withContents(cue, draft),
      ...{ number, name, legend: name, fadeIn, delayIn },
      fadeOut: draft.fadeOut === undefined ? fadeIn : seconds(draft.fadeOut),
      delayOut: seconds(draft.delayOut),
    },
  };
}
