import { Box3, MathUtils, Vector3 } from 'three/webgpu';

/** A wall or the ceiling of a room, with all that hangs in it. */
interface Side {
  axis: 'x' | 'y' | 'z';
  /** It stands at the upper end of its axis. */
  isUpper: boolean;
  /** Where the inside begins. */
  inner: number;
}

const sides = [
  { axis: 'x', isUpper: false, across: ['y', 'z'] },
  { axis: 'x', isUpper: true, across: ['y', 'z'] },
  { axis: 'z', isUpper: false, across: ['x', 'y'] },
  { axis: 'z', isUpper: true, across: ['x', 'y'] },
  { axis: 'y', isUpper: true, across: ['x', 'z'] },
] as const;

/** Shares of the room: what a wall may take of it, and how much of a side it has to fill. */
const thickest = 0.2;
const fullest = 0.7;

/**
 * The walls of a hall that a show brings along: from outside nobody would see what happens in it. A curtain or a single
 * wall is part of the set, and only a room that is closed all around has a shell.
 */
export function findShell(things: readonly Box3[]): Side[] {
  const room = new Box3();
  for (const thing of things) room.union(thing);
  const size = room.getSize(new Vector3());
  const found = sides.flatMap(({ axis, isUpper, across }): Side[] => {
    const walls = things.filter(({ min, max }) => {
      const depth = isUpper ? room.max[axis] - min[axis] : max[axis] - room.min[axis];
      return depth < size[axis] * thickest && across.every((other) => max[other] - min[other] > size[other] * fullest);
    });
    if (walls.length === 0) return [];
    const inner = isUpper
      ? Math.min(...walls.map(({ min }) => min[axis]))
      : Math.max(...walls.map(({ max }) => max[axis]));
    return [{ axis, isUpper, inner }];
  });
  return found.filter(({ axis }) => axis !== 'y').length === 4 ? found : [];
}

/** Whether a thing belongs to a side of the shell that an eye looks at from outside. */
export const isInTheWay = (shell: readonly Side[], { min, max }: Box3, eye: Vector3): boolean =>
  shell.some(({ axis, isUpper, inner }) =>
    isUpper ? eye[axis] > inner && min[axis] >= inner : eye[axis] < inner && max[axis] <= inner,
  );

/** Of a hall that comes in one piece nobody knows where its walls begin, so all that lies beyond the rig is in the way. */
export const shellAround = (rig: Box3): Side[] =>
  sides.map(({ axis, isUpper }) => ({ axis, isUpper, inner: (isUpper ? rig.max : rig.min)[axis] }));

/** How far up one looks around: above the windows. */
const outlook = 0.75;
const sectors = 32;
const fewestClosed = 29;
const edges = [
  [0, 3],
  [3, 6],
  [6, 0],
] as const;

/**
 * Whether a thing in one piece is closed all around: a hall, and not the roof of a stage on its towers. Nine numbers for
 * each triangle. It takes one look at each, for plans have large ones.
 */
export function isHall(triangles: Float32Array): boolean {
  const box = new Box3().setFromArray(triangles);
  const middle = box.getCenter(new Vector3());
  const level = MathUtils.lerp(box.min.y, box.max.y, outlook);
  const at = (index: number) => triangles[index] ?? 0;
  const closed = new Set<number>();
  for (let first = 0; first < triangles.length; first += 9) {
    /** In which directions its edges come through the level. */
    const ends: number[] = [];
    for (const edge of edges) {
      const [from, to] = [first + edge[0], first + edge[1]];
      if (at(from + 1) < level === at(to + 1) < level) continue;
      const share = MathUtils.inverseLerp(at(from + 1), at(to + 1), level);
      const x = MathUtils.lerp(at(from), at(to), share) - middle.x;
      const z = MathUtils.lerp(at(from + 2), at(to + 2), share) - middle.z;
      ends.push((Math.atan2(x, z) / (2 * Math.PI)) * sectors);
    }
    const [start, end] = ends;
    if (start === undefined || end === undefined) continue;
    const width = MathUtils.euclideanModulo(end - start + sectors / 2, sectors) - sectors / 2;
    const last = Math.max(start, start + width);
    for (let sector = Math.floor(Math.min(start, start + width)); sector <= last; sector += 1) {
      closed.add(MathUtils.euclideanModulo(sector, sectors));
    }
  }
  return closed.size >= fewestClosed;
}
