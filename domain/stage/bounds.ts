import { memoised } from '../core/identity';
import { decodeJson } from '../core/json';
import { isRecord } from '../core/maps';
import { identityMatrix, isMatrix, multiplyMatrices, transformPoint } from '../core/matrix';
import { isFiniteNumber } from '../core/numbers';
import { asList, asObject } from '../core/read';
import type { AssetBounds, Dimensions, SceneObject, SceneObjectKind, Vector3 } from '../records/scene';
import { readGlbJson } from './glb';
import { read3dsMeshes } from './model-3ds';

// How large things are. A model says so itself in its description, so even the largest costs one look at that.

const defaultSizes: Partial<Record<SceneObjectKind, Dimensions>> = {
  truss: { width: 2, height: 0.3, depth: 0.3 },
  stage: { width: 4, height: 0.25, depth: 3 },
  floor: { width: 10, height: 0.05, depth: 8 },
  venue: { width: 5, height: 3, depth: 0.2 },
  wall: { width: 5, height: 3, depth: 0.2 },
};

export function sceneObjectDimensions({ kind, dimensions }: Pick<SceneObject, 'kind' | 'dimensions'>): Dimensions {
  return dimensions ?? defaultSizes[kind] ?? { width: 1, height: 1, depth: 1 };
}

/** The extent of a model in its own units; nothing when it doesn't say, or can't be read. */
export function readAssetBounds(bytes: Uint8Array, format: string): AssetBounds | undefined {
  try {
    if (format === 'glb') return gltfSceneBounds(readGlbJson(bytes));
    if (format === 'gltf') return gltfSceneBounds(decodeJson(bytes));
  } catch {
    // A model that can't be read is a box.
  }
  return undefined;
}

/** The same for the 3DS models of scene files, which come in millimetres. Nobody knows the unit of others. */
export function read3dsBounds(bytes: Uint8Array): AssetBounds | undefined {
  try {
    const box = boundsOfPoints(read3dsMeshes(bytes).flatMap(({ points }) => points));
    if (!box) return undefined;
    // A cloth or a pane has no thickness, and a loaded show keeps no bounds without volume.
    const { min, max } = box;
    const thick = (axis: keyof Vector3) => Math.max(max[axis], min[axis] + 1);
    return { min, max: { x: thick('x'), y: thick('y'), z: thick('z') } };
  } catch {
    return undefined;
  }
}

function isBounds(value: unknown): value is AssetBounds {
  if (!isRecord(value)) return false;
  const [min, max] = [asObject(value.min), asObject(value.max)];
  return ['x', 'y', 'z'].every((axis) => {
    const [low, high] = [min[axis], max[axis]];
    return isFiniteNumber(low) && isFiniteNumber(high) && high >= low;
  });
}

/** Nothing without points. */
export function boundsOfPoints(points: readonly Vector3[]): AssetBounds | undefined {
  const [first, ...others] = points;
  if (!first) return undefined;
  const [min, max] = [{ ...first }, { ...first }];
  for (const point of others) {
    for (const axis of ['x', 'y', 'z'] as const) {
      min[axis] = Math.min(min[axis], point[axis]);
      max[axis] = Math.max(max[axis], point[axis]);
    }
  }
  return { min, max };
}

const union = (boxes: readonly (AssetBounds | undefined)[]) =>
  boundsOfPoints(boxes.flatMap((box) => (box ? [box.min, box.max] : [])));

const corners = ({ min, max }: AssetBounds): Vector3[] =>
  [min.x, max.x].flatMap((x) => [min.y, max.y].flatMap((y) => [min.z, max.z].map((z) => ({ x, y, z }))));

function gltfSceneBounds(document: unknown): AssetBounds | undefined {
  const { meshes, accessors, nodes, scenes, scene = 0 } = asObject(document);
  const boxes = asList(meshes).map((mesh) =>
    union(asList(asObject(mesh).primitives).map((part) => primitiveBounds(asObject(part), asList(accessors)))),
  );
  const parts = asList(nodes).map(asObject);
  if (parts.length === 0) return union(boxes);
  const childrenOf = (index: number) => asList(parts[index]?.children).filter((child) => typeof child === 'number');
  const children = new Set(parts.flatMap((_, index) => childrenOf(index)));
  const chosen = asObject(asList(scenes)[Number(scene)]).nodes;
  const roots = Array.isArray(chosen) ? chosen : [...parts.keys()].filter((index) => !children.has(index));
  const found: AssetBounds[] = [];
  const path = new Set<number>();
  // Nodes that share their children can unfold without end.
  let left = 100_000;
  const walk = (index: number, parent: readonly number[]) => {
    const node = parts[index];
    if (!node || path.has(index) || left-- <= 0) return;
    path.add(index);
    const matrix = multiplyMatrices(parent, gltfNodeMatrix(node));
    const box = typeof node.mesh === 'number' ? boxes[node.mesh] : undefined;
    const placed = box && boundsOfPoints(corners(box).map((corner) => transformPoint(matrix, corner)));
    if (placed) found.push(placed);
    for (const child of childrenOf(index)) walk(child, matrix);
    path.delete(index);
  };
  for (const root of roots) walk(Number(root), identityMatrix());
  return union(found);
}

