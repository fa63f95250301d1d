import { createRecord } from '../../core/maps';
import type { ChannelSource, ValueMap } from '../../records/light';
import type { EngineContribution } from '../records';

/** Target id to attribute key to whatever it is about. */
export type TargetMap<T> = Record<string, Record<string, T>>;

export function setNestedValue<T>(map: TargetMap<T>, targetId: string, key: string, value: T): void {
  map[targetId] ??= createRecord<T>();
  (map[targetId] as Record<string, T>)[key] = value;
}

/** A copy with every inner map copied. */
export function copyTargetValues<T>(map: TargetMap<T>): TargetMap<T> {
  return createRecord(Object.entries(map).map(([id, inner]) => [id, createRecord(Object.entries(inner))]));
}

/** All values of one moment, with who gave them. */
export interface Picture {
  values: ValueMap;
  sources: TargetMap<ChannelSource>;
  /** What each intensity and colour was merged from, so that effects and pixels can join in. */
  mergeLists: TargetMap<EngineContribution[]>;
  /** How much of each value was written over its merge, 0..1. */
  written: TargetMap<number>;
  /** How much of a dimmer that was not set its effects still leave to the colours, 0..1. */
  leftToColour: TargetMap<number>;
}

export function createPicture(): Picture {
  return {
    values: createRecord(),
    sources: createRecord(),
    mergeLists: createRecord(),
    written: createRecord(),
    leftToColour: createRecord(),
  };
}

export function copyPicture(picture: Picture): Picture {
  return { ...picture, values: copyTargetValues(picture.values), sources: copyTargetValues(picture.sources) };
}

/** Held values count as nobody's: they give way to everything else. */
export function isHeld(source: ChannelSource | undefined): boolean {
  return source?.source === 'LTP hold' && source.valueSource === undefined;
}

export function isDriven(source: ChannelSource | undefined): source is ChannelSource {
  return source !== undefined && !isHeld(source);
}
