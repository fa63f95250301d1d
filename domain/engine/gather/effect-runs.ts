import {
  activeCueListState,
  type CueListStepState,
  clampCueListStepIndex,
  stepBegan,
  stepLabel,
  timecodeAlignedStart,
} from '../../cues/cue-timing';
import { effectDefinitionById } from '../../effects/library';
import { isEffectOn } from '../../effects/run';
import type { ColourMode, CueList, CueValues, FaderMode, PlaybackReference } from '../../records/cues';
import type { EffectInstance } from '../../records/effects';
import type { Playback } from '../../records/playback';
import { priorityRank } from '../attributes';
import { isReleasing, releaseRemainder } from '../cue-list-fades';
import { stepArrival } from '../fading-step';
import { isCueListPlayback, playbackCue, playbackLevel } from '../playbacks';
import { type TrackedEffect, trackedCueListEffects } from '../tracking';
import { freeCueLists, type Moment, playbackCueListState } from './moment';
import { fadedPlaybackReferences, followReferences } from './references';

/** One effect at work, and how its values take part. */
export interface EffectRun<Values> {
  /** With the start that counts here. */
  effect: EffectInstance;
  /** The same effect as the show has it: one object for as long as nobody edits it. */
  record: EffectInstance;
  source: string;
  programmer: boolean;
  /** 0..1. */
  level: number;
  /** 0..1: how far it has come in with its step, which is in the level already. Absent for all of it. */
  arrived?: number;
  faderMode: FaderMode;
  colourMode: ColourMode;
  rank: number;
  /** Milliseconds. */
  activatedAt: number;
  /** The same for intensities, as in layers. */
  raisedAt: number;
  /** Its playback is being pulled down: only light is left of it. */
  falling: boolean;
  /** Where a fade-to-fader crossfade starts. */
  fadeFrom?: Values;
  /** The look that a fade-to-fader position effect moves around. */
  baseValues?: CueValues;
}

type Role<Values> = Omit<EffectRun<Values>, 'effect' | 'record' | 'programmer'>;

/** Seconds, and the step's start on the clock where that decides. */
interface Start {
  startedAt: number;
  timecodeStart?: number;
}

/** The effects of playbacks, cue lists and releases, in the order in which they are laid over one another. */
export function gatherPlaybackEffects<Values>(moment: Moment<Values>): EffectRun<Values>[] {
  const runs = new Runs<Values>(moment.time);
  gatherDirectEffects(moment, runs);
  runs.list.sort((a, b) => a.rank - b.rank || a.activatedAt - b.activatedAt);
  gatherReferencedEffects(moment, runs);
  for (const cueList of freeCueLists(moment.show)) gatherFreeCueList(moment, cueList, runs);
  for (const cueList of moment.show.cueLists) if (isReleasing(cueList)) gatherRelease(moment, cueList, runs);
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

/** Whether a movement goes around a value with this source: around everything but another movement. */
export function isBaseSource(source: { source: string; valueGenerator?: string } | undefined): boolean {
  if (!source) return false;
  const fromProgrammer = source.source.startsWith('Programmer (') || source.source.startsWith('Programmer effect');
  return fromProgrammer || source.valueGenerator !== 'Effect';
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
        runs.add(effect, start, { source: playback.label || cue.name, baseValues: cue.values, ...role });
      }
      continue;
    }
    const state = playbackCueListState(show, playback, percent, time);
    if (!state) continue;
    const source = `${playback.label || state.cueList.name}: ${stepLabel(state.step)}`;
    gatherStepEffects(
      moment,
      state,
      playback.activatedAt,
      { source, baseValues: state.step.cue.values, ...role },
      runs,
    );
  }
}

/** Effects of the present step come in with it; those that track on from earlier steps run at full. */
function gatherStepEffects<Values>(
  { playbackState }: Moment<Values>,
  state: CueListStepState,
  activatedAt: number,
  role: Role<Values>,
  runs: Runs<Values>,
): void {
  const { cueList, stepIndex } = state;
  const arrived = stepArrival(state, playbackState?.cueLists.get(cueList.id));
  for (const tracked of trackedCueListEffects(cueList, stepIndex)) {
    const isCurrent = tracked.originStepIndex === stepIndex;
    const fallback = isCurrent ? (cueList.stepStartedAt ?? activatedAt) / 1000 : trackedStart(cueList, tracked);
    const start = timecodeAlignedStart(cueList, tracked.originStepIndex, runs.time, fallback);
    runs.add(tracked.effect, start, isCurrent ? { ...role, level: role.level * arrived, arrived } : role);
  }
}

