import { isSameData } from '../core/identity';
import {
  activeCueListState,
  type CueListStepState,
  currentStepIndex,
  elapsedMs,
  restProgress,
  stepElapsedMs,
  stepFadeProgress,
} from '../cues/cue-timing';
import type { CueList, CueListStep } from '../cues/records';
import { effectDefinitionById } from '../effects/library';
import type { EffectInstance } from '../effects/records';
import type { Playback, RuntimeLevels } from '../playback/records';
import type { Programmer } from '../programmer/records';
import type { Show } from '../show/records';
import { type CueColumns, cueColumns } from './cue-columns';
import { longestFadeIn } from './fade-times';
import { eitherFades, isCueListPlayback, playbackCue, playbackCueList, playbackLevel } from './playbacks';
import { programmerColumns, readProgrammerColumns } from './programmer-columns';
import type { CueListFade, CueListShown, PlaybackTracking } from './records';
import { trackedCueListEffects } from './tracking';

/** Smaller changes of a level are rounding. */
const levelStep = 0.001;
/** Seconds that a fader must rest above 0 before its playback counts as standing again. */
const restTime = 0.5;
/** Milliseconds by which a step must start later than before to count as started anew. */
const restartStep = 250;

export function newPlaybackTracking<Values>(): PlaybackTracking<Values> {
  return {
    levels: new Map(),
    activatedAt: new Map(),
    releasing: new Set(),
    fellAt: new Map(),
    steps: new Map(),
    fadeFrom: new Map(),
    fadedOut: new Map(),
    cueLists: new Map(),
    releasedAt: 0,
  };
}

export function copyPlaybackTracking<Values>(
  tracking: PlaybackTracking<Values>,
  copyValues: (values: Values) => Values,
): PlaybackTracking<Values> {
  const copyShown = (shown: CueListShown<Values> | undefined) =>
    shown && { ...shown, values: copyValues(shown.values), fadeFrom: shown.fadeFrom && copyValues(shown.fadeFrom) };
  return {
    levels: new Map(tracking.levels),
    activatedAt: new Map(tracking.activatedAt),
    releasing: new Set(tracking.releasing),
    fellAt: new Map(tracking.fellAt),
    steps: new Map(tracking.steps),
    fadeFrom: new Map([...tracking.fadeFrom].map(([id, values]) => [id, copyValues(values)])),
    fadedOut: new Map(tracking.fadedOut),
    cueLists: new Map(
      [...tracking.cueLists].map(([id, fade]) => [
        id,
        { ...fade, start: copyShown(fade.start), shown: copyShown(fade.shown) },
      ]),
    ),
    releasedAt: tracking.releasedAt,
  };
}

/** Finds the playbacks that are being pulled down, and notes the held values whenever one comes up. */
export function updateLtpPlaybackState<Values>(
  show: Show,
  runtimeLevels: RuntimeLevels,
  time: number,
  state: PlaybackTracking<Values>,
  heldValues: () => Values,
): ReadonlySet<string> {
  const tracked = show.playbacks.filter((each) => each.assignedType === 'cue' || isCueListPlayback(each));
  const present = new Map(tracked.map((playback) => [playback.id, playbackLevel(playback, runtimeLevels)]));
  let raised = 0;
  for (const level of present.values()) if (level > 0) raised++;
  for (const playback of tracked) {
    updatePlayback(show, playback, present.get(playback.id) as number, raised < 2, time, state, heldValues);
  }
  for (const id of state.levels.keys()) {
    if (present.has(id)) continue;
    const { levels, activatedAt, fellAt, steps, fadeFrom, fadedOut, releasing } = state;
    for (const noted of [levels, activatedAt, fellAt, steps, fadeFrom, fadedOut, releasing]) noted.delete(id);
  }
  return state.releasing;
}

