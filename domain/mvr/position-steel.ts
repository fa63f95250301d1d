import { groupBy } from '../core/maps';
import { isMatrix } from '../core/matrix';
import { normaliseIdentityText } from '../core/text';
import type { MvrNode, MvrScene, SceneObject, Vector3 } from '../records/scene';
import { sceneObjectTriangles } from '../rig-drawings/model-triangles';
import { byId } from '../show/show-index';
import { boundsOfPoints, sceneObjectCorners } from '../stage/bounds';
import { givenName } from '../stage/objects';
import {
  isHoist,
  isLongAndThin,
  isSteel,
  nearestPiece,
  placesOfSteel,
  runOfSteel,
  trussesOfSteel,
} from '../stage/steel';
import { isLocationTrussObject } from '../stage/trusses';
import type { MvrImportResult } from './records';
import { deterministicMvrUuid } from './uuid';

type Plan = Pick<MvrImportResult, 'scene' | 'showObjects'>;

/** Metres from the underside of a truss to lamps that hang on it, also on the arms of a boom. */
export const reach = 0.8;

export function nodeFinder({ nodes }: Pick<MvrScene, 'nodes'>): (object: SceneObject) => MvrNode | undefined {
  const known = byId(nodes);
  // One with several models is several objects.
  return ({ mvrUuid = '' }) => known.get(mvrUuid) ?? known.get(mvrUuid.replace(/-\d+$/, ''));
}

/**
 * What a position is made of: trusses that the plan gives to it. Where it gives none, the only one of its name, the one at
 * its lamps that lies in a group of its name, or the one or the several at which its lamps hang, and no others.
 */
export function steelOf({ scene, showObjects }: Plan): (uuid: string, name: string) => SceneObject[] {
  const nodes = byId(scene.nodes);
  const nodeOf = nodeFinder(scene);
  // One without a model has no size. Those that the console made for a location know it themselves.
  const steel = showObjects.filter((object) => isSteel(object) && !object.warning && !isLocationTrussObject(object));
  const given = groupBy(steel, (object) => {
    const id = nodeOf(object)?.positionId;
    return id && deterministicMvrUuid(id);
  });
  const free = given.get(undefined) ?? [];
  const named = groupBy(free, (object) => normaliseIdentityText(givenName(object)));
  const grouped = groupBy(free, ({ parentId = '' }) => normaliseIdentityText(nodes.get(parentId)?.name));
  const runFrom = (piece: SceneObject) => {
    const parts = new Set(runOfSteel(piece, free).map((part) => nodeOf(part) ?? part));
    return free.filter((part) => parts.has(nodeOf(part) ?? part));
  };
  const lamps = free.length > 0 ? lampsOnSteel({ scene, showObjects }) : [];
  return (uuid, name) => {
    const wanted = normaliseIdentityText(name);
    const namesakes = named.get(wanted) ?? [];
    const own = given.get(uuid) ?? (namesakes.length === 1 ? namesakes : undefined);
    if (own) return own;
    const hung = lamps.filter(({ position }) => position === uuid);
    const countAt = (truss: readonly SceneObject[], some: typeof lamps) =>
      some.filter(({ piece }) => piece && truss.includes(piece)).length;
    const carries = (truss: readonly SceneObject[], part: number) => countAt(truss, hung) > part * hung.length;
    const carriesMost = (truss: readonly SceneObject[]) => carries(truss, 1 / 2);
    const inGroup = trussesOfSteel(grouped.get(wanted) ?? []).find(carriesMost);
    if (inGroup) return inGroup;
    const pieces = free.filter((object) => hung.some(({ piece }) => piece === object));
    const runs = pieces.map(runFrom).filter((run) => countAt(run, lamps) === countAt(run, hung));
    const all = [...new Set(runs.flat())];
    // A few lamps may also hang beside the one truss of their position.
    const areSeveral = carriesMost(all) && !runs.some((run) => carries(run, 2 / 3)) && placesOfSteel(all).length > 1;
    return areSeveral ? all : (runs.find(carriesMost) ?? []);
  };
}

/**
 * The locations of hoists, by those of the steel: that of their position or, where it has no steel, that of the only truss
 * under which the plan lists them, or with which they are in a group.
 */
