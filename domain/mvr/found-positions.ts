import { groupBy, ownValue } from '../core/maps';
import { normaliseIdentityText } from '../core/text';
import type { Fixture } from '../records/patch';
import type { MvrNode, MvrScene, SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import type { PlacedShow } from '../rig-drawings/placed-fixtures';
import { byId } from '../show/show-index';
import { sceneObjectWorldBounds } from '../stage/bounds';
import { givenName } from '../stage/objects';
import { fixturePosition3D, isFar } from '../stage/placement';
import { activePlacements } from '../stage/shown-layout';
import { isSteel, nearestPiece, runOfSteel } from '../stage/steel';
import { placementAsRead } from './coordinates';
import { nodeFinder, reach } from './position-steel';
import type { MvrFixture, MvrImportResult } from './records';
import { deterministicMvrUuid, identityOf } from './uuid';

// Many offices name no positions, or give lamps the name of one or its truss where the list of positions should have it.

type Plan = Pick<MvrImportResult, 'scene' | 'showObjects' | 'fixtures'>;

type Patched = PlacedShow & Pick<Show, 'mvrScene'>;

interface FoundPosition {
  id: string;
  name: string;
  /** What the plan draws of it. */
  nodeIds: readonly string[];
}

/** The plan with the positions that its lamps or its trusses tell. Where the crew has hung a lamp itself, that holds. */
export function withFoundPositions<Read extends Plan>(plan: Read, show: Patched): Read {
  const { scene, fixtures } = plan;
  const listed = new Set(scene.positions.map(identityOf));
  const isListed = ({ positionId }: { positionId?: string }) =>
    positionId !== undefined && listed.has(deterministicMvrUuid(positionId));
  const lamps = fixtures.filter((lamp) => !isListed(lamp));
  if (lamps.length === 0) return plan;

  // Both are in the order of the file.
  const nodes = scene.nodes.filter(({ tagName }) => tagName === 'Fixture');
  const nodeOf = new Map(fixtures.map((lamp, index) => [lamp, nodes[index]]));
  const isOwn = hungByCrew(show);
  const named = positionsByName(plan);
  // What has no position among lamps that have one is on none.
  const hanging = lamps.length === fixtures.length ? positionsBySteel(plan) : () => undefined;
  const found = new Map<MvrFixture | MvrNode, FoundPosition>();
  for (const lamp of lamps) {
    const node = nodeOf.get(lamp);
    const position = isOwn(lamp) ? undefined : (named(lamp) ?? (node && hanging(node)));
    if (!position) continue;
    found.set(lamp, position);
    if (node) found.set(node, position);
  }
  if (found.size === 0) return plan;
  const positions = [...new Map([...found.values()].map((position) => [position.id, position])).values()];
  const steel = new Map(positions.flatMap((position) => position.nodeIds.map((id) => [id, position])));
  for (const node of scene.nodes) {
    const position = isListed(node) ? undefined : steel.get(node.id);
    if (position && node.tagName !== 'Fixture') found.set(node, position);
  }
  const place = <Item extends MvrFixture | MvrNode>(item: Item): Item => {
    const position = found.get(item);
    return position ? { ...item, positionId: position.id } : item;
  };
  return {
    ...plan,
    fixtures: fixtures.map(place),
    scene: {
      ...scene,
      positions: [...scene.positions, ...withOwnNames(positions)],
      nodes: scene.nodes.map(place),
    },
  };
}

/**
 * Whether a lamp of a plan is one of the show that somebody has given to another location than the former plan. Where it
 * was moved for that, the plan takes it back to its place, and so to its truss.
 */
function hungByCrew(show: Patched): (lamp: MvrFixture) => boolean {
  const { fixtures, patchLocations, mvrScene } = show;
  const places = activePlacements(show);
  const locations = byId(patchLocations);
  const former = byId(mvrScene?.nodes ?? []);
  const byUuid = new Map(fixtures.map((fixture) => [identityOf(fixture), fixture]));
  const byNumber = new Map(fixtures.map((fixture) => [fixture.fixtureNumber, fixture]));
  const isMoved = (id: string, planned: MvrNode) => {
    const place = ownValue(places, id);
    const asRead = placementAsRead(mvrScene ?? {}, planned);
    return place !== undefined && isFar(fixturePosition3D(place), fixturePosition3D(asRead));
  };
  const isChosen = ({ id, mvrUuid = '', locationId = '' }: Fixture) => {
    const [location, planned] = [locations.get(locationId), former.get(mvrUuid)];
    if (!location || identityOf(location) === deterministicMvrUuid(planned?.positionId ?? '')) return false;
    return !planned?.positionId || !isMoved(id, planned);
  };
  return ({ uuid = '', fixtureNumber }) => {
    const fixture = byUuid.get(deterministicMvrUuid(uuid)) ?? byNumber.get(fixtureNumber ?? 0);
    return fixture !== undefined && isChosen(fixture);
  };
}

const idOf = (what: string) => deterministicMvrUuid(`position of ${what}`);

/** Some lamps have the name of their position, or the uuid of the truss or group that it is. */
function positionsByName({ scene }: Plan): (lamp: MvrFixture) => FoundPosition | undefined {
  const things = new Map(scene.nodes.map((node) => [deterministicMvrUuid(node.id), node]));
  const members = groupBy(scene.nodes, ({ positionId }) => positionId && deterministicMvrUuid(positionId));
  return ({ positionId }) => {
    if (!positionId) return undefined;
    const uuid = deterministicMvrUuid(positionId);
    const thing = things.get(uuid);
    const nodeIds = [...(thing ? [thing] : []), ...(members.get(uuid) ?? [])].map(({ id }) => id);
    if (thing) return thing.name === thing.tagName ? undefined : { id: idOf(uuid), name: thing.name, nodeIds };
    const isUuid = /^[{(]?[0-9a-f]{8}-?([0-9a-f]{4}-?){3}[0-9a-f]{12}[)}]?$/i.test(positionId.trim());
    return isUuid ? undefined : { id: idOf(uuid), name: positionId.trim(), nodeIds };
  };
}

/** A lamp hangs on the truss under which the plan lists it, or on the one at which it is. */
function positionsBySteel({ scene, showObjects }: Plan): (lamp: MvrNode) => FoundPosition | undefined {
  const steel = showObjects.filter(isSteel);
  const nodeOf = nodeFinder(scene);
  const nodes = byId(scene.nodes);
  const pieces = groupBy(steel, (piece) => nodeOf(piece)?.id);
  const members = groupBy(steel, ({ parentId }) => parentId);
  const known = new Map<SceneObject, FoundPosition>();
  const positionOf = (piece: SceneObject): FoundPosition => {
    const own = known.get(piece);
    if (own) return own;
    const ids = new Set(runOfSteel(piece, steel).map((part) => nodeOf(part)?.id ?? part.id));
    const truss = steel.filter((part) => ids.has(nodeOf(part)?.id ?? part.id));
    const [first = piece] = truss;
    const group = nodes.get(first.parentId ?? '');
    // In pieces it goes by its group, unless others are in there too.
    const isGroup = ids.size > 1 && group && group.name !== group.tagName;
    const isAlone = isGroup && members.get(group.id)?.every((part) => truss.includes(part));
    const name = (isAlone ? group.name : nameOfPieces(truss)) || (isUpright(first) ? 'Boom' : 'Truss');
    const position = { id: idOf(nodeOf(first)?.id ?? first.id), name, nodeIds: [...ids] };
    for (const part of truss) known.set(part, position);
    return position;
  };
  const pieceOver = ({ parentId = '' }: MvrNode): SceneObject | undefined => {
    const seen = new Set<MvrNode>();
    for (let node = nodes.get(parentId); node && !seen.has(node); node = nodes.get(node.parentId ?? '')) {
      const [piece] = pieces.get(node.id) ?? [];
      if (piece) return piece;
      seen.add(node);
    }
    return undefined;
  };
  return (lamp) => {
    const [x = 0, y = 0, z = 0] = lamp.matrix.slice(12);
    const piece = pieceOver(lamp) ?? nearestPiece(steel, { x, y, z }, reach);
    return piece && positionOf(piece);
  };
}

/** "FOH" for pieces from "FOH 1" to "FOH 4": another plan may have that for their position. */
function nameOfPieces(truss: readonly SceneObject[]): string {
  const names = new Set(truss.map(givenName));
  const [first = ''] = names;
  const bare = new Set([...names].map((name) => name.replace(/[\s._#-]*\d+$/, '')));
  const [shared] = bare;
  return names.size > 1 && bare.size === 1 && shared ? shared : first;
}

/** Where several have the name of their model, or none, they are numbered. */
function withOwnNames(positions: readonly FoundPosition[]): MvrScene['positions'] {
  const alike = groupBy(positions, ({ name }) => normaliseIdentityText(name));
  return positions.map((position) => {
    const { id, name } = position;
    const namesakes = alike.get(normaliseIdentityText(name)) ?? [];
    return { id, name: namesakes.length > 1 ? `${name} ${namesakes.indexOf(position) + 1}` : name };
  });
}

function isUpright(piece: SceneObject): boolean {
  const { minX, maxX, minY, maxY, minZ, maxZ } = sceneObjectWorldBounds(piece);
  return maxY - minY > Math.max(maxX - minX, maxZ - minZ);
}
