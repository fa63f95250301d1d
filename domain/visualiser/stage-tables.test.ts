import { describe, expect, it } from 'vitest';
import { seededRandom } from '../core/order';
import { createDistanceField, fieldReach } from './distance-field';
import { createGoboTables, goboLineAngles, goboLineOffsets, goboLineSteps, goboSize } from './gobo-lines';
import { drawPlainGobo, plainGoboCount } from './plain-gobos';

function fromHalf(bits: number): number {
  return bits === 0 ? 0 : (1 + (bits & 1023) / 1024) * 2 ** ((bits >> 10) - 15);
}

/** Looks up the table as a graphics card does: between its entries. */
function lineSum(lines: Uint16Array, offset: number, turn: number, along: number): number {
  const places = [
    ((offset + 1) / 2) * goboLineOffsets - 0.5,
    (turn / (2 * Math.PI)) * goboLineAngles,
    ((along + 1) / 2) * (goboLineSteps - 1),
  ];
  const [x = 0, y = 0, z = 0] = places.map(Math.floor);
  const [u = 0, v = 0, w = 0] = places.map((place) => place - Math.floor(place));
  let sum = 0;
  for (const [i, j, k] of [0, 1, 2, 3, 4, 5, 6, 7].map((corner) => [corner & 1, (corner >> 1) & 1, corner >> 2])) {
    const column = Math.min(goboLineOffsets - 1, Math.max(0, x + (i ?? 0)));
    const row = (y + (j ?? 0) + goboLineAngles) % goboLineAngles;
    const layer = Math.min(goboLineSteps - 1, z + (k ?? 0));
    const weight = (i ? u : 1 - u) * (j ? v : 1 - v) * (k ? w : 1 - w);
    sum += fromHalf(lines[((layer * goboLineAngles + row) * goboLineOffsets + column) * 2] ?? 0) * weight;
  }
  return sum;
}

describe('the light along a line of a gobo', () => {
  it.each(Array.from({ length: plainGoboCount }, (_, index) => [index]))('is right for plain gobo %i', (index) => {
    const { picture, lines, coverage } = createGoboTables(drawPlainGobo(index));
    expect(coverage).toBeGreaterThan(0.05);
    expect(coverage).toBeLessThan(0.9);
    const random = seededRandom(`gobo ${index}`);
    let error = 0;
    for (let line = 0; line < 200; line++) {
      const turn = random() * 2 * Math.PI;
      const offset = random() * 1.4 - 0.7;
      const reach = Math.sqrt(1 - offset * offset);
      const [from, to] = [-reach * random(), reach * random()];
      let walked = 0;
      for (let step = 0; step < 64; step++) {
        const along = from + ((step + 0.5) / 64) * (to - from);
        const x = Math.cos(turn) * along - Math.sin(turn) * offset;
        const y = Math.sin(turn) * along + Math.cos(turn) * offset;
        const pixel = (place: number) => Math.floor(((place + 1) / 2) * goboSize);
        walked += (picture[pixel(y) * goboSize + pixel(x)] ?? 0) / 255 / 64;
      }
      const looked = (lineSum(lines, offset, turn, to) - lineSum(lines, offset, turn, from)) / (to - from || 1);
      error += Math.abs(looked - walked) / 200;
    }
    expect(error).toBeLessThan(0.05);
  });
});

it('the distance field knows how far the nearest solid is, and leaves out what is nowhere', () => {
  const box = { min: { x: 0, y: 0, z: 0 }, size: [20, 10, 20], cell: 0.1 } as const;
  const wall = [1, 0, 0, 1, 1, 0, 1, 0, 2, 1, 1, 0, 1, 1, 2, 1, 0, 2];
  const nowhere = [Number.NaN, 0, 0, 0, 0, 0, 0, 0, 1, 9, 9, 9, 9, 9, 8, 9, 8, 9];
  const { distances, top } = createDistanceField(Float32Array.from([...nowhere, ...wall]), box);
  const at = (x: number, y: number, z: number) => ((distances[(z * 10 + y) * 20 + x] ?? 0) / 255) * fieldReach;
  expect(at(10, 5, 10)).toBe(0);
  expect(at(4, 5, 10)).toBeCloseTo(0.6, 1);
  expect(at(15, 2, 3)).toBeCloseTo(0.5, 1);
  expect(top).toBeGreaterThanOrEqual(1);
  expect(createDistanceField(Float32Array.from(nowhere), box).distances.every((distance) => distance === 255)).toBe(
    true,
  );
});
