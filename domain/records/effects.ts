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
  duration: number;
  durationUnit: 'seconds' | 'beats';
  attributes: CustomEffectTrack[];
}

/** Values are 0..1, and -1..1 for pan, tilt and rotations. */
export interface EffectParameters {
  speed: number;
  size: number;
  offset: number;
  phase: number;
  spread: number;
  direction: EffectDirection;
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
  pausedAt?: number;
  paletteId?: string;
  fadeInStartedAt?: number;
  fadeInDuration?: number;
  fadeOutStartedAt?: number;
  fadeOutDuration?: number;
  fadeOutFromLevel?: number;
  /**
   * Only while the effect's start follows a timecode clock: the place of its step on that clock, in seconds. It stands
   * for `startedAt`, which is then worked out anew for each frame, in phase keys and random orders. Never stored.
   */
  timecodeStart?: number;
}

/** One fixture or cell as an effect sees it. */
export interface EffectTarget {
  id: string;
  index: number;
  /** Id of the fixture type. */
  profile: string;
  /** The attributes' current values in effect scale. */
  attributes: Record<string, number>;
  fixtureIndex: number;
  fixtureCount: number;
  emitterIndex: number;
  emitterCount: number;
  /** Base values that go before all others. */
  baseOverrides?: Record<string, number>;
}

export interface EffectRenderContext {
  /** Seconds of effect time. */
  time: number;
  /** Cycles. */
  phaseOffset: number;
  bpm: number;
  syncMode: SyncMode;
  direction: EffectDirection;
}

/** Values in effect scale by target and attribute. What an effect does not drive is absent. */
export type EffectOutput = Map<string, Record<string, number>>;

export type EffectCategory = 'custom' | 'dimmer' | 'colour' | 'position' | 'beam' | 'pixel';

export type EffectControl =
  | 'speed'
  | 'size'
  | 'offset'
  | 'phase'
  | 'spread'
  | 'direction'
  | 'groupSize'
  | 'blocks'
  | 'wings'
  | 'fade'
  | 'dutyCycle'
  | 'colourA'
  | 'colourB';

/** One effect of the built-in library. */
export interface EffectDefinition {
  id: string;
  name: string;
  category: EffectCategory;
  attributes: readonly string[];
  /** What the effect editor offers, in order. */
  controls: readonly EffectControl[];
  defaultParameters: EffectParameters;
  render(targets: readonly EffectTarget[], parameters: EffectParameters, context: EffectRenderContext): EffectOutput;
}
