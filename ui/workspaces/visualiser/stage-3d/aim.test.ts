/*
 * Sends channel values through the whole path from a patched fixture to a beam on the graphics
 * card and checks where the beam points. A small head is built from nested geometries and placed
 * on a stage. One DMX frame then goes through the lamps to the beam writer, whose numbers are
 * compared with a direction worked out by hand.
 */
import { expect, test } from 'vitest';
import { testAttribute, testFixture, testPersonality, testShow } from '../../../../domain/patch/test-records';
import type { GdtfGeometry } from '../../../../domain/records/gdtf';
import type { DmxFrame } from '../../../../domain/records/light';
import { createPatchLocation } from '../../../../domain/stage/locations';
import { StageStates } from '../stage-state';
import { createGdtfBody } from './gdtf-body';
import { StageLamps } from './lamps';
import { BeamWriter } from './optics';
import { wholeBeam } from './rig';

// Fixture files have Z up: the light goes along -Z, tilt turns about X and pan about Z.
const [pan, tilt] = [61, 30].map((degrees) => (degrees / 180) * Math.PI) as [number, number];
/**
 * Tilting (0, 0, -1) about X and then panning it about Z gives (-sin pan · sin tilt, cos pan · sin
 * tilt, -cos tilt), here about (-0.437, 0.242, -0.866). On the stage Y is up, so the file's Z
 * becomes Y and its Y becomes -Z.
 */
const x = -Math.sin(pan) * Math.sin(tilt);
const down = Math.cos(tilt);
const front = Math.cos(pan) * Math.sin(tilt);

test.each([
  ['hanging', false, undefined, [x, -down, -front]],
  ['standing', true, undefined, [x, down, front]],
  // A quarter to the right, seen from above.
  ['turned', false, { x: 0, y: 90, z: 0 }, [front, -down, x]],
])('the light of an imported head that is %s goes where its channels say', async (_, stands, rotation3D, expected) => {
  const part = (name: string, z: number, children: GdtfGeometry[], type = 'Geometry'): GdtfGeometry => {
    // The offset from the parent stands in the last four numbers, so `z` moves a part along the
    // file's vertical axis.
    const matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, z, 1];
    return { name, type, model: 'Block', matrix, children };
  };
  const head = part('Head', -0.3, [part('Lens', -0.1, [], 'Beam')]);
  const spot = testPersonality('spot', '', {
    attributes: [
      testAttribute('dimmer', 1),
      testAttribute('pan', 2, { gdtf: { physicalFrom: -255, physicalTo: 255 } }),
      testAttribute('tilt', 3, { gdtf: { physicalFrom: -127, physicalTo: 128 } }),
    ],
    metadata: {
      gdtfGeometries: [part('Base', 0, [part('Yoke', -0.1, [head])])],
      gdtfModels: [{ name: 'Block', width: 0.3, height: 0.1, depth: 0.2 }],
      ...{ gdtfPanGeometry: 'Yoke', gdtfTiltGeometry: 'Head', gdtfBeamGeometry: 'Lens' },
    },
  });
  const layoutType = stands ? ('upstage-floor' as const) : ('straight-truss' as const);
  const location = { ...createPatchLocation(), id: 'there', layoutType };
  const fixtures = [testFixture('a', { locationId: 'there' })];
  const placement = { x: 50, y: 50, rotation: rotation3D?.y ?? 0, ...(rotation3D && { rotation3D }) };
  const layout = { id: 'l', name: 'L', fixtures: { a: placement }, showObjects: [] };
  const show = testShow({ fixtures, personalities: [spot], patchLocations: [location] });
  const [fixture] = new StageStates().next(show, layout, []).fixtures;
  if (!fixture?.model) throw new Error('The head has no body.');

  const channels = new Uint8Array(512);
  // Both angles fall on whole channel values, so nothing is rounded: 158 gives -255 + 158 · 510 /
  // 255 = 61 degrees of pan, 157 gives -127 + 157 = 30 of tilt.
  channels.set([255, (61 + 255) / 2, 30 + 127]);
  const lamps = new StageLamps([fixture], false, () => 0);
  lamps.read([{ universe: 1, channels, sources: {} } satisfies DmxFrame]);
  lamps.move(60);
  const writer = new BeamWriter();
  writer.follow([wholeBeam(fixture, await createGdtfBody(fixture.model, { mostTriangles: 1000 }), 0, 0)]);
  writer.write(lamps.values, lamps.cells, 1, 1 / 60);
  expect(writer.count).toBe(1);
  // The direction is in the first three numbers of the row's second texel.
  for (const [axis, value] of expected.entries()) expect(writer.beams[4 + axis]).toBeCloseTo(value, 4);
});