/** In seconds: a movement that tracks on runs on unbroken. */
function trackedStart(cueList: CueList, { effect, originStepIndex }: TrackedEffect): number {
  const began = stepBegan(cueList, originStepIndex);
  return began === undefined ? effect.startedAt : began / 1000;
}

function gatherReferencedEffects<Values>(moment: Moment<Values>, runs: Runs<Values>): void {
  const { show, time, playbackState } = moment;
  for (const playback of show.playbacks) {
    const percent = playbackLevel(playback, moment.runtimeLevels);
    if (!(percent > 0)) continue;
    const cue = playbackCue(show, playback);
    const { id, activatedAt } = playback;
    const root = { activatedAt, raisedAt: activatedAt, level: percent / 100, chain: [id] };
    if (cue) {
      const source = playback.label || cue.name;
      followEffects(moment, cue.playbackReferences ?? [], { source, ...root }, runs);
      continue;
    }
    const state = playbackCueListState(show, playback, percent, time);
    if (!state) continue;
    const references = fadedPlaybackReferences(state, playbackState?.cueLists.get(state.cueList.id));
    const source = `${playback.label || state.cueList.name}: ${stepLabel(state.step)}`;
    followEffects(moment, references, { source, ...root }, runs);
  }
}

interface Root {
  source: string;
  activatedAt: number;
  raisedAt: number;
  level: number;
  chain: string[];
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
  });
  followReferences(show, references, root.level, root.chain, ({ playback, level, cue, cueList, stepIndex }) => {
    const role = roleOf(playback, level, priorityRank(playback.priority ?? cue?.priority ?? cueList?.priority));
    const start = { startedAt: root.activatedAt / 1000 };
    const effects = cue ? cue.effects : cueList ? stepEffects(cueList, stepIndex) : [];
    for (const effect of effects) runs.add(effect, start, role);
  });
}

const stepEffects = (cueList: CueList, stepIndex: number) =>
  trackedCueListEffects(cueList, stepIndex).map(({ effect }) => effect);

function gatherFreeCueList<Values>(moment: Moment<Values>, cueList: CueList, runs: Runs<Values>): void {
  const state = activeCueListState(cueList, moment.time);
  if (!state) return;
  const activatedAt = cueList.stepStartedAt ?? 0;
  gatherStepEffects(
    moment,
    state,
    0,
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
  const references = fadedPlaybackReferences(state, moment.playbackState?.cueLists.get(cueList.id));
  followEffects(moment, references, { source: cueList.name, activatedAt, raisedAt: 0, level: 1, chain: [] }, runs);
}

/** A released look takes its effects along as they are: they fade out, or stay with a preserved one. */
function gatherRelease<Values>(moment: Moment<Values>, cueList: CueList, runs: Runs<Values>): void {
  const release = cueList.releaseState;
  if (!release) return;
  const start = moment.playbackState?.cueLists.get(cueList.id)?.start;
  const handle = moment.show.playbacks.find((each) => isCueListPlayback(each) && each.assignedId === cueList.id);
  const timed = release.behaviour === 'timed';
  const level = (start?.level ?? 1) * releaseRemainder(cueList, moment.time);
  if (!(level > 0)) return;
  for (const tracked of trackedCueListEffects(cueList, clampCueListStepIndex(cueList, release.stepIndex))) {
    runs.add(
      tracked.effect,
      { startedAt: trackedStart(cueList, tracked) },
      {
        source: `${cueList.name}: ${timed ? 'timed release' : 'preserved'}`,
        level,
        faderMode: ((start && handle) ?? cueList).faderMode,
        fadeFrom: start?.fadeFrom,
        colourMode: 'add',
        rank: priorityRank(cueList.priority),
        activatedAt: release.startedAt,
        raisedAt: start?.raisedAt ?? 0,
        falling: false,
      },
    );
  }
}
