// The patterns that a layer can paint. Each gives the colour of one place on the canvas, with coordinates from 0 to 1.

import { clamp01, hsvColour, mixColour, parseHexColour, scaleColour } from './colours';
import { pixelLayerPhase } from './layer-phase';
import type { PixelColour, PixelMapperLayer } from './records';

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
}

type Generator = (x: number, y: number, brush: Brush) => PixelColour;

/** Colour A on colour B, as strong as the pattern says. */
const onB =
  (pattern: (x: number, y: number, brush: Brush) => number): Generator =>
  (x, y, brush) =>
    mixColour(brush.b, brush.a, pattern(x, y, brush));

const onA =
  (pattern: (x: number, y: number, brush: Brush) => number): Generator =>
  (x, y, brush) =>
    mixColour(brush.a, brush.b, pattern(x, y, brush));

const radius = (x: number, y: number) => Math.sqrt((x - 0.5) ** 2 + (y - 0.5) ** 2);

const lines = (place: (x: number, y: number) => number) =>
  onB((x, y, { phase, lineWidth, spawnRate }) => bandMask(place(x, y) - phase, lineWidth, spawnRate));

const wipe = (place: (x: number, y: number) => number) =>
  onB((x, y, { phase, width, spawnRate }) =>
    smoothstep(0.5 - width / 2, 0.5 + width / 2, repeatRamp(place(x, y) - phase, spawnRate)),
  );

/** Places of a grid that light up at random, each in its own time. */
const sparks = (cells: number, rate: number, sharpness: number, density: number) =>
  onB((x, y, { width, spawnClock }) => {
    const column = Math.floor(cells * x);
    const row = Math.floor(cells * y);
    const clock = rate * spawnClock + hash3(column, row, 0);
    if (hash3(column, row, Math.floor(clock)) <= 1 - clamp01(density * width)) return 0;
    return Math.sin(Math.PI * fract(clock)) ** sharpness;
  });

const rainbow: Generator = (x, _y, { phase }) => hsvColour(x + phase);

const ripple = onB((x, y, { phase, width, spawnRate }) =>
  bandMask(3 * radius(x, y) - phase, Math.max(0.005, 0.12 * width), spawnRate, 0.035),
);

const generators = new Map<string, Generator>([
  [
    'solid',
    (x, y, { a, b, width }) => (Math.abs(x - 0.5) <= width / 2 && Math.abs(y - 0.5) <= width / 2 ? { ...a } : { ...b }),
  ],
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
  [
    'colour-noise',
    (x, y, { phase }) => hsvColour(hash3(Math.floor(20 * x), Math.floor(20 * y), Math.floor(10 * phase))),
  ],
  [
    'strobe',
    (_x, _y, { a, b, phase, width }) => (fract(phase) < Math.min(0.95, Math.max(0.01, width)) ? { ...a } : { ...b }),
  ],
  [
    'matrix-rain',
    (x, y, { a, b, phase, width, spawnClock }) => {
      const drop = fract(hash3(Math.floor(32 * x), 0, Math.floor(spawnClock)) + phase + y);
      return drop < Math.max(0.01, 0.5 * width) ? { ...a } : scaleColour(b, 0.35);
    },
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

export interface PixelPlace {
  x: number;
  y: number;
  phase: number;
  scale: number;
}

/** The place that the layer shows there once it is moved, turned and scaled. */
export function pixelLayerTransform(
  layer: PixelMapperLayer,
  x: number,
  y: number,
  bpm: number,
  time: number,
): PixelPlace {
  const place = layerPlacement(layer)(x, y);
  return { ...place, phase: pixelLayerPhase(layer, bpm, time), scale: layerScale(layer) };
}

const layerScale = (layer: PixelMapperLayer) => Math.max(0.05, layer.scale ?? 1);

function layerPlacement(layer: PixelMapperLayer): (x: number, y: number) => { x: number; y: number } {
  const angle = ((layer.rotation ?? 0) * Math.PI) / 180;
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  const scale = layerScale(layer);
  const { positionX = 0, positionY = 0, offsetX = 0, offsetY = 0 } = layer;
  return (x, y) => {
    const dx = x - 0.5 - positionX;
    const dy = y - 0.5 - positionY;
    return {
      x: (dx * cos + dy * sin) / scale + 0.5 + offsetX,
      y: (-dx * sin + dy * cos) / scale + 0.5 + offsetY,
    };
  };
}

/** Paints one picture of a layer: what is the same for all its places is worked out once. */
export function pixelLayerPainter(
  layer: PixelMapperLayer,
  bpm: number,
  time: number,
  audioLevel: number,
): (x: number, y: number) => PixelColour {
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
  const alpha = clamp01(layer.opacity ?? 1);
  const generator: Generator = generators.get(layer.generator) ?? (() => ({ ...brush.a }));
  return (x, y) => {
    const place = placement(x, y);
    const colour = generator(place.x, place.y, brush);
    colour.alpha = alpha;
    return colour;
  };
}

/** The colour of one layer at a place of the canvas. */
export function pixelGeneratorColour(
  layer: PixelMapperLayer,
  x: number,
  y: number,
  bpm: number,
  time: number,
  audioLevel: number,
): PixelColour {
  return pixelLayerPainter(layer, bpm, time, audioLevel)(x, y);
}
