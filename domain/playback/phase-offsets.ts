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
import type { EffectInstance } from '../records/effects';
import type { RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { baseFixtureId } from '../show/show-index';

type Offsets = Readonly<Record<string, number>>;

/** A state of the desk that decides how fast things run. */
export interface Pace {
  show: Show;
  levels: RuntimeLevels;
}

/** Smaller corrections are rounding. */
const leastOffset = 1e-9;

/** Seconds since 1970 are not exact to the last digit. */
const rounding = 1e-3;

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

interface Phase {
  effect: EffectInstance;
  targetId: string;
  /** In cycles. */
  phase: number;
}

function* runningPhases({ show, levels }: Pace, offsets: Offsets, time: number): Generator<Phase> {
  const moment = { show, programmer: createEmptyProgrammer(), programmerLive: false, runtimeLevels: levels, time };
  for (const { effect } of [...gatherProgrammerEffects(moment), ...gatherPlaybackEffects(moment)]) {
    const elapsed = Math.max(0, (effect.pausedAt ?? time) - effect.startedAt);
    for (const targetId of expandEffectTargets(show, effect)) {
      const rate = effectCycleRate(effect, masterFactor(show, levels, targetId, 'speed'));
      const offset = ownValue(offsets, effectPhaseKey(effect, targetId)) ?? 0;
      yield { effect, targetId, phase: elapsed * rate + offset };
    }
  }
}

/** How many cycles each target of each running effect has run, under the key that the engine uses. */
export function accumulateEffectPhases(now: Pace, offsets: Offsets, time: number): Map<string, number> {
  const phases = [...runningPhases(now, offsets, time)];
  return new Map(phases.map(({ effect, targetId, phase }) => [effectPhaseKey(effect, targetId), phase]));
}

/** Where the engine has a target of an effect, by its key: speed masters, too, have brought it there. */
type Shown = (effect: EffectInstance, key: string) => number | undefined;

/** For the change from one pace to the next. */
export function effectSpeedOffsets(
  now: Pace,
  next: Pace,
  offsets: Offsets,
  time: number,
  shown: Shown = () => undefined,
): Record<string, number> {
  const before = accumulateEffectPhases(now, offsets, time);
  const earlier = new Map(now.show.effects.map((effect) => [effect.id, effect]));
  const corrections = createRecord<number>();
  for (const { effect, targetId, phase } of runningPhases(next, {}, time)) {
    const key = effectPhaseKey(effect, targetId);
    const old = earlier.get(effect.id);
    const goesOn = old && isSameRun(old, effect, time);
    const from = before.get(key) ?? (goesOn ? phaseToJoin(now.show, old, targetId, before, shown) : undefined);
    const correction = (from ?? phase) - phase;
    if (Math.abs(correction) > leastOffset) corrections[key] = correction;
  }
  return corrections;
}

/** Not started afresh, but at most played again after a pause: then it has come by now to where it had stopped. */
function isSameRun(old: EffectInstance, effect: EffectInstance, time: number): boolean {
  if (old.startedAt === effect.startedAt) return true;
  return old.pausedAt !== undefined && effect.startedAt + old.pausedAt - old.startedAt < time + rounding;
}

/** Where a target of this effect stood; a new one goes along with the others. */
function phaseToJoin(
  show: Show,
  effect: EffectInstance,
  targetId: string,
  before: ReadonlyMap<string, number>,
  shown: Shown,
): number | undefined {
  const [first] = expandEffectTargets(show, effect);
  for (const id of [targetId, baseFixtureId(targetId), first]) {
    const key = id === undefined ? '' : effectPhaseKey(effect, id);
    const phase = shown(effect, key) ?? before.get(key);
    if (phase !== undefined) return phase;
  }
  return undefined;
}
