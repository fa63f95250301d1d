import { boxesOverlap, type LabelSide, placeFixtureLabel } from './label-places';
import { type LabelPlace, type Point, placeInRows } from './label-rows';
import { type LabelLine, type WrittenLabel, writeFixtureLabel } from './labels';
import { lampNumberHeight } from './lamp-numbers';
import { type Box, mm } from './svg';
import type { SymbolMark } from './symbols';

// Somebody follows the line from a lamp to its label: where it ran into the label of another lamp, they would read that.

export interface LampLabel {
  lines: readonly LabelLine[];
  side: LabelSide;
  lamp: SymbolMark;
}

export interface DrawnLabel {
  box: Box;
  leader: string;
  label: string;
}

const leastLabelSize = 1.5;

/** Within the sides of the stage and over the scale. */
export const labelAreaIn = ({ x, y, width, height }: Box): Box => ({
  ...{ x: x + 5, y: y + 5 },
  ...{ width: width - 10, height: height - 19 },
});

/**
 * The label of each lamp, with the line that leads to it. Each stands as near to its lamp as it can; where lines would run
 * into other labels, all stand in rows. They get smaller until there is room, as long as they can be read.
 */
export function drawLampLabels(
  labels: readonly LampLabel[],
  wantedSize: number,
  area: Box,
  lamps: readonly Box[],
  taken: readonly Box[],
): DrawnLabel[] {
  const smaller = [0.85, 0.7, 0.6].map((part) => part * wantedSize).filter((size) => size >= leastLabelSize);
  const sizes = [wantedSize, ...smaller];
  let readable: DrawnLabel[] | undefined;
  for (const [index, size] of sizes.entries()) {
    const written = labels.map(({ lines }) => writeFixtureLabel(lines, size, area));
    const draw = (places: readonly LabelPlace[]) =>
      places.map(({ box, line }, place) => ({
        box,
        leader: `<path d="M${line.map(([x, y]) => `${mm(x)} ${mm(y)}`).join('L')}" class="fixture-legend-leader"/>`,
        label: written[place]?.drawIn(box, labels[place]?.side ?? 'below') ?? '',
      }));
    const near = placeNearLamps(labels, written, area, lamps, taken, index === sizes.length - 1);
    if (near && areLinesClear(near)) return draw(near);
    const rows = placeInRows(labels, written, area, lamps, lampNumberHeight(wantedSize));
    if (rows) return draw(rows);
    readable ??= near && draw(near);
  }
  return readable ?? [];
}

/** Nothing when a label covers another one and may not. */
function placeNearLamps(
  labels: readonly LampLabel[],
  written: readonly WrittenLabel[],
  area: Box,
  lamps: readonly Box[],
  taken: readonly Box[],
  mayCover: boolean,
): LabelPlace[] | undefined {
  const boxes = [...taken];
  const places: LabelPlace[] = [];
  for (const [index, { side: wanted, lamp }] of labels.entries()) {
    const own = lamps[index];
    const tryAt = (side: LabelSide) => {
      const box = placeFixtureLabel(side, lamp, written[index]?.size ?? [0, 0], area, boxes, lamps);
      return { side, box, coversOwn: own !== undefined && boxesOverlap(box, own, 0) };
    };
    let place = tryAt(wanted);
    // A lamp at the edge of the drawing has room only on its other side.
    if (place.coversOwn && wanted !== 'beside') place = tryAt(wanted === 'above' ? 'below' : 'above');
    const { side, box } = place;
    if (!mayCover && boxes.some((other) => boxesOverlap(box, other, 0))) return undefined;
    boxes.push(box);
    places.push({ box, line: straightLine(box, side, lamp) });
  }
  return places;
}

/** From the edge of the lamp to the nearest edge of its label. */
function straightLine(box: Box, side: LabelSide, lamp: SymbolMark): [Point, Point] {
  const way = side === 'above' || (side === 'beside' && box.x < lamp.x) ? -1 : 1;
  if (side === 'beside') {
    const labelEdge = way > 0 ? box.x : box.x + box.width;
    return [
      [lamp.x + (way * lamp.width) / 2, lamp.y],
      [labelEdge, box.y + box.height / 2],
    ];
  }
  const labelEdge = way > 0 ? box.y : box.y + box.height;
  return [
    [lamp.x, lamp.y + (way * lamp.height) / 2],
    [box.x + box.width / 2, labelEdge],
  ];
}

const areLinesClear = (places: readonly LabelPlace[]) =>
  places.every(({ line: [from, to] }, index) =>
    places.every(({ box }, other) => other === index || !from || !to || !isCrossed(box, from, to)),
  );

/** Whether a straight line has a part in the box. */
function isCrossed({ x, y, width, height }: Box, [x1, y1]: Point, [x2, y2]: Point): boolean {
  let [start, end] = [0, 1];
  for (const [from, to, low, high] of [
    [x1, x2, x, x + width],
    [y1, y2, y, y + height],
  ] as const) {
    if (from === to) {
      if (from <= low || from >= high) return false;
      continue;
    }
    const [enters, leaves] = [(low - from) / (to - from), (high - from) / (to - from)];
    start = Math.max(start, Math.min(enters, leaves));
    end = Math.min(end, Math.max(enters, leaves));
  }
  return start < end;
}
