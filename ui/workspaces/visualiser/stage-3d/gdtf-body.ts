import { Box3, type BufferGeometry, CylinderGeometry, Matrix4, SphereGeometry, Vector3 } from 'three/webgpu';
import { positive } from '../../../../domain/core/numbers';
import {
  type GdtfFixtureModel,
  type GdtfModelBody,
  type GdtfModelPart,
  modelBeams,
  wholeLight,
} from '../../../../domain/visualiser/gdtf-models';
import { fromMillimetres, partsOfModel, readModel } from './models';
import { type FittedBody, reachOf } from './rig';
import { box, lensShape, merged, partOfBody } from './shapes';
import { thinned } from './thinned';

// The body that a fixture file describes, in one piece: base, yoke and head are told apart by a mark on each corner, so
// that all fixtures of a type are one draw.

/** From Z up to Y up, and back. */
const upright = new Matrix4().makeRotationX(-Math.PI / 2);
const lying = upright.clone().invert();
const yUp = (matrix: readonly number[]) => upright.clone().multiply(new Matrix4().fromArray(matrix)).multiply(lying);

const nameOf = (name: string | undefined) => (name ?? '').split('.').at(-1)?.trim().toLowerCase() ?? '';

interface Found {
  part: GdtfModelPart;
  place: Matrix4;
  /** What it turns with. */
  joint: 'base' | 'yoke' | 'head';
  /** Its own, and those of the parts that stand for it. */
  names: readonly string[];
}

interface GdtfBodyOptions {
  /** A part to mark, as `StageFixture` names it. */
  selection?: string;
  mostTriangles: number;
}

/** Fails for a model that shows nothing. */
export async function createGdtfBody(model: GdtfFixtureModel, options: GdtfBodyOptions): Promise<FittedBody> {
  const found = placeParts(model);
  const jointOf = (name: string | undefined) =>
    name ? found.find(({ part }) => nameOf(part.name) === nameOf(name))?.place : undefined;
  const yoke = jointOf(model.panGeometry) ?? new Matrix4();
  const tilt = jointOf(model.tiltGeometry) ?? yoke;
  const frames = { base: new Matrix4(), yoke: yoke.clone().invert(), head: tilt.clone().invert() };

  const bodies = new Map(model.models.map((body) => [nameOf(body.name), body]));
  const shapes = new Map<GdtfModelBody, BufferGeometry>();
  for (const { part } of found) {
    const body = isBeam(part) ? undefined : bodies.get(nameOf(part.model));
    if (body && !shapes.has(body)) shapes.set(body, await shapeOfBody(body));
  }
  const bounds = new Box3();
  const head = new Box3();
  const solids = found.flatMap(({ part, place, joint, names }) => {
    const body = bodies.get(nameOf(part.model));
    const shape = body && shapes.get(body);
    if (!shape || isBeam(part)) return [];
    shape.computeBoundingBox();
    if (shape.boundingBox) bounds.union(shape.boundingBox.clone().applyMatrix4(place));
    if (joint === 'head' && shape.boundingBox) head.union(shape.boundingBox.clone().applyMatrix4(place));
    const isMarked = options.selection !== undefined && isChosen(options.selection, names, body);
    const own = shape.clone().applyMatrix4(frames[joint].clone().multiply(place));
    return [partOfBody(own, joint, 1, isMarked)];
  });
  for (const shape of shapes.values()) shape.dispose();
  if (solids.length === 0) throw new Error('The model is empty.');

  const beams = modelBeams(model);
  const lenses = beams.map(({ matrix }) => frames.head.clone().multiply(yUp(matrix)));
  const discs = beams.map(({ beam }, index) =>
    lensShape(positive(beam.beamRadius) ?? 0.05, -0.004, beams.length > 8 ? 8 : 20).applyMatrix4(
      lenses[index] ?? new Matrix4(),
    ),
  );
  const pivot = new Vector3().setFromMatrixPosition(tilt);
  const solid = thinned(merged(solids), options.mostTriangles);
  return {
    shape: {
      geometry: merged([solid, ...discs]),
      hasCells: false,
      yoke,
      head: yoke.clone().invert().multiply(tilt),
    },
    size: [1, 1, 1],
    bounds,
    reach: reachOf(bounds, pivot, head.isEmpty() ? 0 : Math.max(head.max.y - pivot.y, pivot.y - head.min.y)),
    lens: new Matrix4().fromArray(wholeLight(lenses.map(({ elements }) => elements))),
    lenses,
  };
}

