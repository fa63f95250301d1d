// The patterns that a layer can paint. Each gives the colour of one place on the canvas, with coordinates from 0 to 1.

import type { PixelColour, PixelMapperLayer } from '../records/pixel-mapper';
import { clamp01, hsvColour, mixColour, parseHexColour, scaleColour } from './colours';
import { pixelLayerPhase } from './layer-phase';

const fract = (value: number) => value - Math.floor(value);

export function smoothstep(start: number, end: number, value: number): number {
  if (start === end) return value < start ? 0 : 1;
  const t = clamp01((value - start) / (end - start));
  return t * t * (3 - 2 * t);
}

/** A number 0..1 that looks random but belongs to the place and step. */
function hash3(a: number, b: number, c: number): number {
  return fract(Math.sin(127.1 * a + 311.7 * b + 74.7 * c) * 43758.5453);
}

/** Lines of a width, repeated `count` times: 1 on a line, 0 beside it. */
function bandMask(value: number, width: number, count: number, softness = 0.015): number {
  const step = 1 / Math.max(1, count);
  const distance = Math.abs(fract(value / step + 0.5) - 0.5) * step;
  const half = Math.max(0.0025, width / 2);
  return 1 - smoothstep(half, half + softness, distance);
}

function repeatRamp(value: number, count: number): number {
  return fract(value * Math.max(1, count));
}

/** What a layer shares between all places of one picture. */
interface Brush {
  a: PixelColour;
  b: PixelColour;
  phase: number;
  scale: number;
  width: number;
  spawnRate: number;
  /** Runs with the spawn rate; its whole steps choose new random places. */
  spawnClock: number;
  lineWidth: number;
  audioLevel: number;
  sparks?: KnownSparks;
}

type Pattern = (x: number, y: number, brush: Brush) => number;

/** A pattern is the strength of one colour over another, or a hue. As mere numbers, whole pictures are painted fast. */
type Generator =
  | { kind: 'mix'; pattern: Pattern; from(brush: Brush): PixelColour; to(brush: Brush): PixelColour }
  | { kind: 'hue'; pattern: Pattern };

const colourA = ({ a }: Brush) => a;
const colourB = ({ b }: Brush) => b;

/** Colour A on colour B, as strong as the pattern says. */
const onB = (pattern: Pattern, from = colourB): Generator => ({ kind: 'mix', pattern, from, to: colourA });
const onA = (pattern: Pattern): Generator => ({ kind: 'mix', pattern, from: colourA, to: colourB });
const hue = (pattern: Pattern): Generator => ({ kind: 'hue', pattern });

const radius = (x: number, y: number) => Math.sqrt((x - 0.5) ** 2 + (y - 0.5) ** 2);

const lines = (place: (x: number, y: number) => number) =>
  onB((x, y, { phase, lineWidth, spawnRate }) => bandMask(place(x, y) - phase, lineWidth, spawnRate));

const wipe = (place: (x: number, y: number) => number) =>
  onB((x, y, { phase, width, spawnRate }) =>
    smoothstep(0.5 - width / 2, 0.5 + width / 2, repeatRamp(place(x, y) - phase, spawnRate)),
  );

/** The sparks of one picture that are worked out: the last one of each column, since a picture is painted row by row. */
interface KnownSparks {
  columns: Float64Array;
  rows: Float64Array;
  strengths: Float64Array;
}

const knownColumns = 64;

function createKnownSparks(): KnownSparks {
  const unknown = () => new Float64Array(knownColumns).fill(Number.NaN);
  return { columns: unknown(), rows: unknown(), strengths: unknown() };
}

/** Places of a grid that light up at random, each in its own time. */
const sparks = (cells: number, rate: number, sharpness: number, density: number) =>
  onB((x, y, brush) => {
    const column = Math.floor(cells * x);
    const row = Math.floor(cells * y);
    brush.sparks ??= createKnownSparks();
    const { columns, rows, strengths } = brush.sparks;
    const at = column & (knownColumns - 1);
    if (columns[at] === column && rows[at] === row) return strengths[at] as number;
    const clock = rate * brush.spawnClock + hash3(column, row, 0);
    const isLit = hash3(column, row, Math.floor(clock)) > 1 - clamp01(density * brush.width);
    columns[at] = column;
    rows[at] = row;
    strengths[at] = isLit ? Math.sin(Math.PI * fract(clock)) ** sharpness : 0;
    return strengths[at];
  });

