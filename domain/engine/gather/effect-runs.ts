import { groupBy } from '../../core/maps';
import { activeCueListState, clampCueListStepIndex, stepLabel } from '../../cues/cue-timing';
import { effectDefinitionById } from '../../effects/library';
import { isEffectOn } from '../../effects/run';
import type { ColourMode, CueList, CueValues, FaderMode, PlaybackReference } from '../../records/cues';
import type { EffectInstance } from '../../records/effects';
import type { Playback } from '../../records/playback';
import { priorityRank } from '../attributes';
import { releasedList } from '../cue-list-phase';
import { releasedShapes, runName, stepEffects, visible } from '../cue-list-shapes';
import { freeCueLists, isCueListPlayback, playbackCue, playbackLevel, staysWhole } from '../playbacks';
import type { CueListShown, ShownEffect, ShownShapes } from '../records';
import { trackedCueListEffects } from '../tracking';
import { type Moment, playbackCueListState } from './moment';
import { fadedPlaybackReferences, followReferences } from './references';

/** One effect at work, and how its values take part. */
export interface EffectRun<Values> {
  /** With the start that counts here. */
  effect: EffectInstance;
  /** The same effect as the show has it: one object for as long as nobody edits it. */
  record: EffectInstance;
  source: string;
  programmer: boolean;
  /** 0..1: of its playback or cue list. */
  level: number;
  /** What is there of it, look by look, the present one last. Absent for all of it. */
  shares?: readonly EffectShare[];
  /** Its list has gone on, and wheels and heads are with the next look already. */
  leaves?: boolean | undefined;
  /** The same number for all effects of a cue list: what comes and what goes share their lamps. */
  together?: number;
  /** As in layers: it stands in the place of these colours, though a GO has renewed them since it began. */
  look?: string | undefined;
  faderMode: FaderMode;
  colourMode: ColourMode;
  rank: number;
  /** Milliseconds. */
  activatedAt: number;
  /** The same for intensities, as in layers. */
  raisedAt: number;
  /** See `staysWhole`. */
  covers?: boolean;
  /** Its playback is being pulled down: only light is left of it. */
  falling: boolean;
  /** Where a fade-to-fader crossfade starts. */
  fadeFrom?: Values;
  /** The look that a fade-to-fader position effect moves around. */
  baseValues?: CueValues;
}

/** How much of an effect is there with one look of its cue list, 0..1. */
export interface EffectShare {
  level: number;
  /** Absent where it began with that very step: then nothing goes before it. */
  tracked?: TrackedFrom;
}

/** An effect that has tracked from one step into the look of another. */
export interface TrackedFrom {
  cueList: CueList;
  originStepIndex: number;
  stepIndex: number;
}

type Role<Values> = Omit<EffectRun<Values>, 'effect' | 'record' | 'programmer'>;

/** Seconds, and the step's start on the clock where that decides. */
interface Start {
  startedAt: number;
  timecodeStart?: number | undefined;
}

/** The effects of playbacks, cue lists and releases, in the order in which they are laid over one another. */
export function gatherPlaybackEffects<Values>(moment: Moment<Values>): EffectRun<Values>[] {
  const runs = new Runs<Values>(moment.time);
  gatherDirectEffects(moment, runs);
  runs.list.sort((a, b) => a.rank - b.rank || a.raisedAt - b.raisedAt);
  gatherReferencedEffects(moment, runs);
  for (const cueList of freeCueLists(moment.show)) gatherFreeCueList(moment, cueList, runs);
  for (const cueList of moment.show.cueLists) gatherRelease(moment, cueList, runs);
  return runs.list;
}

/** The effects that the operator runs by hand. */
export function gatherProgrammerEffects<Values>({ show, time }: Moment<Values>): EffectRun<Values>[] {
  const runs = new Runs<Values>(time);
  for (const effect of show.effects) {
    runs.add(
      effect,
      effect,
      {
        source: 'Programmer effect',
        level: 1,
        faderMode: 'normal',
        colourMode: 'add',
        rank: priorityRank('normal'),
        activatedAt: 0,
        raisedAt: 0,
        falling: false,
      },
      true,
    );
  }
  return runs.list;
}

/** How much an effect's own fades let through, 0..1. */
export function effectBlend(effect: EffectInstance, time: number): number {
  const fade = (startedAt: number | undefined, duration: number | undefined) =>
    startedAt === undefined || !duration ? undefined : Math.max(0, Math.min(1, (time - startedAt) / duration));
  const out = fade(effect.fadeOutStartedAt, effect.fadeOutDuration);
  if (out !== undefined) return (effect.fadeOutFromLevel ?? 1) * (1 - out);
  return fade(effect.fadeInStartedAt, effect.fadeInDuration) ?? 1;
}

