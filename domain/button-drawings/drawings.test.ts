/*
 * Runs normaliseButtonDrawings on small, incomplete shows and compares what comes out. The shared
 * helper supplies four stored entries, of which one survives: two hold the same artwork, one holds
 * only text and one is null. The tests then follow the ids through the buttons that use them, and
 * turn artwork held in palettes into drawings.
 */
import { expect, test } from 'vitest';
import type { ControlLayoutItem, ControlWindow } from '../records/layout';
import { normaliseButtonDrawings } from './drawings';
import { sanitiseButtonSvg } from './parse';

const circle = '<svg viewBox="0 0 10 10"><circle r="4"/></svg>';
const square = '<svg viewBox="0 0 10 10"><rect width="4" height="4"/></svg>';

type Show = Parameters<typeof normaliseButtonDrawings>[0];
const normalise = (show: { [Field in keyof Show]?: unknown }) =>
  normaliseButtonDrawings({
    buttonDrawings: [
      { id: 'a', name: ' Circle ', svg: circle, updatedAt: 5 },
      { id: 'b', name: 'Same circle', svg: `${circle} `, updatedAt: 6 },
      { id: 'c', name: 'Text only', svg: '<svg><text>GO</text></svg>' },
      null,
    ],
    palettes: [],
    groups: [],
    playbacks: [],
    executors: [],
    views: [],
    ...show,
  } as Show);

test('keeps equal drawings once and follows every reference', () => {
  const item = (buttonDrawingId: string | null) => ({ id: 'item', kind: 'view', buttonDrawingId }) as ControlLayoutItem;
  const panel = (items: ControlLayoutItem[]) => ({ id: 'panel', controlLayout: { items } }) as ControlWindow;
  // A panel inside a layout item, so that the walk through layouts has to go one level deeper.
  const inner = { ...item(null), panel: panel([item('b')]) };
  const result = normalise({
    groups: ['a', 'b', 'c', 'gone', undefined].map((buttonDrawingId) => ({ buttonDrawingId })),
    views: [{ buttonDrawingId: 'b', windows: [panel([item('b'), item(null), inner])] }],
    playbacks: [{ buttonDrawingId: 'b' }, { buttonDrawingId: 'c' }, { buttonDrawingId: 'a', hideButtonText: false }],
  });
  // The space at the end of b is trimmed before artwork is compared, so b is a twin of a, and its
  // name and time are dropped.
  expect(result.drawings).toEqual([{ id: 'a', name: 'Circle', svg: sanitiseButtonSvg(circle), updatedAt: 5 }]);
  expect(result.groups.map((group) => group.buttonDrawingId)).toEqual(['a', 'a', undefined, undefined, undefined]);
  expect(result.views).toEqual([
    { buttonDrawingId: 'a', windows: [panel([item('a'), item(null), { ...inner, panel: panel([item('a')]) }])] },
  ]);
  // The first has a drawing and hides its text, the second loses its refused drawing and shows it,
  // and the third keeps its own false.
  expect(result.playbacks.map((playback) => playback.hideButtonText)).toEqual([true, false, false]);
});

test('artwork that older palettes hold in themselves becomes a drawing', () => {
  const { palettes, drawings } = normalise({
    palettes: [
      { name: 'Red', buttonSvg: square },
      { name: 'Blue', buttonSvg: square },
      { name: 'Old', buttonSvg: square, buttonDrawingId: 'b' },
      { name: 'Round', buttonSvg: circle },
      { name: 'Broken', buttonSvg: '<svg' },
    ],
  });
  // The square is stored once and named after Red, the first palette that holds it.
  expect(drawings.map((drawing) => drawing.name)).toEqual(['Circle', 'Red button']);
  const made = drawings[1]?.id;
  // Old already refers to a drawing, so its own artwork is dropped unread and b leads to a.
  expect(palettes).toEqual([
    { name: 'Red', buttonDrawingId: made },
    { name: 'Blue', buttonDrawingId: made },
    { name: 'Old', buttonDrawingId: 'a' },
    { name: 'Round', buttonDrawingId: 'a' },
    { name: 'Broken' },
  ]);
});
