import { identityMatrix, isMatrix, multiplyMatrices } from '../core/matrix';
import { meanOf } from '../core/numbers';
import type { GdtfGeometry } from '../records/gdtf';
import { geometryList, isBeamGeometry, lastNamePart, normaliseGeometryName, walkGeometries } from './geometries';

export type Vector = [x: number, y: number, z: number];

export interface GeometryPlace {
  /** Metres from the root geometry; the middle of the beams where there are any. */
  position: Vector;
  /** The names from the root down, joined by full stops. */
  path: string;
  /** It shines itself. */
  isBeam: boolean;
  /** How many beams there are at and below it. */
  beams: number;
}

/** Whether one part holds the other. */
export const standsOver = (one: GeometryPlace | undefined, other: GeometryPlace | undefined) =>
  Boolean(one && other?.path.startsWith(`${one.path}.`));

const deepestNesting = 64;
const mostParts = 100_000;

/** Entries by path and by bare name, in any letter case. A path that is unknown counts by its last name. */
class GeometryNames<T> {
  private readonly entries = new Map<string, T>();

  set(name: string, entry: T): void {
    this.entries.set(normaliseGeometryName(name), entry);
  }

  setIfFree(name: string, entry: T): void {
    if (!this.entries.has(normaliseGeometryName(name))) this.set(name, entry);
  }

  find(name: string): T | undefined {
    const key = normaliseGeometryName(name);
    return this.entries.get(key) ?? this.entries.get(lastNamePart(key));
  }
}

export type GeometryPlaces = Pick<GeometryNames<GeometryPlace>, 'find'>;

/** Where every part of the fixture is, as a look-up by geometry name. */
export function locateGeometries(geometries: unknown, rootName = ''): GeometryPlaces {
  const byName = new GeometryNames<GdtfGeometry>();
  for (const { geometry, path } of walkGeometries(geometries)) {
    byName.set(path, geometry);
    byName.setIfFree(geometry.name, geometry);
  }

  const places = new GeometryNames<GeometryPlace>();
  const above = new Set<GdtfGeometry>();
  let parts = 0;
  /** Places the geometry and all below it; gives the positions of its beams. Channels know repeated parts by `copy`. */
  const place = (geometry: GdtfGeometry, world: readonly number[], path: string, copy?: string): Vector[] => {
    parts += 1;
    if (above.has(geometry) || above.size > deepestNesting || parts > mostParts) return [];
    above.add(geometry);
    const origin: Vector = [world[12] ?? 0, world[13] ?? 0, world[14] ?? 0];
    const isBeam = isBeamGeometry(geometry);
    const beams = isBeam ? [origin] : [];
    const below = geometryList(geometry.children).map((child) => ({
      part: child,
      partPath: `${path}.${child.name}`,
      partCopy: copy && `${copy}.${child.name}`,
    }));
    const referenced = geometry.reference ? byName.find(geometry.reference) : undefined;
    if (referenced) below.push({ part: referenced, partPath: path, partCopy: copy ?? geometry.name });
    for (const { part, partPath, partCopy } of below) {
      for (const beam of place(
        part,
        multiplyMatrices(world, isMatrix(part.matrix) ? part.matrix : identityMatrix()),
        partPath,
        partCopy,
      ))
        beams.push(beam);
    }
    above.delete(geometry);

    const entry = { position: beams.length > 0 ? middle(beams) : origin, path, isBeam, beams: beams.length };
    places.set(path, entry);
    if (copy) places.setIfFree(copy, entry);
    places.setIfFree(geometry.name, entry);
    const pathFromRoot = path.slice(path.indexOf('.') + 1);
    if (pathFromRoot !== path) places.set(pathFromRoot, entry);
    return beams;
  };

  const root = byName.find(rootName) ?? geometryList(geometries)[0];
  if (root) place(root, identityMatrix(), root.name);
  return places;
}

function middle(points: Vector[]): Vector {
  const mean = (axis: 0 | 1 | 2) => meanOf(points.map((point) => point[axis]));
  return [mean(0), mean(1), mean(2)];
}
