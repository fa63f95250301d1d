import { copyRecord, createRecord } from '../core/maps';
import { isColourMixKey, isRgbKey, isSubtractiveKey } from '../fixtures/attributes';
import { allPersonalityAttributes, type FixtureUnit, fixtureUnits } from '../fixtures/fixture-units';
import type { Attribute, CelledType } from '../records/fixture-types';
import type { Fixture } from '../records/patch';

// Values are kept under a fixture's id, or under "<fixture id>.<cell id>" for one of its cells.

export function findPersonalityAttribute(personality: CelledType, key: string): Attribute | undefined {
  return allPersonalityAttributes(personality).find((attribute) => attribute.key === key);
}

/**
 * Where a value for the attribute belongs: the selected cells that have it, with all of them the fixture if it has it too,
 * else the fixture alone. What only cells have is set on all of them when the fixture is selected as a whole: beneath what
 * they show already nobody would see it.
 */
export function cellTargetIds(
  fixture: Pick<Fixture, 'id' | 'selectedSegmentIds'>,
  personality: CelledType,
  key: string,
): string[] {
  const { id, selectedSegmentIds } = fixture;
  return targetsWithin(id, personality, key, selectedSegmentIds);
}

/** The same over all cells, whatever is selected. */
export function allCellTargetIds(fixture: Pick<Fixture, 'id'>, personality: CelledType, key: string): string[] {
  return targetsWithin(fixture.id, personality, key);
}

function targetsWithin(
  fixtureId: string,
  personality: CelledType,
  key: string,
  segmentIds?: readonly string[],
): string[] {
  // A type with a dimmer for all its cells has no virtual ones.
  const isReal = findPersonalityAttribute(personality, key) !== undefined;
  const has = ({ own, attributes }: FixtureUnit) =>
    isReal ? attributes.some((attribute) => attribute.key === key) : own.has(key);
  const [whole, ...cells] = fixtureUnits(personality);
  const isWhole = segmentIds?.length === 0;
  if (isWhole && whole && has(whole)) return [fixtureId];
  const chosen = cells.filter(({ suffix }) => !segmentIds || isWhole || segmentIds.includes(suffix.slice(1)));
  const targets = chosen.filter(has);
  if (targets.length === 0) return [fixtureId];
  // Behind the cells of a wash shines a light of its own. What is picked for the lamp is for that, too.
  const isAll = chosen.length === cells.length && whole && has(whole);
  return [...(isAll ? [fixtureId] : []), ...targets.map(({ suffix }) => fixtureId + suffix)];
}

/** Spreads what is stored on the whole fixture over its cells; values that cells have already win. */
export function expandFixtureValuesToCells<T>(
  fixture: Pick<Fixture, 'id'>,
  personality: CelledType,
  entries: Readonly<Record<string, Readonly<Record<string, T>>>>,
): Record<string, Record<string, T>> {
  const expanded = createRecord<Record<string, T>>();
  const set = (target: string, key: string, value: T) => {
    expanded[target] ??= createRecord();
    expanded[target][key] = value;
  };
  for (const [target, values] of Object.entries(entries)) {
    if (target !== fixture.id) continue;
    for (const [key, value] of Object.entries(values)) {
      for (const cell of allCellTargetIds(fixture, personality, key)) set(cell, key, value);
    }
  }
  for (const [target, values] of Object.entries(entries)) {
    if (target === fixture.id) continue;
    for (const [key, value] of Object.entries(values)) set(target, key, value);
  }
  return expanded;
}

/** For colour pickers that speak of red, green and blue only. */
export function zeroWhiteAmberUv(
  attributes: readonly Pick<Attribute, 'key'>[],
  values: Readonly<Record<string, number>>,
): Record<string, number> {
  const zeroed = copyRecord(values);
  for (const { key } of attributes)
    if (isColourMixKey(key) && !isRgbKey(key) && !isSubtractiveKey(key)) zeroed[key] = 0;
  return zeroed;
}
