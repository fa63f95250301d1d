// What the engine gives: bytes for each universe, and who drives them.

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
  readonly channels: Uint8Array;
  /** Address 1..512 to its source; an address that nothing writes has none. Made when it is first read. */
  readonly sources: Record<number, ChannelSource>;
}

export interface AddressConflict {
  fixtureId: string;
  otherFixtureId: string;
  universe: number;
  start: number;
  end: number;
}

export interface PositionValues {
  pan?: number;
  tilt?: number;
}

/**
 * Where an attribute of a target stood at one moment, and those of its cells: what the lamps keep when nobody drives it any
 * more. See `Released`.
 */
export type Standing = (targetId: string, key: string) => { targetId: string; key: string; value: number }[];

/**
 * The output of one moment. Views ask for the few values that they show with the look-ups; the maps are built whole when
 * they are first read, and that takes milliseconds on a large rig.
 */
export interface EngineResult {
  /** One for each universe of the show, in its order. */
  readonly frames: readonly DmxFrame[];
  readonly conflicts: readonly AddressConflict[];
  /** Final values, after the fixture options. */
  readonly activeSources: ValueMap;
  /** Pan and tilt before effects: where a fade from the current position starts. */
  readonly positionBaseValues: Record<string, PositionValues>;
  /** Values just before the fixture options, for fixtures that have any: what recording writes back. */
  readonly valuesBeforeOptions: ValueMap;

  /** The final value of one attribute. */
  value(targetId: string, key: string): number | undefined;
  /** The value as it can be written back into a cue or the programmer: before the fixture options. */
  storableValue(targetId: string, key: string): number | undefined;
  positionBase(targetId: string): PositionValues | undefined;
  /** Who drives a channel; nothing for an address (1..512) that nobody writes. */
  source(universe: number, address: number): ChannelSource | undefined;
  /** For later: the result itself may be written over. */
  keepStanding(): Standing;
}

interface EffectPhaseRecord {
  speedScale: number;
  phase: number;
  rate: number;
  offset: number;
  requestedOffset: number;
  seenAt: number;
}

export type EffectPhaseState = Map<string, EffectPhaseRecord>;

/** Where a target stands in an effect. */
export interface EffectPhase {
  /** Cycles. */
  phase: number;
  speedScale: number;
}
