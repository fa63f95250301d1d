import { expect, test } from 'vitest';
import { multiplyMatrices, rotationMatrix } from '../../../domain/core/matrix';
import { testFixture, testPersonality, testShow } from '../../../domain/patch/test-records';
import type { Show } from '../../../domain/records/show';
import type { VisualiserLayout, VisualiserLayoutPosition } from '../../../domain/records/visualiser';
import { createPatchLocation } from '../../../domain/stage/locations';
import { fixtureMoves, StageStates, stageTransform } from './stage-state';

const degrees = (radians: number) => (radians / Math.PI) * 180;

/** How the 3D view turns what it is told; what stands is turned onto its head first. */
function turnInView({ rotation: { x, y, z } }: ReturnType<typeof stageTransform>, standing: boolean): number[] {
  const turn = rotationMatrix({ x: degrees(x), y: degrees(y), z: degrees(z) });
  return standing ? multiplyMatrices(turn, rotationMatrix({ x: 180, y: 0, z: 0 })) : turn;
}

test.each([
  ['hanging', false, { x: 10, y: 40, z: -25 }],
  ['standing', true, { x: 180, y: 180, z: 0 }],
  ['leaning', true, { x: 160, y: -30, z: 15 }],
])(
  'a %s lamp is turned in the view as its placement says, and a drag brings the same numbers back',
  (_, standing, rotation3D) => {
    const placement: VisualiserLayoutPosition = { x: 60, y: 40, rotation: rotation3D.y, elevation: 3, rotation3D };
    const transform = stageTransform(placement, 4, standing);
    expect(transform.position).toEqual({ x: 2, y: 3, z: -1.5 });
    const expected = rotationMatrix({ ...rotation3D, y: -rotation3D.y });
    for (const [cell, value] of turnInView(transform, standing).entries())
      expect(value).toBeCloseTo(expected[cell] ?? 0, 9);
    const [move] = fixtureMoves([{ id: 'a', ...transform }], () => standing);
    for (const axis of ['x', 'y', 'z'] as const) expect(move?.rotation?.[axis]).toBeCloseTo(rotation3D[axis], 9);
  },
);

test('only what has changed is told anew', () => {
  const location = { ...createPatchLocation(), id: 'floor', layoutType: 'upstage-floor' as const };
  const fixtures = [testFixture('a'), testFixture('b', { locationId: 'floor' })];
  const layout: VisualiserLayout = { id: 'l', name: 'L', fixtures: {}, showObjects: [] };
  const personalities = [testPersonality('spot', 'dimmer pan tilt')];
  const show = testShow({ fixtures, personalities, patchLocations: [location], visualiserLayouts: [layout] });
  const states = new StageStates();
  const none: string[] = [];
  const first = states.next(show, layout, none);
  expect(first.fixtures).toMatchObject([{ kind: 'moving-head', standing: false }, { standing: true }]);
  expect(first.fixtures[1]?.transform.position.y).toBe(0.28);
  expect(states.next({ ...show, grandMaster: 50 } as Show, layout, none)).toBe(first);
  const selected = { ...show, fixtures: [{ ...testFixture('a'), selected: true }, fixtures[1]] } as Show;
  const second = states.next(selected, layout, none);
  expect(second.revision).toBe(first.revision + 1);
  expect(second.fixtures[0]).not.toBe(first.fixtures[0]);
  expect(second.fixtures[1]).toBe(first.fixtures[1]);
});
