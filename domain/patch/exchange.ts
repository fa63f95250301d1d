/*
 * Reads both shapes of an exchange record: a filled list wins, otherwise the single entry is
 * wrapped in an array, and with neither the result is empty.
 */
import type { Fixture, FixtureExchange } from '../records/patch';

/** By fixture number. */
export function exchangeOriginalFixtures(exchange: FixtureExchange): Fixture[] {
  const { originalFixtures, originalFixture } = exchange;
  if (originalFixtures?.length) return originalFixtures;
  return originalFixture ? [originalFixture] : [];
}

export function exchangeReplacementIds(exchange: FixtureExchange): string[] {
  const { replacementFixtureIds, fixtureId } = exchange;
  if (replacementFixtureIds?.length) return replacementFixtureIds;
  return fixtureId ? [fixtureId] : [];
}