const rainbow = hue((x, _y, { phase }) => x + phase);

/** What a layer shows whose generator nobody knows. */
const onlyA = onB(() => 1);

const ripple = onB((x, y, { phase, width, spawnRate }) =>
  bandMask(3 * radius(x, y) - phase, Math.max(0.005, 0.12 * width), spawnRate, 0.035),
);

const generators = new Map<string, Generator>([
  ['solid', onB((x, y, { width }) => (Math.abs(x - 0.5) <= width / 2 && Math.abs(y - 0.5) <= width / 2 ? 1 : 0))],
  ['gradient', onA((x) => x)],
  ['rainbow', rainbow],
  ['rainbow-scroll', rainbow],
  ['bars', lines((x) => x)],
  [
    'waves',
    onB((x, y, { phase, lineWidth, spawnRate }) =>
      bandMask((x + y) * 0.5 - phase, lineWidth, spawnRate, Math.max(0.01, 0.45 * lineWidth)),
    ),
  ],
  ['noise', onA((x, y, { spawnClock }) => hash3(Math.floor(32 * x), Math.floor(32 * y), Math.floor(spawnClock)))],
  ['sparkle', sparks(64, 1, 12, 0.25)],
  ['twinkle', sparks(32, 0.5, 2, 0.5)],
  ['chase', lines((x, y) => x + 0.35 * y)],
  ['horizontal-wipe', wipe((x) => x)],
  ['vertical-wipe', wipe((_x, y) => y)],
  ['diagonal-wipe', wipe((x, y) => (x + y) * 0.5)],
  ['radial-wipe', wipe((x, y) => 2 * radius(x, y))],
  [
    'circle-chase',
    onB((x, y, { phase, width }) => {
      const angle = 2 * Math.PI * phase;
      const distance = Math.hypot(x - 0.5 - 0.32 * Math.cos(angle), y - 0.5 - 0.32 * Math.sin(angle));
      return 1 - smoothstep(0.12 * width, 0.2 * width + 0.01, distance);
    }),
  ],
  ['spiral', lines((x, y) => 3 * (Math.atan2(y - 0.5, x - 0.5) / (2 * Math.PI) + 0.5) + 4 * radius(x, y))],
  [
    'fire',
    onB((x, y, { phase }) => {
      const flicker = hash3(Math.floor(24 * x), Math.floor((1 - y + phase) * 36), Math.floor(14 * phase));
      return 1.2 * (1 - y) + 0.35 * flicker;
    }),
  ],
  ['water', onA((x, y, { phase }) => (Math.sin(8 * x + 2 * phase) + Math.cos(9 * y - 2.5 * phase) + 2) / 4)],
  [
    'plasma',
    onA(
      (x, y, { phase }) =>
        (Math.sin(10 * x + 5 * phase) + Math.sin(12 * y - 4 * phase) + Math.sin(18 * radius(x, y) + 3 * phase) + 3) / 6,
    ),
  ],
  ['ripple', ripple],
  ['expanding-rings', ripple],
  ['pulse', onB((_x, _y, { phase }) => (Math.sin(2 * Math.PI * phase) + 1) / 2)],
  [
    'pixel-bounce',
    onB((x, _y, { phase, lineWidth, spawnRate }) => bandMask(x - Math.abs(2 * fract(phase) - 1), lineWidth, spawnRate)),
  ],
  ['snake', lines((x, y) => (Math.floor(8 * y) % 2 === 0 ? x : 1 - x) + 0.18 * y)],
  ['colour-noise', hue((x, y, { phase }) => hash3(Math.floor(20 * x), Math.floor(20 * y), Math.floor(10 * phase)))],
  ['strobe', onB((_x, _y, { phase, width }) => (fract(phase) < Math.min(0.95, Math.max(0.01, width)) ? 1 : 0))],
  [
    'matrix-rain',
    onB(
      (x, y, { phase, width, spawnClock }) => {
        const drop = fract(hash3(Math.floor(32 * x), 0, Math.floor(spawnClock)) + phase + y);
        return drop < Math.max(0.01, 0.5 * width) ? 1 : 0;
      },
      ({ b }) => scaleColour(b, 0.35),
    ),
  ],
  [
    'audio-reactive',
    onB((_x, y, { audioLevel, scale, width }) => {
      const level = clamp01(audioLevel * scale);
      if (level <= 0.001) return 0;
      return 1 - smoothstep(level, level + Math.max(0.01, 0.2 * width), 1 - clamp01(y));
    }),
  ],
]);

