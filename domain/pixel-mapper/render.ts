// Paints a pixel look and reads the colours under its cells.

import { clampNumber } from '../core/numbers';
import type { PixelColour, PixelFrame, PixelMapperLayer, PixelMapperLayout } from '../records/pixel-mapper';
import { black, blendOnto } from './colours';
import { pixelLayerPainter } from './generators';

type Canvas = Pick<PixelMapperLayout, 'width' | 'height'>;

export function renderPixelMapperFrame(
  canvas: Canvas,
  layers: readonly PixelMapperLayer[],
  bpm: number,
  time: number,
  audioLevel = 0,
): PixelFrame {
  const width = Math.max(1, Math.round(canvas.width));
  const height = Math.max(1, Math.round(canvas.height));
  const pixels = forEachPixel(width, height, () => ({ ...black }));
  for (const layer of layers) {
    if (!layer.enabled) continue;
    const paint = pixelLayerPainter(layer, bpm, time, audioLevel);
    const paintAt = (column: number, row: number) => paint(placeOnAxis(column, width), placeOnAxis(row, height));
    const blurred =
      blurRadius(layer.blur) > 0 ? blurPixels(forEachPixel(width, height, paintAt), width, height, layer.blur) : [];
    for (const [index, pixel] of pixels.entries()) {
      const top = blurred[index] ?? paintAt(index % width, Math.floor(index / width));
      blendOnto(pixel, top, layer.blendMode);
    }
  }
  return { width, height, pixels };
}

/** Fills the list one by one: a list of a large canvas's size made at once is many times slower to use. */
function forEachPixel(
  width: number,
  height: number,
  colour: (column: number, row: number) => PixelColour,
): PixelColour[] {
  const pixels: PixelColour[] = [];
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) pixels.push(colour(column, row));
  }
  return pixels;
}

/** 0..1 from the first cell of an axis to the last. */
export function placeOnAxis(index: number, size: number): number {
  return size === 1 ? 0.5 : index / (size - 1);
}

/** Cells on each side that a blur reaches. */
export function blurRadius(blur: number): number {
  return clampNumber(Math.round(blur / 12.5), 0, 8);
}

/** Each pixel becomes the mean of the square around it; beyond the edge the edge goes on. */
export function blurPixels(pixels: PixelColour[], width: number, height: number, blur: number): PixelColour[] {
  const radius = blurRadius(blur);
  if (radius === 0) return pixels;
  // The mean of a square is the mean of its rows' means, which takes far fewer steps.
  const rows = forEachPixel(width, height, (column, row) => meanAlong(pixels, row * width, 1, column, width, radius));
  return forEachPixel(width, height, (column, row) => meanAlong(rows, column, width, row, height, radius));
}

function meanAlong(
  pixels: PixelColour[],
  start: number,
  stride: number,
  centre: number,
  size: number,
  radius: number,
): PixelColour {
  const sum = { red: 0, green: 0, blue: 0, alpha: 0 };
  for (let place = centre - radius; place <= centre + radius; place++) {
    const pixel = pixels[start + Math.min(size - 1, Math.max(0, place)) * stride] as PixelColour;
    sum.red += pixel.red;
    sum.green += pixel.green;
    sum.blue += pixel.blue;
    sum.alpha += pixel.alpha;
  }
  const count = 2 * radius + 1;
  return { red: sum.red / count, green: sum.green / count, blue: sum.blue / count, alpha: sum.alpha / count };
}

/** The colour under each cell, by cell id. Cells outside the canvas take the nearest edge. */
function samplePixelCells(layout: PixelMapperLayout, frame: PixelFrame): Map<string, PixelColour> {
  return new Map(
    layout.cells.map((cell) => {
      const column = clampNumber(Math.round(cell.x), 0, frame.width - 1);
      const row = clampNumber(Math.round(cell.y), 0, frame.height - 1);
      return [cell.id, frame.pixels[row * frame.width + column] ?? black];
    }),
  );
}

/** The mean colour of each fixture's cells, by fixture id. */
function averagePixelCellsByFixture(
  layout: PixelMapperLayout,
  cellColours: ReadonlyMap<string, PixelColour>,
): Map<string, PixelColour> {
  const sums = new Map<string, { red: number; green: number; blue: number; count: number }>();
  for (const cell of layout.cells) {
    const colour = cellColours.get(cell.id);
    if (!colour) continue;
    const sum = sums.get(cell.fixtureId) ?? { red: 0, green: 0, blue: 0, count: 0 };
    sum.red += colour.red;
    sum.green += colour.green;
    sum.blue += colour.blue;
    sum.count += 1;
    sums.set(cell.fixtureId, sum);
  }
  return new Map(
    [...sums].map(([fixtureId, { red, green, blue, count }]) => [
      fixtureId,
      { red: red / count, green: green / count, blue: blue / count, alpha: 1 },
    ]),
  );
}

interface RenderedPixelLook {
  frame: PixelFrame;
  cells: Map<string, PixelColour>;
  fixtures: Map<string, PixelColour>;
}

export function renderPixelMapperLayout(
  layout: PixelMapperLayout,
  layers: readonly PixelMapperLayer[],
  bpm: number,
  time: number,
  audioLevel = 0,
): RenderedPixelLook {
  const frame = renderPixelMapperFrame(layout, layers, bpm, time, audioLevel);
  const cells = samplePixelCells(layout, frame);
  return { frame, cells, fixtures: averagePixelCellsByFixture(layout, cells) };
}
