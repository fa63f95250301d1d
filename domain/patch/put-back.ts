import { canonicalJson } from '../core/canonical-json';
import { createRecord, ownValue } from '../core/maps';
import { counted } from '../core/text';
import { highestUniverse } from '../output/universes';
import type { Personality } from '../records/fixture-types';
import type { Fixture, FixtureExchange, OriginalTurn } from '../records/patch';
import type { Show } from '../records/show';
import { baseFixtureId } from '../show/show-index';
import { ChannelMap, describeMovedOn, highestOf, summariseMovedOn } from './addresses';
import { exchangeOriginalFixtures, exchangeReplacementIds } from './exchange';
import { type ExchangeEdit, replaceFixtures } from './exchange-fixtures';
import { turnOriginalsBack, turnsFrom } from './mount-replacements';
import { nextFreeNumber } from './patch-fixtures';
import {
  changeProgrammerValues,
  changeStoredValues,
  createValueTransfer,
  markConversion,
  type TargetValues,
  type ValueChange,
} from './transfer-values';
import type { StoredValue } from './value-conversion';

interface Return {
  replacements: Fixture[];
  originals: Fixture[];
  returnValues: ValueChange;
  turns: readonly OriginalTurn[];
}

/** The originals of temporary exchanges come back for all their replacements, even if only one of these is named. */
export function putBackFixtures(show: Show, fixtureIds: readonly string[]): ExchangeEdit {
  const wanted = new Set(fixtureIds);
  const exchanges = show.fixtureExchanges.filter((exchange) =>
    exchangeReplacementIds(exchange).some((id) => wanted.has(id)),
  );
  if (exchanges.length === 0) return { status: 'No temporary fixture exchanges are selected' };

  const leavingIds = new Set(exchanges.flatMap(exchangeReplacementIds));
  const others = show.fixtures.filter((fixture) => !leavingIds.has(fixture.id));
  const channels = new ChannelMap(others, show.personalities);
  const takenNumbers = new Set(others.map((fixture) => fixture.fixtureNumber));
  const furthest = Math.max(show.dmxUniverseCount || 1, highestOf(show.dmxUniverses));
  const lastUniverse = Math.min(highestUniverse, furthest + 2 * exchanges.length + 1);
  const movedOn: string[] = [];
  const returns: Return[] = [];

  for (const exchange of exchanges) {
    const ids = new Set(exchangeReplacementIds(exchange));
    const replacements = show.fixtures.filter((fixture) => ids.has(fixture.id));
    const stored = exchangeOriginalFixtures(exchange);
    const hasType = (fixture: Fixture) => show.personalities.some((entry) => entry.id === fixture.personalityId);
    if (replacements.length === 0 || !stored.every(hasType)) {
      return { status: 'The original fixture personality is no longer available in the fixture library' };
    }
    const selected = replacements.some((fixture) => fixture.selected);
    const originals: Fixture[] = [];
    for (const fixture of stored) {
      const placed = channels.place(fixture, lastUniverse, 'leave');
      if (!placed) return { status: `No patch space is available to put back fixture ${fixture.fixtureNumber}` };
      const fixtureNumber = nextFreeNumber(takenNumbers, fixture.fixtureNumber);
      const selectedSegmentIds = selected ? fixture.selectedSegmentIds : [];
      const original = { ...fixture, ...placed.position, fixtureNumber, selected, selectedSegmentIds };
      takenNumbers.add(fixtureNumber);
      originals.push(original);
      movedOn.push(...describeMovedOn(fixture, original));
    }
    const returnValues = createValueReturn(exchange, replacements, originals, show.personalities);
    // Earlier versions of the desk gave the replacements the turns of the originals.
    const turns = exchange.originalTurns ?? turnsFrom(show, replacements, originals);
    returns.push({ replacements, originals, returnValues, turns });
  }

  const count = returns.reduce((total, { originals }) => total + originals.length, 0);
  return {
    undoLabel: `Put back ${counted(count, 'fixture')}`,
    status: [summariseMovedOn(movedOn), `Put back ${count} fixture(s) and restored their previous personalities`]
      .filter(Boolean)
      .join('. '),
    changeProgrammer: (programmer) =>
      returns.reduce((current, { returnValues }) => changeProgrammerValues(current, returnValues), programmer),
    apply(draft) {
      const ids = new Set(exchanges.map((exchange) => exchange.id));
      for (const { replacements, originals, returnValues, turns } of returns) {
        changeStoredValues(draft, returnValues);
        replaceFixtures(draft, replacements, originals);
        turnOriginalsBack(draft, turns);
      }
      draft.fixtureExchanges = draft.fixtureExchanges.filter((exchange) => !ids.has(exchange.id));
    },
  };
}

const isLight = ([key]: [string, unknown]) => key === 'dimmer';

/**
 * The originals kept their values while they were away. Only what was changed on the replacements since then is brought
 * back to them: else a single replacement would give all of them its own looks. Where types or rules have changed and nobody
 * can tell any more what the replacements were given, the originals' own looks count.
 */
function createValueReturn(
  exchange: FixtureExchange,
  replacements: readonly Fixture[],
  originals: readonly Fixture[],
  personalities: readonly Personality[],
): ValueChange {
  const personalityId = exchange.replacementPersonalityId;
  const given = exchangeReplacementIds(exchange).map((id) => ({ id, personalityId }));
  const give = createValueTransfer(originals, given, personalities, true);
  const bringBack = createValueTransfer(replacements, originals, personalities, true);
  const givenIds = new Set(given.map(({ id }) => id));
  const knowsGiven = exchange.conversionMark === markConversion(originals, personalityId, personalities);

  return <T extends StoredValue>(values: Readonly<TargetValues<T>>) => {
    const dropped = Object.keys(values).filter((target) => givenIds.has(baseFixtureId(target)));
    if (dropped.length === 0) return undefined;
    const unchanged = give(values)?.added;
    const keeping = new Set(knowsGiven ? [] : Object.keys(values).map(baseFixtureId));
    const dimmed = createRecord<Record<string, T>>();
    const changed = createRecord<Record<string, T>>();
    for (const target of dropped) {
      const before = unchanged?.get(target);
      const entries = Object.entries(values[target] ?? {});
      const own = entries.filter(([key, value]) => canonicalJson(value) !== canonicalJson(ownValue(before, key)));
      const [light, rest] = [own.filter(isLight), own.filter((entry) => !isLight(entry))];
      if (light.length > 0) dimmed[target] = createRecord(light);
      if (rest.length > 0) changed[target] = createRecord(rest);
    }
    const added = new Map<string, Record<string, T>>();
    const add = (target: string, returned: [string, T][]) => {
      if (keeping.has(baseFixtureId(target))) return;
      const own = added.get(target) ?? ownValue(values, target) ?? {};
      added.set(target, createRecord([...Object.entries(own), ...returned]));
    };
    // Light brings white and an open shutter along, for lamps that have no look of their own there.
    for (const [target, returned] of bringBack(dimmed)?.added ?? []) {
      const entries = Object.entries(returned);
      add(target, ownValue(values, target) ? entries.filter(isLight) : entries);
    }
    for (const [target, returned] of bringBack(changed)?.added ?? []) add(target, Object.entries(returned));
    return { dropped, added };
  };
}
