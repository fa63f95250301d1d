import {
  activeCueListState,
  type CueListStepState,
  clockJitter,
  currentStepIndex,
  fadeInOf,
  fadeOutOf,
  layeredTiming,
  resolveTiming,
} from '../cues/cue-timing';
import type { CueList, CueListStep } from '../records/cues';
import type { Fixture } from '../records/patch';
import type { RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { cueLamps } from './cue-lamps';
import { cueListShapes, noShapes, passShapes, shareShapes } from './cue-list-shapes';
import { isDimming } from './effect-outputs';
import { longestFadeIn } from './fade-times';
import { fadeProgress, fadingState, lastArrival, timeLeft } from './fading-step';
import { passReferences } from './gather/references';
import { effectOrder, isCueListPlayback, playbackLevel } from './playbacks';
import type {
  CueListFade,
  CueListShown,
  FadeTiming,
  Inputs,
  LastPicture,
  LeavingLight,
  Passage,
  PlaybackTracking,
  RunningFades,
  ShownShapes,
} from './records';
import { endWithLight, isOnReleaseCue, isReleasing, releaseElapsedMs, releaseRemainder } from './release';
import { trackedCueListEffects } from './tracking';

/** Milliseconds in which light goes to a cue whose fade the song has left behind. */
const catchUpTime = 1000;

const aSecond = { timing: resolveTiming(undefined, 1, 0) };

/** Milliseconds between two pictures of light that moves. */
const oneFrame = 25;

/** A list that goes to another step or into a release fades from what it showed, not from a finished look. */
export function updateCueListFades<Values>(
  { show, runtimeLevels, time }: Inputs,
  { last, cueLists: fades }: PlaybackTracking<Values>,
  picture: LastPicture<Values>,
): void {
  const present = new Set<string>();
  for (const cueList of show.cueLists) {
    present.add(cueList.id);
    const now = phaseOf(cueList, time);
    const { phase, startedAt, state } = now;
    const releasedMs = isRelease(phase) ? releaseElapsedMs(cueList, startedAt, time) : undefined;
    const fade = fades.get(cueList.id);
    if (!fade) {
      const elapsed = state?.elapsedMs ?? releasedMs;
      const times = { elapsedMs: elapsed, elapsedBefore: elapsed };
      fades.set(cueList.id, { phase, startedAt, last: state, began: cueList, startShapes: noShapes, ...times });
      continue;
    }
    const isNew = begins(cueList, now, fade);
    if (fade.leaving) {
      const { cueList: left, start, shapes } = fade.leaving;
      const level = start.level * releaseRemainder(left, time);
      if (isNew || level === 0) fade.leaving = leavingLight(cueList, state, { ...start, level }, shapes, time);
    }
    if (isNew) {
      fade.found = state && picture.lit(cueList.id, effectOrder(show, cueList.id));
      const shapes = cueListShapes(fade, time);
      const share = state ? releasedShare(show, runtimeLevels, cueList, fade) : 1;
      if (phase !== 'idle') {
        const own = picture.shownBy(cueList.id);
        const passage =
          state && own.level > 0 ? findPassage(show, fade, state, Math.min(startedAt, time * 1000)) : undefined;
        const running = passage && findRunning(own, passage, picture);
        const references = passReferences(show, own.references, passage);
        const shown = { ...own, values: picture.withImplied(own.values, state), references, running };
        const start = share < 1 ? { ...shown, values: picture.dim(shown.values, share) } : shown;
        // A show cue may place a list right into a release, which then plays from its stored look.
        const isPlaced = isRelease(phase) && !isRelease(fade.phase) && cueList.showCuePlayback;
        const placed = isPlaced && start.level === 0;
        fade.start = placed ? undefined : start;
        // Of two releases that left something, the brighter one is seen.
        const isSeen = start.level >= (fade.leaving?.start.level ?? 0);
        if (state && share > 1 && isSeen) fade.leaving = leavingLight(cueList, state, start, shapes, time);
        fade.startShapes = start.level > 0 ? shareShapes(passShapes(show, shapes, passage), share) : noShapes;
        if (isRelease(phase)) {
          const isLit = (targetId: string) => picture.isLit(start.values, targetId);
          fade.startShapes = endWithLight(show, cueList, fade.startShapes, isLit);
        }
      }
    }
    const { keptSince, last: before } = fade;
    if (isNew) fade.keptSince = findKeptSince(fade, picture.shownBy(cueList.id), state, picture);
    else if (keptSince && before?.cueList.steps !== cueList.steps) {
      // What somebody has recorded into the running cue is that one's own from now on.
      const kept = { ...picture.shownBy(cueList.id), level: 1, values: keptSince, keptSince };
      fade.keptSince = findKeptSince(fade, kept, state, picture);
    }
    // A song plays its steps again and again while somebody works on them.
    const hasNewTimes = cueList.showCuePlayback && before?.cueList.steps !== cueList.steps;
    if (isNew || hasNewTimes) fade.began = state ? withStep(state, timedStep(state, before)) : cueList;
    if (isNew) Object.assign(fade, { last: undefined, ready: undefined, lateMs: 0, pace: 1 });
    if (state && last) goOnFromLast(state, fade, (time - last.time) * 1000);
    fade.elapsedBefore = isNew ? 0 : fade.elapsedMs;
    fade.elapsedMs = state ? fadingState(state, fade).elapsedMs : releasedMs;
    fade.last = state;
    fade.phase = phase;
    fade.startedAt = startedAt;
  }
  for (const id of fades.keys()) if (!present.has(id)) fades.delete(id);
}

/** A GO renews only what changes hands with it. A list that begins anew, or whose fader is down, brings everything. */
function findKeptSince<Values>(
  { phase, found }: CueListFade<Values>,
  shown: CueListShown<Values>,
  next: CueListStepState | undefined,
  picture: LastPicture<Values>,
): Values | undefined {
  if (!next || !found || shown.level === 0) return undefined;
  const lastIndex = findStep(next.cueList, phase);
  if (lastIndex < 0) return undefined;
  const chases = trackedCueListEffects(next.cueList, next.stepIndex).some(({ effect }) => isDimming(effect));
  return picture.keptSince(shown, found, lastIndex, next, chases);
}

/** From one step to the next, which may begin between two pictures. */
function findPassage(
  show: Show,
  fade: CueListFade<unknown>,
  next: CueListStepState,
  startedAt: number,
): Passage | undefined {
  const { last, elapsedMs = 0 } = fade;
  const lastIndex = findStep(next.cueList, fade.phase);
  if (lastIndex < 0) return undefined;
  // A song has a clock of its own.
  const isTimed = last && !next.cueList.showCuePlayback;
  const lasted = isTimed ? fadingState({ ...last, elapsedMs: startedAt - fade.startedAt }, fade).elapsedMs : 0;
  const isTidied = hasOthersBefore(next, last);
  const goOn = (each: FadeTiming) => {
    const { timing, fadesOut, goneMs = 0, gone = 0 } = each;
    const done = gone + (1 - gone) * fadeProgress(each, elapsedMs);
    const goneOn = { timing, fadesOut, goneMs: goneMs + Math.max(lasted, elapsedMs), gone: done };
    // It may lead elsewhere now.
    return isTidied && timeLeft(goneOn) < catchUpTime ? { ...aSecond, fadesOut } : goneOn;
  };
  let held: Set<Fixture> | undefined;
  const isFree = (lamps: readonly Fixture[]) => {
    held ??= new Set(cueLamps(show, next.step.cue));
    return !lamps.some((lamp) => held?.has(lamp));
  };
  return { lastIndex, next, isTidied, goOn, isFree };
}

/** The fades that go on when a step begins. */
function findRunning<Values>(
  { running }: CueListShown<Values>,
  { lastIndex, next, isTidied, goOn }: Passage,
  picture: LastPicture<Values>,
): RunningFades<Values> | undefined {
  const left = running && (isTidied ? { ...running, isWhole: true } : picture.goesOn(running, lastIndex, next));
  if (!left || left.timings.length === 0) return undefined;
  return { ...left, timings: left.timings.map(goOn) };
}

/** Whether somebody has changed which steps come before the present one. */
function hasOthersBefore(state: CueListStepState | undefined, last: CueListStepState | undefined): boolean {
  if (!state || !last || state.step.id !== last.step.id || state.cueList.steps === last.cueList.steps) return false;
  const { steps } = last.cueList;
  return (
    state.stepIndex !== last.stepIndex ||
    state.cueList.steps.slice(0, state.stepIndex).some(({ id }, place) => id !== steps[place]?.id)
  );
}

/** Nobody has asked for a cut who only tidies a list: where its step has no times, the light goes over in a second. */
export function timedStep(state: CueListStepState, last: CueListStepState | undefined): CueListStep {
  const { step } = state;
  if (!hasOthersBefore(state, last)) return step;
  const fadeIn = fadeInOf(step) || 1;
  return { ...step, fadeTime: fadeIn, cue: { ...step.cue, fadeIn, fadeOut: fadeOutOf(step) || 1 } };
}

const withStep = ({ cueList, step, stepIndex }: CueListStepState, other: CueListStep): CueList =>
  other === step ? cueList : { ...cueList, steps: cueList.steps.with(stepIndex, other) };

const findStep = ({ steps }: CueList, phase: string) => steps.findIndex(({ id }) => phase === stepPhase(id));

/**
 * A step that undo brings back, or into which a song jumps, has begun long before the last picture: its fades go on from
 * that. With a song they hurry, or wait, to arrive when it has them there.
 */
function goOnFromLast(state: CueListStepState, fade: CueListFade<unknown>, sinceLastMs: number): void {
  const { last } = fade;
  const hasSong = state.cueList.showCuePlayback !== undefined || followsClock(state.cueList);
  // On a still stage the last picture may be old, and the song stood still since, or was elsewhere.
  const due = Math.max(0, state.elapsedMs - (hasSong ? Math.min(sinceLastMs, oneFrame) : sinceLastMs));
  if (last ? Math.abs(due - last.elapsedMs) <= clockJitter : due === 0) return;
  const longest = Math.max(longestFade(fadingState(state, fade).step) * 1000, lastArrival(fade));
  const done = last ? Math.min(longest, fadingState(last, fade).elapsedMs) : 0;
  const left = Math.max(longest - due, Math.min(longest - done, catchUpTime));
  fade.pace = hasSong && done < longest ? (longest - done) / left : 1;
  fade.lateMs = due - done / fade.pace;
}

/** Seconds until a step has arrived, with all that tracks on into it. */
function longestFade(step: CueListStep): number {
  const { cue } = step;
  return [undefined, ...Object.values(cue.fixtureTimings)].reduce(
    (longest, own) => {
      const { delayTime, fadeTime, delayOutTime, fadeOutTime } = layeredTiming(cue, step, own, undefined);
      return Math.max(longest, delayTime + fadeTime, delayOutTime + fadeOutTime);
    },
    longestFadeIn(cue, step),
  );
}

/**
 * A release leaves the fader behind. Raised since, it must not throw up the rest of the light when the next step begins:
 * that takes only this share of it. With more than 1 the fader is lower, and must not cut the light off.
 */
export function releasedShare(
  show: Show,
  runtimeLevels: RuntimeLevels,
  { id, showCueDirectOutput }: CueList,
  { phase, start, began }: CueListFade<unknown>,
): number {
  if (!isRelease(phase) || !start || start.level === 0 || start.faderMode === 'fade-to-fader') return 1;
  const holders = show.playbacks.filter((each) => isCueListPlayback(each) && each.assignedId === id);
  // A song has a clock of its own.
  if (showCueDirectOutput || began.showCuePlayback || holders.length === 0) return 1;
  const level = Math.max(...holders.map((each) => playbackLevel(each, runtimeLevels))) / 100;
  return start.level / level;
}

/** Goes out beside its list, in the time in which that leaves what it gave before. */
function leavingLight<Values>(
  cueList: CueList,
  state: CueListStepState | undefined,
  start: CueListShown<Values>,
  shapes: ShownShapes,
  time: number,
): LeavingLight<Values> | undefined {
  const timing = state && layeredTiming(state.step.cue, state.step, undefined, undefined);
  const duration = timing ? timing.delayOutTime + timing.fadeOutTime : (cueList.releaseState?.duration ?? 0);
  if (start.level === 0 || duration === 0) return undefined;
  const releaseState = { behaviour: 'timed', stepIndex: 0, startedAt: time * 1000, duration } as const;
  // It needs a name of its own.
  const left = { ...cueList, id: `${cueList.id} leaving`, steps: [], active: false, releaseState };
  return { cueList: left, start, shapes };
}

/** Whether a list has gone to another step or into a release since its last fade began, or has others before its step. */
export function begins(
  cueList: CueList,
  { phase, startedAt, state }: Phase,
  { last, ...fade }: Pick<CueListFade<unknown>, 'phase' | 'startedAt' | 'last'>,
): boolean {
  const shift = Math.abs(startedAt - fade.startedAt);
  const isOnClock = followsClock(cueList);
  // However the clock is moved within a step, that has begun only once.
  const isAgain = !(isOnClock && state) && !cueList.showCuePlayback && shift > (isOnClock ? clockJitter : 0);
  return phase !== fade.phase || isAgain || hasOthersBefore(state, last);
}

export const followsClock = ({ mode, manualTimecodeStep }: CueList) => mode === 'timecode' && !manualTimecodeStep;

interface Phase {
  phase: string;
  startedAt: number;
  /** While the list plays a step. */
  state?: CueListStepState;
}

export function phaseOf(cueList: CueList, time: number): Phase {
  const state = activeCueListState(cueList, time);
  if (state) return { phase: stepPhase(state.step.id), startedAt: cueList.stepStartedAt ?? 0, state };
  if (!isReleasing(cueList)) return { phase: 'idle', startedAt: 0 };
  const phase = isOnReleaseCue(cueList, time) ? `release ${currentStepIndex(cueList)}` : 'release';
  return { phase, startedAt: cueList.releaseState?.startedAt ?? 0 };
}

const stepPhase = (id: string) => `step ${id}`;

const isRelease = (phase: string) => phase.startsWith('release');
