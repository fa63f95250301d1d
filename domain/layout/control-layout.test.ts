/*
 * Checks how a stored control layout is repaired, how panels get their titles and tints, and how a
 * panel is patched by its id. Much of the input is deliberately out of range, so the expected
 * values show which of it is clamped and which falls back to a default.
 */
import { expect, test } from 'vitest';
import type { ControlWindow } from '../records/layout';
import {
  controlLayoutBackgroundTint,
  controlLayoutPanelTitle,
  normaliseControlLayout,
  updatePanelById,
} from './control-layout';

test('nothing gives an empty layout', () => {
  const empty = { number: 1, name: 'Control Layout', columns: 12, rows: 12, background: '#11181d', items: [] };
  expect(normaliseControlLayout()).toEqual(empty);
  // Minus three is a number, so it clamps to 1 and does not become the default 12. The empty name
  // stays, because any string counts as a name.
  expect(normaliseControlLayout({ number: 1e9, name: '', columns: -3, rows: 100, background: '#ABCDEF' })).toEqual({
    ...empty,
    number: 99_999,
    name: '',
    columns: 1,
    rows: 64,
    background: '#ABCDEF',
  });
});

test('items are brought into the grid', () => {
  // With w 4 in 12 columns the last x that fits is 12 - 4 + 1 = 9. A font size of 0 counts as not
  // chosen and gives 24, while 500 is cut to 300.
  const items = [
    { kind: 'text', x: 12, w: 4, h: '3', fontSize: 0, textAlign: 'right', colour: '#fff', backgroundColour: '#000000' },
    { kind: 'panel', w: 1, h: 99, fontSize: 500, fontWeight: 950, backgroundColour: 'red' },
    { kind: 'slider' },
    null,
  ];
  const layout = normaliseControlLayout({ columns: 12, rows: 6, items });
  expect(layout.items).toMatchObject([
    { x: 9, y: 1, w: 4, h: 3, fontSize: 24, textAlign: 'right', colour: '#fff', backgroundColour: '#000000' },
    { x: 1, y: 1, w: 1, h: 6, fontSize: 300, fontWeight: 900, textAlign: 'left', backgroundColour: 'transparent' },
  ]);
  // The unknown kind and the null are dropped, not repaired.
  expect(layout.items).toHaveLength(2);
});

test('titles and tints', () => {
  const title = (panel: Partial<ControlWindow>) =>
    controlLayoutPanelTitle({ title: 'Own', view: 'palettes', ...panel });
  expect([title({}), title({ paletteType: 'pixel-map' }), title({ view: 'groups' })]).toEqual([
    'Colour',
    'Pixel Map',
    'Own',
  ]);
  expect(controlLayoutBackgroundTint('#11181D')).toBeUndefined();
  expect(controlLayoutBackgroundTint('#ff0000')).toBe('color-mix(in srgb, #ff0000 25%, #20272d)');
});

test('a panel is found by its id, also inside a control layout', () => {
  const inner = { id: 'inner', title: 'Old' } as ControlWindow;
  const controlLayout = normaliseControlLayout({ items: [{ id: 'item', kind: 'panel', panel: inner }] });
  const outer = { id: 'outer', controlLayout } as ControlWindow;
  expect(updatePanelById(outer, 'inner', { title: 'New' }).controlLayout?.items[0]?.panel?.title).toBe('New');
  expect(updatePanelById(outer, 'outer', { title: 'New' }).title).toBe('New');
  // An unknown id must return the very same object, hence toBe.
  expect(updatePanelById(outer, 'other', { title: 'New' })).toBe(outer);
});