const isBeam = (part: GdtfModelPart) => nameOf(part.type) === 'beam';

const isChosen = (selection: string, names: readonly string[], body: GdtfModelBody): boolean =>
  selection.startsWith('model:')
    ? nameOf(selection.slice('model:'.length)) === nameOf(body.name)
    : names.includes(nameOf(selection));

/** Every part where it stands, repeated ones included. Whatever names itself is left out. */
function placeParts({ parts, rootGeometry, panGeometry, tiltGeometry }: GdtfFixtureModel): Found[] {
  const byName = new Map<string, GdtfModelPart>();
  const index = (part: GdtfModelPart) => {
    if (!byName.has(nameOf(part.name))) byName.set(nameOf(part.name), part);
    part.children.forEach(index);
  };
  parts.forEach(index);
  const found: Found[] = [];
  const path = new Set<GdtfModelPart>();
  const visit = (part: GdtfModelPart, parent: Matrix4, above: Found['joint'], standIns: readonly string[]) => {
    if (path.has(part) || path.size > deepest || found.length >= mostParts) return;
    path.add(part);
    const name = nameOf(part.name);
    let joint = above;
    if (panGeometry && name === nameOf(panGeometry)) joint = 'yoke';
    if (tiltGeometry && name === nameOf(tiltGeometry)) joint = 'head';
    const place = parent.clone().multiply(yUp(part.matrix));
    const own = { part, place, joint, names: [...standIns, name] };
    found.push(own);
    const repeated = part.reference ? byName.get(nameOf(part.reference)) : undefined;
    if (repeated) visit(repeated, place, joint, own.names);
    for (const child of part.children) visit(child, place, joint, []);
    path.delete(part);
  };
  const root = rootGeometry ? byName.get(nameOf(rootGeometry)) : undefined;
  for (const part of root ? [root] : parts) visit(part, new Matrix4(), 'base', []);
  return found;
}

const deepest = 24;
const mostParts = 5000;

/** A body in metres with Y up, in its declared size. */
async function shapeOfBody(body: GdtfModelBody): Promise<BufferGeometry> {
  const { assetFormat, assetDataUrl, width, height, depth } = body;
  let shape: BufferGeometry | undefined;
  if (assetFormat && assetDataUrl) {
    try {
      const parts = partsOfModel(await readModel({ format: assetFormat, dataUrl: assetDataUrl }));
      for (const { picture } of parts) picture?.dispose();
      shape = merged(parts.map(({ geometry }) => geometry));
      for (const name of ['uv', 'color']) shape.deleteAttribute(name);
      // These say in their file how large they are.
      if (assetFormat === '3ds') return shape.applyMatrix4(fromMillimetres());
    } catch {
      // A plain one of the same size stands for it.
    }
  }
  shape ??= primitive(body.primitiveType);
  shape.computeBoundingBox();
  const size = shape.boundingBox?.getSize(new Vector3()) ?? new Vector3(1, 1, 1);
  return shape.scale(width / (size.x || 1), height / (size.y || 1), depth / (size.z || 1));
}

function primitive(type = 'box'): BufferGeometry {
  const shape = createPrimitive(type.toLowerCase());
  const plain = shape.index ? shape.toNonIndexed() : shape;
  if (plain !== shape) shape.dispose();
  plain.deleteAttribute('uv');
  return plain;
}

function createPrimitive(type: string): BufferGeometry {
  if (type.includes('sphere')) return new SphereGeometry(0.5, 16, 10);
  if (type.includes('cylinder')) return new CylinderGeometry(0.5, 0.5, 1, 16);
  if (type.includes('head')) return new CylinderGeometry(0.42, 0.5, 1, 16);
  // As a solid block it would hide the head.
  if (type.includes('yoke')) return merged([box(1, 0.16, 1, 0, 0.42), box(0.12, 1, 1, -0.44), box(0.12, 1, 1, 0.44)]);
  return box(1, 1, 1);
}
