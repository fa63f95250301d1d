/*
 * Checks that edited power sources go back into the show where they were taken from, and that the
 * search for a feeding root ends on rings and missing parents.
 */
import { expect, it } from 'vitest';
import { testFixture, testShow } from '../patch/test-records';
import { arePowerSourcesEdited, powerSourceRoot, replacePowerSources } from './edit-sources';
import { normalisePowerSource } from './sources';

const source = (id: string, parentSourceId?: string) => normalisePowerSource({ id, parentSourceId }, 0);

it('puts an edited distribution in its place, and unplugs what hung on sources that are gone', () => {
  const show = testShow({
    powerSources: [source('hand'), source('trunk'), source('c1', 'trunk'), source('last'), source('c2', 'trunk')],
    fixtures: ['c1', 'c2', 'last'].map((id) => testFixture(id, { powerSourceId: id, powerCircuit: 'Circuit 1' })),
  });
  const ids = new Set(['trunk', 'c1', 'c2']);
  // A deep copy, so the first check passes on equal content and not on shared objects.
  const taken = structuredClone(show.powerSources.filter(({ id }) => ids.has(id)));
  expect(arePowerSourcesEdited(show, { ids, sources: taken })).toBe(false);
  // Keeps trunk and c1 and drops c2. The ids still name c2, which is how the replacement knows to
  // unplug its fixture; that fixture's circuit text stays.
  const edited = { ids, sources: taken.slice(0, 2) };
  expect(arePowerSourcesEdited(show, edited)).toBe(true);
  replacePowerSources(show, edited);
  expect(show.powerSources.map(({ id }) => id)).toEqual(['hand', 'trunk', 'c1', 'last']);
  expect(show.fixtures.map(({ powerSourceId }) => powerSourceId)).toEqual(['c1', undefined, 'last']);
  expect(show.fixtures[1]?.powerCircuit).toBe('Circuit 1');
});

it.each([
  ['c1', 'trunk'],
  ['ring-a', 'ring-a'],
  ['lost', 'lost'],
])('finds what feeds %s: %s', (id, root) => {
  const ring = [source('ring-a', 'ring-b'), source('ring-b', 'ring-a'), source('lost', 'gone')];
  expect(powerSourceRoot(id, [source('trunk'), source('c1', 'trunk'), ...ring])).toBe(root);
});
