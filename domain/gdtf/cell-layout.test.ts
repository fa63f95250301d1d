import { expect, test } from 'vitest';
import { createAttributeDefinition } from '../fixtures/attributes';
import type { Personality, Segment } from '../records/fixture-types';
import type { GdtfGeometry } from '../records/gdtf';
import {
  arrangeCellLayout,
  buildCellLayout,
  type CellArrangement,
  cellLayoutBounds,
  cellLayoutHash,
  setCustomCellPositions,
} from './cell-layout';

const at = (x: number, y: number, z: number) => [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1];

const part = (type: string, name: string, matrix = at(0, 0, 0), children: GdtfGeometry[] = []): GdtfGeometry => ({
  name,
  type,
  matrix,
  children,
});

const cell = (geometry: string, index: number): Segment => ({
  id: `emitter-${index + 1}`,
  name: `Emitter ${index + 1}`,
  attributes: [{ ...createAttributeDefinition('red', 'Red', 'colour', index + 1), gdtf: { geometry } }],
});

/** A fixture with a cell for each beam; the body itself stands somewhere else. */
function bar(beams: [x: number, y: number, z: number][], names = beams.map((_, index) => `Beam${index}`)): Personality {
  const geometries = beams.map((position, index) => part('Beam', `Beam${index}`, at(...position)));
  return {
    id: 'bar',
    manufacturer: 'Maker',
    model: 'Bar',
    mode: 'Pixel',
    footprint: beams.length,
    icon: 'batten',
    colour: '#6bb7ff',
    attributes: [],
    segments: names.map(cell),
    metadata: { gdtfRootGeometry: 'Body', gdtfGeometries: [part('Geometry', 'Body', at(5, 5, 5), geometries)] },
  };
}

const points = (personality: Personality) =>
  personality.segments?.map(({ cellLayout }) => [cellLayout?.layoutX, cellLayout?.layoutY]);

test('hashes as stored shows hold them', () => {
  expect(cellLayoutHash([null, null])).toBe('e36151b');
  expect(cellLayoutHash(['é'])).toBe('d595237a');
});

test.each<[string, [number, number, number][], number[][]]>([
  [
    'a row',
    [
      [0, 0, 0],
      [0.1, 0, 0],
      [0.2, 0, 0],
    ],
    [
      [0, 0],
      [1, 0],
      [2, 0],
    ],
  ],
  [
    'a row written backwards',
    [
      [0.3, 0, 0],
      [0, 0, 0],
      [0.1, 0, 0],
    ],
    [
      [3, 0],
      [0, 0],
      [1, 0],
    ],
  ],
  [
    'a column, the highest on top',
    [
      [0, 0, 0],
      [0, 0, 0.1],
      [0, 0, 0.2],
    ],
    [
      [0, 2],
      [0, 1],
      [0, 0],
    ],
  ],
  [
    'an upright panel',
    [
      [0, 0, 0],
      [1, 0, 0],
      [0, 0, 1],
      [1, 0, 1],
    ],
    [
      [0, 1],
      [1, 1],
      [0, 0],
      [1, 0],
    ],
  ],
  [
    'a flat panel',
    [
      [0, 0, 0],
      [1, 0, 0],
      [0, 2, 0],
      [1, 2, 0],
    ],
    [
      [0, 2],
      [1, 2],
      [0, 0],
      [1, 0],
    ],
  ],
  [
    'rings around one centre, none on another',
    [
      [0, 0, 0],
      [0, 0, 0.1],
      [0, 0, 0],
      [0, 0, 0],
    ],
    [
      [0, 1],
      [0, 0],
      [0, 2],
      [1, 2],
    ],
  ],
  [
    'two emitters a hair apart',
    [
      [0, 0, 0],
      [0.0001, 0, 0],
      [0.1, 0, 0],
    ],
    [
      [0, 0],
      [0, 1],
      [1.001001, 0],
    ],
  ],
  [
    'a lamp that its file makes a thousand times too small',
    [
      [0, 0, 0],
      [0.0001, 0, 0],
      [0.0002, 0, 0],
    ],
    [
      [0, 0],
      [1, 0],
      [2, 0],
    ],
  ],
])('draws %s', (_, beams, expected) => {
  const built = buildCellLayout(bar(beams));
  expect(points(built)).toEqual(expected);
  expect(built.cellLayout).toMatchObject({ version: 1, source: 'geometry', custom: false });
});

test('cells without places of their own stand in a row', () => {
  const together = buildCellLayout(
    bar([
      [1, 0, 0],
      [1, 0, 0],
    ]),
  );
  expect(points(together)).toEqual([
    [0, 0],
    [1, 0],
  ]);
  expect(together.cellLayout?.source).toBe('fallback');

  const unknown = buildCellLayout(
    bar(
      [
        [0, 0, 1],
        [0, 0, 2],
      ],
      ['Beam0', 'Gone'],
    ),
  );
  expect(points(unknown)).toEqual([
    [0, 0],
    [1, 0],
  ]);
  expect(unknown.segments?.map((segment) => segment.cellLayout)).toMatchObject([
    { geometryResolved: true, geometryUUID: 'Body.Beam0', physicalZ: 1 },
    { geometryResolved: false, physicalX: 0, physicalY: 0, physicalZ: 0 },
  ]);
  expect(unknown.cellLayout?.source).toBe('fallback');
});

