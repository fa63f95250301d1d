import { groupBy } from '../core/maps';
import { normaliseIdentityText } from '../core/text';
import type { Fixture } from '../records/patch';
import type { MvrNode, MvrScene, SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { sceneObjectWorldBounds } from '../stage/bounds';
import { givenName } from '../stage/objects';
import { isSteel, nearestPiece, runOfSteel } from '../stage/steel';
import { nodeFinder, reach } from './position-steel';
import type { MvrFixture, MvrImportResult } from './records';
import { deterministicMvrUuid, identityOf } from './uuid';

// Many offices name no positions, or give lamps the name of one or its truss where the list of positions should have it.

type Plan = Pick<MvrImportResult, 'scene' | 'showObjects' | 'fixtures'>;

interface FoundPosition {
  id: string;
  name: string;
  /** What the plan draws of it. */
  nodeIds: readonly string[];
}

/** The plan with the positions that its lamps or its trusses tell. Where the crew has hung a lamp itself, that holds. */
export function withFoundPositions<Read extends Plan>(plan: Read, show: Show): Read {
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

/** Whether a lamp of a plan is one of the show that somebody has given to another location than the former plan. */
function hungByCrew({ fixtures, patchLocations, mvrScene }: Show): (lamp: MvrFixture) => boolean {
  const locations = byId(patchLocations);
  const former = byId(mvrScene?.nodes ?? []);
  const byUuid = new Map(fixtures.map((fixture) => [identityOf(fixture), fixture]));
  const byNumber = new Map(fixtures.map((fixture) => [fixture.fixtureNumber, fixture]));
  const isChosen = ({ mvrUuid = '', locationId = '' }: Fixture) => {
    const [location, planned = ''] = [locations.get(locationId), former.get(mvrUuid)?.positionId];
    return location !== undefined && identityOf(location) !== deterministicMvrUuid(planned);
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
function positionsBySteel(plan: Plan): (lamp: MvrNode) => FoundPosition | undefined {
  const { scene, showObjects } = plan;
  const steel = showObjects.filter(isSteel);
  const nodeOf = nodeFinder(scene);
  const nodes = byId(scene.nodes);
  const pieces = groupBy(steel, (piece) => nodeOf(piece)?.id);
  const trusses = new Map<SceneObject, Truss>();
  const trussOf = (piece: SceneObject): Truss => {
    const known = trusses.get(piece);
    if (known) return known;
    const ids = new Set(runOfSteel(piece, steel).map((part) => nodeOf(part)?.id ?? part.id));
    const truss = { ids, pieces: steel.filter((part) => ids.has(nodeOf(part)?.id ?? part.id)) };
    for (const part of truss.pieces) trusses.set(part, truss);
    return truss;
  };
  for (const piece of steel) trussOf(piece);
  const names = nameTrusses([...new Set(trusses.values())], nodes);
  return ({ parentId, matrix }) => {
    let piece: SceneObject | undefined;
    const seen = new Set<MvrNode>();
    for (
      let node = nodes.get(parentId ?? '');
      node && !piece && !seen.has(node);
      node = nodes.get(node.parentId ?? '')
    ) {
      seen.add(node);
      [piece] = pieces.get(node.id) ?? [];
    }
    const [x = 0, y = 0, z = 0] = matrix.slice(12);
    piece ??= nearestPiece(steel, { x, y, z }, reach);
    const truss = piece && trussOf(piece);
    const [first = ''] = truss?.ids ?? [];
    return truss && { id: idOf(first), name: names.get(truss) ?? '', nodeIds: [...truss.ids] };
  };
}

interface Truss {
  ids: ReadonlySet<string>;
  pieces: readonly SceneObject[];
}

/** A truss in pieces goes by its group. */
function nameTrusses(trusses: readonly Truss[], nodes: ReadonlyMap<string, MvrNode>): Map<Truss, string> {
  const groupOf = ({ pieces: [piece] }: Truss) => nodes.get(piece?.parentId ?? '');
  const inGroup = groupBy(trusses, groupOf);
  const nameOf = (truss: Truss) => {
    const [piece] = truss.pieces;
    const group = groupOf(truss);
    const isWhole = truss.ids.size === 1 || !group || inGroup.get(group)?.length !== 1 || group.name === group.tagName;
    return (isWhole ? piece && givenName(piece) : group.name) || (piece && isUpright(piece) ? 'Boom' : 'Truss');
  };
  return new Map(trusses.map((truss) => [truss, nameOf(truss)]));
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
