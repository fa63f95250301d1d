import { expect, test } from 'vitest';
import type { CellLayoutCell, Segment } from '../records/fixture-types';
import type { PixelMapperCell } from '../records/pixel-mapper';
import { normalisePixelMapperLayouts, normalisePixelMapperSettings } from './layouts';
import {
  autoPlacePixelMapperFixtures,
  expandPixelCellSelection,
  type PixelPlacementSource,
  percentToPixel,
  pixelToPercent,
  resyncPixelMapperCells,
} from './placement';

const source: PixelPlacementSource = { fixtureId: 'f', x: 50, y: 50, rotation: 0, segmentCount: 3 };
const shape = (...points: [number, number][]) => points.map(([layoutX, layoutY]) => ({ layoutX, layoutY }));

test.each<[string, Partial<PixelPlacementSource>, [number, number][]]>([
  [
    'in a line',
    {},
    [
      [3.7, 1.5],
      [4.5, 1.5],
      [5.3, 1.5],
    ],
  ],
  [
    'along its rotation',
    { rotation: 90 },
    [
      [4.5, 0.7],
      [4.5, 1.5],
      [4.5, 2.3],
    ],
  ],
  [
    'at the edge',
    { x: 100 },
    [
      [8.2, 1.5],
      [9, 1.5],
      [9, 1.5],
    ],
  ],
  [
    'in its shape',
    { cellLayout: shape([0, 0], [1, 0], [0.5, 1.5]) },
    [
      [4.1, 1.1],
      [4.9, 1.1],
      [4.5, 2.3],
    ],
  ],
  [
    'with its shape inside',
    { x: 0, y: 0, cellLayout: shape([0, 0], [4, 0], [2, 6]) },
    [
      [0, 0],
      [2, 0],
      [1, 3],
    ],
  ],
])('a fixture of three cells stands %s', (_name, fields, places) => {
  const cells = autoPlacePixelMapperFixtures([{ ...source, ...fields }], 10, 4);
  expect(cells.map(({ segment }) => segment)).toEqual([0, 1, 2]);
  for (const [index, [x, y]] of places.entries()) {
    expect(cells[index]?.x).toBeCloseTo(x, 10);
    expect(cells[index]?.y).toBeCloseTo(y, 10);
  }
});

test('linked cells follow a changed cell layout around their centre', () => {
  const segments = (...points: [number, number][]) =>
    shape(...points).map((cellLayout) => ({ cellLayout: cellLayout as CellLayoutCell }) as Segment);
  const placed = autoPlacePixelMapperFixtures(
    [{ ...source, rotation: 90, segmentCount: 2, cellLayout: shape([0, 0], [1, 0]) }],
    10,
    4,
  ).map((cell, index): PixelMapperCell => ({ ...cell, id: `c${index}` }));
  const other: PixelMapperCell = { id: 'o', fixtureId: 'g', segment: 0, x: 1, y: 1 };
  const cells = [...placed, other];
  expect(resyncPixelMapperCells(cells, 'f', { segments: segments([0, 0], [1, 0]) })).toBe(cells);
  expect(resyncPixelMapperCells(cells, 'f', { segments: segments([0, 0]) })).toBe(cells);
  const moved = resyncPixelMapperCells(cells, 'f', { segments: segments([0, 0], [2, 0]) });
  expect(moved.map(({ x, y }) => [x, y].map((value) => Math.round(value * 100) / 100))).toEqual([
    [4.5, 0.7],
    [4.5, 2.3],
    [1, 1],
  ]);
  expect(moved[1]?.layoutPosition).toMatchObject({ x: 2, y: 0, unit: 0.8 });
  const unlinked = cells.with(0, { ...(cells[0] as PixelMapperCell), layoutLinked: false });
  expect(resyncPixelMapperCells(unlinked, 'f', { segments: segments([0, 0], [2, 0]) })).toBe(unlinked);
});

test('a selection covers cells or their whole fixtures', () => {
  const cell = (id: string, fixtureId: string) => ({ id, fixtureId, segment: 0, x: 0, y: 0 });
  const cells: PixelMapperCell[] = [cell('a', 'f'), cell('b', 'g'), cell('c', 'f')];
  expect(expandPixelCellSelection(cells, ['c', 'x'], 'subfixtures')).toEqual(['c']);
  expect(expandPixelCellSelection(cells, ['c', 'x'], 'fixtures')).toEqual(['a', 'c']);
});

test('places on the canvas read as percent', () => {
  expect([pixelToPercent(1, 3), pixelToPercent(Number.NaN, 3), pixelToPercent(9, 3)]).toEqual([33.33, 0, 100]);
  expect([percentToPixel(50, 30), percentToPixel(100, 30), percentToPixel(-5, 30)]).toEqual([15, 29.99, 0]);
});

test('damaged layouts and settings come out whole', () => {
  const layouts = normalisePixelMapperLayouts([
    null,
    {
      id: 'l',
      width: 500,
      height: 0,
      cells: [{ x: 'a', scaleX: 0, layoutPosition: { x: 1, y: 2 }, selected: true }, 4],
    },
  ]);
  expect(layouts).toMatchObject([{ id: 'l', name: 'Pixel Layout 1', width: 128, height: 8, cells: { length: 1 } }]);
  expect(layouts[0]?.cells[0]).toEqual({
    ...{ id: 'pixel-cell-1-1', fixtureId: '', segment: 0, x: 0, y: 0, rotation: 0, scaleX: 0.05, scaleY: 1 },
    ...{ mirrorX: false, mirrorY: false },
  });
  expect(normalisePixelMapperLayouts(7)).toMatchObject([{ id: 'pixel-layout-1', width: 50, height: 30 }]);
  const settings = normalisePixelMapperSettings(
    { layoutId: 'gone', bpm: 5, layers: [{ opacity: 7, blendMode: '?', glow: 1 }], masterOpacity: -1 },
    layouts,
  );
  expect(settings).toMatchObject({ enabled: false, layoutId: 'l', bpm: 20, masterOpacity: 0, previewMode: 'fixtures' });
  expect(settings.layers).toMatchObject([
    { opacity: 1, blendMode: 'replace', glow: 1 },
    {},
    { colourA: '#ffffff' },
    {},
  ]);
});
