/*
 * Checks how patch locations are repaired, drawn on the plan and filled with fixtures. A repaired
 * location becomes a geometry in percent of the plan, and fixture positions are then worked out
 * from that geometry alone. Automatic positioning runs the whole path for a show and writes the
 * results into its layouts. A linked scene object or a planned place may lie outside 0 to 100
 * percent, and several cases make sure that it is not pulled back in.
 */
import { describe, expect, it } from 'vitest';
import { testFixture, testShow } from '../patch/test-records';
import type { PatchLocation } from '../records/patch';
import type { VisualiserLayout } from '../records/visualiser';
import {
  fixturePositionOnLocation,
  patchLocationGeometry,
  patchLocationGeometryAroundFixtures,
} from './location-geometry';
import { createPatchLocation, normalisePatchLocations } from './locations';
import { normaliseSceneObjects } from './objects';
import { autoPositionFixturesOnLocations } from './positioning';

/**
 * The fixed id is what fixtures name in their `locationId`; `parts` comes last so that a case can
 * replace it.
 */
function location(parts: Partial<PatchLocation> = {}): PatchLocation {
  return { ...createPatchLocation(), id: 'here', ...parts };
}

// An empty list still yields one truss. Unlike a null scene object, a null location is kept and
// filled with defaults. Default names count by place in the input, so the second entry is
// `Location 2` although it sorts first. The null entry gets order 3 and comes out ahead of `Rear`,
// which was stored with order 3 too.
it('repairs stored locations, in their order and with ids of their own', () => {
  expect(normalisePatchLocations([])).toMatchObject([{ name: 'Truss 1', lengthMeters: 10, order: 1 }]);
  const [second, third, rear] = normalisePatchLocations([
    { id: 'a', name: ' Rear ', layoutType: 'curved-truss', lengthMeters: 400, order: 3, visualiserRotation: 270 },
    { id: 'a', order: 1, sceneObjectId: ' ', lengthMeters: 0.5 },
    null,
  ]);
  expect(rear).toMatchObject({ id: 'a', name: 'Rear', layoutType: 'curve-down', lengthMeters: 100 });
  // Held at the limit, not wrapped: 270 becomes 180 and not -90.
  expect(rear?.visualiserRotation).toBe(180);
  expect(second).toMatchObject({ name: 'Location 2', order: 1, sceneObjectId: undefined, lengthMeters: 0.5 });
  expect(third).toMatchObject({ name: 'Location 3', layoutType: 'straight-truss', order: 3 });
  // Two entries were stored with the id `a`. The first in the input keeps it and the other gets a
  // new one, as fixtures find their location by id.
  expect(new Set([rear?.id, second?.id, third?.id]).size).toBe(3);
});

describe('geometry on the plan', () => {
  // Drawn width follows length only between limits: 10 m spans 40 percent, but 30 m stops at 84
  // and 2 m still gets 16. Trusses further down the list move down the plan, from 12 to 25. The
  // curve's control point lies at 6, so the line itself rises only to 11, halfway between 16 and
  // 6.
  it.each([
    ['10 m truss', {}, 0, { x1: 30, x2: 70, y1: 12 }],
    ['30 m truss', { lengthMeters: 30 }, 1, { x1: 8, x2: 92, y1: 25 }],
    ['2 m truss', { lengthMeters: 2 }, 0, { x1: 42, x2: 58 }],
    ['boom named left', { name: 'Boom Stage Left', layoutType: 'vertical-boom' }, 2, { x1: 26, y1: 20, y2: 60 }],
    ['third boom in the centre', { name: 'Boom', layoutType: 'vertical-boom' }, 2, { x1: 40 }],
    ['circle', { layoutType: 'circle-truss' }, 0, { rx: 10, ry: 8, cx: 50, cy: 28, x1: 40, x2: 60 }],
    ['curve', { layoutType: 'curve-up' }, 0, { path: 'M 30 16 Q 50 6 70 16' }],
    ['floor', { layoutType: 'downstage-floor' }, 1, { x1: 34, x2: 66, y1: 79 }],
  ] as const)('of a %s', (_, parts, index, expected) => {
    expect(patchLocationGeometry(location(parts), index, 8)).toMatchObject(expected);
  });

  // The object's place wins over the stored `visualiserX` of 50. Its centre is 50 - 12 × 5 = -10
  // and its width 4 × 5 = 20 percent, which gives -20 to 0 without any limit to the plan.
  it('follows a scene object, also off the plan', () => {
    const matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, -12, 5, 0, 1];
    const objects = normaliseSceneObjects([{ id: 'object', matrix, dimensions: { width: 4, height: 1, depth: 1 } }]);
    const linked = location({ sceneObjectId: 'object', visualiserX: 50 });
    expect(patchLocationGeometry(linked, 0, 1, objects)).toMatchObject({ x1: -20, x2: 0, y1: 50, elevation: 5 });
  });

  it('encloses the fixtures of the location', () => {
    const boom = location({ layoutType: 'vertical-boom' });
    const fixtures = ['a', 'b'].map((id) => testFixture(id, { locationId: 'here' }));
    const positions = { a: { x: 49, y: 30, rotation: 0 }, b: { x: 51, y: 60, rotation: 0 } };
    const geometry = patchLocationGeometryAroundFixtures(boom, 0, 1, [], fixtures, positions);
    // The boom stands midway between 49 and 51 and reaches 5 percent past its outermost fixtures:
    // 30 - 5 = 25 and 60 + 5 = 65.
    expect(geometry).toMatchObject({ x1: 50, y1: 25, y2: 65 });
  });
});

