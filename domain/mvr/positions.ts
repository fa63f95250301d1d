import { groupBy } from '../core/maps';
import { snapshot } from '../core/snapshot';
import type { PatchLocation } from '../records/patch';
import type { Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import { defaultLocationLength } from '../stage/locations';
import { layoutPositionFrom3D } from '../stage/placement';
import type { MvrImportResult } from './records';
import { deterministicMvrUuid } from './uuid';

/** The positions of a plan that the show doesn't know become locations of it. Changes the show. */
export function addPositions(show: Show, { scene, fixtures }: Pick<MvrImportResult, 'scene' | 'fixtures'>): void {
  const locations = snapshot(show.patchLocations);
  const known = new Set(locations.map(({ id }) => deterministicMvrUuid(id)));
  const lamps = groupBy(fixtures, ({ positionId = '' }) => positionId && deterministicMvrUuid(positionId));
  let order = locations.reduce((highest, location) => Math.max(highest, location.order), 0);
  for (const { id, name } of scene.positions) {
    const uuid = deterministicMvrUuid(id);
    if (known.has(uuid)) continue;
    known.add(uuid);
    order += 1;
    const places = (lamps.get(uuid) ?? []).map(({ matrix: [, , , , , , , , , , , , x = 0, y = 0, z = 0] }) => ({
      x,
      y,
      z,
    }));
    show.patchLocations.push({ id, name, ...shapeAround(places), order });
  }
}

/** Metres of steel beyond the outermost lamps. */
const overhang = 0.5;
/** Lamps that are closer to each other on the plan hang one above the other. */
const thickness = 0.5;

/**
 * A plan has only the names of positions. What hangs there tells how they lie: a drawing that shows another truss than the
 * one that is there is worse than none.
 */
function shapeAround(lamps: readonly Vector3[]): Omit<PatchLocation, 'id' | 'name' | 'order'> {
  if (lamps.length === 0) return { layoutType: 'straight-truss', lengthMeters: defaultLocationLength };
  const mean = (read: (lamp: Vector3) => number) => lamps.reduce((sum, lamp) => sum + read(lamp), 0) / lamps.length;
  const [x, z] = [mean((lamp) => lamp.x), mean((lamp) => lamp.z)];
  // The line that passes closest to all of them.
  const [across, deep, both] = [
    mean((lamp) => (lamp.x - x) ** 2),
    mean((lamp) => (lamp.z - z) ** 2),
    mean((lamp) => (lamp.x - x) * (lamp.z - z)),
  ];
  const angle = Math.atan2(2 * both, across - deep) / 2;
  const along = lamps.map((lamp) => (lamp.x - x) * Math.cos(angle) + (lamp.z - z) * Math.sin(angle));
  const [start, end] = [Math.min(...along), Math.max(...along)];
  const heights = lamps.map((lamp) => lamp.y);
  const [low, high] = [Math.min(...heights), Math.max(...heights)];
  if (end - start < thickness && high - low > thickness)
    return { layoutType: 'vertical-boom', lengthMeters: high + overhang };
  const middle = (start + end) / 2;
  const plan = layoutPositionFrom3D({ x: x + middle * Math.cos(angle), z: z + middle * Math.sin(angle) });
  return {
    layoutType: high < thickness ? (z < 0 ? 'upstage-floor' : 'downstage-floor') : 'straight-truss',
    lengthMeters: end - start + 2 * overhang,
    ...{ visualiserX: plan.x, visualiserY: plan.y, visualiserRotation: (angle * 180) / Math.PI },
  };
}
