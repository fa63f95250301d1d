import { viewOf } from '../core/bytes';
import type { Vector3 } from '../records/scene';

/** A mesh in the file's own units and axes, where it stands in the model. */
interface Mesh3ds {
  points: Vector3[];
  /** Three for each triangle. */
  corners: number[];
}

/** A file is made of chunks. Some hold others. */
const chunks = {
  main: 0x4d4d,
  editor: 0x3d3d,
  scale: 0x0100,
  object: 0x4000,
  mesh: 0x4100,
  points: 0x4110,
  faces: 0x4120,
};

/** Throws when the file is damaged. */
export function read3dsMeshes(bytes: Uint8Array): Mesh3ds[] {
  const data = viewOf(bytes);
  const meshes: Mesh3ds[] = [];
  let scale = 1;
  const walk = (from: number, to: number) => {
    for (let at = from; at + 6 <= to; ) {
      const type = data.getUint16(at, true);
      const end = at + data.getUint32(at + 2, true);
      if (end < at + 6 || end > to) throw new Error('The model is damaged.');
      const start = at + 6;
      const mesh = meshes.at(-1);
      if (type === chunks.main || type === chunks.editor) walk(start, end);
      else if (type === chunks.scale) scale = data.getFloat32(start, true);
      else if (type === chunks.object) {
        let name = start;
        while (data.getUint8(name) !== 0) name += 1;
        walk(name + 1, end);
      } else if (type === chunks.mesh) {
        meshes.push({ points: [], corners: [] });
        walk(start, end);
      } else if (type === chunks.points) {
        for (let point = start + 2; point + 12 <= end; point += 12) {
          const [x, y, z] = [0, 4, 8].map((part) => data.getFloat32(point + part, true)) as [number, number, number];
          mesh?.points.push({ x, y, z });
        }
      } else if (type === chunks.faces) {
        const count = data.getUint16(start, true);
        for (let face = 0; face < count; face += 1) {
          for (const corner of [0, 2, 4]) mesh?.corners.push(data.getUint16(start + 2 + face * 8 + corner, true));
        }
      }
      at = end;
    }
  };
  walk(0, data.byteLength);
  if (scale === 1) return meshes;
  const sized = ({ x, y, z }: Vector3) => ({ x: x * scale, y: y * scale, z: z * scale });
  return meshes.map(({ points, corners }) => ({ points: points.map(sized), corners }));
}
