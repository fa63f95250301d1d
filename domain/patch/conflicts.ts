import type { AddressConflict } from '../engine/records';
import { findPersonality } from '../fixtures/built-in-types';
import type { Personality } from '../fixtures/records';
import { type DmxSpan, fixtureSpans } from './break-address';
import type { Fixture } from './records';

interface Span extends DmxSpan {
  fixture: Fixture;
}

/** The fixtures whose DMX channels overlap. Where types tell the footprint of each DMX break, breaks count singly. */
export function findAddressConflicts(
  fixtures: readonly Fixture[],
  personalities: readonly Personality[],
): AddressConflict[] {
  const types = new Map(personalities.map((personality) => [personality.id, personality]));
  const byUniverse = new Map<number, Span[]>();
  for (const fixture of fixtures) {
    const personality = types.get(fixture.personalityId) ?? findPersonality(fixture.personalityId);
    for (const span of fixtureSpans(fixture, personality)) {
      const spans = byUniverse.get(span.universe);
      if (spans) spans.push({ ...span, fixture });
      else byUniverse.set(span.universe, [{ ...span, fixture }]);
    }
  }
  return [...byUniverse.values()].flatMap(overlaps);
}

function overlaps(spans: Span[]): AddressConflict[] {
  const conflicts: AddressConflict[] = [];
  spans.sort((a, b) => a.start - b.start || a.fixture.fixtureNumber - b.fixture.fixtureNumber);
  for (const [place, span] of spans.entries()) {
    for (let next = place + 1; next < spans.length; next++) {
      const other = spans[next] as Span;
      if (other.start > span.end) break;
      conflicts.push({
        fixtureId: span.fixture.id,
        otherFixtureId: other.fixture.id,
        universe: span.universe,
        start: Math.max(span.start, other.start),
        end: Math.min(span.end, other.end),
      });
    }
  }
  return conflicts;
}
