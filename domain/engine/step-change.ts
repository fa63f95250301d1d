import { type CueListStepState, fadeInOf, fadeOutOf, resolveTiming, timingProgress } from '../cues/cue-timing';
import type { CueList, CueListStep, PlaybackReference } from '../records/cues';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { showIndex } from '../show/show-index';
import { cueLamps, effectLamps } from './cue-lamps';
import { isRearranged, phaseStepIndex } from './cue-list-phase';
import { timeLeft } from './fade-times';
import { fadingState } from './fading-step';
import { followReferences } from './gather/references';
import type {
  CueListFade,
  FadeTiming,
  LastPicture,
  OnItsWay,
  RunningFades,
  ShownPixels,
  ShownReference,
  ShownShapes,
} from './records';
import { trackedCueListEffects, trackedPixelMapperLook, trackedPlaybackReferences } from './tracking';

/** Nobody has asked for a cut who only tidies a list, or undoes that: the light goes over in so many seconds. */
const rearrangingTime = 1;

type FadeBefore = Pick<CueListFade<unknown>, 'last' | 'began'>;

/** The present step with the times in which it begins. */
export function beginningStep(state: CueListStepState, fade: FadeBefore): CueListStep {
  const { step } = state;
  if (!isRearranged(state, fade.last) && !isRestored(step, fade)) return step;
  const fadeOut = fadeOutOf(step) || rearrangingTime;
  return { ...step, fadeTime: fadeInOf(step) || rearrangingTime, cue: { ...step.cue, fadeOut } };
}

/** Whether the step had been deleted on stage and is there again. */
const isRestored = ({ id }: CueListStep, { began }: FadeBefore) =>
  began.releaseState?.stepIndex === -1 && !began.steps.some((step) => step.id === id);

/** The list with that step. */
export function beginningList(state: CueListStepState, fade: FadeBefore): CueList {
  const { cueList, stepIndex } = state;
  const step = beginningStep(state, fade);
  return step === state.step ? cueList : { ...cueList, steps: cueList.steps.with(stepIndex, step) };
}

/**
 * Tells which fades of a cue list go on in their own time when it goes to another step: those of what the next cue leaves
 * alone, as it tracks on from an earlier step or is on its way out already. All else fades with the next step. Where only
 * others come before the same step now, or track otherwise, everything goes on.
 */
export class StepChange {
  /** The place of the last step; -1 where the list did not play one that is still there. */
  private readonly lastIndex: number;
  private readonly isRearranged: boolean;
  /** Milliseconds that the last step had lasted in the last picture. */
  private readonly seenMs: number;
  /** The same at the start of the next step, which may lie between two pictures. */
  private readonly lastedMs: number;
  private nextLamps?: ReadonlySet<Fixture>;

  constructor(
    private readonly show: Show,
    fade: CueListFade<unknown>,
    private readonly next: CueListStepState,
    startedAt: number,
  ) {
    const { phase, last, elapsedMs = 0 } = fade;
    this.lastIndex = phaseStepIndex(next.cueList, phase);
    this.isRearranged = isRearranged(next, last);
    this.seenMs = elapsedMs;
    // A song has a clock of its own.
    const isTimed = last && !next.cueList.showCuePlayback;
    const lasted = isTimed ? fadingState({ ...last, elapsedMs: startedAt - fade.startedAt }, fade).elapsedMs : 0;
    this.lastedMs = Math.max(lasted, elapsedMs);
  }

  keepValues<Values>(
    running: RunningFades<Values> | undefined,
    picture: LastPicture<Values>,
  ): RunningFades<Values> | undefined {
    if (!running || this.lastIndex < 0) return undefined;
    const left = this.isRearranged
      ? { ...running, includesOwn: true }
      : picture.goesOn(running, this.lastIndex, this.next);
    if (!left || left.timings.length === 0) return undefined;
    return { ...left, timings: left.timings.map((each) => this.goOn(each)) };
  }

