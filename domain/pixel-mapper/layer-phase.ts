// Where the pattern of a layer stands at a time, and how an edit leaves it there.

import type { PixelMapperLayer } from '../records/pixel-mapper';
import type { Show } from '../records/show';

/** Generators whose picture moves with the phase. Changing their speed must not make them jump. */
export const continuousPhaseGenerators: ReadonlySet<string> = new Set([
  'rainbow',
  'rainbow-scroll',
  'bars',
  'waves',
  'chase',
  'horizontal-wipe',
  'vertical-wipe',
  'diagonal-wipe',
  'radial-wipe',
  'circle-chase',
  'spiral',
  'fire',
  'water',
  'plasma',
  'ripple',
  'expanding-rings',
  'pulse',
  'pixel-bounce',
  'snake',
  'colour-noise',
  'matrix-rain',
]);

type PhaseFields = Pick<PixelMapperLayer, 'generator' | 'speed' | 'spawnRate' | 'offset' | 'bpmSync' | 'reverse'>;

/** Cycles per second. */
function pixelLayerRate(layer: PhaseFields, bpm: number): number {
  const speed = layer.speed ?? 0;
  if (layer.generator === 'strobe') return Math.max(0.1, Math.abs(speed)) * 10 * Math.max(0.05, layer.spawnRate ?? 1);
  return speed * (layer.bpmSync ? bpm / 60 : 1);
}

export function pixelLayerPhase(layer: PhaseFields, bpm: number, time: number): number {
  return (time * pixelLayerRate(layer, bpm) + (layer.offset ?? 0)) * (layer.reverse ? -1 : 1);
}

/** The changes with the offset that lets the pattern go on from where it stands now, in seconds. */
export function pixelLayerPhaseOffset(
  layer: PixelMapperLayer,
  changes: Partial<PixelMapperLayer>,
  bpm: number,
  now: number,
): Partial<PixelMapperLayer> {
  const changed = { ...layer, ...changes };
  const strobes = changed.generator === 'strobe';
  const changesRate =
    'speed' in changes || 'bpmSync' in changes || 'reverse' in changes || (strobes && 'spawnRate' in changes);
  if ('offset' in changes || !changesRate) return changes;
  if (!strobes && !continuousPhaseGenerators.has(changed.generator)) return changes;
  const phase = pixelLayerPhase(layer, bpm, now) / (changed.reverse ? -1 : 1);
  return { ...changes, offset: phase - now * pixelLayerRate(changed, bpm) };
}

/** The show with a live layer changed; the same show when that changes nothing. `now` is in seconds. */
export function updatePixelLayer(show: Show, layerId: string, changes: Partial<PixelMapperLayer>, now: number): Show {
  const { pixelMapper } = show;
  const layer = pixelMapper.layers.find(({ id }) => id === layerId);
  const keys = Object.keys(changes) as (keyof PixelMapperLayer)[];
  if (!layer || keys.every((key) => changes[key] === layer[key])) return show;
  const changed = { ...layer, ...pixelLayerPhaseOffset(layer, changes, pixelMapper.bpm, now) };
  return {
    ...show,
    updatedAt: new Date(now * 1000).toISOString(),
    pixelMapper: { ...pixelMapper, layers: pixelMapper.layers.map((other) => (other === layer ? changed : other)) },
  };
}
