import type {
  AddressConflict,
  ChannelSource,
  DmxFrame,
  EngineResult,
  PositionValues,
  Standing,
  ValueMap,
} from '../../records/light';

/** The result of the plain engine: everything is there already. */
export class PlainResult implements EngineResult {
  constructor(
    readonly frames: readonly DmxFrame[],
    readonly conflicts: readonly AddressConflict[],
    readonly activeSources: ValueMap,
    readonly positionBaseValues: Record<string, PositionValues>,
    readonly valuesBeforeOptions: ValueMap,
  ) {}

  value(targetId: string, key: string): number | undefined {
    return this.activeSources[targetId]?.[key];
  }

  storableValue(targetId: string, key: string): number | undefined {
    const before = this.valuesBeforeOptions[targetId];
    return before ? before[key] : this.value(targetId, key);
  }

  positionBase(targetId: string): PositionValues | undefined {
    return this.positionBaseValues[targetId];
  }

  source(universe: number, address: number): ChannelSource | undefined {
    return this.frames.find((frame) => frame.universe === universe)?.sources[address];
  }

  keepStanding(): Standing {
    return () => [];
  }
}
