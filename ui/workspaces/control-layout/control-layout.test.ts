/*
 * Checks where a new item is placed on a layout and which targets a control is offered. Layouts
 * are built from bare [x, y, w, h] lists, and the targets from records of a new show, copied with
 * other numbers and names.
 */
import { expect, it } from 'vitest';
import { normaliseControlLayout } from '../../../domain/layout/control-layout';
import { createNewShow } from '../../../domain/show-file/new-show';
import { findFreeSpot } from './free-spot';
import { controlTargets } from './targets';

const layout = (columns: number, rows: number, ...items: [x: number, y: number, w: number, h: number][]) =>
  normaliseControlLayout({
    columns,
    rows,
    items: items.map(([x, y, w, h], id) => ({ id: `${id}`, kind: 'text', x, y, w, h })),
  });

it('finds a place for the next control', () => {
  expect(findFreeSpot(layout(3, 2))).toEqual({ x: 1, y: 1, w: 3, h: 2 });
  // Beside the item 3 columns are free, too few for a width of 4, so the place is found below it,
  // in row 5.
  expect(findFreeSpot(layout(12, 12, [1, 1, 9, 4]))).toEqual({ x: 1, y: 5, w: 4, h: 4 });
  // Together these cover all of the 8 by 8 grid but the cell in column 5, row 7, so the size has
  // to shrink to 1 by 1.
  const around: [number, number, number, number][] = [
    [1, 1, 8, 6],
    [1, 7, 4, 2],
    [6, 7, 3, 2],
    [5, 8, 1, 1],
  ];
  expect(findFreeSpot(layout(8, 8, ...around))).toEqual({ x: 5, y: 7, w: 1, h: 1 });
  expect(findFreeSpot(layout(8, 8, [1, 1, 8, 8]))).toBeUndefined();
});

it('lists what a control can drive, pages and numbers in the order of their numbers', () => {
  const show = createNewShow();
  const [page] = show.playbackPages;
  const [playback] = show.playbacks;
  const [palette] = show.palettes;
  if (!page || !playback || !palette) throw new Error('The new show has changed.');
  const handle = (pageId: string, handleNumber: number) => ({
    ...playback,
    id: `${pageId} ${handleNumber}`,
    pageId,
    handleNumber,
    label: 'Front',
    assignedType: 'chase' as const,
  });
  // Sorted as text, 10 would come before 9, so these numbers show that the order is numeric.
  // Handles 2 and 10 do the same within a page.
  show.playbackPages = [9, 10].map((number) => ({ ...page, id: `${number}`, number, name: 'Page' }));
  // The handle on the page 'gone' matches no page and is expected last, under 'Other'. The empty
  // playback is expected to be left out.
  show.playbacks = [
    handle('10', 1),
    handle('gone', 1),
    handle('9', 10),
    handle('9', 2),
    { ...playback, assignedType: 'empty' },
  ];
  show.palettes = [
    { ...palette, type: 'pixel-map', number: 1, name: 'Rain' },
    { ...palette, type: 'colour', number: 10, name: 'Red' },
    { ...palette, type: 'colour', number: 9, name: 'Blue' },
  ];
  const names = (kind: 'playback' | 'palette') =>
    controlTargets(kind, show, []).map(({ groupName, name }) => `${groupName}: ${name}`);
  expect(names('playback')).toEqual(['9 Page: 2 Front', '9 Page: 10 Front', '10 Page: 1 Front', 'Other: 1 Front']);
  expect(names('palette')).toEqual(['Colour: 9 Blue', 'Colour: 10 Red', 'Pixel Map: 1 Rain']);
});
