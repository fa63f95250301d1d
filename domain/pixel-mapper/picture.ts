import type { PixelBlendMode, PixelMapperLayer, PixelMapperLayout } from '../records/pixel-mapper';
import { blendChannel, clamp01 } from './colours';
import { type PaintedLayer, paintedLayer } from './generators';
import { blurRadius, placeOnAxis } from './render';

/**
 * Paints the same pictures as `renderPixelMapperFrame`, as often as a screen shows them: in lists of numbers that are
 * there already, with no object for each place of the canvas.
 */
export class PixelPicture {
  readonly width: number;
  readonly height: number;
  /** Red, green, blue and opaque, row by row from the top left. */
  readonly bytes: Uint8ClampedArray<ArrayBuffer>;
  private readonly channels: readonly [Float64Array, Float64Array, Float64Array];
  private readonly pattern: Float64Array;
  private readonly columns: readonly number[];
  private readonly rowPlaces: readonly number[];
  private readonly top: Float64Array;
  private readonly rows: Float64Array;

  constructor(canvas: Pick<PixelMapperLayout, 'width' | 'height'>) {
    this.width = Math.max(1, Math.round(canvas.width));
    this.height = Math.max(1, Math.round(canvas.height));
    const count = this.width * this.height;
    const list = () => new Float64Array(count);
    this.channels = [list(), list(), list()];
    this.pattern = list();
    this.top = list();
    this.rows = list();
    this.columns = Array.from({ length: this.width }, (_, column) => placeOnAxis(column, this.width));
    this.rowPlaces = Array.from({ length: this.height }, (_, row) => placeOnAxis(row, this.height));
    this.bytes = new Uint8ClampedArray(count * 4).fill(255);
  }

  paint(layers: readonly PixelMapperLayer[], bpm: number, time: number, audioLevel = 0): void {
    for (const channel of this.channels) channel.fill(0);
    for (const layer of layers) {
      if (layer.enabled) this.paintLayer(layer, paintedLayer(layer, bpm, time, audioLevel));
    }
    const { bytes } = this;
    for (const [place, channel] of this.channels.entries()) {
      for (let pixel = 0; pixel < channel.length; pixel++) bytes[pixel * 4 + place] = (channel[pixel] as number) * 255;
    }
  }

  private paintLayer({ blendMode, blur }: PixelMapperLayer, layer: PaintedLayer): void {
    const { pattern, top } = this;
    const { colours, alpha } = layer;
    const radius = blurRadius(blur);
    layer.fill(pattern, this.columns, this.rowPlaces);
    if (colours) {
      for (let pixel = 0; pixel < pattern.length; pixel++) pattern[pixel] = clamp01(pattern[pixel] as number);
      // What is mixed from two colours is blurred by its strength alone.
      this.soften(pattern, radius);
    }
    for (const [place, channel] of this.channels.entries()) {
      if (colours) {
        const name = (['red', 'green', 'blue'] as const)[place] as 'red' | 'green' | 'blue';
        const from = colours.from[name];
        const difference = colours.to[name] - from;
        blendList(channel, pattern, from, difference, blendMode, alpha);
      } else {
        for (let pixel = 0; pixel < top.length; pixel++) top[pixel] = ofHue(pattern[pixel] as number, place);
        this.soften(top, radius);
        blendList(channel, top, 0, 1, blendMode, alpha);
      }
    }
  }

  /** Each place becomes the mean of the square around it. */
  private soften(list: Float64Array, radius: number): void {
    if (radius === 0) return;
    const { width, height, rows } = this;
    for (let row = 0; row < height; row++) meanAlong(list, rows, row * width, 1, width, radius);
    for (let column = 0; column < width; column++) meanAlong(rows, list, column, width, height, radius);
  }
}

/** The sum of a window that moves on by one place at a time. Beyond the edge the edge goes on. */
function meanAlong(
  from: Float64Array,
  to: Float64Array,
  start: number,
  stride: number,
  size: number,
  radius: number,
): void {
  const at = (place: number) => from[start + Math.min(size - 1, Math.max(0, place)) * stride] as number;
  let sum = 0;
  for (let place = -radius; place <= radius; place++) sum += at(place);
  for (let place = 0; place < size; place++) {
    to[start + place * stride] = sum / (2 * radius + 1);
    sum += at(place + radius + 1) - at(place - radius);
  }
}

/** Red, green or blue of a full colour. */
function ofHue(hue: number, channel: number): number {
  const sector = (hue - Math.floor(hue)) * 6;
  const distance = Math.abs(channel === 0 ? sector - 3 : channel === 1 ? sector - 2 : sector - 4);
  return clamp01(channel === 0 ? distance - 1 : 2 - distance);
}

/** Lays a colour over a channel: the same everywhere, or as strong as the pattern, or taken from a list. */
function blendList(
  base: Float64Array,
  top: Float64Array,
  from: number,
  difference: number,
  mode: PixelBlendMode,
  alpha: number,
): void {
  if (mode === 'replace' && alpha === 1) {
    for (let pixel = 0; pixel < base.length; pixel++) base[pixel] = from + difference * (top[pixel] as number);
    return;
  }
  for (let pixel = 0; pixel < base.length; pixel++) {
    const below = base[pixel] as number;
    base[pixel] = below + (blendChannel(below, from + difference * (top[pixel] as number), mode) - below) * alpha;
  }
}
