import { groupBy } from '../core/maps';
import { isSameMatrix } from '../core/matrix';
import type { SceneObject } from '../records/scene';
import { rigidMove } from '../stage/location-objects';
import { isSteel } from '../stage/steel';

/**
 * Some programs write new uuids at every export, and what the crew has hung on a truss goes along with it all the same. The
 * steel of a location is what it was while it has as many pieces, which lie to each other as they did. Returns the new ids.
 */
export function findRenewedSteel(
  before: readonly SceneObject[],
  after: readonly SceneObject[],
): ReadonlyMap<string, string> {
  const renewed = new Map<string, string>();
  const [known, planned] = [new Set(before.map(({ id }) => id)), new Set(after.map(({ id }) => id))];
  const gone = before.filter((object) => isSteel(object) && object.locationId && !planned.has(object.id));
  const added = groupBy(
    after.filter((object) => isSteel(object) && !known.has(object.id)),
    ({ locationId }) => locationId,
  );
  for (const [locationId, pieces] of groupBy(gone, (object) => object.locationId)) {
    const others = added.get(locationId) ?? [];
    const moves = pieces.map(({ matrix }, index) => rigidMove(matrix, others[index]?.matrix ?? matrix));
    const isSame = others.length === pieces.length && moves.every((move) => isSameMatrix(move, moves[0] ?? move));
    if (isSame) for (const [index, { id }] of pieces.entries()) renewed.set(id, others[index]?.id ?? id);
  }
  return renewed;
}
