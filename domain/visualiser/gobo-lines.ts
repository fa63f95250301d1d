/** Pixels of a gobo's picture along each side. */
export const goboSize = 256;

/** How the table lies: side by side the distances from the middle, row by row the directions, layer by layer the way. */
export const goboLineOffsets = 96;
export const goboLineAngles = 128;
export const goboLineSteps = 16;

export interface GoboTables {
  /** One byte of light for each pixel. */
  picture: Uint8Array;
  /** Two half floats for each entry: the sharp picture, and the same out of focus. */
  lines: Uint16Array;
  /** Share of the light that passes. */
  coverage: number;
}

/**
 * How much light passes a gobo along a straight line. A line of sight through a beam is such a line, so with this table
 * a beam in haze costs two look-ups, where walking through it takes a dozen samples and still shows grain.
 */
export function createGoboTables(picture: Uint8Array): GoboTables {
  const soft = blurred(picture, 14);
  const lines = new Uint16Array(goboLineOffsets * goboLineAngles * goboLineSteps * 2);
  for (let angle = 0; angle < goboLineAngles; angle++) {
    const turn = (angle / goboLineAngles) * 2 * Math.PI;
    for (let offset = 0; offset < goboLineOffsets; offset++) {
      const place = ((offset + 0.5) / goboLineOffsets) * 2 - 1;
      sumLine(lines, (angle * goboLineOffsets + offset) * 2, Math.cos(turn), Math.sin(turn), place, picture, soft);
    }
  }
  return { picture, lines, coverage: coverageOf(picture) };
}

const samplesPerStep = 4;

function sumLine(
  lines: Uint16Array,
  start: number,
  dx: number,
  dy: number,
  offset: number,
  sharp: Uint8Array,
  soft: Uint8Array,
): void {
  const weight = 2 / (goboLineSteps - 1) / samplesPerStep / 255;
  let sumSharp = 0;
  let sumSoft = 0;
  for (let step = 0; step < goboLineSteps; step++) {
    const entry = start + step * goboLineAngles * goboLineOffsets * 2;
    lines[entry] = halfFloat(sumSharp);
    lines[entry + 1] = halfFloat(sumSoft);
    for (let sample = 0; sample < samplesPerStep; sample++) {
      const along = ((step + (sample + 0.5) / samplesPerStep) / (goboLineSteps - 1)) * 2 - 1;
      const x = Math.round(((dx * along - dy * offset + 1) * goboSize) / 2 - 0.5);
      const y = Math.round(((dy * along + dx * offset + 1) * goboSize) / 2 - 0.5);
      if (x < 0 || y < 0 || x >= goboSize || y >= goboSize) continue;
      sumSharp += (sharp[y * goboSize + x] ?? 0) * weight;
      sumSoft += (soft[y * goboSize + x] ?? 0) * weight;
    }
  }
}

/** Of the round field that the gobo fills. */
function coverageOf(picture: Uint8Array): number {
  const sum = picture.reduce((all, value) => all + value, 0);
  return Math.min(1, sum / 255 / ((goboSize * goboSize * Math.PI) / 4));
}

/** Three passes of a moving mean are as good as a bell. */
function blurred(picture: Uint8Array, sigma: number): Uint8Array {
  const radius = Math.round((Math.sqrt(4 * sigma * sigma + 1) - 1) / 2);
  let from = Float32Array.from(picture);
  for (let pass = 0; pass < 3; pass++) {
    from = meanAlong(from, radius, 1, goboSize);
    from = meanAlong(from, radius, goboSize, 1);
  }
  return Uint8Array.from(from, Math.round);
}

function meanAlong(from: Float32Array, radius: number, step: number, next: number): Float32Array<ArrayBuffer> {
  const to = new Float32Array(from.length);
  const width = 2 * radius + 1;
  for (let line = 0; line < goboSize; line++) {
    const at = (place: number) => (place < 0 || place >= goboSize ? 0 : (from[line * next + place * step] ?? 0));
    let sum = 0;
    for (let place = -radius; place <= radius; place++) sum += at(place);
    for (let place = 0; place < goboSize; place++) {
      to[line * next + place * step] = sum / width;
      sum += at(place + radius + 1) - at(place - radius);
    }
  }
  return to;
}

const number = new Float32Array(1);
const bits = new Uint32Array(number.buffer);

/** For numbers from 0 up to some thousands. */
function halfFloat(value: number): number {
  if (value < 2 ** -14) return 0;
  number[0] = value;
  return (((bits[0] ?? 0) + 0x1000) >>> 13) - 0x1c000;
}
