// The layers of a pixel look: the generators and blend modes to choose from, the defaults, what stored ones may hold.

import { isRecord } from '../core/maps';
import { clampNumber, isFiniteNumber } from '../core/numbers';
import { asList } from '../core/read';
import type { PixelBlendMode, PixelGenerator, PixelMapperLayer } from '../records/pixel-mapper';

interface Choice<Id> {
  id: Id;
  label: string;
}

export const pixelGenerators: readonly Choice<PixelGenerator>[] = [
  { id: 'solid', label: 'Solid' },
  { id: 'gradient', label: 'Gradient' },
  { id: 'rainbow', label: 'Rainbow' },
  { id: 'bars', label: 'Bars' },
  { id: 'waves', label: 'Waves' },
  { id: 'noise', label: 'Noise' },
  { id: 'sparkle', label: 'Sparkle' },
  { id: 'chase', label: 'Chase' },
  { id: 'horizontal-wipe', label: 'Horizontal Wipe' },
  { id: 'vertical-wipe', label: 'Vertical Wipe' },
  { id: 'diagonal-wipe', label: 'Diagonal Wipe' },
  { id: 'radial-wipe', label: 'Radial Wipe' },
  { id: 'spiral', label: 'Spiral Rotation' },
  { id: 'twinkle', label: 'Twinkle' },
  { id: 'fire', label: 'Fire' },
  { id: 'water', label: 'Water' },
  { id: 'plasma', label: 'Plasma' },
  { id: 'ripple', label: 'Ripple' },
  { id: 'pulse', label: 'Pulse' },
  { id: 'pixel-bounce', label: 'Pixel Bounce' },
  { id: 'snake', label: 'Snake' },
  { id: 'rainbow-scroll', label: 'Rainbow Scroll' },
  { id: 'colour-noise', label: 'Colour Noise' },
  { id: 'strobe', label: 'Strobe' },
  { id: 'matrix-rain', label: 'Matrix Rain' },
  { id: 'audio-reactive', label: 'Audio Reactive' },
];

export const pixelBlendModes: readonly Choice<PixelBlendMode>[] = [
  { id: 'replace', label: 'Replace' },
  { id: 'add', label: 'Add' },
  { id: 'multiply', label: 'Multiply' },
  { id: 'screen', label: 'Screen' },
  { id: 'overlay', label: 'Overlay' },
  { id: 'max', label: 'Max' },
  { id: 'min', label: 'Min' },
  { id: 'normal', label: 'Normal' },
];

const generatorIds = new Set<unknown>(pixelGenerators.map(({ id }) => id));
const blendModeIds = new Set<unknown>(pixelBlendModes.map(({ id }) => id));

function isPixelGeneratorId(value: unknown): value is PixelGenerator {
  return generatorIds.has(value);
}

function isPixelBlendMode(value: unknown): value is PixelBlendMode {
  return blendModeIds.has(value);
}

/** Older shows hold two generators that became one. */
const renamedGenerators = new Map<unknown, PixelGenerator>([
  ['circle-chase', 'ripple'],
  ['expanding-rings', 'ripple'],
]);

/** The names of the layer controls; "phase" edits the layer's offset. */
export type PixelLayerControl =
  | 'speed'
  | 'scale'
  | 'offsetX'
  | 'offsetY'
  | 'positionX'
  | 'positionY'
  | 'rotation'
  | 'blur'
  | 'phase'
  | 'bpmSync'
  | 'reverse'
  | 'width'
  | 'spawnRate'
  | 'colourA'
  | 'colourB';

const transform: PixelLayerControl[] = ['scale', 'offsetX', 'offsetY', 'positionX', 'positionY', 'rotation', 'blur'];
const placed: PixelLayerControl[] = ['positionX', 'positionY', 'rotation', 'blur'];
const colours: PixelLayerControl[] = ['colourA', 'colourB'];
const motion: PixelLayerControl[] = ['speed', ...transform, 'phase', 'bpmSync', 'reverse'];
const full: PixelLayerControl[] = [...motion, 'width', 'spawnRate', ...colours];
const still: PixelLayerControl[] = ['scale', 'width', ...placed, ...colours];
const sparks: PixelLayerControl[] = ['scale', 'width', 'spawnRate', ...placed, ...colours, 'bpmSync', 'reverse'];

