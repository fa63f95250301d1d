import { placeOnAxis } from '../../pixel-mapper/render';
import type { PixelColour } from '../../records/pixel-mapper';

type Paint = (x: number, y: number) => PixelColour;

/** Red, green, blue and alpha. */
const channels = 4;

/**
 * A blurred layer of which only some points are read. It paints no more of the canvas than these need, with the sums in
 * the order in which a whole frame is blurred.
 */
export class BlurredLayer {
  private readonly painted: Float64Array;
  private readonly rows: Float64Array;
  private readonly isPainted: Uint8Array;
  private readonly hasRow: Uint8Array;

  constructor(
    private readonly paint: Paint,
    private readonly width: number,
    private readonly height: number,
    private readonly radius: number,
  ) {
    const pixels = width * height;
    this.painted = new Float64Array(pixels * channels);
    this.rows = new Float64Array(pixels * channels);
    this.isPainted = new Uint8Array(pixels);
    this.hasRow = new Uint8Array(pixels);
  }

  colourAt(pixel: number): PixelColour {
    const { width, height, radius, rows } = this;
    const column = pixel % width;
    const centre = Math.floor(pixel / width);
    const sum = { red: 0, green: 0, blue: 0, alpha: 0 };
    for (let row = centre - radius; row <= centre + radius; row++) {
      const at = limitPlace(row, height) * width + column;
      if (this.hasRow[at] === 0) this.meanOfRow(at);
      const place = at * channels;
      sum.red += rows[place] as number;
      sum.green += rows[place + 1] as number;
      sum.blue += rows[place + 2] as number;
      sum.alpha += rows[place + 3] as number;
    }
    const count = 2 * radius + 1;
    return { red: sum.red / count, green: sum.green / count, blue: sum.blue / count, alpha: sum.alpha / count };
  }

  private meanOfRow(pixel: number): void {
    const { width, radius, painted, rows } = this;
    const centre = pixel % width;
    const start = pixel - centre;
    let red = 0;
    let green = 0;
    let blue = 0;
    let alpha = 0;
    for (let column = centre - radius; column <= centre + radius; column++) {
      const at = start + limitPlace(column, width);
      if (this.isPainted[at] === 0) this.paintPixel(at);
      const place = at * channels;
      red += painted[place] as number;
      green += painted[place + 1] as number;
      blue += painted[place + 2] as number;
      alpha += painted[place + 3] as number;
    }
    const count = 2 * radius + 1;
    const place = pixel * channels;
    rows[place] = red / count;
    rows[place + 1] = green / count;
    rows[place + 2] = blue / count;
    rows[place + 3] = alpha / count;
    this.hasRow[pixel] = 1;
  }

  private paintPixel(pixel: number): void {
    const { width, height, painted } = this;
    const colour = this.paint(placeOnAxis(pixel % width, width), placeOnAxis(Math.floor(pixel / width), height));
    const place = pixel * channels;
    painted[place] = colour.red;
    painted[place + 1] = colour.green;
    painted[place + 2] = colour.blue;
    painted[place + 3] = colour.alpha;
    this.isPainted[pixel] = 1;
  }
}

/** Beyond the edge the edge goes on. */
function limitPlace(place: number, size: number): number {
  return place < 0 ? 0 : place < size ? place : size - 1;
}
