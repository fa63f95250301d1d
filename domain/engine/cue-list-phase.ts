import { activeCueListState, type CueListStepState, clockJitter, currentStepIndex } from '../cues/cue-timing';
import type { CueList } from '../records/cues';
import type { CueListFade } from './records';
import { isOnReleaseCue, isReleasing, releaseElapsedMs } from './release';
import { tracksAlike } from './tracking';

/** What a cue list does at a moment: it plays a step, is on its way out, or gives nothing. */
export interface CueListPhase {
  phase: string;
  startedAt: number;
  /** Milliseconds that a step or a release has lasted. */
  elapsedMs?: number;
  /** While the list plays a step. */
  state?: CueListStepState;
}

/** What is known of a list from its last picture. */
type LastFade = Pick<CueListFade<unknown>, 'phase' | 'began'>;

export function phaseOf(cueList: CueList, time: number, fade?: LastFade): CueListPhase {
  const state = activeCueListState(cueList, time);
  if (state) {
    const { step, elapsedMs } = state;
    return { phase: stepPhase(step.id), startedAt: cueList.stepStartedAt ?? 0, elapsedMs, state };
  }
  const released = releasedList(cueList, time, fade);
  if (!released) return { phase: 'idle', startedAt: 0 };
  const phase = isOnReleaseCue(released, time) ? `release ${currentStepIndex(released)}` : 'release';
  const startedAt = released.releaseState?.startedAt ?? 0;
  return { phase, startedAt, elapsedMs: releaseElapsedMs(released, startedAt, time) };
}

/** A list in its release. A GO ends that only when it brings a cue: a song may have to reach its first one. */
export function releasedList(cueList: CueList, time: number, fade: LastFade | undefined): CueList | undefined {
  if (isReleasing(cueList)) return cueList;
  if (!fade || !isRelease(fade.phase) || !cueList.active) return undefined;
  return activeCueListState(cueList, time) ? undefined : fade.began;
}

const stepPhase = (id: string) => `step ${id}`;

export const isRelease = (phase: string) => phase.startsWith('release');

/** The place of the step that a list played in this phase; -1 where that was none, or is gone. */
export const phaseStepIndex = ({ steps }: CueList, phase: string) =>
  steps.findIndex(({ id }) => phase === stepPhase(id));

/** Whether a list has gone to another step or into a release since its last fade began, or its step is rearranged. */
export function begins(
  cueList: CueList,
  { phase, startedAt, state }: CueListPhase,
  { last, ...fade }: Pick<CueListFade<unknown>, 'phase' | 'startedAt' | 'last'>,
): boolean {
  const shift = Math.abs(startedAt - fade.startedAt);
  const isOnClock = followsClock(cueList);
  // However the clock is moved within a step, that has begun only once.
  const isAgain = !(isOnClock && state) && !cueList.showCuePlayback && shift > (isOnClock ? clockJitter : 0);
  return phase !== fade.phase || isAgain || (state !== undefined && isRearranged(state, last));
}

/** Whether a list stands on its step as before, and somebody has changed which ones come before that, or how they track. */
export function isRearranged({ cueList, step, stepIndex }: CueListStepState, last?: CueListStepState): boolean {
  if (!last || step.id !== last.step.id || cueList.steps === last.cueList.steps) return false;
  const { steps } = last.cueList;
  return (
    stepIndex !== last.stepIndex ||
    cueList.steps.slice(0, stepIndex + 1).some((each, place) => {
      const before = steps[place];
      return each.id !== before?.id || !tracksAlike(each, before, place === stepIndex);
    })
  );
}

export const followsClock = ({ mode, manualTimecodeStep }: CueList) => mode === 'timecode' && !manualTimecodeStep;
