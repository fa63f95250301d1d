import { groupBy } from '../core/maps';
import { clockJitter, type FullTiming, layeredTiming, resolveTiming, timingProgress } from '../cues/cue-timing';
import type { Cue, CueList } from '../records/cues';
import type { Fixture } from '../records/patch';
import type { Playback } from '../records/playback';
import { byId, showIndex } from '../show/show-index';
import { releasedShare } from './after-release';
import { priorityRank } from './attributes';
import { begins, followsClock, phaseOf, releasedList } from './cue-list-phase';
import { longestFadeIn } from './fade-times';
import { gatherPlaybackEffects } from './gather/effect-runs';
import { leadingTime } from './leading';
import { effectOrder, isCueListPlayback, playbackCue, playbackLevel, raisingExecutor } from './playbacks';
import type { Inputs, LastPicture, PlaybackTracking, Travel, Turn } from './records';
import { releaseRemainder } from './release';
import { beginningStep } from './step-change';
import { effectsAbove } from './under-effects';

/** What is missing to 1 is rounding. */
const arrived = 1 - 1e-6;

/**
 * Whatever begins or ends first meets the light of that very moment, once as everything stood until then, and once as it
 * stands since. Where a lit lamp would leap from the one to the other, it travels in the time of what made it. `calculate`
 * returns what finds the colours among others that no layer then gives to lit lamps.
 */
export function takeTurns<Values>(
  inputs: Inputs,
  tracking: PlaybackTracking<Values>,
  picture: LastPicture<Values>,
  calculate: (inputs: Inputs) => (values: Values) => Values | undefined,
): void {
  const { last } = tracking;
  turnBack(inputs, tracking);
  const turns = findTurns(inputs, tracking);
  if (turns.length > 0) {
    const time = Math.max(...turns.map(({ at }) => at));
    // On another rig, or after a reload, the last picture has to do.
    if (last && hasSameRig(last, inputs)) calculate({ ...last, time });
    // What comes may put lamps that still travel beneath a look of a higher priority.
    const underWay = tracking.travels.map(({ from }) => from);
    const before = turns.map(({ by, endsEffects }) => ({
      given: [...(endsEffects ? [picture.effectsOf(by)] : []), picture.shownBy(by).values],
      lit: picture.lit(by, endsEffects ? 'ending' : effectOrder(inputs.show, by)),
    }));
    const findUngiven = calculate({ ...inputs, time });
    const runs = gatherPlaybackEffects({ ...inputs, playbackState: tracking });
    const effectsOf = (by: string) => runs.filter(({ look }) => look === by).map(({ record }) => record);
    const activatedAt = Math.max(...[...turns, ...tracking.travels].map((each) => each.activatedAt));
    for (const [place, turn] of turns.entries()) {
      const { given, lit } = before[place] as (typeof before)[number];
      const from = picture.findLeaps(
        lit,
        picture.lit(turn.by, turn.endsEffects ? 'ended' : effectOrder(inputs.show, turn.by)),
        [...given, picture.shownBy(turn.by).values, ...underWay],
        turn.keepsLight === true,
        turn.bringsEffects ? picture.drivenBy(effectsOf(turn.by)) : undefined,
        turn.crosses ? effectsAbove(inputs.show, turn, runs, lit, picture) : [],
      );
      if (from) tracking.travels.push({ ...turn, activatedAt, from });
      const uncovered = turn.endsEffects && given[0] && findUngiven(given[0]);
      if (uncovered) tracking.travels.push({ ...turn, activatedAt, from: uncovered, leadsHome: true });
    }
  }
  tracking.travels = tracking.travels.filter((travel) => travelled(travel, inputs.time) < arrived);
}

