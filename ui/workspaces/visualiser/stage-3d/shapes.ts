import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';
import {
  BoxGeometry,
  type BufferGeometry,
  CircleGeometry,
  CylinderGeometry,
  Float32BufferAttribute,
  Quaternion,
  Vector3,
} from 'three/webgpu';

export const box = (width: number, height: number, depth: number, x = 0, y = 0, z = 0): BufferGeometry =>
  new BoxGeometry(width, height, depth).translate(x, y, z);

/** One geometry in place of several, which are gone then. */
export function merged(parts: readonly BufferGeometry[]): BufferGeometry {
  const all = mergeGeometries([...parts]);
  for (const part of parts) part.dispose();
  return all;
}

function tube(from: Vector3, to: Vector3, radius: number, sides: number): BufferGeometry {
  const way = to.clone().sub(from);
  const turn = new Quaternion().setFromUnitVectors(new Vector3(0, 1, 0), way.clone().normalize());
  const middle = from.clone().addScaledVector(way, 0.5);
  return new CylinderGeometry(radius, radius, way.length(), sides, 1, true)
    .applyQuaternion(turn)
    .translate(middle.x, middle.y, middle.z);
}

/** Four chords along X with zigzag bracing between them. */
export function trussShape(length: number, height: number, depth: number): BufferGeometry {
  const parts: BufferGeometry[] = [];
  const [y, z] = [height / 2, depth / 2];
  const thick = Math.min(0.024, height / 6);
  const add = (x1: number, y1: number, z1: number, x2: number, y2: number, z2: number, radius: number, sides: number) =>
    parts.push(tube(new Vector3(x1, y1, z1), new Vector3(x2, y2, z2), radius, sides));
  for (const up of [-y, y]) {
    for (const side of [-z, z]) add(-length / 2, up, side, length / 2, up, side, thick, 6);
  }
  // A truss as long as a stadium has no more braces than one can see.
  const braces = Math.min(200, Math.max(1, Math.round(length / 0.5)));
  for (let brace = 0; brace < braces; brace++) {
    const from = -length / 2 + (brace / braces) * length;
    const to = from + length / braces;
    const way = brace % 2 ? 1 : -1;
    for (const side of [-z, z]) add(from, -y * way, side, to, y * way, side, thick * 0.42, 4);
    for (const up of [-y, y]) add(from, up, -z * way, to, up, z * way, thick * 0.42, 4);
  }
  return merged(parts);
}

/** What turns with what. The lens belongs to the head. */
const bodyParts = { base: 0, yoke: 1, head: 2, lens: 3 } as const;

/**
 * Marks each corner with the part that it belongs to, and with its place on the lens, which is as wide as `lensWidth`.
 * `isMarked` draws an edge around it.
 */
export function partOfBody(
  shape: BufferGeometry,
  part: keyof typeof bodyParts,
  lensWidth = 1,
  isMarked = false,
): BufferGeometry {
  const single = shape.index ? shape.toNonIndexed() : shape;
  if (single !== shape) shape.dispose();
  const places = single.getAttribute('position');
  const each = (value: number) => new Float32BufferAttribute(new Float32Array(places.count).fill(value), 1);
  const spots = new Float32Array(places.count * 2);
  for (let corner = 0; corner < places.count; corner++) {
    spots[corner * 2] = places.getX(corner) / lensWidth;
    spots[corner * 2 + 1] = places.getZ(corner) / lensWidth;
  }
  single.setAttribute('part', each(bodyParts[part]));
  single.setAttribute('marked', each(isMarked ? 1 : 0));
  single.setAttribute('spot', new Float32BufferAttribute(spots, 2));
  single.deleteAttribute('uv');
  return single;
}

/** A disc that looks down. */
export const lensShape = (radius: number, height: number, sides = 20): BufferGeometry =>
  partOfBody(new CircleGeometry(radius, sides).rotateX(Math.PI / 2).translate(0, height, 0), 'lens', radius * 2);
const drum = (top: number, bottom: number, height: number, y: number) =>
  new CylinderGeometry(top, bottom, height, 16).translate(0, y, 0);

/**
 * Bodies without a model of their own, 1 high, wide and deep, that hang by their top at 0 and shine down. The head turns
 * about `pivot`; its corners are measured from there.
 */
export const plainBodies = {
  mover: {
    pivot: -0.64,
    lens: -0.31,
    create: () =>
      merged([
        partOfBody(box(0.84, 0.2, 0.84, 0, -0.1), 'base'),
        partOfBody(box(0.94, 0.08, 0.4, 0, -0.26), 'yoke'),
        partOfBody(box(0.1, 0.5, 0.36, -0.42, -0.5), 'yoke'),
        partOfBody(box(0.1, 0.5, 0.36, 0.42, -0.5), 'yoke'),
        partOfBody(drum(0.27, 0.33, 0.5, 0.02), 'head'),
        partOfBody(drum(0.33, 0.3, 0.1, -0.26), 'head'),
        lensShape(0.27, -0.312),
      ]),
  },
  bar: {
    pivot: -0.5,
    lens: -0.45,
    create: () =>
      merged([partOfBody(box(1, 0.9, 1, 0, 0.05), 'head'), partOfBody(box(0.97, 0.001, 0.6, 0, -0.405), 'lens')]),
  },
  can: {
    pivot: -0.5,
    lens: -0.5,
    create: () =>
      merged([
        partOfBody(box(0.08, 0.5, 0.08, -0.46, -0.25), 'base'),
        partOfBody(box(0.08, 0.5, 0.08, 0.46, -0.25), 'base'),
        partOfBody(box(1, 0.04, 0.1, 0, -0.02), 'base'),
        partOfBody(drum(0.3, 0.42, 0.85, -0.05), 'head'),
        lensShape(0.37, -0.485),
      ]),
  },
  profile: {
    pivot: -0.5,
    lens: -0.5,
    create: () =>
      merged([
        partOfBody(box(0.1, 0.45, 0.1, 0, -0.2), 'base'),
        partOfBody(drum(0.4, 0.45, 0.5, 0.22), 'head'),
        partOfBody(drum(0.26, 0.32, 0.48, -0.24), 'head'),
        lensShape(0.25, -0.485),
      ]),
  },
} as const;

export type PlainBody = keyof typeof plainBodies;
