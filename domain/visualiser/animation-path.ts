import { isFiniteNumber } from '../core/numbers';
import type { AnimationSystem } from '../records/gdtf';

// An animation wheel shows the beam a round piece of its picture. The picture spans -1 to 1 both ways, with y upwards.

type Point = readonly [x: number, y: number];

const fullTurn = 2 * Math.PI;

/** Where the piece lies as the wheel moves in, 0..1: on the circle through the three points, or along their line. */
export function interpolateAnimationSystem([p1, p2, p3]: readonly [Point, Point, Point], progress: number): Point {
  const t = Math.min(1, Math.max(0, progress || 0));
  const isFirstHalf = t <= 0.5;
  const u = isFirstHalf ? 2 * t : 2 * (t - 0.5);
  const [[x1, y1], [x2, y2], [x3, y3]] = [p1, p2, p3];
  const d = 2 * (x1 * (y2 - y3) + x2 * (y3 - y1) + x3 * (y1 - y2));
  if (Math.abs(d) <= 1e-9) return alongLine(p1, p2, p3, isFirstHalf, u);

  const [s1, s2, s3] = [x1 * x1 + y1 * y1, x2 * x2 + y2 * y2, x3 * x3 + y3 * y3];
  const cx = (s1 * (y2 - y3) + s2 * (y3 - y1) + s3 * (y1 - y2)) / d;
  const cy = (s1 * (x3 - x2) + s2 * (x1 - x3) + s3 * (x2 - x1)) / d;
  const [a1, a2, a3] = [Math.atan2(y1 - cy, x1 - cx), Math.atan2(y2 - cy, x2 - cx), Math.atan2(y3 - cy, x3 - cx)];
  const sweep = (a: number, b: number) => (b - a + fullTurn) % fullTurn;
  const forwards = [sweep(a1, a2), sweep(a2, a3)] as const;
  const backwards = [sweep(a2, a1), sweep(a3, a2)] as const;
  const isForwards = forwards[0] + forwards[1] <= backwards[0] + backwards[1];
  const [first, second] = isForwards ? forwards : backwards;
  const turned = (isForwards ? 1 : -1) * (isFirstHalf ? first : second) * u;
  const angle = (isFirstHalf ? a1 : a2) + turned;
  const radius = Math.hypot(x1 - cx, y1 - cy);
  return [cx + radius * Math.cos(angle), cy + radius * Math.sin(angle)];
}

function alongLine(p1: Point, p2: Point, p3: Point, isFirstHalf: boolean, u: number): Point {
  const [from, to] = isFirstHalf ? [p1, p2] : [p2, p3];
  const isShort = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1]) < 1e-9;
  if (isShort(p1, p2) || isShort(p2, p3)) {
    return [from[0] + (to[0] - from[0]) * u, from[1] + (to[1] - from[1]) * u];
  }
  const along = (axis: 0 | 1) => {
    const middle = (p3[axis] - p1[axis]) / 2;
    const [m0, m1] = isFirstHalf ? [p2[axis] - p1[axis], middle] : [middle, p3[axis] - p2[axis]];
    const [u2, u3] = [u * u, u * u * u];
    return (2 * u3 - 3 * u2 + 1) * from[axis] + (u3 - 2 * u2 + u) * m0 + (3 * u2 - 2 * u3) * to[axis] + (u3 - u2) * m1;
  };
  return [along(0), along(1)];
}

/** The view box that shows the piece at the start of the path, over a picture drawn from 0 to 1 with y downwards. */
export function animationSystemViewBox(system: Partial<AnimationSystem> | undefined): string | undefined {
  const [x, y] = system?.p1 ?? [];
  const radius = system?.radius;
  if (!isFiniteNumber(x) || !isFiniteNumber(y) || !isFiniteNumber(radius) || radius <= 0) return undefined;
  const half = radius / 2;
  return [0.5 + x / 2 - half, 0.5 - y / 2 - half, radius, radius].map((value) => Number(value.toFixed(6))).join(' ');
}
