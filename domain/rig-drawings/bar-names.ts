import { boxOfText, type FreePlaces, type TextPlace, type WriteName } from './free-places';
import { boxesOverlap } from './label-places';
import { type Box, extentOf, mm } from './svg';
import { estimateTextWidth } from './text-fit';

/** Millimetres from the middle of a bar to its edges. */
export const halfBar = 1.1;

/** The middle of a bar on the paper. */
export interface BarLine {
  left: number;
  right: number;
  y: number;
  endY: number;
  /** To its edges, where it isn't as thick as others. */
  half?: number;
}

/** A line from a bar to a name that isn't beside it: first to the side, then up or down. */
interface Lead {
  x: number;
  y: number;
  across: number;
  down: number;
}

const fontSize = 2.7;
/** Millimetres between a bar and its name. */
const gap = 1.1;
/** No other bar is as near to it. */
const gapToOthers = 2;

/**
 * Writes the name of a bar along it or at its ends, or where a line leads from it. Where bars hang too close even for that,
 * only their heights name them: among several bars a name would stand for the wrong one.
 */
export function writeBarName(
  name: string,
  line: BarLine,
  others: readonly Box[],
  { places, clear }: { places: FreePlaces; clear: FreePlaces },
  writeName: WriteName,
): string {
  const width = estimateTextWidth(name, fontSize);
  const isOwn = (at: TextPlace) => {
    const box = boxOfText(at, width, fontSize);
    const around = { ...box, y: box.y - gapToOthers, height: box.height + 2 * gapToOthers };
    return clear.isFree(box) && !others.some((other) => boxesOverlap(around, other, 0));
  };
  const beside = placesBeside(line, width).find(isOwn);
  if (beside) return writeName(name, beside);
  for (const lead of leadsFrom(line, width)) {
    const { level, upright } = boxesOf(lead);
    // Straight on it may cross the lines of heights.
    if (!places.isFree(level) || (lead.down !== 0 && !clear.isFree(upright))) continue;
    const at = endsOf(lead, width).find(isOwn);
    if (!at) continue;
    places.take(level);
    places.take(upright);
    const path = `M${mm(lead.x)} ${mm(lead.y)}h${mm(lead.across)}v${mm(lead.down)}`;
    return `<path class="dimension-line" d="${path}"/>${writeName(name, at)}`;
  }
  return '';
}

const heightAt = ({ left, right, y, endY }: BarLine, x: number) =>
  y + (endY - y) * Math.max(0, Math.min(1, (x - left) / (right - left)));

/** Where names may begin along a bar, from its left end on. */
function startsAlong({ left, right }: BarLine, width: number): number[] {
  const room = Math.max(0, right - left - width - 2);
  return Array.from({ length: 25 }, (_, step) => left + 1 + (room * step) / 24);
}

function placesBeside(line: BarLine, width: number): TextPlace[] {
  const { half = halfBar } = line;
  const along = startsAlong(line, width).flatMap((x): TextPlace[] => {
    const [high, low] = extentOf([heightAt(line, x), heightAt(line, x + width)]);
    return [
      [x, high - half - gap - 0.2 * fontSize],
      [x, low + half + gap + 0.8 * fontSize],
    ];
  });
  const ends: TextPlace[] = [
    [line.right + 1.5, line.endY + 1],
    [line.left - 1.5 - width, line.y + 1],
  ];
  return [...along.slice(0, 2), ...ends, ...along.slice(2)];
}

/** Straight on, then up or down between lamps, and last around the ends of other bars; the shortest of each first. */
function leadsFrom(line: BarLine, width: number): Lead[] {
  const { left, right, y, endY, half = halfBar } = line;
  const lengths = Array.from({ length: 18 }, (_, step) => 5 + 2 * step);
  const level = lengths.flatMap((length) => [
    { x: right, y: endY, across: length, down: 0 },
    { x: left, y, across: -length, down: 0 },
  ]);
  const upright = lengths.flatMap((length) =>
    startsAlong(line, width).flatMap((x) =>
      [-1, 1].map((way) => ({ x, y: heightAt(line, x) + way * half, across: 0, down: way * length })),
    ),
  );
  const around = lengths.flatMap((length) =>
    [-length, length].flatMap((down) =>
      [1.5, 3].flatMap((out) => [
        { x: right, y: endY, across: out, down },
        { x: left, y, across: -out, down },
      ]),
    ),
  );
  return [...level, ...upright, ...around];
}

/** What a line covers, without its beginning, which touches the bar. */
function boxesOf({ x, y, across, down }: Lead): { level: Box; upright: Box } {
  const start = 1.3;
  const from = across === 0 ? y + start * Math.sign(down) : y;
  const [left, right] = extentOf([x + start * Math.sign(across), x + across]);
  const [top, low] = extentOf([from, y + down]);
  return {
    level: { x: left, y: from, width: right - left, height: 0 },
    upright: { x: x + across, y: top, width: 0, height: low - top },
  };
}

/** Where the name can stand to which a line leads. */
function endsOf({ x, y, across, down }: Lead, width: number): TextPlace[] {
  const [endX, endY] = [x + across, y + down];
  if (down === 0) return [[across > 0 ? endX + 0.7 : endX - 0.7 - width, endY + 1]];
  const baseline = down < 0 ? endY - 1 : endY + 1 + 0.8 * fontSize;
  // Back over the other bars: beside their ends it would name one of them.
  return [...(across > 0 ? [] : [endX - 1]), ...(across < 0 ? [] : [endX + 1 - width])].map((start) => [
    start,
    baseline,
  ]);
}