  keepReferences(references: readonly ShownReference[]): ShownReference[] {
    const { show, lastIndex, next } = this;
    const [before, now] = [lastIndex, next.stepIndex].map((index) => trackedPlaybackReferences(next.cueList, index));
    return references.map((reference) => {
      const [last, held] = [before, now].map((each) => each?.find((one) => one.playbackId === reference.playbackId));
      const isSame = last === held && !(held && next.step.cue.playbackReferences);
      return this.keep(reference, isSame, held !== undefined, () => referencedLamps(show, reference));
    });
  }

  keepShapes({ effects, pixels }: ShownShapes): ShownShapes {
    const { show, lastIndex, next } = this;
    const isSame = (last: { originStepIndex: number } | undefined, held: typeof last) =>
      last?.originStepIndex === held?.originStepIndex && held?.originStepIndex !== next.stepIndex;
    const [before, now] = [lastIndex, next.stepIndex].map((index) => trackedCueListEffects(next.cueList, index));
    const [look, nextLook] = [lastIndex, next.stepIndex].map((index) => trackedPixelMapperLook(next.cueList, index));
    return {
      effects: effects.map((each) => {
        const { effect, leaves } = each;
        const [last, held] = [before, now].map((tracked) => tracked?.find((one) => one.effect.id === effect.id));
        return this.keep(each, isSame(last, held), !leaves, () => effectLamps(show, effect));
      }),
      // Patterns that mix have one time.
      pixels: pixels.map((each) =>
        this.keep(each, isSame(look, nextLook), nextLook !== undefined, () => lampsUnder(show, pixels)),
      ),
    };
  }

  /**
   * Drops its fade unless that goes on. `isSame` says that both steps have it from the same earlier one, or neither has it.
   * What is no longer held must not lie over what the next cue brings to its lamps.
   */
  private keep<Shown extends OnItsWay>(shown: Shown, isSame: boolean, isHeld: boolean, lamps: () => Fixture[]): Shown {
    const { fade } = shown;
    const goesOn = fade && this.lastIndex >= 0 && (this.isRearranged || (isSame && (isHeld || this.isFree(lamps()))));
    return { ...shown, fade: goesOn ? this.goOn(fade) : undefined };
  }

  /** The same fade, counted from the start of the next step. */
  private goOn({ timing, fadesOut, goneMs = 0 }: FadeTiming): FadeTiming {
    const gone = timingProgress(timing, goneMs + this.seenMs, fadesOut);
    const left = { timing, fadesOut, goneMs: goneMs + this.lastedMs, gone };
    // It may lead elsewhere now.
    const isShort = this.isRearranged && timeLeft(left) < rearrangingTime * 1000;
    return isShort ? { timing: resolveTiming(undefined, rearrangingTime, 0), fadesOut } : left;
  }

  /** Whether the next cue leaves these lamps alone. */
  private isFree(lamps: readonly Fixture[]): boolean {
    this.nextLamps ??= new Set(cueLamps(this.show, this.next.step.cue));
    return !lamps.some((lamp) => this.nextLamps?.has(lamp));
  }
}

function referencedLamps(show: Show, reference: PlaybackReference): Fixture[] {
  const lamps: Fixture[] = [];
  followReferences(show, [reference], 1, [], ({ cue, cueList, stepIndex }) => {
    const cues = cue ? [cue] : (cueList?.steps.slice(0, stepIndex + 1).map((step) => step.cue) ?? []);
    lamps.push(...cues.flatMap((each) => cueLamps(show, each)));
  });
  return lamps;
}

function lampsUnder(show: Show, pixels: readonly ShownPixels[]): Fixture[] {
  const { pixelMapperLayoutsById, fixturesById } = showIndex(show);
  return pixels.flatMap(({ snapshot }) => {
    const { cells = [] } = pixelMapperLayoutsById.get(snapshot.layoutId) ?? {};
    return cells.flatMap(({ fixtureId }) => fixturesById.get(fixtureId) ?? []);
  });
}
