/**
 * Describes an effect as it is stored and as it runs. An instance names its definition and
 * fixtures and carries the parameters, the timing and the fades; a custom effect also brings its
 * own tracks of keyframes inside the parameters. These are shapes only: ranges are kept by the
 * code that normalises stored data.
 */
export type EffectDirection = 'normal' | 'reverse' | 'inward' | 'outward' | 'random';
export type SyncMode = 'free' | 'bpm' | 'tapTempo';
export type TapDivision = 'halfBeat' | 'beat' | '2beats' | '4beats' | '8beats' | '16beats';
export type RunMode = 'single' | 'count' | 'infinite';
export type DistributionScope = 'fixture' | 'emitter';
export type KeyframeCurve = 'linear' | 'snap-in' | 'snap-out' | 'ease-in' | 'ease-out' | 'ease-in-out';

/** 0..1 each. */
export interface EffectColour {
  red: number;
  green: number;
  blue: number;
}

export interface EffectKeyframe {
  id: string;
  /** 0..1 of the cycle. */
  position: number;
  /** A number, or "#rrggbb" on colour tracks. */
  value: number | string;
  curve: KeyframeCurve;
}

export interface CustomEffectTrack {
  id: string;
  /** An attribute key, or "colour" for red, green and blue together. */
  attribute: string;
  keyframes: EffectKeyframe[];
  phase: number;
  spread: number;
  direction: EffectDirection;
  distributionScope?: DistributionScope;
}

export interface CustomEffect {
  /**
   * Length of one pass at speed 1: 4 beats at 60 bpm and speed 2 last 2 s.
   */
  duration: number;
  durationUnit: 'seconds' | 'beats';
  attributes: CustomEffectTrack[];
}

/** Values are 0..1, and -1..1 for pan, tilt and rotations. */
export interface EffectParameters {
  /**
   * A factor on the tempo. Negative values run the cycle backwards, and 0 makes it stand still.
   */
  speed: number;
  size: number;
  offset: number;
  /**
   * Degrees, as is the spread: 90 is a quarter of the cycle.
   */
  phase: number;
  spread: number;
  direction: EffectDirection;
  /**
   * 0 means no grouping; for blocks and wings, 0 and 1 come to the same in the preview.
   */
  groupSize: number;
  blocks: number;
  wings: number;
  fade: number;
  dutyCycle: number;
  baseValues: Record<string, number>;
  paletteValues?: { colourA?: EffectColour; colourB?: EffectColour; colours?: EffectColour[] };
  customEffect?: CustomEffect;
}

/** A running or stored effect. Its instants are seconds since 1970. */
export interface EffectInstance {
  id: string;
  definitionId: string;
  name: string;
  fixtureIds: string[];
  fixtureOrderMode?: 'custom';
  parameters: EffectParameters;
  syncMode: SyncMode;
  tapDivision: TapDivision;
  bpm: number;
  runMode: RunMode;
  runCount: number;
  distributionScope: DistributionScope;
  releaseOnComplete?: true;
  enabled: boolean;
  startedAt: number;
  /**
   * While this is set, elapsed time is counted up to here instead of up to now.
   */
  pausedAt?: number;
  paletteId?: string;
  fadeInStartedAt?: number;
  fadeInDuration?: number;
  fadeOutStartedAt?: number;
  fadeOutDuration?: number;
  fadeOutFromLevel?: number;
}
