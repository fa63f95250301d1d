import { createRecord, ownValue } from '../core/maps';
import { clampPercent } from '../core/numbers';
import { rgbKeys } from '../fixtures/attributes';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import type { Attribute, CelledType } from '../records/fixture-types';
import { mapPersonalityAttributes } from './attribute-mapping';
import { findPersonalityAttribute } from './attribute-targets';
import { createPresetConversion, shareThatArrives } from './preset-conversion';
import { createColourConversion } from './wheel-colours';

/** An entry of a cue, a palette or the programmer. */
export interface StoredValue {
  value: number;
}

type ValuesByKey<T> = Record<string, T>;

/** Converts the values of one type for another. The old keys stay, for the way back. What stays as it is isn't copied. */
export function createValueConversion(source: CelledType, target: CelledType) {
  const rename = createRenaming(source, target);
  const convertColour = createColourConversion(source, target, rename);
  return <T extends StoredValue>(values: Readonly<ValuesByKey<T>>): Readonly<ValuesByKey<T>> => {
    const named = rename(values);
    const colour = convertColour(values);
    if (!colour) return named;
    const converted = named === values ? growingCopy(values) : (named as ValuesByKey<T>);
    for (const [key, value] of colour.levels) converted[key] = { ...(values[colour.from] as T), value };
    return converted;
  };
}

/** What an exchange can promise: through which attributes something arrives, and at most how much of it in percent. */
export function promisedMappings(source: CelledType, target: CelledType) {
  const { mappings, unmappedSourceKeys } = mapPersonalityAttributes(source, target);
  const promised = mappings.map((mapping) => {
    const [from, to] = [
      findPersonalityAttribute(source, mapping.sourceKey),
      findPersonalityAttribute(target, mapping.targetKey),
    ];
    const share = mapping.reason === 'colour-model' ? 1 : shareThatArrives(from, to);
    return { ...mapping, confidence: Math.min(mapping.confidence, Math.ceil(100 * share)) };
  });
  const lost = promised.filter(({ confidence }) => confidence === 0).map(({ sourceKey }) => sourceKey);
  return {
    mappings: promised.filter(({ confidence }) => confidence > 0),
    unmappedSourceKeys: [...unmappedSourceKeys, ...lost],
  };
}

/** Goes by what attributes and their places are called. */
function createRenaming(source: CelledType, target: CelledType) {
  const { mappings } = mapPersonalityAttributes(source, target);
  const mapped = new Set(mappings.flatMap(({ sourceKey, targetKey }) => [sourceKey, targetKey]));
  const isOfBoth = ({ key }: Attribute) => !mapped.has(key) && findPersonalityAttribute(target, key) !== undefined;
  const ofCells = allPersonalityAttributes(source).filter(isOfBoth);
  const kept = ofCells.map(({ key }) => ({ sourceKey: key, targetKey: key, reason: 'key' }));
  const steps = [...mappings, ...kept].map(({ sourceKey, targetKey, reason }) => {
    const [from, to] = [findPersonalityAttribute(source, sourceKey), findPersonalityAttribute(target, targetKey)];
    const convert =
      reason === 'colour-model'
        ? (value: number, white: number) => 100 - clampPercent(value + (rgbKeys.includes(sourceKey) ? white : 0))
        : createPresetConversion(from, to);
    return { sourceKey, targetKey, convert };
  });
  return <T extends StoredValue>(values: Readonly<ValuesByKey<T>>): Readonly<ValuesByKey<T>> => {
    let converted: ValuesByKey<T> | undefined;
    for (const { sourceKey, targetKey, convert } of steps) {
      const entry = ownValue(values, sourceKey);
      if (!entry) continue;
      const value = clampPercent(convert(entry.value, ownValue(values, 'white')?.value ?? 0));
      if (sourceKey === targetKey && value === entry.value) continue;
      converted ??= growingCopy(values);
      converted[targetKey] = value === entry.value ? entry : { ...entry, value };
    }
    return converted ?? values;
  };
}

/** A copy that takes further entries in a tenth of the time that a spread one needs: an exchange makes 100,000 of them. */
function growingCopy<T>(values: Readonly<ValuesByKey<T>>): ValuesByKey<T> {
  const copy = createRecord<T>();
  for (const key in values) copy[key] = values[key] as T;
  return copy;
}
