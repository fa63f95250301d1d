/*
 * Feeds incomplete, oversized and damaged data to the readers of views, panels and tile grids. The
 * expected values show the limits and defaults that a panel ends up with, and the last tests
 * follow a tile grid from stored text or a panel to the settings in use.
 */
import { describe, expect, it } from 'vitest';
import { fillDrawer, parseGridSettings, resolveWindowGridSettings } from './grids';
import { normaliseSavedViews, normaliseViewWindow, parseControlWindows } from './views';

describe('saved views', () => {
  it('get slots of their own and grids that fit a screen', () => {
    // The second view asks for a slot already taken and moves on to 3. Row counts of 2 and 40
    // clamp to 4 and 32, and a missing one becomes 9.
    const views = normaliseSavedViews([{ slot: 2, gridRows: 2 }, { slot: 2, gridRows: 40 }, { slot: 0 }]);
    expect(views.map(({ slot, gridRows, gridColumns }) => [slot, gridRows, gridColumns])).toEqual([
      [2, 4, 12],
      [3, 32, 12],
      [4, 9, 12],
    ]);
  });

  // A panel 6 wide can start no further right than 12 - 6 + 1 = 7. Zero handles count as unset and
  // give 12, not the minimum of 4.
  it.each([
    ['moves into its grid', { x: 10, w: 6, h: 99 }, { x: 7, y: 1, w: 6, h: 9, title: 'Panel' }],
    [
      'shows up to 48 handles',
      { view: 'playbacks', playbacksPerPage: 100 },
      { playbacksPerPage: 48, title: 'Playbacks' },
    ],
    ['shows 12 when none are set', { view: 'playbacks', playbacksPerPage: 0 }, { playbacksPerPage: 12 }],
    [
      'of focus palettes shows beam palettes',
      { view: 'palettes', paletteType: 'focus', title: 'focus Palettes' },
      { paletteType: 'beam', title: 'Beam Palettes' },
    ],
    ['keeps what it does not know', { view: 'settings', title: 'Mine', later: 1 }, { title: 'Mine', later: 1 }],
  ])('a panel %s', (_, stored, expected) => {
    expect(normaliseViewWindow(stored, { rows: 9, columns: 12 })).toMatchObject(expected);
  });

  it('fall back to the default panels', () => {
    const grid = { rows: 9, columns: 12 };
    // The last two texts are valid JSON but hold no panel, so they count like damaged ones.
    for (const text of [null, '{', '[]', '{"a":1}']) expect(parseControlWindows(text, grid)).toHaveLength(4);
    expect(parseControlWindows('[{"view":"macros"}]', grid)).toMatchObject([{ title: 'Macros' }]);
  });
});

describe('tile grids', () => {
  const fallback = { rows: 3, columns: 4, hideEmptySlots: false, showTypeFilter: false, showSelectionOrder: true };

  it('are read from what a window keeps', () => {
    expect(parseGridSettings('oops', fallback)).toBe(fallback);
    expect(parseGridSettings('{"rows":0,"columns":99,"hideEmptySlots":1,"typeFilter":"spot"}', fallback)).toEqual({
      ...fallback,
      columns: 32,
      hideEmptySlots: true,
      typeFilter: 'spot',
    });
  });

  it('fill a drawer until somebody sets their columns', () => {
    // A drawer 1100 wide needs 1100 / 260, rounded up to 5 columns, so that no tile is wider than
    // 260.
    const columns = (stored: object) => fillDrawer(parseGridSettings(JSON.stringify(stored), fallback), 1100).columns;
    expect([{ columns: 1 }, { columns: 3 }, { columns: 1, ownColumns: true }].map(columns)).toEqual([5, 3, 1]);
  });

  it('have filters only for fixtures', () => {
    const panel = { hideEmptyFixtureSlots: true, fixtureTypeFilter: 'spot' };
    // The filter settings are stored for both views, so only the view decides whether they take
    // effect.
    const settings = (view: string) => resolveWindowGridSettings(normaliseViewWindow({ ...panel, view }));
    expect(settings('fixtures')).toMatchObject({ rows: 6, hideEmptySlots: true, typeFilter: 'spot' });
    expect(settings('groups')).toEqual({ ...fallback, rows: 4, columns: 1, showSelectionOrder: false });
  });
});
