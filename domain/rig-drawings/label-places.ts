import type { Box } from './svg';
import type { SymbolMark } from './symbols';

/** Lamps of a boom hang one above the other: their labels stand beside it. */
export type LabelSide = 'above' | 'below' | 'beside';

export function boxesOverlap(a: Box, b: Box, margin: number): boolean {
  return (
    a.x < b.x + b.width + margin &&
    a.x + a.width + margin > b.x &&
    a.y < b.y + b.height + margin &&
    a.y + a.height + margin > b.y
  );
}

type PlaceLabel = (
  anchorX: number,
  anchorY: number,
  width: number,
  height: number,
  symbolSize: number,
  area: Box,
  placed: readonly Box[],
) => Box;

/** The nearest free place under the lamp; the lowest one when none is free. */
const placeLabelBelow: PlaceLabel = (x, y, width, height, symbolSize, area, placed) => {
  const gap = Math.max(0.75, 0.14 * symbolSize);
  const lowest = area.y + area.height - height - 1;
  const first = Math.max(area.y + 1, y + 0.58 * symbolSize + gap);
  const places = placesBetween(first, lowest, height + gap).map((top) => Math.min(lowest, top));
  const left = withinArea(x, width, area);
  return firstFree({ x: left, width, height }, places, placed, gap, Math.max(area.y + 1, lowest));
};

/** The same over the lamp. */
const placeLabelAbove: PlaceLabel = (x, y, width, height, symbolSize, area, placed) => {
  const gap = Math.max(0.65, 0.12 * symbolSize);
  const highest = area.y + 1;
  const first = Math.min(area.y + area.height - height - 1, y - 0.58 * symbolSize - gap - height);
  const places = placesBetween(first, highest, height + gap).map((top) => Math.max(highest, top));
  return firstFree({ x: withinArea(x, width, area), width, height }, places, placed, gap, highest);
};

/** To the right of a lamp or to its left, at its height or as near to that as there is room. */
const placeLabelBeside: PlaceLabel = (x, y, width, height, symbolSize, area, placed) => {
  const gap = Math.max(0.75, 0.14 * symbolSize);
  const distance = 0.58 * symbolSize + gap;
  const [top, bottom] = [area.y + 1, area.y + area.height - height - 1];
  const [left, right] = [area.x + 1, area.x + area.width - width - 1];
  const level = Math.max(top, Math.min(bottom, y - height / 2));
  const sides = [x + distance, x - distance - width].filter((side) => side >= left && side <= right);
  for (let far = 0; far < area.height; far += (height + gap) / 4) {
    for (const place of [level + far, level - far]) {
      if (place < top || place > bottom) continue;
      for (const side of sides) {
        const box = { x: side, y: place, width, height };
        if (!placed.some((other) => boxesOverlap(box, other, 0.55 * gap))) return box;
      }
    }
  }
  return { x: Math.max(left, Math.min(right, x + distance)), y: level, width, height };
};

/** How much farther from its lamp a label has to be to cover no other lamp; nothing when there is no such place nearby. */
function distanceFromLamps(label: Box, way: 1 | -1, lamps: readonly Box[]): number {
  let push = 0;
  for (let tries = 0; tries < 3; tries += 1) {
    const box = { ...label, y: label.y + way * push };
    const covered = lamps.filter((lamp) => boxesOverlap(box, lamp, 0));
    if (covered.length === 0) return push;
    for (const { y, height } of covered) {
      push = Math.max(push, (way > 0 ? y + height - label.y : label.y + label.height - y) + 0.5);
    }
  }
  return 0;
}

const withinArea = (x: number, width: number, area: Box) =>
  Math.max(area.x + 1, Math.min(area.x + area.width - width - 1, x - width / 2));

function placesBetween(first: number, last: number, step: number): number[] {
  const way = last < first ? -1 : 1;
  const room = Math.abs(last - first);
  return Array.from({ length: Math.max(1, Math.floor(room / step) + 1) }, (_, index) => first + way * index * step);
}

function firstFree(
  label: Omit<Box, 'y'>,
  places: readonly number[],
  placed: readonly Box[],
  gap: number,
  last: number,
): Box {
  const box = { ...label, y: last };
  for (const y of places) {
    box.y = y;
    if (!placed.some((other) => boxesOverlap(box, other, 0.55 * gap))) return box;
  }
  return { ...box, y: last };
}

const asideGap = 0.75;

/** The free place nearest to the lamp on that side of it, for a label that would cover others straight ahead. */
function placeAside(
  { x: startX, width, height }: Box,
  side: 'above' | 'below',
  lampY: number,
  symbolSize: number,
  area: Box,
  placed: readonly Box[],
): Box | undefined {
  const way = side === 'above' ? -1 : 1;
  const distance = 0.58 * symbolSize + asideGap;
  const first = side === 'above' ? lampY - distance - height : lampY + distance;
  const [top, bottom] = [area.y + 1, area.y + area.height - height - 1];
  const [left, right] = [area.x + 1, area.x + area.width - width - 1];
  let best: Box | undefined;
  let shortest = Number.POSITIVE_INFINITY;
  for (let y = first; y >= top && y <= bottom; y += (way * (height + asideGap)) / 2) {
    for (let step = 1; step * (width / 4) <= area.width; step += 1) {
      for (const x of [startX - (step * width) / 4, startX + (step * width) / 4]) {
        const far = Math.abs(x - startX) + Math.abs(y - first);
        if (x < left || x > right || far >= shortest) continue;
        const box = { x, y, width, height };
        if (placed.some((other) => boxesOverlap(box, other, asideGap / 2))) continue;
        best = box;
        shortest = far;
      }
    }
  }
  return best;
}

/** Where the label of a lamp goes: as close as it gets without covering labels or other lamps. */
export function placeFixtureLabel(
  side: LabelSide,
  { x, y, width, height }: SymbolMark,
  size: readonly [width: number, height: number],
  area: Box,
  placed: readonly Box[],
  lamps: readonly Box[],
): Box {
  const symbolSize = Math.max(width, height);
  if (side === 'beside') return placeLabelBeside(x, y, ...size, symbolSize, area, placed);
  const way = side === 'above' ? -1 : 1;
  const place = side === 'above' ? placeLabelAbove : placeLabelBelow;
  const anchor = y + way * distanceFromLamps(place(x, y, ...size, symbolSize, area, []), way, lamps);
  const straight = place(x, anchor, ...size, symbolSize, area, placed);
  if (!placed.some((other) => boxesOverlap(straight, other, 0))) return straight;
  return placeAside(straight, side, anchor, symbolSize, area, placed) ?? straight;
}
