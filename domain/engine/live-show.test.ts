/*
 * Checks that changing a running show, and slimming a show for the engine, keep the same objects
 * wherever nothing changed. The first test changes a copy, then merges its live state back into
 * the show it came from. The second builds a show with parts the engine gets without, slims it,
 * and slims two variants to compare the results by reference.
 */
import { expect, it } from 'vitest';
import { createDefaultUniverses } from '../output/universes';
import { attribute, cueList, fixture, fixtureType, playback, show } from '../testing/records';
import { slimShowForEngine } from './engine-show';
import { extractLiveShowState, mergeLiveShowState, mutateLiveShowState } from './live-show';

it('changes the running records of a copy and shares the rest', () => {
  const releaseState = { behaviour: 'timed' as const, stepIndex: 0, startedAt: 1, duration: 2 };
  const before = show({ cueLists: [cueList('list', [], { releaseState })], playbacks: [playback('pb')] });
  const change = ({ cueLists, playbacks }: typeof before) => {
    // Writes into a nested record, so the copy needs a `releaseState` of its own: if only the list
    // were copied, the 2 in `before` would become 9 as well.
    if (cueLists[0]?.releaseState) cueLists[0].releaseState.duration = 9;
    playbacks.push(playback('new'));
  };
  const after = mutateLiveShowState(before, change, 'now');
  expect([after.updatedAt, after.cueLists[0]?.releaseState?.duration, after.playbacks.length]).toEqual(['now', 9, 2]);
  expect([before.cueLists[0]?.releaseState?.duration, before.playbacks.length]).toEqual([2, 1]);
  expect(after.fixtures).toBe(before.fixtures);

  expect(mergeLiveShowState(before, extractLiveShowState(after)).playbacks).toBe(after.playbacks);
  // A state with another id is turned away whole, and not even a new show object is made.
  expect(mergeLiveShowState(before, { ...extractLiveShowState(after), id: 'other' })).toBe(before);
});

it('slims the show for the engine, and leaves what did not change the same object', () => {
  const zoom = attribute('zoom', 'beam', 1, 0, { presets: [{ label: 'Wide', value: 100, imageUrl: 'data:' }] });
  const used = fixtureType({ id: 'used', attributes: [zoom], metadata: { gdtfArchiveDataUrl: 'data:' } });
  const cueLists = [cueList('list', [], { audioTimeline: {} as never })];
  const before = show({
    personalities: [used, fixtureType({ id: 'unused', attributes: [] })],
    fixtures: [fixture('f1', 'used', 1)],
    cueLists,
    rigDrawings: { sheets: [{}] } as never,
    dmxUniverses: createDefaultUniverses(5),
  });
  const split = fixture('f2', 'used', 1, { dmxBreaks: { 2: { universe: 4, address: 1 } } });
  before.fixtures.push(split, fixture('f3', 'used', 1, { universe: 3 }));
  const slim = slimShowForEngine(before);
  expect(slim.personalities.map(({ id }) => id)).toEqual(['used']);
  expect(slim.personalities[0]?.attributes[0]?.presets).toEqual([{ label: 'Wide', value: 100 }]);
  expect(slim.personalities[0]?.metadata).toBeUndefined();
  expect(slim.cueLists[0]).not.toHaveProperty('audioTimeline');

  // f1 and f2 use universe 1, the second break of f2 lies in 4 and f3 in 3, so 2 and 5 of the five
  // drop out.
  expect(slim.dmxUniverses.map(({ universe }) => universe)).toEqual([1, 3, 4]);
  // A new array of the same fixtures uses the same universes, so the earlier list has to come
  // back, not merely an equal one.
  expect(slimShowForEngine({ ...before, fixtures: [...before.fixtures] }).dmxUniverses).toBe(slim.dmxUniverses);

  const again = slimShowForEngine({ ...before, blackout: true });
  for (const key of [
    'personalities',
    'dmxUniverses',
    'cueLists',
    'rigDrawings',
    'sceneObjects',
    'powerSources',
  ] as const) {
    expect(again[key]).toBe(slim[key]);
  }
});
