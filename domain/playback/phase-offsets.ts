// Keeps running patterns where they are when their speed is changed: the corrections, in cycles, that the output engine
// gets along with the new speed.

import { createRecord, ownValue } from '../core/maps';
import { effectCycleRate, effectPhaseKey } from '../effects/phases';
import { expandEffectTargets } from '../effects/targets';
import { gatherPlaybackEffects, gatherProgrammerEffects } from '../engine/gather/effect-runs';
import { applyMastersToPixelLayers } from '../engine/master-colours';
import { masterFactor } from '../engine/masters';
import { pixelLayerPhaseOffset } from '../pixel-mapper/layer-phase';
import { createEmptyProgrammer } from '../programmer/empty';
import type { Show } from '../show/records';
import type { RuntimeLevels } from './records';

type Offsets = Readonly<Record<string, number>>;

/** A state of the desk that decides how fast things run. */
export interface Pace {
  show: Show;
  levels: RuntimeLevels;
}

/** Smaller corrections are rounding. */
const leastOffset = 1e-9;

/** By layer, for the change from one pace to the next. `time` is in seconds. */
export function pixelLayerOffsets(now: Pace, next: Pace, offsets: Offsets, time: number): Record<string, number> {
  const { bpm, layers } = now.show.pixelMapper;
  const running = new Map(
    applyMastersToPixelLayers(now.show, layers, now.levels, offsets, time).map((layer) => [layer.id, layer]),
  );
  const corrections = createRecord<number>();
  for (const layer of applyMastersToPixelLayers(next.show, next.show.pixelMapper.layers, next.levels, {}, time)) {
    const before = running.get(layer.id);
    const { offset = 0, ...changes } = layer;
    const moved = before && pixelLayerPhaseOffset(before, changes, bpm, time).offset;
    if (moved !== undefined && Math.abs(moved - offset) > leastOffset) corrections[layer.id] = moved - offset;
  }
  return corrections;
}

/** How many cycles each target of each running effect has run, under the key that the engine uses. */
export function accumulateEffectPhases(
  show: Show,
  runtimeLevels: RuntimeLevels,
  offsets: Offsets,
  time: number,
): Map<string, number> {
  const moment = { show, programmer: createEmptyProgrammer(), programmerLive: false, runtimeLevels, time };
  const phases = new Map<string, number>();
  for (const { effect } of [...gatherProgrammerEffects(moment), ...gatherPlaybackEffects(moment)]) {
    const elapsed = Math.max(0, (effect.pausedAt ?? time) - effect.startedAt);
    for (const targetId of expandEffectTargets(show, effect)) {
      const key = effectPhaseKey(effect, targetId);
      const rate = effectCycleRate(effect, masterFactor(show, runtimeLevels, targetId, 'speed'));
      phases.set(key, elapsed * rate + (ownValue(offsets, key) ?? 0));
    }
  }
  return phases;
}

export function effectSpeedOffsets(now: Pace, next: Pace, offsets: Offsets, time: number): Record<string, number> {
  const before = accumulateEffectPhases(now.show, now.levels, offsets, time);
  const corrections = createRecord<number>();
  for (const [key, phase] of accumulateEffectPhases(next.show, next.levels, {}, time)) {
    const correction = (before.get(key) ?? phase) - phase;
    if (Math.abs(correction) > leastOffset) corrections[key] = correction;
  }
  return corrections;
}