export function hoistsOf(
  { scene, showObjects }: Plan,
  steel: ReadonlyMap<SceneObject, string>,
  locations: ReadonlyMap<string, string>,
): Map<SceneObject, string> {
  const hoists = showObjects.filter(isHoist);
  const owners = new Map<SceneObject, string>();
  if (hoists.length === 0) return owners;
  const nodes = byId(scene.nodes);
  const nodeOf = nodeFinder(scene);
  const groupsOf = (object: SceneObject) => {
    const groups = new Set<MvrNode>();
    for (let node = nodeOf(object); node && !groups.has(node); node = nodes.get(node.parentId ?? '')) groups.add(node);
    return [...groups];
  };
  // Steel of no location counts too: a hoist among several trusses may be that of any.
  const carried = new Map<MvrNode, Set<string | undefined>>();
  for (const piece of showObjects.filter(isSteel)) {
    for (const group of groupsOf(piece)) carried.set(group, (carried.get(group) ?? new Set()).add(steel.get(piece)));
  }
  const withSteel = new Set(steel.values());
  for (const hoist of hoists) {
    const own = locations.get(deterministicMvrUuid(nodeOf(hoist)?.positionId ?? ''));
    const [near = []] = groupsOf(hoist).flatMap((group) => carried.get(group) ?? []);
    const [only, ...others] = near;
    const locationId = (own && withSteel.has(own)) || others.length > 0 ? own : (only ?? own);
    if (locationId) owners.set(hoist, locationId);
  }
  return owners;
}

/** Trusses and flown pipes, as offices call them in several languages. */
const steelNames =
  /(?<!\p{L})(truss(es)?|traversen?|(prospekt|maschinen|hand)?z(u|ü)ge?|(zug|last)stange|perche|porteuse|vara|americana|traliccio|trekken?|kratownica|tah)(?!\p{L})/u;

/** Some programs write a truss as any other thing. One that is long, thin and called as a position or a truss is that. */
export function findTrusses(objects: readonly SceneObject[], { positions }: MvrScene): void {
  const names = new Set(positions.map(({ name }) => normaliseIdentityText(name)));
  for (const object of objects) {
    const name = normaliseIdentityText(givenName(object));
    const isNamed = object.kind === 'scenery' && (names.has(name) || steelNames.test(name));
    if (isNamed && isLongAndThin(object)) object.kind = 'truss';
  }
}

/** All of a ring is about as far from its middle. The sides of a square are less than so much as far as its corners. */
const roundEnough = 0.71;

/** The middle of a ring that lies flat, and the metres from there to its outer edge; nothing for other steel. */
export function ringOf(steel: readonly SceneObject[]): { x: number; z: number; radius: number } | undefined {
  const [width, height, depth] = sizeOf(steel.flatMap(sceneObjectCorners));
  // Models of most trusses needn't be read for this.
  if (Math.min(width, depth) < Math.max(roundEnough * Math.max(width, depth), 2 * height)) return undefined;
  const triangles = steel.flatMap(sceneObjectTriangles);
  const box = boundsOfPoints(triangles.flat());
  if (!box) return undefined;
  const [x, z] = [(box.min.x + box.max.x) / 2, (box.min.z + box.max.z) / 2];
  let [nearest, radius] = [Number.POSITIVE_INFINITY, 0];
  for (const corners of triangles) {
    for (const [index, from] of corners.entries()) {
      const to = corners[(index + 1) % 3] ?? from;
      radius = Math.max(radius, Math.hypot(from.x - x, from.z - z));
      // Long tubes have corners only at their ends.
      nearest = Math.min(nearest, Math.hypot((from.x + to.x) / 2 - x, (from.z + to.z) / 2 - z));
    }
  }
  return nearest > roundEnough * radius ? { x, z, radius } : undefined;
}

function sizeOf(points: readonly Vector3[]): [width: number, height: number, depth: number] {
  const { min, max } = boundsOfPoints(points) ?? { min: { x: 0, y: 0, z: 0 }, max: { x: 0, y: 0, z: 0 } };
  return [max.x - min.x, max.y - min.y, max.z - min.z];
}

/** The positions of all lamps, and the pieces at which they hang, if any. */
function lampsOnSteel({ scene, showObjects }: Plan): { position: string; piece?: SceneObject }[] {
  const steel = showObjects.filter(isSteel);
  return scene.nodes.flatMap(({ tagName, positionId, matrix }) => {
    if (tagName !== 'Fixture' || !positionId || !isMatrix(matrix)) return [];
    const [x = 0, y = 0, z = 0] = matrix.slice(12);
    return [{ position: deterministicMvrUuid(positionId), piece: nearestPiece(steel, { x, y, z }, reach) }];
  });
}