const controlTable = new Map<string, readonly PixelLayerControl[]>([
  ['solid', still],
  ['gradient', [...transform, ...colours]],
  ['rainbow', motion],
  ['rainbow-scroll', motion],
  ['bars', full],
  ['waves', full],
  ['chase', full],
  ['horizontal-wipe', full],
  ['vertical-wipe', full],
  ['diagonal-wipe', full],
  ['radial-wipe', full],
  ['circle-chase', full],
  ['spiral', full],
  ['ripple', full],
  ['pixel-bounce', full],
  ['snake', full],
  ['matrix-rain', full],
  ['expanding-rings', full],
  ['noise', ['speed', ...transform, 'spawnRate', ...colours, 'bpmSync', 'reverse']],
  ['sparkle', sparks],
  ['twinkle', sparks],
  ['fire', [...motion, ...colours]],
  ['water', [...motion, ...colours]],
  ['plasma', [...motion, ...colours]],
  ['pulse', ['speed', 'phase', 'blur', ...colours, 'bpmSync', 'reverse']],
  ['colour-noise', ['speed', ...transform, 'spawnRate', 'bpmSync', 'reverse']],
  ['strobe', ['speed', 'width', 'spawnRate', 'blur', ...colours, 'bpmSync', 'reverse']],
  ['audio-reactive', still],
]);

/** The controls that have a meaning for the generator. */
export function pixelGeneratorControls(generator: string): ReadonlySet<PixelLayerControl> {
  return new Set(controlTable.get(generator));
}

/** A look has four layers; only the first of new ones is on. */
export function createDefaultPixelLayers(): PixelMapperLayer[] {
  return (['rainbow-scroll', 'waves', 'twinkle', 'solid'] as const).map((generator, index) => ({
    id: `pixel-layer-${index + 1}`,
    name: `Layer ${index + 1}`,
    enabled: index === 0,
    generator,
    blendMode: index === 0 ? 'replace' : 'add',
    opacity: 1,
    speed: 0.2,
    scale: 1,
    offset: 0,
    offsetX: 0,
    offsetY: 0,
    width: 0.5,
    spawnRate: 1,
    colourA: generator === 'twinkle' ? '#ffffff' : '#ff245b',
    colourB: '#001018',
    bpmSync: false,
    positionX: 0,
    positionY: 0,
    rotation: 0,
    blur: 0,
    reverse: false,
  }));
}

/** Always four layers; what a stored one lacks comes from the default in its place. */
export function normalisePixelLayers(stored: unknown): PixelMapperLayer[] {
  const layers = asList(stored);
  return createDefaultPixelLayers().map((defaults, index) => normaliseLayer(layers[index], defaults));
}

function normaliseLayer(stored: unknown, defaults: PixelMapperLayer): PixelMapperLayer {
  if (!isRecord(stored)) return defaults;
  const number = (
    key: keyof PixelMapperLayer & string,
    min = Number.NEGATIVE_INFINITY,
    max = Number.POSITIVE_INFINITY,
  ) => clampNumber(isFiniteNumber(stored[key]) ? stored[key] : defaults[key], min, max);
  const text = (key: 'id' | 'name' | 'colourA' | 'colourB') =>
    typeof stored[key] === 'string' && stored[key] ? stored[key] : defaults[key];
  const flag = (key: 'enabled' | 'bpmSync' | 'reverse') => Boolean(stored[key] ?? defaults[key]);
  const generator = renamedGenerators.get(stored.generator) ?? stored.generator;
  return {
    ...stored,
    id: text('id'),
    name: text('name'),
    enabled: flag('enabled'),
    generator: isPixelGeneratorId(generator) ? generator : defaults.generator,
    blendMode: isPixelBlendMode(stored.blendMode) ? stored.blendMode : defaults.blendMode,
    opacity: number('opacity', 0, 1),
    speed: number('speed'),
    scale: number('scale', 0.05),
    offset: number('offset'),
    offsetX: number('offsetX'),
    offsetY: number('offsetY'),
    width: number('width', 0, 1),
    spawnRate: number('spawnRate', 0.05),
    colourA: text('colourA'),
    colourB: text('colourB'),
    bpmSync: flag('bpmSync'),
    positionX: number('positionX'),
    positionY: number('positionY'),
    rotation: number('rotation'),
    blur: number('blur', 0, 100),
    reverse: flag('reverse'),
  };
}
