import { clampNumber, meanOf } from '../core/numbers';
import type { LabelSide } from './label-places';
import type { WrittenLabel } from './labels';
import type { Box } from './svg';
import type { SymbolMark } from './symbols';

export type Point = readonly [x: number, y: number];

export interface LabelPlace {
  box: Box;
  /** From the lamp to its label. */
  line: readonly Point[];
}

interface SizedLabel {
  index: number;
  lamp: SymbolMark;
  width: number;
  height: number;
}

const gap = 1.2;
/** How much farther left a label begins than the next one of its column, which its line passes there. */
const step = 2.4;
/** From the corner of a label to its line. */
const inset = 0.8;

/**
 * Labels in columns, in the order of their lamps. A line passes the nearer labels of its column on their left, so it crosses
 * no label and no other line. Nothing where there is no room for that. `numberHeight` is left free beside the lamps.
 */
export function placeInRows(
  labels: readonly { side: LabelSide; lamp: SymbolMark }[],
  written: readonly Pick<WrittenLabel, 'size'>[],
  area: Box,
  lamps: readonly Box[],
  numberHeight: number,
): LabelPlace[] | undefined {
  if (labels.some(({ side }) => side === 'beside')) return undefined;
  const places: LabelPlace[] = [];
  for (const side of ['above', 'below'] as const) {
    const there = labels.flatMap(({ lamp, side: own }, index): SizedLabel[] => {
      const [width, height] = written[index]?.size ?? [0, 0];
      return own === side ? [{ index, lamp, width, height }] : [];
    });
    const way = side === 'above' ? -1 : 1;
    const edge = lamps.reduce((most, { y, height }) => Math.max(most, way > 0 ? y + height : -y), -Infinity);
    const found = fillColumns(there, area, way, edge + numberHeight);
    if (!found) return undefined;
    for (const [index, place] of found) places[index] = place;
  }
  return places;
}

/** In as few rows as there is room for. `start` counts away from the lamps, as all heights here. */
function fillColumns(
  labels: readonly SizedLabel[],
  area: Box,
  way: 1 | -1,
  start: number,
): [index: number, place: LabelPlace][] | undefined {
  const sorted = labels.toSorted((a, b) => a.lamp.x - b.lamp.x);
  const end = way > 0 ? area.y + area.height : -area.y;
  for (let rows = 1; rows <= sorted.length; rows += 1) {
    const columns = Array.from({ length: Math.ceil(sorted.length / rows) }, (_, column) =>
      sorted.slice(column * rows, (column + 1) * rows),
    );
    const tallest = Math.max(...columns.map((column) => column.reduce((sum, { height }) => sum + height + gap, 0)));
    const room = end - start - tallest;
    if (room < 2) return undefined;
    const lefts = spreadColumns(columns, area);
    if (!lefts) continue;
    const aside = columns.flatMap((column, at) => column.map(({ lamp }) => Math.abs(lamp.x - (lefts[at] ?? 0))));
    // Lines that go far aside need some height to be told apart.
    const top = start + clampNumber(Math.max(...aside) / 4, 2, Math.min(12, room));
    return columns.flatMap((column, at) => fillColumn(column, lefts[at] ?? 0, way, start, top));
  }
  return [];
}

function fillColumn(
  column: readonly SizedLabel[],
  left: number,
  way: 1 | -1,
  start: number,
  top: number,
): [index: number, place: LabelPlace][] {
  let y = top;
  return column
    .map(({ index, lamp, width, height }, place) => ({ index, lamp, width, height, x: left + place * step }))
    .reverse()
    .map(({ index, lamp, width, height, x }, row) => {
      const arrival = row === 0 ? clampNumber(lamp.x, x + inset, x + width - inset) : x + inset;
      const line: Point[] = [
        [lamp.x, lamp.y + (way * lamp.height) / 2],
        [lamp.x, way * start],
        [arrival, way * top],
        [arrival, way * y],
      ];
      const box = { x, y: way > 0 ? y : -y - height, width, height };
      y += height + gap;
      return [index, { box, line }];
    });
}

/** The left edge of each column, as near to its lamps as the others leave room; nothing when they are too many. */
function spreadColumns(columns: readonly (readonly SizedLabel[])[], area: Box): number[] | undefined {
  const widths = columns.map((column) => Math.max(...column.map(({ width }, place) => width + place * step)) + gap);
  if (widths.reduce((sum, width) => sum + width, 0) > area.width) return undefined;
  let from = area.x;
  const lefts = columns.map((column, at) => {
    const width = widths[at] ?? 0;
    const left = Math.max(from, meanOf(column.map(({ lamp }) => lamp.x)) - width / 2);
    from = left + width;
    return left;
  });
  let to = area.x + area.width;
  for (let at = lefts.length - 1; at >= 0; at -= 1) {
    to = Math.min(lefts[at] ?? 0, to - (widths[at] ?? 0));
    lefts[at] = to;
  }
  return lefts;
}