describe('fixtures on a location', () => {
  // As in a plan that counts from a corner of the building.
  const floor = 'upstage-floor';
  // The planned type equals the current one, and the place is used as it stands: a floor 32
  // percent wide around 110 puts the outer fixtures at 94 and 126.
  const beyond = { layoutType: floor, plannedLayoutType: floor, visualiserX: 110, visualiserY: -137 } as const;
  // Without inset the outer fixtures sit on the very ends, and a single one in the middle. With
  // inset the ends stay free: three fixtures divide the 40 percent into four gaps of 10, which
  // gives 40, 50 and 60.
  it.each([
    [{}, 3, false, [30, 50, 70]],
    [{}, 1, false, [50]],
    [{}, 3, true, [40, 50, 60]],
    [{ layoutType: 'circle-truss' }, 1, false, [50]],
    [beyond, 3, false, [94, 110, 126]],
  ] as const)('%o: %i of them, inset %s', (parts, count, inset, expected) => {
    const geometry = patchLocationGeometry(location(parts), 0, 1);
    const xs = expected.map((_, index) => fixturePositionOnLocation(geometry, index, count, 'middle', inset).x);
    expect(xs).toEqual(expected);
  });

  it('turn with the location and hang on their chord', () => {
    const geometry = patchLocationGeometry(location({ visualiserY: 50, visualiserRotation: 90 }), 0, 1);
    expect(geometry.pathTransform).toBe('rotate(90 50 50)');
    // The last fixture lies 20 percent along the truss and about 1 towards the front. Turned by 90
    // degrees, the 20 point down the plan and the 1 points left: 50 - 1 = 49 and 50 + 20 = 70.
    const { x, y, rotation } = fixturePositionOnLocation(geometry, 2, 3, 'front');
    expect([x, y, rotation].map(Math.round)).toEqual([49, 70, 90]);
  });

  it('are spread in the layouts asked for, mixing types', () => {
    const layout = (id: string): VisualiserLayout => ({ id, name: id, fixtures: {}, showObjects: [] });
    const fixtures = Array.from({ length: 6 }, (_, index) =>
      testFixture(`f${index}`, {
        fixtureNumber: index,
        locationId: 'here',
        personalityId: index < 3 ? 'spot' : 'wash',
      }),
    );
    const show = testShow({
      fixtures,
      patchLocations: [location(), location({ id: 'empty' })],
      visualiserLayouts: [layout('one'), layout('two')],
      activeVisualiserLayoutId: 'two',
    });
    // No ids means every location. Without the last argument only the active layout is filled, so
    // `one` stays empty.
    expect(autoPositionFixturesOnLocations(show, undefined, 'by-type')).toBe(6);
    const [one, two] = show.visualiserLayouts;
    expect(one?.fixtures).toEqual({});
    expect(show.visualiserLayout).toBe(two?.fixtures);
    // Key order says nothing about place, so the fixtures are sorted by `x` to read them along the
    // truss, where spots and washes must alternate.
    const order = Object.entries(show.visualiserLayout).sort(([, a], [, b]) => a.x - b.x);
    expect(order.map(([id]) => id)).toEqual(['f0', 'f3', 'f1', 'f4', 'f2', 'f5']);
    expect(autoPositionFixturesOnLocations(show, ['empty'], 'fixture-number', true)).toBe(0);
    // Placements are counted, not fixtures: 6 fixtures in each of 2 layouts make 12.
    expect(autoPositionFixturesOnLocations(show, ['here'], 'fixture-number', true)).toBe(12);
  });
});
