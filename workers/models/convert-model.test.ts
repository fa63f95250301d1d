// @ts-expect-error It has no types.
import { validateBytes } from 'gltf-validator';
import { expect, it } from 'vitest';
import { readAssetBounds } from '../../domain/stage/bounds';
import { readGlbJson } from '../../domain/stage/glb';
import { convertModel } from './convert-model';

// The exporter wants one, and Node.js has none.
Object.assign(globalThis, {
  FileReader: class {
    result: ArrayBuffer | undefined;
    onloadend = () => {};
    readAsArrayBuffer(blob: Blob) {
      blob.arrayBuffer().then((bytes) => {
        this.result = bytes;
        this.onloadend();
      });
    }
  },
});

const ply = `ply
format ascii 1.0
element vertex 3
property float x
property float y
property float z
element face 1
property list uchar int vertex_indices
end_header
0 0 0
2 0 0
0 3 0
3 0 1 2
`;

const stl = `solid flat
facet normal 0 0 1
outer loop
vertex 0 0 0
vertex 2 0 0
vertex 0 3 0
endloop
endfacet
endsolid flat
`;

/** In centimetres, with Z up. */
const dae = `<?xml version="1.0"?><COLLADA xmlns="http://www.collada.org/2005/11/COLLADASchema" version="1.4.1">
<asset><unit name="centimeter" meter="0.01"/><up_axis>Z_UP</up_axis></asset>
<library_geometries><geometry id="g"><mesh><source id="p"><float_array id="a" count="9">0 0 0 200 0 0 0 0 300</float_array>
<technique_common><accessor source="#a" count="3" stride="3"><param name="X" type="float"/><param name="Y" type="float"/><param name="Z" type="float"/></accessor></technique_common></source>
<vertices id="v"><input semantic="POSITION" source="#p"/></vertices>
<triangles count="1"><input semantic="VERTEX" source="#v" offset="0"/><p>0 1 2</p></triangles></mesh></geometry></library_geometries>
<library_visual_scenes><visual_scene id="s"><node><instance_geometry url="#g"/></node></visual_scene></library_visual_scenes>
<scene><instance_visual_scene url="#s"/></scene></COLLADA>`;

it.each([
  ['obj', 'mtllib set.mtl\nv 0 0 0\nv 2 0 0\nv 0 3 0\nusemtl paint\nf 1 2 3\n'],
  ['ply', ply],
  ['stl', stl],
  ['dae', dae],
])('makes a sound GLB of a model in %s', async (format, text) => {
  const glb = await convertModel(format, new TextEncoder().encode(text));
  const { issues } = await validateBytes(glb);
  expect([issues.numErrors, issues.numWarnings]).toEqual([0, 0]);
  const { min, max } = readAssetBounds(glb, 'glb') ?? {};
  expect([min, max].map((point) => [point?.x, point?.y].map((value) => Math.round(value ?? 9)))).toEqual([
    [0, 0],
    [2, 3],
  ]);
  if (format === 'stl') {
    expect(readGlbJson(glb)).toMatchObject({ meshes: [{}], nodes: [{ name: 'Imported mesh' }] });
  }
});

it('says what it has no way to read', async () => {
  await expect(convertModel('blend', new Uint8Array())).rejects.toThrow('Unsupported 3D model format: .blend');
  await expect(convertModel('fbx', new Uint8Array(30))).rejects.toThrow();
});
