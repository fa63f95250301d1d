/*
 * Draws simple gobo pictures as square grids of brightness bytes. Each pattern is a yes-or-no test
 * on coordinates from -1 to 1 around the middle, and `drawPlainGobo` asks it at four places within
 * each pixel, which softens the edges.
 */
import { seededRandom } from '../core/order';
import { goboSize } from './gobo-lines';

/** Whether light passes at a place; the field's rim is at 1. */
type Pattern = (x: number, y: number) => boolean;

const ring = (count: number, at: number, radius: number): Pattern => {
  return (x, y) => {
    const step = (2 * Math.PI) / count;
    // Snaps to the nearest circle's angle, so one distance test does for all. With three circles,
    // a point at 50 degrees belongs to the one at 0, a point at 70 to the one at 120.
    const turn = Math.round(Math.atan2(y, x) / step) * step;
    return Math.hypot(x - Math.cos(turn) * at, y - Math.sin(turn) * at) < radius;
  };
};

function leaves(): Pattern {
  const random = seededRandom('leaves');
  // Drawn once, before any pixel is asked for, so that the whole picture sees the same leaves.
  const all = Array.from({ length: 70 }, () => ({
    x: random() * 2 - 1,
    y: random() * 2 - 1,
    turn: random() * 6,
    length: 0.05 + random() * 0.12,
    width: 0.03 + random() * 0.05,
  }));
  return (x, y) =>
    all.some((leaf) => {
      const [dx, dy] = [x - leaf.x, y - leaf.y];
      // In the leaf's own axes, divided by its half length and half width, the ellipse becomes a
      // unit circle.
      const along = (dx * Math.cos(leaf.turn) + dy * Math.sin(leaf.turn)) / leaf.length;
      const across = (dy * Math.cos(leaf.turn) - dx * Math.sin(leaf.turn)) / leaf.width;
      return along * along + across * across < 1;
    });
}

const spokes: Pattern = (x, y) => Math.cos(Math.atan2(y, x) * 9) > 0.2;
const stripes: Pattern = (x) => Math.cos((x / 0.24) * 2 * Math.PI) > 0;
const rings: Pattern = (x, y) => Math.cos((Math.hypot(x, y) / 0.3) * 2 * Math.PI) > 0.3;

const star: Pattern = (x, y) => {
  const step = (2 * Math.PI) / 5;
  // With x first the angle counts from the y axis, which puts a tip there. Folding by fifths and
  // mirroring leaves a single edge to test.
  const angle = Math.atan2(x, y);
  const side = Math.abs(angle - Math.round(angle / step) * step);
  const [tipX, tipY] = [Math.cos(side) * Math.hypot(x, y), Math.sin(side) * Math.hypot(x, y)];
  // Left of the edge that runs from the tip to the corner between two tips.
  const [cornerX, cornerY] = [0.38 * Math.cos(step / 2), 0.38 * Math.sin(step / 2)];
  return (tipX - 0.92) * cornerY - tipY * (cornerX - 0.92) < 0;
};

const dots: Pattern = (x, y) => ring(7, 0.66, 0.17)(x, y) || Math.hypot(x, y) < 0.2;
const patterns: readonly Pattern[] = [
  dots,
  leaves(),
  spokes,
  stripes,
  rings,
  star,
  ring(3, 0.5, 0.3),
  ring(12, 0.8, 0.1),
];

/** How many there are. */
export const plainGoboCount = patterns.length;

/** For a slot of a gobo wheel whose picture nobody has: neighbours are unlike each other. */
export function drawPlainGobo(index: number): Uint8Array {
  const picture = new Uint8Array(goboSize * goboSize);
  const pattern = patterns[index % patterns.length] ?? dots;
  for (let pixel = 0; pixel < picture.length; pixel++) {
    let light = 0;
    for (const [dx, dy] of [
      [0.25, 0.25],
      [0.75, 0.25],
      [0.25, 0.75],
      [0.75, 0.75],
    ] as const) {
      const x = (((pixel % goboSize) + dx) / goboSize) * 2 - 1;
      const y = ((Math.floor(pixel / goboSize) + dy) / goboSize) * 2 - 1;
      // Two hits make 127.5, which the byte array cuts to 127; four make the full 255.
      if (pattern(x, y)) light += 255 / 4;
    }
    picture[pixel] = light;
  }
  return picture;
}
