import type { CueList } from '../../records/cues';
import type { Show } from '../../records/show';
import { begins, phaseOf } from '../cue-list-phase';
import { cueListShapes, noShapes } from '../cue-list-shapes';
import { newPlaybackTracking } from '../playback-state';
import { playbackCue } from '../playbacks';
import type { CueListFade, Leading, PlaybackTracking, ShownShapes } from '../records';
import { HeldSlots } from './held-slots';
import { EngineMemory } from './memory';
import { EffectPhases } from './phases';
import { type Plan, planFor } from './plan';

/** A fade without what is in the show, and with the shapes of the last picture. */
type KeptFade = Omit<CueListFade<Float64Array>, 'began' | 'last'> &
  Pick<CueList, 'releaseState'> & { shapes: ShownShapes };

/**
 * What an engine needs to go on with the light of another one: what is held, who gave what, and what fades began with. It
 * can be stored.
 * The show is not in it, which is large and comes another way.
 */
export interface Handover {
  showId: string;
  /** Seconds: the moment of the last picture, if the light was moving. */
  endedAt?: number | undefined;
  /** All numbers of attributes depend on it. */
  rig: readonly string[];
  held: ReturnType<HeldSlots['handOver']>;
  phases: ReturnType<EffectPhases['handOver']>;
  leading?: Leading<Float64Array>;
  tracking: Omit<PlaybackTracking<Float64Array>, 'last' | 'cues' | 'cueLists'>;
  cueLists: ReadonlyMap<string, KeptFade>;
}

export function handOver(memory: EngineMemory, showId: string, endedAt?: number): Handover | undefined {
  const { plan, held, phases, leading, tracking } = memory;
  if (!plan || !held) return undefined;
  memory.noteShown();
  const { last: inputs, cues: _cues, cueLists, ...rest } = tracking;
  const time = inputs?.time ?? 0;
  const fades = [...cueLists].map(([id, each]) => {
    const { began, last: _last, leaving, ...fade } = each;
    const shapes = withoutSteps(cueListShapes(each, time));
    const startShapes = withoutSteps(fade.startShapes);
    const left = leaving && { ...leaving, shapes: withoutSteps(leaving.shapes) };
    return [id, { ...fade, releaseState: began.releaseState, shapes, startShapes, leaving: left }] as const;
  });
  return {
    showId,
    endedAt,
    rig: rigOf(plan),
    held: held.handOver(),
    phases: phases.handOver(),
    leading,
    tracking: rest,
    cueLists: new Map(fades),
  };
}

/** Steps come with the show. Those that are no longer there would lose their columns in a store. */
const withoutSteps = ({ effects, pixels }: ShownShapes): ShownShapes => ({
  effects: effects.map(({ steps: _steps, ...each }) => each),
  pixels,
});

/** Nothing when the rig is another one by now. */
export function takeOver(handover: Handover, show: Show, time: number): EngineMemory | undefined {
  const { rig, held, phases, leading, tracking, cueLists } = handover;
  const plan = planFor(show);
  const own = rigOf(plan);
  if (own.length !== rig.length || own.some((each, place) => each !== rig[place])) return undefined;
  const memory = new EngineMemory();
  memory.plan = plan;
  memory.held = HeldSlots.takeOver(plan, held, memory.merged);
  memory.phases = EffectPhases.takeOver(phases);
  if (leading) memory.leading = leading;
  memory.tracking = { ...newPlaybackTracking(), ...tracking };
  for (const playback of show.playbacks) {
    const cue = playbackCue(show, playback);
    if (cue) memory.tracking.cues.set(playback.id, cue);
  }
  for (const cueList of show.cueLists) {
    const kept = cueLists.get(cueList.id);
    if (!kept) continue;
    // An older version has kept no shapes.
    const { shapes = noShapes, startShapes = noShapes, leaving, releaseState, ...fade } = kept;
    // The show no longer has a release after which a song waits for its first cue.
    const began = releaseState ? { ...cueList, active: false, releaseState } : cueList;
    const phase = phaseOf(cueList, time, { phase: fade.phase, began });
    // One that has gone on meanwhile begins its fade now.
    const step = begins(cueList, phase, fade) ? { startShapes: shapes } : { startShapes, last: phase.state, began };
    memory.tracking.cueLists.set(cueList.id, { ...fade, leaving: leaving?.shapes && leaving, began: cueList, ...step });
  }
  return memory;
}

const rigOf = ({ fixtures, size }: Plan) => [
  `${size}`,
  ...fixtures.map(({ id, personalityId }) => `${id} ${personalityId}`),
];
