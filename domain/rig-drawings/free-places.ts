import { boxesOverlap } from './label-places';
import { type Box, drawText } from './svg';
import { cutToWidth, estimateTextWidth } from './text-fit';

// Names and numbers stand in the drawing itself, among lamps and trusses: each where it covers nothing.

export interface FreePlaces {
  frame: Box;
  take(box: Box): void;
  isFree(box: Box): boolean;
}

const cellSize = 15;

/** Keeps what stands in a frame by its place, so that thousands of lamps are looked through quickly. */
export function freePlaces(frame: Box, taken: readonly Box[] = []): FreePlaces {
  const cells = new Map<string, Box[]>();
  const [right, bottom] = [frame.x + frame.width, frame.y + frame.height];
  const cellsOf = ({ x, y, width, height }: Box) => {
    const keys: string[] = [];
    const [endX, endY] = [Math.min(right, x + width), Math.min(bottom, y + height)];
    const top = Math.floor(Math.max(frame.y, y) / cellSize);
    for (let column = Math.floor(Math.max(frame.x, x) / cellSize); column * cellSize <= endX; column += 1) {
      for (let row = top; row * cellSize <= endY; row += 1) keys.push(`${column} ${row}`);
    }
    return keys;
  };
  const take = (box: Box) => {
    for (const key of cellsOf(box)) {
      const cell = cells.get(key);
      if (cell) cell.push(box);
      else cells.set(key, [box]);
    }
  };
  taken.forEach(take);
  const isInside = ({ x, y, width, height }: Box) =>
    x >= frame.x && y >= frame.y && x + width <= right && y + height <= bottom;
  return {
    frame,
    take,
    isFree: (box) =>
      isInside(box) && !cellsOf(box).some((key) => cells.get(key)?.some((other) => boxesOverlap(box, other, 0))),
  };
}

/** The start of a line of text. */
export type TextPlace = readonly [x: number, baseline: number];

export const boxOfText = ([x, baseline]: TextPlace, width: number, fontSize: number): Box => ({
  ...{ x, y: baseline - 0.8 * fontSize },
  ...{ width, height: fontSize },
});

/** Writes a name at one of these places, the best one first. */
export type WriteName = (words: string, ...places: readonly TextPlace[]) => string;

const nameSizes = { 'object-label': 2.4, 'elevation-label': 2.7 };
const longestName = 60;

/** Names that stay inside the frame and cover nothing where there is room. */
export function nameWriter(className: keyof typeof nameSizes, places: FreePlaces): WriteName {
  const fontSize = nameSizes[className];
  const { frame } = places;
  const written = new Map<string, Box[]>();
  return (words, ...wanted) => {
    if (!words) return '';
    const text = cutToWidth(words, Math.min(longestName, frame.width - 2), fontSize);
    const width = estimateTextWidth(text, fontSize);
    const rightmost = frame.x + frame.width - 1 - width;
    const [first, ...others] = wanted.map(([x, baseline]) =>
      boxOfText([Math.max(frame.x + 1, Math.min(x, rightmost)), baseline], width, fontSize),
    );
    // Things of one name that stand behind each other are named once.
    const namesakes = written.get(text) ?? [];
    if (!first || namesakes.some((other) => boxesOverlap(first, other, 0))) return '';
    const box = [first, ...others].find(places.isFree) ?? first;
    places.take(box);
    written.set(text, [...namesakes, box]);
    return drawText(box.x, box.y + 0.8 * fontSize, className, text);
  };
}