const layerScale = (layer: PixelMapperLayer) => Math.max(0.05, layer.scale ?? 1);

/** How a layer is moved, turned and scaled. */
interface Placement {
  cos: number;
  sin: number;
  scale: number;
  positionX: number;
  positionY: number;
  offsetX: number;
  offsetY: number;
}

function layerPlacement(layer: PixelMapperLayer): Placement {
  const angle = ((layer.rotation ?? 0) * Math.PI) / 180;
  const { positionX = 0, positionY = 0, offsetX = 0, offsetY = 0 } = layer;
  const scale = layerScale(layer);
  return { cos: Math.cos(angle), sin: Math.sin(angle), scale, positionX, positionY, offsetX, offsetY };
}

// Each by itself, so that a picture is painted without an object for each of its places.
function placedX({ cos, sin, scale, positionX, positionY, offsetX }: Placement, x: number, y: number): number {
  return ((x - 0.5 - positionX) * cos + (y - 0.5 - positionY) * sin) / scale + 0.5 + offsetX;
}

function placedY({ cos, sin, scale, positionX, positionY, offsetY }: Placement, x: number, y: number): number {
  return (-(x - 0.5 - positionX) * sin + (y - 0.5 - positionY) * cos) / scale + 0.5 + offsetY;
}

/** A layer at one moment: what is the same for all places of the canvas is worked out once. */
export interface PaintedLayer {
  /** At a place of the canvas, 0 to 1 both ways: how strong `to` is over `from`, or the hue where there are no colours. */
  pattern(x: number, y: number): number;
  /** The same for all places, row by row. */
  fill(values: Float64Array, columns: readonly number[], rows: readonly number[]): void;
  colours?: { from: PixelColour; to: PixelColour };
  alpha: number;
}

export function paintedLayer(layer: PixelMapperLayer, bpm: number, time: number, audioLevel: number): PaintedLayer {
  const placement = layerPlacement(layer);
  const width = clamp01(layer.width ?? 0.5);
  const spawnRate = Math.max(0.05, layer.spawnRate ?? 1);
  const brush: Brush = {
    a: parseHexColour(layer.colourA),
    b: parseHexColour(layer.colourB),
    phase: pixelLayerPhase(layer, bpm, time),
    scale: layerScale(layer),
    width,
    spawnRate,
    spawnClock: time * spawnRate * (layer.bpmSync ? bpm / 60 : 1) + (layer.offset ?? 0),
    lineWidth: Math.max(0.005, 0.35 * width),
    audioLevel,
  };
  const generator = generators.get(layer.generator) ?? onlyA;
  const { pattern } = generator;
  return {
    pattern: (x, y) => pattern(placedX(placement, x, y), placedY(placement, x, y), brush),
    fill(values, columns, rows) {
      const isTurned = placement.sin !== 0;
      const xs = Float64Array.from(columns, (x) => placedX(placement, x, 0.5));
      let place = 0;
      for (const y of rows) {
        const placed = placedY(placement, 0.5, y);
        for (let column = 0; column < xs.length; column++) {
          const x = columns[column] as number;
          values[place++] = isTurned
            ? pattern(placedX(placement, x, y), placedY(placement, x, y), brush)
            : pattern(xs[column] as number, placed, brush);
        }
      }
    },
    alpha: clamp01(layer.opacity ?? 1),
    ...(generator.kind === 'mix' && { colours: { from: generator.from(brush), to: generator.to(brush) } }),
  };
}

/** The same with a colour for each place. */
export function pixelLayerPainter(
  layer: PixelMapperLayer,
  bpm: number,
  time: number,
  audioLevel: number,
): (x: number, y: number) => PixelColour {
  const { pattern, colours, alpha } = paintedLayer(layer, bpm, time, audioLevel);
  return (x, y) => {
    const value = pattern(x, y);
    const colour = colours ? mixColour(colours.from, colours.to, value) : hsvColour(value);
    colour.alpha = alpha;
    return colour;
  };
}
