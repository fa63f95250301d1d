import { expect, it } from 'vitest';
import { testFixture, testShow } from '../patch/test-records';
import { applyAutoPowerPatch, hasEditedSources, powerSourceRoot, replacePowerSources } from './edit-sources';
import { createPowerSourcesFromPreset } from './sources';

const source = (id: string, parentSourceId?: string, presetId?: string) => {
  const [made] = createPowerSourcesFromPreset('custom', 1, () => id);
  if (!made) throw new Error('No source');
  return { ...made, parentSourceId, presetId };
};

it('puts an edited distribution in its place, and unplugs what hung on sources that are gone', () => {
  const show = testShow({
    powerSources: [source('hand'), source('trunk'), source('c1', 'trunk'), source('last'), source('c2', 'trunk')],
    fixtures: ['c1', 'c2', 'last'].map((id) => testFixture(id, { powerSourceId: id, powerCircuit: 'Circuit 1' })),
  });
  const edited = new Set(['trunk', 'c1', 'c2']);
  const copy = show.powerSources.filter(({ id }) => edited.has(id));
  expect(hasEditedSources(show.powerSources, edited, structuredClone(copy))).toBe(false);
  replacePowerSources(show, edited, copy.slice(0, 2));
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

it('replaces only what an earlier automatic patch made', () => {
  const show = testShow({
    powerSources: [source('hand'), source('old', undefined, 'auto-socapex')],
    fixtures: ['a', 'b', 'c'].map((id) => testFixture(id, { powerSourceId: id === 'c' ? 'hand' : 'old' })),
  });
  const assignment = { fixtureId: 'a', powerSourceId: 'new', powerCircuit: 'Circuit 1', powerBreakout: 'CEE 16A' };
  const counts = { locationCount: 1, trunkCount: 1, circuitCount: 1, estimatedCableLengthMetres: 5 };
  applyAutoPowerPatch(show, { ...counts, powerSources: [source('new')], assignments: [assignment] });
  expect(show.powerSources.map(({ id }) => id)).toEqual(['hand', 'new']);
  expect(show.fixtures.map(({ powerSourceId }) => powerSourceId)).toEqual(['new', undefined, 'hand']);
});
