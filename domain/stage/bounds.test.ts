/*
 * Checks how the extent of things is found: from the corner values that a glTF or GLB model states
 * in its JSON, and, for scene objects, from a default size or stated bounds, brought into metres
 * and placed by the object's matrix. What can't be read gives undefined and no error.
 */
import { describe, expect, it } from 'vitest';
import { readAssetBounds, sceneObjectLocalBounds, sceneObjectWorldBounds } from './bounds';
import { glbJsonBytes, glbJsonChunk, writeGlb } from './glb';
import { normaliseSceneObjects } from './objects';

const box = (min: number[], max: number[]) => ({ type: 'VEC3', min, max });
const cube = box([0, 0, 0], [1, 1, 1]);
const mesh = (accessor: number) => ({ primitives: [{ attributes: { POSITION: accessor } }] });
const extent = (document: object) => {
  const bounds = readAssetBounds(new TextEncoder().encode(JSON.stringify(document)), 'gltf');
  return bounds && [bounds.min, bounds.max].map(({ x, y, z }) => [x, y, z]);
};

describe('the extent of a model', () => {
  it.each([
    [
      'meshes without nodes',
      { accessors: [cube, box([-1, 0, 0], [0, 2, 0])], meshes: [mesh(0), mesh(1)] },
      [
        [-1, 0, 0],
        [1, 2, 1],
      ],
    ],
    [
      'nodes that stand elsewhere',
      {
        accessors: [cube],
        meshes: [mesh(0)],
        nodes: [
          { translation: [5, 0, 0], children: [1] },
          { mesh: 0, scale: [2, 2, 2], children: [0] },
        ],
        scenes: [{ nodes: [0] }],
      },
      [
        [5, 0, 0],
        [7, 2, 2],
      ],
    ],
    ['a part that does not say', { accessors: [{ type: 'VEC3' }], meshes: [mesh(0)] }, undefined],
  ])('follows %s', (_, document, expected) => {
    // In the second case the inner node doubles the cube to 2 and the outer one moves it by 5, so
    // X runs from 5 to 7. The two nodes name each other as children, and the walk has to stop
    // there.
    expect(extent(document)).toEqual(expected);
  });

  it('is unknown for what is no model', () => {
    const glb = writeGlb([{ type: glbJsonChunk, data: glbJsonBytes({ accessors: [cube], meshes: [mesh(0)] }) }]);
    expect(readAssetBounds(glb, 'glb')?.max).toEqual({ x: 1, y: 1, z: 1 });
    // In turn: another version number in the header, an end one byte short of the 20 that header
    // and first chunk header take, and an end amid the JSON.
    expect(
      [glb.with(4, 1), glb.subarray(0, 19), glb.subarray(0, 40)].map((bytes) => readAssetBounds(bytes, 'glb')),
    ).toEqual([undefined, undefined, undefined]);
  });
});

it('boxes what has no model by its size, standing on its origin', () => {
  const [wall, plan] = normaliseSceneObjects([
    { kind: 'wall', matrix: [2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 1, 0, 0, 1] },
    {
      source: 'mvr',
      assetFormat: '3ds',
      assetBounds: { min: { x: 0, y: 0, z: 0 }, max: { x: 1000, y: 2000, z: 500 } },
    },
  ]);
  if (!wall || !plan) throw new Error('no objects');
  // The wall is 5 wide, 3 high and 0.2 deep: doubled and moved by 1, X runs from 1 - 5 to 1 + 5.
  expect(sceneObjectWorldBounds(wall)).toEqual({ minX: -4, maxX: 6, minY: 0, maxY: 6, minZ: -0.2, maxZ: 0.2 });
  // Millimetres with Z up become metres with Y up: the height of 500 turns into 0.5, and Y up to
  // 2000 into Z down to -2. Negating 0 gives -0, which toEqual tells from 0.
  expect(sceneObjectLocalBounds(plan)).toEqual({ min: { x: 0, y: 0, z: -2 }, max: { x: 1, y: 0.5, z: -0 } });
});