function updatePlayback<Values>(
  show: Show,
  playback: Playback,
  level: number,
  isAlone: boolean,
  time: number,
  state: PlaybackTracking<Values>,
  heldValues: () => Values,
): void {
  const { id, activatedAt } = playback;
  const last = state.levels.get(id);
  const cueList = playbackCueList(show, playback);
  const step = cueListPlace(cueList);
  const fadesToFader = eitherFades(playback.faderMode, cueList?.faderMode) === 'fade-to-fader';
  if (last === undefined) {
    state.fadeFrom.set(id, heldValues());
  } else if (state.activatedAt.get(id) !== activatedAt) {
    state.releasing.delete(id);
    state.fadeFrom.set(id, heldValues());
  } else if (level < last - levelStep) {
    if (fadesToFader) state.releasing.delete(id);
    // Other looks that are up would take over heads and colours, and give them back as soon as the fader rests.
    else if (isAlone && !isMoving(show, playback, cueList, time)) state.releasing.add(id);
    state.fellAt.set(id, time);
  } else if (level > last + levelStep) {
    if (state.releasing.has(id) || last <= levelStep) state.fadeFrom.set(id, heldValues());
    state.releasing.delete(id);
  }
  if (state.releasing.has(id)) {
    // A lowered fader that has come to rest still plays its list: the next step brings all of its values.
    if (level <= 0) state.fellAt.set(id, time);
    const rested = time - (state.fellAt.get(id) ?? time) >= restTime;
    if (rested || state.steps.get(id) !== step) state.releasing.delete(id);
  }
  if (fadesToFader && last !== undefined && last > 0 && level <= 0) state.fadedOut.set(id, last);
  else state.fadedOut.delete(id);
  state.levels.set(id, level);
  state.activatedAt.set(id, activatedAt);
  state.steps.set(id, step);
}

/** Heads and colours on their way or in an effect go on while the fader is trimmed: they would stand still, then leap. */
function isMoving(show: Show, playback: Playback, cueList: CueList | undefined, time: number): boolean {
  const cue = playbackCue(show, playback);
  if (cue) {
    return cue.effects.some(movesMoreThanLight) || elapsedMs(time, playback.activatedAt) < longestFadeIn(cue) * 1000;
  }
  const state = cueList && activeCueListState(cueList, time, playback.activatedAt);
  if (!state) return false;
  const { step, stepIndex } = state;
  if (state.elapsedMs < longestFadeIn(step.cue, step) * 1000) return true;
  return trackedCueListEffects(state.cueList, stepIndex).some(({ effect }) => movesMoreThanLight(effect));
}

function movesMoreThanLight({ enabled, definitionId }: EffectInstance): boolean {
  return enabled && effectDefinitionById(definitionId)?.category !== 'dimmer';
}

function cueListPlace(cueList: CueList | undefined): string {
  return cueList?.steps[currentStepIndex(cueList)]?.id ?? '';
}

/**
 * A list that goes to another step or into a release fades from what it showed, not from a finished look. `shown` tells
 * what that was.
 */
export function updateCueListFades<Values>(
  show: Show,
  time: number,
  fades: Map<string, CueListFade<Values>>,
  shown: (cueListId: string, fade: CueListFade<Values>) => CueListShown<Values>,
): void {
  const present = new Set<string>();
  for (const cueList of show.cueLists) {
    present.add(cueList.id);
    const { phase, startedAt, state } = phaseOf(cueList, time);
    const releasedMs = phase === 'release' ? releaseElapsedMs(cueList, startedAt, time) : undefined;
    const fade = fades.get(cueList.id);
    if (!fade) {
      const step = state?.step;
      fades.set(cueList.id, { phase, startedAt, step, since: 0, arrived: 0, releasedMs, releasedBefore: releasedMs });
      continue;
    }
    const restarted = !cueList.showCuePlayback && startedAt > fade.startedAt + restartStep;
    const begins = phase !== fade.phase || restarted;
    fade.releasedBefore = begins ? 0 : fade.releasedMs;
    fade.releasedMs = releasedMs;
    if (phase !== 'idle' && begins) {
      const start = shown(cueList.id, fade);
      // A show cue may place a list right into a release, which then plays from its stored look.
      const placed = phase === 'release' && cueList.showCuePlayback && start.level === 0;
      fade.start = placed ? undefined : start;
      fade.since = 0;
      fade.arrived = 0;
    } else if (state && fade.step && !cueList.showCuePlayback && hasOtherTimes(fade.step, state.step)) {
      // They must not move light that has arrived, nor make a fade jump to where it would be with them.
      fade.arrived = stepArrival({ ...state, step: fade.step }, fade);
      fade.start = shown(cueList.id, fade);
      fade.since = state.elapsedMs;
    }
    fade.step = state?.step;
    fade.phase = phase;
    fade.startedAt = startedAt;
  }
  for (const id of fades.keys()) if (!present.has(id)) fades.delete(id);
}

