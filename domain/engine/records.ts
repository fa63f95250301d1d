import type { ColourMode, FaderMode, Priority } from '../cues/records';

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

/** What a cue list showed in the last calculation: where a new fade starts. */
export interface CueListShown {
  values: ValueMap;
  references: Record<string, number>;
  level: number;
}

export interface LtpPlaybackState {
  levels: Map<string, number>;
  activatedAt: Map<string, number>;
  releasing: Set<string>;
  fadeFrom: Map<string, ValueMap>;
  cueLists: Map<string, CueListShown>;
  [key: string]: unknown;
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
