import { createRecord } from '../core/maps';
import type { RuntimeLevels } from '../playback/records';
import type { Programmer } from '../programmer/records';
import type { Show } from '../show/records';
import { calculateDmxFrames } from './calculate';
import { createLtpPlaybackState } from './plain/calculate';
import type { EngineOptions, EngineResult } from './records';

/** What a window asks the engine to calculate. */
export interface OutputEngineInput {
  /** The engine's copy of the show. The same object means that nothing in it changed. */
  show: Show;
  programmer: Programmer;
  runtimeLevels: RuntimeLevels;
  /** Seconds since 1970, with fraction. */
  effectTime: number;
  options: Pick<EngineOptions, 'pixelMapperAudioLevel' | 'effectSpeedPhaseOffsets' | 'pixelMapperLayerPhaseOffsets'>;
  /** Rises by 1 whenever any of the others but the time is another object. */
  controlRevision: number;
}

/** Where a target stands in an effect. */
export interface EffectPhase {
  /** Cycles. */
  phase: number;
  speedScale: number;
}

/** The live output, and what the visualisers show. */
export interface OutputPair {
  engine: EngineResult;
  /** The blind preview; the live result itself while the programmer is not blind. */
  visualiserEngine: EngineResult;
  /** By the texts of `effectPhaseKey`. */
  readonly effectPhases: ReadonlyMap<string, EffectPhase>;
}

export interface OutputEngineResult extends OutputPair {
  /** Milliseconds. */
  timing: { calculationMs: number; roundTripMs: number };
}

type Stores = Required<Pick<EngineOptions, 'effectSpeedPhaseState' | 'ltpValues' | 'ltpPlaybackState'>>;

const createStores = (): Stores => ({
  effectSpeedPhaseState: new Map(),
  ltpValues: createRecord(),
  ltpPlaybackState: createLtpPlaybackState(),
});

/** What the output carries from one calculation to the next. Only the engine looks inside. */
export interface OutputRuntimeState {
  showId?: string;
  live: Stores;
  preview: Stores;
  wasBlind: boolean;
}

export function createOutputRuntimeState(): OutputRuntimeState {
  return { live: createStores(), preview: createStores(), wasBlind: false };
}

export function calculateLiveAndVisualiserOutput(
  input: OutputEngineInput,
  state: OutputRuntimeState = createOutputRuntimeState(),
): OutputPair {
  const { show, programmer, runtimeLevels, effectTime, options } = input;
  if (state.showId !== show.id) Object.assign(state, createOutputRuntimeState(), { showId: show.id });
  if (programmer.blind && !state.wasBlind) state.preview = structuredClone(state.live);
  state.wasBlind = programmer.blind;
  const engine = calculateDmxFrames(show, programmer, runtimeLevels, effectTime, { ...options, ...state.live });
  const visualiserEngine = programmer.blind
    ? calculateDmxFrames(show, programmer, runtimeLevels, effectTime, {
        ...options,
        ...state.preview,
        previewBlind: true,
      })
    : engine;
  const phases = (programmer.blind ? state.preview : state.live).effectSpeedPhaseState;
  return {
    engine,
    visualiserEngine,
    effectPhases: new Map([...phases].map(([key, { phase, speedScale }]) => [key, { phase, speedScale }])),
  };
}
