import { mapUnchanged } from '../core/identity';
import { applyMastersToPixelLayers } from '../engine/master-colours';
import { continuousPhaseGenerators, pixelLayerPhase } from '../pixel-mapper/layer-phase';
import type { PixelMapperLayer } from '../records/pixel-mapper';
import type { RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';

/** Smaller jumps are rounding. */
const leastJump = 1e-9;

interface Desk {
  levels: RuntimeLevels;
  /** The corrections of the layers' phases that go to the engine. */
  offsets: Readonly<Record<string, number>>;
  /** Seconds. */
  time: number;
}

/**
 * The live layers after an edit of their speed or of the tempo, each with the offset that lets its pattern go on from where
 * it stands. Speed masters count in.
 */
export function steadyPixelLayers(before: Show, after: Show, desk: Desk): PixelMapperLayer[] {
  const old = runningLayers(before, desk);
  const next = runningLayers(after, desk);
  return mapUnchanged(after.pixelMapper.layers, (layer) => {
    const { id, generator, reverse, offset } = layer;
    const from = old.get(id);
    const goesOn = generator === 'strobe' || continuousPhaseGenerators.has(generator);
    if (from?.generator !== generator || !goesOn) return layer;
    const jump = (from.phase - (next.get(id)?.phase ?? from.phase)) * (reverse ? -1 : 1);
    return Math.abs(jump) > leastJump ? { ...layer, offset: offset + jump } : layer;
  });
}

function runningLayers(show: Show, { levels, offsets, time }: Desk) {
  const { layers, bpm } = show.pixelMapper;
  const running = applyMastersToPixelLayers(show, layers, levels, offsets, time);
  return new Map(
    running.map((layer) => [layer.id, { generator: layer.generator, phase: pixelLayerPhase(layer, bpm, time) }]),
  );
}