function primitiveBounds(primitive: Record<string, unknown>, accessors: readonly unknown[]): AssetBounds | undefined {
  const index = asObject(primitive.attributes).POSITION;
  const accessor = asObject(Number.isInteger(index) ? accessors[index as number] : undefined);
  const [min, max] = [accessor.min, accessor.max].map((values) => {
    const [x, y, z] = asList(values);
    return { x, y, z };
  });
  const box = { min, max };
  return accessor.type === 'VEC3' && isBounds(box) ? box : undefined;
}

export function gltfNodeMatrix(node: Record<string, unknown>): number[] {
  if (isMatrix(node.matrix)) return node.matrix;
  const read = (value: unknown, fallback: readonly number[]) =>
    fallback.map((missing, index) => {
      const given = asList(value)[index];
      return isFiniteNumber(given) ? given : missing;
    });
  const [tx = 0, ty = 0, tz = 0] = read(node.translation, [0, 0, 0]);
  const [x = 0, y = 0, z = 0, w = 1] = read(node.rotation, [0, 0, 0, 1]);
  const [sx = 1, sy = 1, sz = 1] = read(node.scale, [1, 1, 1]);
  return [
    ...[(1 - 2 * (y * y + z * z)) * sx, 2 * (x * y + z * w) * sx, 2 * (x * z - y * w) * sx, 0],
    ...[2 * (x * y - z * w) * sy, (1 - 2 * (x * x + z * z)) * sy, 2 * (y * z + x * w) * sy, 0],
    ...[2 * (x * z + y * w) * sz, 2 * (y * z - x * w) * sz, (1 - 2 * (x * x + y * y)) * sz, 0],
    ...[tx, ty, tz, 1],
  ];
}

/** Metres, in the object's own frame. What has no model with a known extent is a box that stands on its origin. */
export function sceneObjectLocalBounds(object: SceneObject): AssetBounds {
  const { assetBounds, source, assetFormat } = object;
  if (isBounds(assetBounds)) {
    if (source !== 'mvr' || assetFormat !== '3ds') return assetBounds;
    // These come in millimetres, with Z up.
    const metres = corners(assetBounds).map(({ x, y, z }) => ({ x: x / 1000, y: z / 1000, z: -y / 1000 }));
    return boundsOfPoints(metres) ?? assetBounds;
  }
  const size = sceneObjectDimensions(object);
  const length = (value: number) => (isFiniteNumber(value) ? Math.max(0, value) : 1);
  const [width, height, depth] = [length(size.width), length(size.height), length(size.depth)];
  return { min: { x: -width / 2, y: 0, z: -depth / 2 }, max: { x: width / 2, y: height, z: depth / 2 } };
}

export interface WorldBox {
  minX: number;
  maxX: number;
  minY: number;
  maxY: number;
  minZ: number;
  maxZ: number;
}

/** Those of the box around it, as it lies in the scene. */
export function sceneObjectCorners(object: SceneObject): Vector3[] {
  const matrix = isMatrix(object.matrix) ? object.matrix : identityMatrix();
  return corners(sceneObjectLocalBounds(object)).map((corner) => transformPoint(matrix, corner));
}

export function sceneObjectWorldBounds(object: SceneObject): WorldBox {
  const { min, max } = boundsOfPoints(sceneObjectCorners(object)) ?? sceneObjectLocalBounds(object);
  return { minX: min.x, maxX: max.x, minY: min.y, maxY: max.y, minZ: min.z, maxZ: max.z };
}

/** Metres. Nobody sets a lamp down on less, so it is the edge of a wall. */
const leastDeck = 0.5;

/** The upper side of the box around a thing, from one of its corners. */
const topOf = memoised((object: SceneObject): { corner: Vector3; sides: [Vector3, Vector3] } | undefined => {
  const corners = sceneObjectCorners(object);
  const [first] = corners as [Vector3];
  // Corners are counted in twos: across, up and deep.
  const edges = [4, 2, 1].map((step) => {
    const end = corners[step] ?? first;
    const way = { x: end.x - first.x, y: end.y - first.y, z: end.z - first.z };
    return { way, length: Math.hypot(way.x, way.y, way.z) };
  });
  const steepness = ({ way, length }: (typeof edges)[0]) => Math.abs(way.y) / (length || 1);
  const [up, ...sides] = edges.sort((a, b) => steepness(b) - steepness(a)).map(({ way }) => way);
  if (!up || edges.slice(1).some(({ length }) => length < leastDeck)) return undefined;
  const corner = up.y > 0 ? { x: first.x + up.x, y: first.y + up.y, z: first.z + up.z } : first;
  return { corner, sides: sides as [Vector3, Vector3] };
});

/** How long the sides of a thing are, as seen from above; nothing for what is thin there. */
export const sidesFromAbove = (object: SceneObject) => topOf(object)?.sides.map(({ x, z }) => Math.hypot(x, z));

/** How high the top of a thing is above a point of the plan, level or not; nothing beside it. */
export function heightOfTopAt(object: SceneObject, { x, z }: Pick<Vector3, 'x' | 'z'>): number | undefined {
  const top = topOf(object);
  if (!top) return undefined;
  const { corner, sides } = top;
  const [one, other] = sides;
  const area = one.x * other.z - one.z * other.x;
  const [across, deep] = [x - corner.x, z - corner.z];
  const along = (across * other.z - deep * other.x) / area;
  const aside = (one.x * deep - one.z * across) / area;
  const isOver = along >= 0 && along <= 1 && aside >= 0 && aside <= 1;
  return isOver ? corner.y + along * one.y + aside * other.y : undefined;
}
