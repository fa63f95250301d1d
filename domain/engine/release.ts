import { memoised } from '../core/identity';
import { cueListTimecodePosition } from '../cues/clock';
import { currentStepIndex, effectiveValueTiming, elapsedMs, stepElapsedMs } from '../cues/cue-timing';
import { fixtureUnits } from '../fixtures/fixture-units';
import type { CueList } from '../records/cues';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { fixturePersonality } from '../show/show-index';
import { effectLamps } from './cue-lamps';
import { isDimming } from './effect-outputs';
import type { ShownEffect, ShownShapes } from './records';
import { trackedValue } from './tracking';

/** Whether a song leads its light out: a song that has gone back to before its first cue only lets go of it. */
export function isOnReleaseCue(cueList: CueList, time: number): boolean {
  const step = cueList.steps[currentStepIndex(cueList)];
  if (!cueList.showCuePlayback || !step?.release) return false;
  return cueListTimecodePosition(cueList, time * 1000) >= (step.timecodeStart ?? 0);
}

/** Immediate releases and those that restore the previous look give nothing themselves. */
export function isReleasing(cueList: CueList): boolean {
  const behaviour = cueList.releaseState?.behaviour;
  return !cueList.active && (behaviour === 'timed' || behaviour === 'preserve');
}

export function releaseElapsedMs(cueList: CueList, startedAt: number, time: number): number {
  return isOnReleaseCue(cueList, time) ? stepElapsedMs(cueList, startedAt, time) : elapsedMs(time, startedAt);
}

/**
 * How much is left of what a released list showed, 0..1, or of a part of it that takes other seconds than the whole. A
 * preserved one keeps all.
 */
export function releaseRemainder(
  cueList: CueList,
  time: number,
  outTime = cueList.releaseState?.duration ?? 0,
): number {
  const { releaseState: release } = cueList;
  if (release?.behaviour !== 'timed') return 1;
  const span = Math.max(0, outTime * 1000);
  const elapsed = releaseElapsedMs(cueList, release.startedAt, time);
  return 1 - (span === 0 ? 1 : Math.min(1, elapsed / span));
}

/**
 * Movements and colours of a list that is being released end with the light that it gives to their lamps, however long
 * others take: somebody else may light these lamps by then. `isLit` tells which fixtures and cells its own dimmers light.
 */
export function endWithLight(
  show: Show,
  cueList: CueList,
  { effects, pixels }: ShownShapes,
  isLit: (targetId: string) => boolean,
): ShownShapes {
  const lampsOf = ({ effect }: ShownEffect) => effectLamps(show, effect);
  const litByEffects = new Set(effects.filter(({ effect }) => isDimming(effect)).flatMap(lampsOf));
  const lightOf = memoised((lamp: Fixture) => {
    const units = fixtureUnits(fixturePersonality(show, lamp)).map(({ suffix }) => lamp.id + suffix);
    return Math.max(0, ...units.filter(isLit).map((id) => dimmerOutTime(cueList, id)));
  });
  const outTimeOf = (shown: ShownEffect) => {
    const lamps = lampsOf(shown);
    // Light that comes from an effect takes as long as the whole release.
    if (lamps.some((lamp) => litByEffects.has(lamp))) return undefined;
    return lamps.reduce((longest, lamp) => Math.max(longest, lightOf(lamp)), 0) || undefined;
  };
  return { effects: effects.map((each) => ({ ...each, outTime: outTimeOf(each) })), pixels };
}

/** Seconds. */
function dimmerOutTime(cueList: CueList, targetId: string): number {
  const { stepIndex = 0, duration = 0 } = cueList.releaseState ?? {};
  const tracked = trackedValue(cueList, stepIndex, targetId, 'dimmer');
  if (!tracked) return duration;
  const { delayOutTime, fadeOutTime } = effectiveValueTiming(tracked.cue, undefined, targetId, tracked.value);
  return delayOutTime + fadeOutTime || duration;
}
