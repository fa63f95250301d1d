import { expect, test } from 'vitest';
import { testFixture, testShow } from '../../../../domain/patch/test-records';
import { normaliseSceneObjects } from '../../../../domain/stage/objects';
import { createPlanScene } from './scene';

test('a truss in pieces lies where its steel is, though one of its lamps still stands elsewhere', () => {
  const at = (x: number, z: number) => [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, 5, z, 1];
  const steel = { kind: 'truss', dimensions: { width: 3, height: 0.3, depth: 0.3 } };
  const lamp = (x: number, z: number) => ({ x: 50, y: 50, rotation: 0, position3D: { x, y: 4.8, z } });
  const layout = { id: 'l', name: 'L', fixtures: { a: lamp(-2, 0), b: lamp(2, 0), c: lamp(0, 4.5) }, showObjects: [] };
  const location = { id: 'back', name: 'Back', layoutType: 'straight-truss', lengthMeters: 6, order: 1 } as const;
  const show = testShow({
    patchLocations: [{ ...location, visualiserX: 50, visualiserY: 50 }],
    fixtures: ['a', 'b', 'c'].map((id) => testFixture(id, { locationId: 'back' })),
    sceneObjects: normaliseSceneObjects([-1.5, 1.5].map((x) => ({ ...steel, id: `${x}`, matrix: at(x, 0) }))),
    visualiserLayouts: [layout],
  });
  const { places, objects } = createPlanScene(show, layout);
  expect(places.map(({ name, label, outlines }) => [name, label, outlines?.length])).toEqual([
    ['Back', { x: -3, y: 0 }, 2],
  ]);
  expect(objects).toEqual([]);
});

test('a floor position lies among its lamps, also where a plan has its stage far from zero', () => {
  // Lamps beyond the stage are kept at its edge there.
  const lamp = (x: number) => ({ x: 100, y: 0, rotation: 0, position3D: { x, y: 0.8, z: -28 } });
  const layout = { id: 'l', name: 'L', fixtures: { a: lamp(10), b: lamp(16) }, showObjects: [] };
  const location = { id: 'riser', name: 'Riser', layoutType: 'upstage-floor', lengthMeters: 6, order: 1 } as const;
  const show = testShow({
    patchLocations: [location],
    fixtures: ['a', 'b'].map((id) => testFixture(id, { locationId: 'riser' })),
    visualiserLayouts: [layout],
  });
  const [riser] = createPlanScene(show, layout).places;
  expect(riser?.label).toEqual({ x: expect.closeTo(9), y: expect.closeTo(-28) });
  // From a metre before the first lamp to one behind the last.
  const [x1, y1, x2, y2] = riser?.path?.line.match(/-?[\d.]+/g)?.map(Number) ?? [];
  expect([x1, y1, x2, y2].map((percent) => Math.round(percent ?? 0))).toEqual([95, -137, 135, -137]);
});
