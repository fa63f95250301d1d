import { expect, it } from 'vitest';
import { testAttribute, testPersonality } from '../patch/test-records';
import type { PersonalityMetadata } from '../records/fixture-types';
import type { GdtfGeometry } from '../records/gdtf';
import { previewBeamSources, resolveFixtureBeams } from './beam-sources';
import { classifyFixtureKind, resolveFixtureDimensions } from './fixture-kinds';
import { buildGdtfFixtureModel } from './gdtf-models';

const geometry = (name: string, type: string, more: Partial<GdtfGeometry> = {}): GdtfGeometry => ({
  ...{ name, type, matrix: [], children: [] },
  ...more,
});
const body = { name: 'Body', width: 50, height: 0.0001, depth: 1 };

const modelOf = (metadata: PersonalityMetadata) => buildGdtfFixtureModel({ metadata });

it('builds the body that a fixture file describes, and none from a useless one', () => {
  const glb = 'data:model/gltf-binary;base64,AAAA';
  const model = modelOf({
    gdtfGeometries: [geometry('Base', 'Geometry', { matrix: [1, Number.NaN] })],
    gdtfModels: [
      { ...body, assetFormat: 'glb', assetDataUrl: glb },
      { ...body, assetFormat: '3ds', assetDataUrl: glb },
      { ...body, width: 0 },
    ],
  });
  expect(model?.parts[0]?.matrix).toEqual([1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]);
  expect(model?.models).toMatchObject([
    { width: 20, height: 0.001, depth: 1, assetDataUrl: glb },
    { assetDataUrl: undefined },
  ]);
  expect(modelOf({ gdtfModels: [body] })).toBeUndefined();
  expect(
    modelOf({ gdtfGeometries: [geometry('Base', 'Geometry')], gdtfModels: [{ ...body, depth: -1 }] }),
  ).toBeUndefined();
});

it('finds every place at which a fixture shines', () => {
  const pixel = geometry('Pixel', 'Beam', {
    beam: { beamRadius: 0.02 },
    children: [geometry('Again', 'GeometryReference', { reference: 'Pixel' })],
  });
  const cells = ['Left', 'Right'].map((name) => geometry(name, 'GeometryReference', { reference: 'Pixel' }));
  const metadata = {
    gdtfGeometries: [geometry('Bar', 'Geometry', { children: cells }), pixel],
    gdtfModels: [body],
    gdtfRootGeometry: 'Bar',
  };
  const segments = ['Right', 'Left'].map((name, index) => ({
    ...{ id: name, name },
    attributes: [testAttribute('red', index + 2, { gdtf: { geometry: name } })],
  }));
  const type = testPersonality('bar', 'dimmer', { metadata, segments });
  const model = buildGdtfFixtureModel(type);
  const beams = resolveFixtureBeams(type, model);
  expect(beams.map(({ id, geometry: place, physical }) => [id, place, physical.beamRadius])).toEqual([
    ['Right', 'Right', 0.02],
    ['Left', 'Left', 0.02],
  ]);
  const previewed = previewBeamSources(type, model);
  expect(previewed.map(({ id, name, attributes }) => [id, name, attributes.length])).toEqual([
    ['preview-beam-1', 'Left', 3],
    ['preview-beam-2', 'Right', 3],
  ]);
  expect(resolveFixtureBeams(testPersonality('plain', 'dimmer')).map(({ physical }) => physical.beamRadius)).toEqual([
    0.08,
  ]);
});

it.each([
  ['Spot 700', 'pan tilt', {}, 'moving-head', 0.38],
  ['LED Bar', 'tilt', {}, 'batten', 1.05],
  ['Profile 750', 'dimmer', { physicalDimensions: { width: 0.01, height: 99 } }, 'profile', 0.05],
  ['Fresnel', 'dimmer', { visualiserDimensions: { width: 2, height: 1, depth: 1 } }, 'wash', 2],
  ['PAR 64', 'dimmer', { physicalDimensions: { width: -1 } }, 'par', 0.32],
  ['Haze', 'dimmer', {}, 'other', 0.34],
])('takes %s with %s for what it is', (model, attributes, metadata, kind, width) => {
  const type = testPersonality(model, attributes, { icon: 'moving-head', metadata });
  expect([classifyFixtureKind(type), resolveFixtureDimensions(type).width]).toEqual([kind, width]);
});
