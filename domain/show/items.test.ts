import { describe, expect, it } from 'vitest';
import { builtInPersonalities } from '../fixtures/built-in-types';
import type { Show } from '../records/show';
import { createDefaultShow } from '../show-file/defaults';
import { restoreShowTypes, snapshotShowWithoutTypes } from '../show-file/history';
import { isSameShowContent, showWithoutSelection } from './comparison';
import { normaliseExecutor, normalisePalette, normalisePlaybackHandle, uniquePaletteNumbers } from './items';
import { UniqueNumbers } from './unique-numbers';

describe('single items', () => {
  it.each([
    [{ fadeTime: 3.26 }, { fadeInTime: 3.3, fadeOutTime: 3.3 }],
    [
      { fadeTime: 2, fadeInTime: 5 },
      { fadeInTime: 5, fadeOutTime: 2 },
    ],
    [
      { overlapTime: 12, type: 'focus' },
      { overlapTime: 10, type: 'beam' },
    ],
    [
      { overlapTime: -1, type: 'laser', effectAction: 'x' },
      { overlapTime: 0, type: 'colour', effectAction: 'start-stop' },
    ],
  ])('palette %j', (stored, expected) => {
    const palette = normalisePalette(stored as never);
    expect(palette).toMatchObject(expected);
    expect(palette).not.toHaveProperty('fadeTime');
  });

  it('handles of older shows, and executors without a number', () => {
    expect(normalisePlaybackHandle({ faderMode: 'follow', flashFadeIn: -1, assignedType: 'x' } as never)).toMatchObject(
      {
        faderMode: 'fade-to-fader',
        flashFadeIn: 0,
        timedFlashFadeOut: 0.5,
        assignedType: 'empty',
      },
    );
    const executor = normaliseExecutor({ number: 0, fadeIn: 99, buttonDrawingId: 'art', other: 1 }, 3);
    expect(executor).toMatchObject({ number: 4, name: 'Executor 4', action: 'flash', fadeIn: 60, timedDuration: 0.6 });
    expect(executor).toMatchObject({ buttonDrawingId: 'art' });
    expect(executor).not.toHaveProperty('other');
  });

  it('palettes count within their type', () => {
    const palettes = ['colour', 'colour', 'position'].map((type) => ({ type, number: 1 }) as never);
    const numbered = uniquePaletteNumbers(palettes);
    expect(numbered.map(({ number }) => number)).toEqual([1, 2, 1]);
    expect(numbered[0]).toBe(palettes[0]);
  });

  it('numbers stay unique up to the last one, without a search through all', () => {
    const numbers = new UniqueNumbers();
    const last = Number.MAX_SAFE_INTEGER;
    expect([3, 3, 4, 1, last, last, last].map((wanted) => numbers.take(wanted))).toEqual([3, 4, 5, 1, last, 2, 6]);
    const many = new UniqueNumbers();
    const taken = Array.from({ length: 50_000 }, () => many.take(1));
    expect(taken.at(-1)).toBe(50_000);
  });
});

describe('what the output follows', () => {
  const [demo] = createDefaultShow().fixtures;
  const show: Show = {
    ...createDefaultShow(),
    fixtures: [demo as never, { ...(demo as never as object), id: 'b' } as never],
  };
  const withFirst = (parts: object): Show => ({
    ...show,
    fixtures: [{ ...show.fixtures[0], ...parts } as never, ...show.fixtures.slice(1)],
  });

  it.each<[string, Show, boolean]>([
    [
      'a selection',
      { ...withFirst({ selected: true, selectedSegmentIds: ['x'] }), fixtureSelectionOrder: ['x'] },
      true,
    ],
    ['stage and power', { ...show, sceneObjects: [], powerSources: [], updatedAt: 'now' }, true],
    ['an inverted pan', withFirst({ attributeOptions: { pan: { invert: true } } }), false],
    ['an address', withFirst({ address: 100 }), false],
    ['a new list of cues', { ...show, cues: [...show.cues] }, false],
    ['a fixture less', { ...show, fixtures: show.fixtures.slice(1) }, false],
  ])('tells %s', (_, changed, isSame) => expect(isSameShowContent(show, changed)).toBe(isSame));

  it('sees no selection, and the same fixtures as the same list', () => {
    expect(showWithoutSelection(show)).toBe(show);
    const selected = { ...withFirst({ selected: true }), fixtureSelectionOrder: ['x'] };
    const seen = showWithoutSelection(selected);
    expect(seen.fixtures.map((fixture) => fixture.selected)).toEqual([false, false]);
    expect(seen.fixtures[1]).toBe(show.fixtures[1]);
    expect(showWithoutSelection({ ...selected }).fixtures).toBe(seen.fixtures);
  });

  it('gets its fixture types back after an undo', () => {
    const snapshot = snapshotShowWithoutTypes(show);
    expect(snapshot).toMatchObject({ personalities: [], cues: show.cues });
    const restored = restoreShowTypes(snapshot, { ...show, personalities: [] }, builtInPersonalities);
    expect(restored.personalities.map(({ id }) => id)).toEqual([demo?.personalityId]);
    expect(restoreShowTypes(snapshot, restored).personalities).toBe(restored.personalities);
  });
});