/** Whatever else was edited about the lamps: a new name leaves their light where it is. */
function hasSameRig({ show: before }: Inputs, { show }: Inputs): boolean {
  if (before.fixtures === show.fixtures && before.personalities === show.personalities) return true;
  const [lastIndex, index] = [showIndex(before), showIndex(show)];
  const isSame = (fixture: Fixture, last: Fixture | undefined) =>
    last?.id === fixture.id && lastIndex.personality(last) === index.personality(fixture);
  return (
    before.fixtures.length === show.fixtures.length &&
    show.fixtures.every((fixture, place) => isSame(fixture, before.fixtures[place]))
  );
}

/**
 * An executor that takes its look down before lit lamps have arrived there leads them back the way they came: colours and
 * heads would go on towards a look that is on its way out.
 */
function turnBack({ show, time }: Inputs, { last, travels, executorTimes }: PlaybackTracking<unknown>) {
  if (!last) return;
  for (const travel of travels) {
    const playback = byId(show.playbacks).get(travel.by);
    if (!playback || travel.fadesOut || !executorTimes.has(playback.id)) continue;
    // A timed flash stores no level, but names its executor all the while.
    if (raisingExecutor(show, playback)) continue;
    const isLeaving = playbackLevel(playback, {}) === 0 && playbackLevel(playback, last.runtimeLevels) > 0;
    if (isLeaving) travel.at = Math.min(time, travel.at + 2 * (time - last.time));
  }
}

/** How far lamps have travelled, 0..1. */
export function travelled({ at, timing, fadesOut }: Travel<unknown>, time: number): number {
  return timingProgress(timing, Math.max(0, time - at) * 1000, fadesOut);
}

function findTurns(inputs: Inputs, tracking: PlaybackTracking<unknown>): Turn[] {
  const { playbacks, cueLists } = inputs.show;
  const holders = groupBy(playbacks.filter(isCueListPlayback), ({ assignedId }) => assignedId);
  return [
    ...playbacks.map((playback) => playbackTurn(inputs, tracking, playback)),
    ...cueLists.map((cueList) => cueListTurn(inputs, tracking, cueList, holders.get(cueList.id) ?? [])),
  ]
    .flatMap((turn) => (turn ? leadToRelease(inputs, tracking, turn) : []))
    .filter(takesTime);
}

/**
 * A cut, or a fader that comes down to 0, asks for what stays, not for what a list on its way out has shown beneath it. Where
 * only such a list is left, heads and colours go over to it in the rest of its time.
 */
function leadToRelease({ show, time }: Inputs, { cueLists }: PlaybackTracking<unknown>, turn: Turn): Turn {
  if (!turn.fadesOut || takesTime(turn)) return turn;
  const left = show.cueLists.map((cueList) => {
    const released = releasedList(cueList, time, cueLists.get(cueList.id));
    return released ? (released.releaseState?.duration ?? 0) * releaseRemainder(released, time) : 0;
  });
  const longest = Math.max(0, ...left);
  if (longest === 0) return turn;
  const timing = resolveTiming({ fadeOutTime: Math.max(leadingTime, longest) }, 0, 0);
  return { ...turn, timing, endsEffects: false, yields: true, keepsLight: true };
}

/** Whoever asks for a cut gets it. */
function takesTime({ timing, fadesOut }: Turn): boolean {
  const { delayTime, fadeTime, delayOutTime, fadeOutTime } = timing;
  return fadesOut ? delayOutTime + fadeOutTime > 0 : delayTime + fadeTime > 0;
}

