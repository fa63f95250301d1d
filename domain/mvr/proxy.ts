import { glbBinaryChunk, glbJsonBytes, glbJsonChunk, writeGlb } from '../stage/glb';

/** The file of the cube that stands for everything without a model, each in its own size. */
export const proxyModelName = 'KestraneProxy.glb';

/** One metre wide, so that a scale in metres gives the size. It stands on its origin, as things without a model do. */
const half = 0.5;
const height = 1;

const corners = [
  [-half, 0, -half],
  [half, 0, -half],
  [half, height, -half],
  [-half, height, -half],
  [-half, 0, half],
  [half, 0, half],
  [half, height, half],
  [-half, height, half],
].flat();

const triangles = [
  ...[0, 1, 2, 0, 2, 3, 4, 6, 5, 4, 7, 6, 0, 4, 5, 0, 5, 1],
  ...[1, 5, 6, 1, 6, 2, 2, 6, 7, 2, 7, 3, 4, 0, 3, 4, 3, 7],
];

const document = {
  asset: { version: '2.0', generator: 'Kestrane' },
  scene: 0,
  scenes: [{ nodes: [0] }],
  nodes: [{ mesh: 0 }],
  meshes: [{ primitives: [{ attributes: { POSITION: 0 }, indices: 1 }] }],
  buffers: [{ byteLength: 168 }],
  bufferViews: [
    { buffer: 0, byteOffset: 0, byteLength: 96, target: 34962 },
    { buffer: 0, byteOffset: 96, byteLength: 72, target: 34963 },
  ],
  accessors: [
    {
      ...{ bufferView: 0, componentType: 5126, count: 8, type: 'VEC3' },
      ...{ min: [-half, 0, -half], max: [half, height, half] },
    },
    { bufferView: 1, componentType: 5123, count: 36, type: 'SCALAR', min: [0], max: [7] },
  ],
};

export function buildProxyGlb(): Uint8Array<ArrayBuffer> {
  const data = new Uint8Array(168);
  const view = new DataView(data.buffer);
  for (const [index, value] of corners.entries()) view.setFloat32(index * 4, value, true);
  for (const [index, value] of triangles.entries()) view.setUint16(96 + index * 2, value, true);
  return writeGlb([
    { type: glbJsonChunk, data: glbJsonBytes(document) },
    { type: glbBinaryChunk, data },
  ]);
}
