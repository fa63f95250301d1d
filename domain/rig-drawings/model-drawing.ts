import { memoised } from '../core/identity';
import { identityMatrix, multiplyMatrices, mvrToSceneMatrix, rotationMatrix, transformPoint } from '../core/matrix';
import { clampNumber } from '../core/numbers';
import type { Vector3 } from '../records/scene';
import type { GdtfFixtureModel, GdtfModelBody, GdtfModelPart } from '../visualiser/gdtf-models';
import { primitiveTriangles, read3dsTriangles, readGlbTriangles, type Triangle } from './model-triangles';
import { type Box, extentOf } from './svg';

/** From the darkest on: light falls from above, from the right and from the front. */
const shades = ['#252d33', '#293239', '#2f3941', '#354049', '#3b4650', '#414d57', '#48545e'] as const;

/** Shared bodies and references can unfold without end. */
const mostFaces = 20_000;

interface Face {
  points: Triangle;
  shade: number;
  depth: number;
}

/**
 * The body of a fixture type from the front, with its origin on the point; nothing when there is none. The rotation is in
 * degrees, as a placement keeps it.
 */
export function drawGdtfModel(
  model: GdtfFixtureModel | undefined,
  x: number,
  y: number,
  mmPerMetre: number,
  rotation: Vector3,
): string | undefined {
  const faces = model ? modelFaces(model, rotation) : [];
  if (faces.length === 0) return undefined;
  const at = (point: Vector3) => `${(x + point.x * mmPerMetre).toFixed(3)} ${(y - point.y * mmPerMetre).toFixed(3)}`;
  const paths: string[] = [];
  for (const [index, { points, shade }] of faces.entries()) {
    const [a, b, c] = points;
    if (shade !== faces[index - 1]?.shade) paths.push(`${index > 0 ? '"/>' : ''}<path fill="${shades[shade]}" d="`);
    paths.push(`M${at(a)}L${at(b)}L${at(c)}Z`);
  }
  return `<g class="fixture-geometry fixture-gdtf-model" stroke="none">${paths.join('')}"/></g>`;
}

/** What that body covers of the paper. */
export function gdtfModelOutline(
  model: GdtfFixtureModel,
  x: number,
  y: number,
  mmPerMetre: number,
  rotation: Vector3,
): Box {
  const { left, right, top, bottom } = extentOfFaces(modelFaces(model, rotation));
  return {
    ...{ x: x + left * mmPerMetre, y: y - top * mmPerMetre },
    ...{ width: (right - left) * mmPerMetre, height: (top - bottom) * mmPerMetre },
  };
}

const extentOfFaces = memoised((faces: readonly Face[]) => {
  const [left, right] = extentOf(faces.flatMap(({ points }) => points.map((point) => point.x)));
  const [bottom, top] = extentOf(faces.flatMap(({ points }) => points.map((point) => point.y)));
  return { left, right, top, bottom };
});

const nameOf = ({ name }: Pick<GdtfModelPart, 'name'>) => partKey(name);
const partKey = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase();

const turnedModels = memoised((_model: GdtfFixtureModel) => new Map<string, Face[]>());

/** The faces in the order in which they are painted. Lamps of one type mostly hang the same way. */
function modelFaces(model: GdtfFixtureModel, rotation: Vector3): Face[] {
  const turned = turnedModels(model);
  const key = `${rotation.x} ${rotation.y} ${rotation.z}`;
  let faces = turned.get(key);
  if (!faces) {
    if (turned.size >= 32) turned.clear();
    faces = findFaces(model, rotationMatrix({ ...rotation, y: -rotation.y }));
    turned.set(key, faces);
  }
  return faces;
}

function findFaces({ parts, models, rootGeometry }: GdtfFixtureModel, rotation: readonly number[]): Face[] {
  const partsByName = new Map<string, GdtfModelPart>();
  const collect = (part: GdtfModelPart) => {
    if (!partsByName.has(nameOf(part))) partsByName.set(nameOf(part), part);
    part.children.forEach(collect);
  };
  parts.forEach(collect);
  const bodies = new Map(models.map((body) => [body.name.toLowerCase(), body]));
  const triangles = new Map<string, Triangle[]>();
  const faces: Face[] = [];
  const path = new Set<GdtfModelPart>();

  const visit = (part: GdtfModelPart, parent: readonly number[]) => {
    if (path.has(part) || faces.length > mostFaces) return;
    path.add(part);
    const matrix = multiplyMatrices(parent, mvrToSceneMatrix(part.matrix));
    const name = part.model?.toLowerCase() ?? '';
    const body = bodies.get(name);
    if (body && part.type.trim().toLowerCase() !== 'beam') {
      const shape = triangles.get(name) ?? bodyTriangles(body);
      triangles.set(name, shape);
      const place = multiplyMatrices(rotation, matrix);
      for (const [a, b, c] of shape) {
        faces.push(faceOf([transformPoint(place, a), transformPoint(place, b), transformPoint(place, c)]));
      }
    }
    const referenced = part.reference ? partsByName.get(partKey(part.reference)) : undefined;
    if (referenced) visit(referenced, matrix);
    for (const child of part.children) visit(child, matrix);
    path.delete(part);
  };
  const root = rootGeometry ? partsByName.get(partKey(rootGeometry)) : undefined;
  for (const part of root ? [root] : parts) visit(part, identityMatrix());
  return faces.sort((a, b) => a.depth - b.depth);
}

/** As large as the type says; only 3DS files keep their own size. */
function bodyTriangles(body: GdtfModelBody): Triangle[] {
  const { assetFormat, assetDataUrl, width, height, depth } = body;
  const isFile3ds = assetFormat === '3ds';
  const read = assetDataUrl ? (isFile3ds ? read3dsTriangles : readGlbTriangles)(assetDataUrl) : undefined;
  if (read && isFile3ds) return read;
  const shape = read ?? primitiveTriangles(body);
  const factor = (axis: keyof Vector3, wanted: number) => {
    const [least, greatest] = extentOf(shape.flatMap((points) => points.map((point) => point[axis])));
    return greatest > least ? wanted / (greatest - least) : 1;
  };
  const [x, y, z] = [factor('x', width), factor('y', height), factor('z', depth)];
  const sized = (point: Vector3) => ({ x: point.x * x, y: point.y * y, z: point.z * z });
  return shape.map(([a, b, c]) => [sized(a), sized(b), sized(c)]);
}

function faceOf(points: Triangle): Face {
  const [a, b, c] = points;
  const [ux, uy, uz] = [b.x - a.x, b.y - a.y, b.z - a.z];
  const [vx, vy, vz] = [c.x - a.x, c.y - a.y, c.z - a.z];
  const [nx, ny, nz] = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx];
  const way = nz < 0 ? -1 : 1;
  const brightness = Math.max(0, way * (0.42 * nx + 0.78 * ny + 0.46 * nz)) / (Math.hypot(nx, ny, nz) || 1);
  return { points, shade: clampNumber(Math.round(brightness * 6), 0, 6), depth: (a.z + b.z + c.z) / 3 };
}