/** A cue that comes up, or down to 0. */
function playbackTurn(
  { show, runtimeLevels, time }: Inputs,
  { last: inputs, levels, activatedAt: seen, executorTimes }: PlaybackTracking<unknown>,
  playback: Playback,
): Turn | undefined {
  const cue = playbackCue(show, playback);
  const last = levels.get(playback.id);
  if (!cue || last === undefined) return undefined;
  const isUp = playbackLevel(playback, runtimeLevels) > 0;
  const isAgain = isUp && seen.get(playback.id) !== playback.activatedAt;
  const raisedAt = playback.activatedAt / 1000;
  // In its first picture its own fade is under way, which is no leap.
  const at = isAgain && raisedAt > (inputs?.time ?? 0) ? Math.min(time, raisedAt) : time;
  if (!isAgain && isUp === last > 0) return undefined;
  // A look that fades to its fader comes with that.
  const executor = playback.faderMode === 'fade-to-fader' ? undefined : raisingExecutor(show, playback);
  const timing = playbackTiming(cue, executor?.fadeIn, executorTimes.get(playback.id));
  const rank = priorityRank(playback.priority ?? cue.priority);
  const activatedAt = Math.max(at * 1000, playback.activatedAt);
  const turn = { by: playback.id, at, activatedAt, timing, rank, crosses: playback.faderMode === 'normal' };
  return { ...turn, fadesOut: !isUp, endsEffects: !isUp, bringsEffects: isUp };
}

/** A cue without times of its own comes and goes in those of its executor. */
function playbackTiming(cue: Cue, fadeIn = 0, fadeOut = 0): FullTiming {
  const own = layeredTiming(cue, undefined, undefined, undefined);
  const isTimed = longestFadeIn(cue) + own.delayTime + own.fadeTime + own.delayOutTime + own.fadeOutTime > 0;
  return isTimed ? own : resolveTiming(undefined, fadeIn, 0, fadeOut);
}

/** A list that goes to another step or into a release, or whose fader comes up or down to 0 meanwhile. */
function cueListTurn(
  { show, runtimeLevels, time }: Inputs,
  { last, levels, cueLists }: PlaybackTracking<unknown>,
  cueList: CueList,
  holders: readonly Playback[],
): Turn | undefined {
  const fade = cueLists.get(cueList.id);
  if (!fade) return undefined;
  const isFree = holders.length === 0 || cueList.showCueDirectOutput === true;
  const isUp = isFree || holders.some((each) => playbackLevel(each, runtimeLevels) > 0);
  const wasUp = isFree || holders.some(({ id }) => (levels.get(id) ?? 0) > 0);
  const phase = phaseOf(cueList, time, fade);
  const hasBegun = begins(cueList, phase, fade);
  if (!hasBegun && (isUp === wasUp || !phase.state)) return undefined;
  const rank = priorityRank(holders[0]?.priority ?? cueList.priority);
  const startedAt = hasBegun && !isJump(cueList, phase.startedAt, time) ? phase.startedAt / 1000 : time;
  const at = Math.min(time, Math.max(last?.time ?? 0, startedAt));
  const keepsLight = releasedShare(show, runtimeLevels, cueList, fade) !== 1;
  const turn = { by: cueList.id, at, activatedAt: Math.max(at * 1000, phase.startedAt), rank, keepsLight };
  const step = phase.state ? beginningStep(phase.state, fade) : fade.last?.step;
  const timing = step && layeredTiming(step.cue, step, undefined, undefined);
  if (phase.state && timing) {
    // With a step effects come by themselves.
    const bringsEffects = isUp && !hasBegun;
    return isUp || wasUp ? { ...turn, timing, fadesOut: !isUp, endsEffects: !isUp, bringsEffects } : undefined;
  }
  return { ...turn, timing: releaseTiming(timing, cueList), fadesOut: true };
}

/** Into a song, where its cue began long before anybody jumped there. */
function isJump(cueList: CueList, startedAt: number, time: number): boolean {
  return cueList.showCuePlayback !== undefined || (followsClock(cueList) && time * 1000 - startedAt > clockJitter);
}

function releaseTiming(timing: FullTiming | undefined, { releaseState }: CueList): FullTiming {
  const isTimed = releaseState?.behaviour === 'timed';
  if (isTimed && timing && timing.delayOutTime + timing.fadeOutTime > 0) return timing;
  return resolveTiming({ fadeOutTime: isTimed ? releaseState.duration : 0 }, 0, 0);
}
