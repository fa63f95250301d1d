import type { EffectPhase, EngineResult } from '../records/light';
import type { RuntimeLevels } from '../records/playback';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import { OutputEngine } from './fast/engine';
import { type Handover, takeOver } from './fast/handover';
import { EngineMemory } from './fast/memory';
import type { BlockResult } from './fast/result';
import type { EngineOptions } from './records';

/** What a window asks the engine to calculate. */
export interface OutputEngineInput {
  /** The engine's copy of the show. The same object means that nothing in it changed. */
  show: Show;
  programmer: Programmer;
  /** The programmer with Highlight over it; absent while that is off. */
  highlight?: Programmer;
  runtimeLevels: RuntimeLevels;
  /** Seconds since 1970, with fraction. */
  effectTime: number;
  options: OutputEngineOptions;
  /** Rises by 1 whenever any of the others but the time is another object. */
  controlRevision: number;
}

export type OutputEngineOptions = Pick<
  EngineOptions,
  'pixelMapperAudioLevel' | 'effectSpeedPhaseOffsets' | 'pixelMapperLayerPhaseOffsets'
>;

/** The live output, and what the visualisers show. */
export interface OutputPair {
  engine: EngineResult;
  /** The blind preview; the live result itself while the programmer is not blind. */
  visualiserEngine: EngineResult;
  /** Both without Highlight. Whatever goes into cues or the programmer is read here. */
  beneathHighlight: Pick<OutputPair, 'engine' | 'visualiserEngine'>;
  /** By the texts of `effectPhaseKey`. Made when it is first read. */
  readonly effectPhases: ReadonlyMap<string, EffectPhase>;
}

export interface OutputEngineResult extends OutputPair {
  /** Milliseconds. */
  timing: { calculationMs: number; roundTripMs: number };
}

/** What the output carries from one calculation to the next. Only the engine looks inside. */
export interface OutputRuntimeState {
  readonly engine: OutputEngine;
  showId?: string;
  /** From an engine that is gone. Its show has yet to come. */
  handover?: Handover | undefined;
  live: EngineMemory;
  preview: EngineMemory;
  wasBlind: boolean;
  wasHighlighted: boolean;
}

export function createOutputRuntimeState(mostLabels?: number): OutputRuntimeState {
  return {
    engine: new OutputEngine(mostLabels),
    live: new EngineMemory(),
    preview: new EngineMemory(),
    wasBlind: false,
    wasHighlighted: false,
  };
}

/** Another show starts with nothing held, nothing moving and no fades, unless another engine has begun it. */
function resetOnShowChange({ show, effectTime }: OutputEngineInput, state: OutputRuntimeState): void {
  if (state.showId === show.id) return;
  state.showId = show.id;
  const { handover } = state;
  const isBegun = handover?.showId === show.id;
  if (isBegun) state.handover = undefined;
  state.live = (isBegun && takeOver(handover, show, effectTime)) || new EngineMemory();
  state.preview = new EngineMemory();
  state.wasBlind = false;
}

export function calculateLiveAndVisualiserOutput(
  input: OutputEngineInput,
  state: OutputRuntimeState = createOutputRuntimeState(),
): OutputResults {
  resetOnShowChange(input, state);
  const { show, programmer, highlight, runtimeLevels, effectTime, options } = input;
  // Highlight starts over from the light beneath it each time, so that nothing of it can stay.
  const highlightMemory = highlight && state.live.copy();
  // The lamps need the live result again, whose memory may have left long ago.
  if (state.wasHighlighted && !highlight) state.live.lastResult = undefined;
  state.wasHighlighted = highlight !== undefined;
  // The preview goes on from the moment at which blind was switched on.
  if (programmer.blind && !state.wasBlind) state.preview = state.live.copy();
  state.wasBlind = programmer.blind;
  const calculate = (values: Programmer, memory: EngineMemory, previewBlind = false) => {
    const own = previewBlind ? { ...options, previewBlind } : options;
    return state.engine.calculate(show, values, runtimeLevels, effectTime, own, memory);
  };
  const live = calculate(programmer, state.live);
  const preview = programmer.blind ? calculate(programmer, state.preview, true) : live;
  return new OutputResults(live, preview, highlightMemory && calculate(highlight, highlightMemory));
}

export class OutputResults implements OutputPair {
  private phases?: ReadonlyMap<string, EffectPhase>;

  readonly engine: BlockResult;
  readonly visualiserEngine: BlockResult;
  readonly beneathHighlight: { engine: BlockResult; visualiserEngine: BlockResult };

  constructor(
    live: BlockResult,
    preview: BlockResult,
    readonly highlighted?: BlockResult,
  ) {
    this.engine = highlighted ?? live;
    this.visualiserEngine = highlighted ?? preview;
    this.beneathHighlight = { engine: live, visualiserEngine: preview };
  }

  get effectPhases(): ReadonlyMap<string, EffectPhase> {
    this.phases ??= this.beneathHighlight.visualiserEngine.effectPhases;
    return this.phases;
  }
}
