import type { ColourMode, FaderMode, PlaybackReference } from '../cues/records';

/** Target id to attribute key to percent. */
export type ValueMap = Record<string, Record<string, number>>;

/** Who drives a channel, in words that the operator reads. */
export interface ChannelSource {
  fixtureId: string;
  attribute: string;
  source: string;
  valueSource?: string;
  valueGenerator?: string;
  value: number;
}

export interface DmxFrame {
  universe: number;
  /** 512 bytes; index 0 is address 1. */
  channels: ArrayLike<number>;
  /** Address 1..512 to its source; an address that nothing writes has none. */
  sources: Record<number, ChannelSource>;
}

export interface AddressConflict {
  fixtureId: string;
  otherFixtureId: string;
  universe: number;
  start: number;
  end: number;
}

export interface EngineResult {
  frames: DmxFrame[];
  conflicts: AddressConflict[];
  /** Final values, after the fixture options. */
  activeSources: ValueMap;
  /** Pan and tilt before effects: where a fade from the current position starts. */
  positionBaseValues: Record<string, { pan?: number; tilt?: number }>;
  /** Values just before the fixture options: what recording writes back. */
  valuesBeforeOptions?: ValueMap;
}

export interface EffectPhaseRecord {
  speedScale: number;
  phase: number;
  rate: number;
  offset: number;
  requestedOffset: number;
  seenAt: number;
}

export type EffectPhaseState = Map<string, EffectPhaseRecord>;

/** What a cue list gave to the output. */
export interface CueListShown<Values = ValueMap> {
  values: Values;
  /** With the levels that a fade had given them. */
  references: readonly PlaybackReference[];
  /** 0..1. */
  level: number;
}

/** Where a cue list stands in its steps, and the look that its present fade began with. */
export interface CueListFade<Values = ValueMap> {
  phase: string;
  startedAt: number;
  /** Absent for a list that was met in the middle of its fade. */
  start?: CueListShown<Values>;
  /** In the last calculation; absent when it gave nothing. */
  shown?: CueListShown<Values>;
}

/** What playbacks and cue lists carry from one calculation to the next. */
export interface LtpPlaybackState<Values = ValueMap> {
  levels: Map<string, number>;
  activatedAt: Map<string, number>;
  /** Playbacks whose fader is being pulled down. They give light only. */
  releasing: Set<string>;
  /** The time at which a releasing playback last fell or stood at 0. */
  fellAt: Map<string, number>;
  /** The step on which each playback's cue list stood. */
  steps: Map<string, string>;
  /** The held values at the moment at which a playback came up. */
  fadeFrom: Map<string, Values>;
  cueLists: Map<string, CueListFade<Values>>;
  /** The last output of attributes that only effects or the pixel mapper move. The store keeps what lies beneath. */
  movements: Values;
}

export interface EngineOptions {
  previewBlind?: boolean;
  pixelMapperAudioLevel?: number;
  pixelMapperLayerPhaseOffsets?: Record<string, number>;
  effectSpeedPhaseOffsets?: Record<string, number>;
  effectSpeedPhaseState?: EffectPhaseState;
  ltpValues?: ValueMap;
  ltpPlaybackState?: LtpPlaybackState;
}

export interface EngineContribution {
  fixtureId: string;
  attribute: string;
  value: number;
  source: string;
  valueSource?: string;
  valueGenerator?: string;
  priority: Priority;
  activatedAt: number;
  /** 0..1. */
  level: number;
  faderMode: FaderMode;
  colourMode: ColourMode;
  fadeFromValue?: number;
  blockLower?: boolean;
  mode?: ColourMode;
  effectBlend?: number;
}