/** Whether nothing is seen of the colours that it stands in place of. */
export function isWhole({ shares, faderMode }: EffectRun<unknown>): boolean {
  return faderMode === 'normal' && (!shares || (shares.length === 1 && shares[0]?.level === 1));
}

/** Size masters scale position and beam effects. */
export function effectKind({ definitionId }: EffectInstance): { isPosition: boolean; isScaled: boolean } {
  const category = effectDefinitionById(definitionId)?.category;
  return { isPosition: category === 'position', isScaled: category === 'position' || category === 'beam' };
}

/** A paused effect is drawn like a running one, at the time of its pause. */
export function scaleEffect(effect: EffectInstance, speedScale: number, sizeScale: number): EffectInstance {
  const { speed, size } = effect.parameters;
  return {
    ...effect,
    enabled: true,
    parameters: { ...effect.parameters, speed: speed * speedScale, size: size * sizeScale },
  };
}

class Runs<Values> {
  readonly list: EffectRun<Values>[] = [];
  constructor(readonly time: number) {}

  /** A paused effect stands still at the time of its pause; a stopped one is left out. */
  add(effect: EffectInstance, start: Start, role: Role<Values>, programmer = false): void {
    if (!isEffectOn(effect)) return;
    const { startedAt, timecodeStart } = start;
    const same = startedAt === effect.startedAt && timecodeStart === effect.timecodeStart;
    this.list.push({
      programmer,
      record: effect,
      effect: same ? effect : { ...effect, startedAt, timecodeStart },
      ...role,
    });
  }
}

function gatherDirectEffects<Values>(moment: Moment<Values>, runs: Runs<Values>): void {
  const { show, time, playbackState } = moment;
  for (const playback of show.playbacks) {
    const percent = playbackLevel(playback, moment.runtimeLevels);
    if (!(percent > 0)) continue;
    const role = {
      level: percent / 100,
      faderMode: playback.faderMode,
      colourMode: playback.colourMode ?? 'add',
      rank: priorityRank(playback.priority),
      activatedAt: playback.activatedAt,
      raisedAt: playback.activatedAt,
      falling: playbackState?.releasing.has(playback.id) ?? false,
      fadeFrom: playbackState?.fadeFrom.get(playback.id),
    };
    const cue = playbackCue(show, playback);
    if (cue) {
      const start = { startedAt: playback.activatedAt / 1000 };
      for (const effect of cue.effects) {
        runs.add(effect, start, {
          source: playback.label || cue.name,
          look: playback.id,
          baseValues: cue.values,
          covers: staysWhole(playback, cue),
          ...role,
        });
      }
      continue;
    }
    const state = playbackCueListState(show, playback, percent, time);
    if (!state) continue;
    const source = `${playback.label || state.cueList.name}: ${stepLabel(state.step)}`;
    const shown = stepEffects(state, playbackState?.cueLists.get(state.cueList.id), time, playback.activatedAt);
    const activatedAt = state.cueList.stepStartedAt ?? playback.activatedAt;
    addShown(state.cueList, shown, { source, baseValues: state.step.cue.values, ...role, activatedAt }, runs);
  }
}

/** An effect that tracks on from look to look is one run. */
function addShown<Values>(
  cueList: CueList,
  shown: readonly ShownEffect[],
  role: Role<Values>,
  runs: Runs<Values>,
): void {
  const together = runs.list.length + 1;
  const runOf = (each: ShownEffect) => `${runName(each)} ${each.faderShare ?? 1}`;
  for (const parts of groupBy(visible(shown), runOf).values()) {
    const { effect, startedAt, timecodeStart, faderShare = 1, ...last } = parts.at(-1) as ShownEffect;
    const leaves = last.leaves && !last.keepsHeads;
    const shares = parts.map(({ stepId, lookId, steps = cueList.steps, level }): EffectShare => {
      if (stepId === lookId) return { level };
      const placeOf = (searched: string) => steps.findIndex(({ id }) => id === searched);
      const tracked = { originStepIndex: placeOf(stepId), stepIndex: placeOf(lookId) };
      return { level, tracked: { cueList: { ...cueList, steps }, ...tracked } };
    });
    // What has come up since it began still covers it.
    const activatedAt = Math.max(role.raisedAt, Math.round(startedAt * 1000));
    const place = { activatedAt, look: cueList.id, level: role.level * faderShare };
    runs.add(effect, { startedAt, timecodeStart }, { ...role, ...place, shares, leaves, together });
  }
}

