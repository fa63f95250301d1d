import { Box3, Vector3 } from 'three/webgpu';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { bytesToDataUrl } from '../../../../domain/core/bytes';
import { encodeJson } from '../../../../domain/core/json';
import { identityMatrix } from '../../../../domain/core/matrix';
import type { GdtfFixtureModel } from '../../../../domain/visualiser/gdtf-models';
import { createGdtfBody } from './gdtf-body';
import { addressOf, partsOfModel, readModel } from './models';

/** One triangle whose corners lie at `uri`. */
function gltfWith(uri: string) {
  const document = {
    asset: { version: '2.0' },
    buffers: [{ uri, byteLength: 36 }],
    bufferViews: [{ buffer: 0, byteLength: 36 }],
    accessors: [{ bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [2, 3, 0] }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    nodes: [{ mesh: 0 }],
    scenes: [{ nodes: [0] }],
    scene: 0,
  };
  return { format: 'gltf' as const, dataUrl: bytesToDataUrl(encodeJson(document), 'model/gltf+json') };
}

const corners = bytesToDataUrl(
  new Uint8Array(Float32Array.of(0, 0, 0, 2, 0, 0, 0, 3, 0).buffer),
  'application/octet-stream',
);

describe('a model', () => {
  // Node.js has none, and the loader tells of its progress with them.
  beforeAll(() => void vi.stubGlobal('ProgressEvent', Event));
  afterAll(() => void vi.unstubAllGlobals());

  it('calls nobody whom its file names', async () => {
    const fetch = vi.spyOn(globalThis, 'fetch');
    for (const address of ['https://example.com/corners.bin', '//example.com/corners.bin', '/corners.bin']) {
      await expect(readModel(gltfWith(address)).then(partsOfModel)).rejects.toThrow();
    }
    const called = fetch.mock.calls.map(([request]) => (request as Request).url);
    expect(called).toEqual(['data:,', 'data:,', 'data:,']);
  });

  it('gets the files that came with it', async () => {
    const assets = [{ fileName: 'Models/Parts\\corners.bin', mimeType: 'application/octet-stream', dataUrl: corners }];
    const model = await readModel({ ...gltfWith('parts/corners.bin'), path: 'models/set.gltf' }, assets);
    const [part] = partsOfModel(model);
    expect(part?.geometry.getAttribute('position').count).toBe(3);
  });

  it.each([
    ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
    ['blob:http://127.0.0.1/1', 'blob:http://127.0.0.1/1'],
    ['https://example.com/a.png', 'data:,'],
    ['//example.com/a.png', 'data:,'],
    ['/a.png', 'data:,'],
    ['%E0%A4%A', 'data:,'],
    ['../a b.png'.replace(' ', '%20'), 'data:a'],
  ])('looks for %s at %s', (address, expected) => {
    const assets = [
      { fileName: 'a b.png', mimeType: '', dataUrl: 'data:a' },
      { fileName: 'elsewhere.png', mimeType: '', dataUrl: 'https://example.com/b.png' },
    ];
    expect(addressOf(address, 'models/set.gltf', assets)).toBe(expected);
  });
});

describe('the body of a fixture file', () => {
  const part = (name: string, z: number, children: GdtfFixtureModel['parts'] = [], more = {}) => {
    const matrix = identityMatrix();
    matrix[14] = z;
    return { name, type: 'Geometry', model: 'Block', matrix, children, ...more };
  };
  const head = part('Head', -0.3, [part('Beam', -0.1, [], { type: 'Beam', beam: { beamRadius: 0.05 } })]);
  const model: GdtfFixtureModel = {
    parts: [part('Base', 0, [part('Yoke', -0.1, [head, part('Again', 0, [], { reference: 'Base' })])])],
    models: [{ name: 'Block', width: 0.4, height: 0.1, depth: 0.2 }],
    panGeometry: 'Yoke',
    tiltGeometry: 'Head',
    beamGeometry: 'Beam',
  };

  it('turns where the file says, and ends where it names itself', async () => {
    const { shape, lens } = await createGdtfBody(model, { mostTriangles: 1000 });
    const place = (matrix: typeof lens) => new Vector3().setFromMatrixPosition(matrix);
    expect(place(shape.yoke).y).toBeCloseTo(-0.1);
    expect(place(shape.head).y).toBeCloseTo(-0.3);
    expect(place(lens).y).toBeCloseTo(-0.1);
    const size = new Box3()
      .setFromBufferAttribute(shape.geometry.getAttribute('position') as never)
      .getSize(new Vector3());
    expect(size.x).toBeCloseTo(0.4);
    expect(size.z).toBeCloseTo(0.2);
  });

  it('has no more triangles than it may, and none at all is an error', async () => {
    const spheres = { ...model, models: [{ name: 'Block', width: 1, height: 1, depth: 1, primitiveType: 'Sphere' }] };
    const { shape } = await createGdtfBody(spheres, { mostTriangles: 300 });
    expect(shape.geometry.getAttribute('position').count / 3).toBeLessThan(330);
    await expect(createGdtfBody({ ...model, models: [] }, { mostTriangles: 300 })).rejects.toThrow();
  });
});