function hasOtherTimes(before: CueListStep, after: CueListStep): boolean {
  if (before === after) return false;
  const [old, present] = [timesOf(before), timesOf(after)];
  return !isSameData(old.times, present.times) || areOtherTimings(old.columns, present.columns);
}

function timesOf({ cue, fadeTime, delayTime }: CueListStep) {
  const { fadeIn, fadeOut, delayIn, delayOut, fixtureTimings } = cue;
  return {
    times: { fadeTime, delayTime, fadeIn, fadeOut, delayIn, delayOut, fixtureTimings },
    columns: cueColumns(cue.values),
  };
}

/** Where values have come or gone, theirs are no correction. */
function areOtherTimings(before: CueColumns, after: CueColumns): boolean {
  if (before.timing.length !== after.timing.length) return false;
  return (
    !isSameData(before.timings, after.timings) || before.timing.some((entry, place) => entry !== after.timing[place])
  );
}

/** How much of what comes in with a step as a whole is there, 0..1. */
export function stepArrival(
  { step, elapsedMs }: Pick<CueListStepState, 'step' | 'elapsedMs'>,
  { since, arrived }: Pick<CueListFade<unknown>, 'since' | 'arrived'> = { since: 0, arrived: 0 },
): number {
  return arrived + (1 - arrived) * restProgress(elapsedMs, since, (elapsed) => stepFadeProgress(step, elapsed));
}

interface Phase {
  phase: string;
  startedAt: number;
  /** While the list plays a step. */
  state?: CueListStepState;
}

function phaseOf(cueList: CueList, time: number): Phase {
  const state = activeCueListState(cueList, time);
  if (state) return { phase: `step ${state.step.id}`, startedAt: cueList.stepStartedAt ?? 0, state };
  if (isReleasing(cueList)) return { phase: 'release', startedAt: cueList.releaseState?.startedAt ?? 0 };
  return { phase: 'idle', startedAt: 0 };
}

/** Immediate releases and those that restore the previous look give nothing themselves. */
export function isReleasing(cueList: CueList): boolean {
  const behaviour = cueList.releaseState?.behaviour;
  return !cueList.active && (behaviour === 'timed' || behaviour === 'preserve');
}

export function releaseElapsedMs(cueList: CueList, startedAt: number, time: number): number {
  return cueList.showCuePlayback ? stepElapsedMs(cueList, startedAt, time) : elapsedMs(time, startedAt);
}

/** What a fade has taken out of the programmer since the last calculation. Of a blind one the light knows nothing. */
export function newlyReleased(
  { released }: Programmer,
  isLive: boolean,
  state: PlaybackTracking<unknown>,
): { targetId: string; key: string; value: number }[] {
  const columns = released && programmerColumns(released);
  const since = state.releasedAt;
  if (!columns || columns.latest <= since) return [];
  state.releasedAt = columns.latest;
  if (!isLive) return [];
  return Object.entries(readProgrammerColumns(columns)).flatMap(([targetId, values]) =>
    Object.entries(values).flatMap(([key, { value, updatedAt }]) =>
      updatedAt > since ? { targetId, key, value } : [],
    ),
  );
}
