import { createRecord, ownValue } from '../core/maps';
import { clampPercent } from '../core/numbers';
import { findAttributeByKey, rgbKeys } from '../fixtures/attributes';
import type { CelledType } from '../records/fixture-types';
import { mapPersonalityAttributes } from './attribute-mapping';
import { createPresetConversion } from './preset-conversion';
import { createColourConversion } from './wheel-colours';

/** An entry of a cue, a palette or the programmer. */
export interface StoredValue {
  value: number;
}

type ValuesByKey<T> = Record<string, T>;

/** Converts the values of one type for another. The old keys stay, for the way back. What stays as it is isn't copied. */
export function createValueConversion(source: CelledType, target: CelledType) {
  const steps = mapPersonalityAttributes(source, target).mappings.map(({ sourceKey, targetKey, reason }) => ({
    sourceKey,
    targetKey,
    convert:
      reason === 'colour-model'
        ? (value: number, white: number) => 100 - clampPercent(value + (rgbKeys.includes(sourceKey) ? white : 0))
        : createPresetConversion(findAttributeByKey(source, sourceKey), findAttributeByKey(target, targetKey)),
  }));
  const convertColour = createColourConversion(source, target);
  return <T extends StoredValue>(values: Readonly<ValuesByKey<T>>): ValuesByKey<T> => {
    let converted: ValuesByKey<T> | undefined;
    for (const { sourceKey, targetKey, convert } of steps) {
      const entry = ownValue(values, sourceKey);
      if (!entry) continue;
      const value = clampPercent(convert(entry.value, ownValue(values, 'white')?.value ?? 0));
      if (sourceKey === targetKey && value === entry.value) continue;
      converted ??= growingCopy(values);
      converted[targetKey] = value === entry.value ? entry : { ...entry, value };
    }
    const colour = convertColour(values);
    if (colour) {
      converted ??= growingCopy(values);
      for (const [key, value] of colour.levels) converted[key] = { ...(values[colour.from] as T), value };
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
