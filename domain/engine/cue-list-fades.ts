import type { CueListStepState } from '../cues/cue-timing';
import type { CueList } from '../records/cues';
import { leavingLight, releasedShare } from './after-release';
import { priorityRank } from './attributes';
import { begins, type CueListPhase, isRelease, phaseOf, phaseStepIndex } from './cue-list-phase';
import { cueListShapes, noShapes, shareShapes, visible } from './cue-list-shapes';
import { isDimming } from './effect-outputs';
import { fadingState, goOnFromLast } from './fading-step';
import { crossfades, effectOrder, playbackCueList, playbackLevel } from './playbacks';
import type { CueListFade, CueListShown, Inputs, LastPicture, PlaybackTracking } from './records';
import { endWithLight, releaseRemainder } from './release';
import { beginningList, StepChange } from './step-change';
import { trackedCueListEffects } from './tracking';

/** A list that goes to another step or into a release fades from what it showed, not from a finished look. */
export function updateCueListFades<Values>(
  inputs: Inputs,
  { last, cueLists: fades }: PlaybackTracking<Values>,
  picture: LastPicture<Values>,
): void {
  const { show, time } = inputs;
  for (const cueList of show.cueLists) {
    const fade = fades.get(cueList.id);
    const now = phaseOf(cueList, time, fade);
    const { phase, startedAt, elapsedMs, state } = now;
    if (!fade) {
      fades.set(cueList.id, { phase, startedAt, elapsedMs, last: state, began: cueList, startShapes: noShapes });
      continue;
    }
    if (begins(cueList, now, fade)) beginFade(inputs, cueList, now, fade, picture);
    else followEdits(cueList, state, fade, picture);
    if (fade.leaving && releaseRemainder(fade.leaving.cueList, time) === 0) fade.leaving = undefined;
    if (state && last) goOnFromLast(state, fade, (time - last.time) * 1000);
    fade.elapsedBefore = fade.elapsedMs;
    fade.elapsedMs = state ? fadingState(state, fade).elapsedMs : elapsedMs;
    fade.last = state;
    fade.phase = phase;
    fade.startedAt = startedAt;
  }
  const present = new Set(show.cueLists.map(({ id }) => id));
  for (const id of fades.keys()) if (!present.has(id)) fades.delete(id);
}

function beginFade<Values>(
  inputs: Inputs,
  cueList: CueList,
  { phase, startedAt, state }: CueListPhase,
  fade: CueListFade<Values>,
  picture: LastPicture<Values>,
): void {
  const { time } = inputs;
  // What still goes out from before does so in the time of what begins now.
  if (fade.leaving) {
    const { cueList: left, start, shapes } = fade.leaving;
    const level = start.level * releaseRemainder(left, time);
    fade.leaving = leavingLight(cueList, state, { ...start, level }, shapes, time);
  }
  fade.found = state && findBeneath(inputs, cueList, picture);
  fade.keptSince = state && findKeptSince(fade, picture.shownBy(cueList.id), state, picture);
  if (state) beginStep(inputs, state, startedAt, fade, picture);
  else if (isRelease(phase)) beginRelease(inputs, cueList, fade, picture);
  fade.began = state ? beginningList(state, fade) : cueList;
  Object.assign(fade, { last: undefined, ready: undefined, lateMs: 0, pace: 1, elapsedMs: 0 });
}

/**
 * What lit lamps showed. Looks of a higher priority that crossfade go on mixing with what lies beneath them: there the list
 * begins with what it gave itself.
 */
function findBeneath<Values>({ show, runtimeLevels }: Inputs, cueList: CueList, picture: LastPicture<Values>): Values {
  const lit = picture.lit(cueList.id, effectOrder(show, cueList.id));
  const holder = show.playbacks.find((each) => playbackCueList(show, each) === cueList);
  const rank = priorityRank(holder?.priority ?? cueList.priority);
  const above = show.playbacks.filter(
    (each) => priorityRank(each.priority) > rank && playbackLevel(each, runtimeLevels) > 0 && crossfades(show, each),
  );
  if (above.length === 0) return lit;
  const given = above.map((each) => picture.shownBy(playbackCueList(show, each)?.id ?? each.id).values);
  return picture.beneath(lit, picture.shownBy(cueList.id).values, given);
}

function beginStep<Values>(
  { show, runtimeLevels, time }: Inputs,
  state: CueListStepState,
  startedAt: number,
  fade: CueListFade<Values>,
  picture: LastPicture<Values>,
): void {
  const { cueList } = state;
  const shown = picture.shownBy(cueList.id);
  const shapes = shown.level > 0 ? cueListShapes(fade, time) : noShapes;
  const change = new StepChange(show, fade, state, Math.min(startedAt, time * 1000));
  const values = picture.withImplied(shown.values, state);
  const references = change.keepReferences(shown.references);
  const start = { ...shown, values, references, running: change.keepValues(shown.running, picture) };
  const share = releasedShare(show, runtimeLevels, cueList, fade);
  // Of two releases that left something, the brighter one is seen.
  const isSeen = start.level >= (fade.leaving?.start.level ?? 0);
  if (share > 1 && isSeen) fade.leaving = leavingLight(cueList, state, start, shapes, time);
  fade.start = share < 1 ? { ...start, values: picture.dim(values, share) } : start;
  fade.startShapes = shareShapes(change.keepShapes(shapes), share);
}

function beginRelease<Values>(
  { show, time }: Inputs,
  cueList: CueList,
  fade: CueListFade<Values>,
  picture: LastPicture<Values>,
): void {
  const shown = picture.shownBy(cueList.id);
  const values = picture.withImplied(shown.values, undefined);
  const { effects, pixels } = shown.level > 0 ? cueListShapes(fade, time) : noShapes;
  const isLit = (targetId: string) => picture.isLit(values, targetId);
  fade.startShapes = endWithLight(show, cueList, { effects: visible(effects), pixels }, isLit);
  // A show cue may place a list right into a release, which then plays from its stored look.
  const isPlaced = shown.level === 0 && cueList.showCuePlayback && !isRelease(fade.phase);
  fade.start = isPlaced ? undefined : { ...shown, values, running: undefined };
}

/** Somebody has changed the steps of a list that goes on. */
function followEdits<Values>(
  cueList: CueList,
  state: CueListStepState | undefined,
  fade: CueListFade<Values>,
  picture: LastPicture<Values>,
): void {
  const { last, keptSince } = fade;
  if (last?.cueList.steps === cueList.steps) return;
  // What has been recorded into the running cue is that one's own from now on.
  if (state && keptSince) {
    const kept = { ...picture.shownBy(cueList.id), level: 1, values: keptSince, keptSince };
    fade.keptSince = findKeptSince(fade, kept, state, picture);
  }
  // A song plays its steps again and again while somebody works on them.
  if (cueList.showCuePlayback) fade.began = cueList;
}

/** A GO renews only what changes hands with it. A list that begins anew, or whose fader is down, brings everything. */
function findKeptSince<Values>(
  { phase, found }: CueListFade<Values>,
  shown: CueListShown<Values>,
  next: CueListStepState,
  picture: LastPicture<Values>,
): Values | undefined {
  const lastIndex = phaseStepIndex(next.cueList, phase);
  if (!found || lastIndex < 0 || shown.level === 0) return undefined;
  const chases = trackedCueListEffects(next.cueList, next.stepIndex).some(({ effect }) => isDimming(effect));
  return picture.keptSince(shown, found, lastIndex, next, chases);
}