function gatherReferencedEffects<Values>(moment: Moment<Values>, runs: Runs<Values>): void {
  const { show, time, playbackState } = moment;
  for (const playback of show.playbacks) {
    const percent = playbackLevel(playback, moment.runtimeLevels);
    if (!(percent > 0)) continue;
    const cue = playbackCue(show, playback);
    const { id, activatedAt } = playback;
    const root = { activatedAt, raisedAt: activatedAt, level: percent / 100, chain: [id], look: id };
    if (cue) {
      const source = playback.label || cue.name;
      followEffects(moment, cue.playbackReferences ?? [], { source, ...root }, runs);
      continue;
    }
    const state = playbackCueListState(show, playback, percent, time);
    if (!state) continue;
    const references = fadedPlaybackReferences(state, playbackState?.cueLists.get(state.cueList.id));
    const source = `${playback.label || state.cueList.name}: ${stepLabel(state.step)}`;
    followEffects(moment, references, { source, ...root, look: state.cueList.id }, runs);
  }
}

interface Root {
  source: string;
  activatedAt: number;
  raisedAt: number;
  level: number;
  chain: string[];
  look: string;
}

function followEffects<Values>(
  { show }: Moment<Values>,
  references: readonly PlaybackReference[],
  root: Root,
  runs: Runs<Values>,
): void {
  const roleOf = (playback: Playback, level: number, rank: number): Role<Values> => ({
    source: root.source,
    level,
    faderMode: playback.faderMode,
    colourMode: playback.colourMode ?? 'add',
    rank,
    activatedAt: root.activatedAt,
    raisedAt: root.raisedAt,
    falling: false,
    look: root.look,
  });
  followReferences(show, references, root.level, root.chain, ({ playback, level, cue, cueList, stepIndex }) => {
    const role = roleOf(playback, level, priorityRank(playback.priority ?? cue?.priority ?? cueList?.priority));
    const start = { startedAt: root.activatedAt / 1000 };
    for (const effect of cue?.effects ?? []) runs.add(effect, start, role);
    for (const { effect, originStepIndex } of cueList ? trackedCueListEffects(cueList, stepIndex) : []) {
      const tracked = cueList && { cueList, originStepIndex, stepIndex };
      runs.add(effect, start, { ...role, shares: [{ level: 1, tracked }] });
    }
  });
}

function gatherFreeCueList<Values>(moment: Moment<Values>, cueList: CueList, runs: Runs<Values>): void {
  const state = activeCueListState(cueList, moment.time);
  if (!state) return;
  const activatedAt = cueList.stepStartedAt ?? 0;
  const fade = moment.playbackState?.cueLists.get(cueList.id);
  addShown(
    cueList,
    stepEffects(state, fade, moment.time, 0),
    {
      source: `${cueList.name}: ${stepLabel(state.step)}`,
      level: 1,
      faderMode: cueList.faderMode,
      colourMode: 'add',
      rank: priorityRank(cueList.priority),
      activatedAt,
      raisedAt: 0,
      falling: false,
    },
    runs,
  );
  const references = fadedPlaybackReferences(state, fade);
  const root = { source: cueList.name, activatedAt, raisedAt: 0, level: 1, chain: [], look: cueList.id };
  followEffects(moment, references, root, runs);
}

/** A released look takes its effects along as they are: they fade out, or stay with a preserved one. */
function gatherRelease<Values>(
  { show, time, playbackState }: Moment<Values>,
  cueList: CueList,
  runs: Runs<Values>,
): void {
  const fade = playbackState?.cueLists.get(cueList.id);
  const handle = show.playbacks.find((each) => isCueListPlayback(each) && each.assignedId === cueList.id);
  const leave = (released: CueList, shapes: ShownShapes, start: CueListShown<Values> | undefined, falling: boolean) => {
    const { behaviour, startedAt = 0 } = released.releaseState ?? {};
    addShown(
      cueList,
      releasedShapes(released, shapes, time).effects,
      {
        source: `${cueList.name}: ${behaviour === 'timed' ? 'timed release' : 'preserved'}`,
        level: start?.level ?? 1,
        faderMode: ((start && handle) ?? cueList).faderMode,
        fadeFrom: start?.fadeFrom,
        colourMode: start?.colourMode ?? 'add',
        rank: priorityRank(cueList.priority),
        activatedAt: start?.activatedAt ?? startedAt,
        raisedAt: start?.raisedAt ?? 0,
        falling,
      },
      runs,
    );
  };
  // Heads and colours are the list's again, as with its values.
  if (fade?.leaving) leave(fade.leaving.cueList, fade.leaving.shapes, fade.leaving.start, true);
  const released = releasedList(cueList, time, fade);
  if (released) leave(released, fade?.start ? fade.startShapes : storedShapes(released, time), fade?.start, false);
}

/** Of a list that was met in its release. */
function storedShapes(cueList: CueList, time: number): ShownShapes {
  const stepIndex = clampCueListStepIndex(cueList, cueList.releaseState?.stepIndex ?? 0);
  const step = cueList.steps[stepIndex];
  const state = step && { cueList, step, stepIndex, elapsedMs: Number.POSITIVE_INFINITY };
  return { pixels: [], effects: state ? stepEffects(state, undefined, time) : [] };
}