test('references place the same part several times, and a circle of them ends', () => {
  const pixel = part('Beam', 'Pixel', at(0, 0, 0.5), [{ ...part('GeometryReference', 'Again'), reference: 'Pixel' }]);
  const references = [1, 2].map((x) => ({
    ...part('GeometryReference', `Pixel ${x}`, at(x, 0, 0)),
    reference: 'Pixel',
  }));
  const personality = bar(
    [
      [0, 0, 0],
      [0, 0, 0],
    ],
    ['Body.Pixel 1', 'pixel 2'],
  );
  const built = buildCellLayout({
    ...personality,
    metadata: { gdtfRootGeometry: 'body', gdtfGeometries: [part('Geometry', 'Body', at(0, 0, 0), references), pixel] },
  });
  expect(points(built)).toEqual([
    [0, 0],
    [1, 0],
  ]);
  expect(built.segments?.[1]?.cellLayout).toMatchObject({ physicalX: 2, physicalZ: 0.5 });
});

test('references that double at every step do not hang the window', () => {
  const chain = Array.from({ length: 60 }, (_, index) => {
    const references = ['a', 'b'].map((name) => ({
      ...part('GeometryReference', `${name}${index}`),
      reference: `Part ${index + 1}`,
    }));
    return part('Geometry', `Part ${index}`, at(0, 0, 0), references);
  });
  const personality = bar([[0, 0, 0]], ['Part 0']);
  const metadata = { gdtfRootGeometry: 'Part 0', gdtfGeometries: chain };
  expect(buildCellLayout({ ...personality, metadata }).cellLayout?.source).toBe('geometry');
});

test('a layout lasts until its cells or geometry change', () => {
  const built = buildCellLayout(
    bar([
      [0, 0, 0],
      [1, 0, 0],
    ]),
  );
  expect(buildCellLayout(built)).toBe(built);

  const moved = setCustomCellPositions(built, { 'emitter-2': { layoutX: 4, layoutY: 1.23456789 } });
  expect(points(moved)).toEqual([
    [0, 0],
    [4, 1.234568],
  ]);
  expect(moved.cellLayout?.custom).toBe(true);
  expect(buildCellLayout(moved)).toBe(moved);

  const rebuilt = buildCellLayout(moved, true);
  expect(rebuilt).toEqual(built);

  const stripped = { ...moved, metadata: undefined };
  expect(buildCellLayout(stripped)).toBe(stripped);
  expect(buildCellLayout(stripped, true).segments).toEqual(built.segments);

  const { segments, ...withoutCells } = moved;
  expect(buildCellLayout(withoutCells).cellLayout).toBeUndefined();
});

test.each<[CellArrangement, number[][]]>([
  [
    'left',
    [
      [0, 0],
      [0, 1],
      [0, 4],
    ],
  ],
  [
    'right',
    [
      [6, 0],
      [6, 1],
      [6, 4],
    ],
  ],
  [
    'top',
    [
      [0, 0],
      [6, 0],
      [1, 0],
    ],
  ],
  [
    'bottom',
    [
      [0, 4],
      [6, 4],
      [1, 4],
    ],
  ],
  [
    'horizontal',
    [
      [0, 0],
      [6, 1],
      [3, 4],
    ],
  ],
  [
    'vertical',
    [
      [0, 0],
      [6, 2],
      [1, 4],
    ],
  ],
  [
    'rotate',
    [
      [5, -1],
      [4, 5],
      [1, 0],
    ],
  ],
  [
    'mirror-x',
    [
      [6, 0],
      [0, 1],
      [5, 4],
    ],
  ],
  [
    'mirror-y',
    [
      [0, 4],
      [6, 3],
      [1, 0],
    ],
  ],
])('arranges cells: %s', (arrangement, expected) => {
  const placed = setCustomCellPositions(
    buildCellLayout(
      bar([
        [0, 0, 0],
        [1, 0, 0],
        [2, 0, 0],
        [3, 0, 0],
      ]),
    ),
    {
      'emitter-1': { layoutX: 0, layoutY: 0 },
      'emitter-2': { layoutX: 6, layoutY: 1 },
      'emitter-3': { layoutX: 1, layoutY: 4 },
      'emitter-4': { layoutX: -2, layoutY: 9 },
    },
  );
  expect(cellLayoutBounds(placed.segments ?? [])).toEqual({ minX: -2, minY: 0, width: 9, height: 10 });
  const arranged = arrangeCellLayout(placed, ['emitter-1', 'emitter-2', 'emitter-3'], arrangement);
  expect(points(arranged)).toEqual([...expected, [-2, 9]]);
});
