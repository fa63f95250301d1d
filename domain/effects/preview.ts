// An effect as the operator sees it while it runs: the curve of one cycle, where each target stands on it, and what the
// targets do at this moment. It is worked out on a few targets and changes nothing.

import { clampNumber } from '../core/numbers';
import type { EffectControl, EffectDefinition, EffectInstance, EffectTarget } from '../records/effects';
import type { EffectPhase } from '../records/light';
import type { Show } from '../records/show';
import { baseFixtureId } from '../show/show-index';
import { cachedCustomEffect } from './custom-effect';
import { effectFixturePhase } from './distribution';
import { colourTrack } from './keyframes';
import { effectDrivenAttributes } from './library';
import { effectParametersWithoutPositionBase } from './parameters';
import { effectCycleRate, effectPhaseKey } from './phases';
import { renderEffectInstance } from './render';
import { effectRunDuration } from './run';
import { cycleFraction, rotatingAttributes } from './shaping';
import { resolveEffectTargets } from './targets';

const mostTargets = 24;
const waveSteps = 120;

/** What the engine said last. */
export interface EnginePhases {
  phases: ReadonlyMap<string, EffectPhase>;
  /** Seconds: the moment for which they hold. */
  time: number;
}

/** The attributes that have a curve: the first three, of a custom effect the first six. */
export function previewAttributes(effect: EffectInstance, definition: EffectDefinition): string[] {
  const driven = effectDrivenAttributes(definition, effect.parameters).flatMap((attribute) =>
    attribute === colourTrack ? ['red', 'green', 'blue'] : attribute,
  );
  return [...new Set(driven)].slice(0, definition.id === 'custom' ? 6 : 3);
}

/** The first targets of the effect. One without any shows what it would do to a single one. */
export function previewTargets(show: Show, effect: EffectInstance, attributes: readonly string[]): EffectTarget[] {
  const ids = resolveEffectTargets(show, effect).slice(0, mostTargets);
  return describeTargets(ids.length > 0 ? ids : ['preview-1'], effect, attributes);
}

export function describeTargets(
  ids: readonly string[],
  effect: EffectInstance,
  attributes: readonly string[],
): EffectTarget[] {
  const { baseValues } = effectParametersWithoutPositionBase(effect);
  const fixtures = [...new Set(ids.map(baseFixtureId))];
  const values = attributes.map((key) => [key, baseValues[key] ?? (rotatingAttributes.has(key) ? 0 : 0.5)]);
  return ids.map((id, index) => ({
    id,
    index,
    profile: 'effect-preview',
    attributes: Object.fromEntries(values),
    fixtureIndex: fixtures.indexOf(baseFixtureId(id)),
    fixtureCount: fixtures.length,
    emitterIndex: index,
    emitterCount: ids.length,
  }));
}

/** An effect value as a part of the picture's height. */
function shownValue(key: string, value: number | undefined): number {
  return clampNumber(rotatingAttributes.has(key) && value !== undefined ? (value + 1) / 2 : value, 0, 1);
}

/** For each attribute its values over one cycle or several, from 0 to 1 and both ends included. */
export function previewWaves(effect: EffectInstance, attributes: readonly string[], cycles = 1): number[][] {
  const { pausedAt: _pausedAt, ...running } = effect;
  const probe: EffectInstance = {
    ...running,
    parameters: { ...effectParametersWithoutPositionBase(effect), speed: 1 },
    syncMode: 'free',
    bpm: 60,
    runMode: 'infinite',
    startedAt: 0,
    enabled: true,
  };
  const targets = describeTargets(['wave'], effect, attributes);
  const span = effect.definitionId === 'custom' ? cachedCustomEffect(effect.parameters.customEffect).duration : 1;
  const samples = Array.from({ length: waveSteps + 1 }, (_, step) =>
    renderEffectInstance(probe, targets, (step / waveSteps) * span * cycles).get('wave'),
  );
  return attributes.map((key) => samples.map((values) => shownValue(key, values?.[key])));
}

/** What spreads an effect over its targets. */
const phaseControls: readonly EffectControl[] = ['phase', 'spread', 'groupSize', 'blocks', 'wings'];

export const isPhaser = (definition: EffectDefinition): boolean =>
  definition.id !== 'custom' && phaseControls.some((control) => definition.controls.includes(control));

interface PhaseMark {
  /** 0..1 of the cycle. */
  phase: number;
  /** The targets that stand there, counted from 0. */
  targets: number[];
  /** On the first curve, 0..1. */
  level: number;
}

/** Where the targets stand in the cycle when it begins. */
export function phaseMarks(effect: EffectInstance, count: number, wave: readonly number[] | undefined): PhaseMark[] {
  const marks = new Map<number, PhaseMark>();
  for (let index = 0; index < count; index++) {
    const phase = cycleFraction(effectFixturePhase(index, count, effect.parameters));
    const place = Math.round(phase * 1000);
    const mark = marks.get(place) ?? { phase, targets: [], level: wave?.[Math.round(phase * waveSteps)] ?? 0.5 };
    mark.targets.push(index);
    marks.set(place, mark);
  }
  return [...marks.values()].sort((a, b) => a.phase - b.phase);
}

/** The slots in which neighbours move together; the controls that the effect lacks don't count. */
export function previewSlots({ parameters }: EffectInstance, { controls }: EffectDefinition) {
  const read = (key: 'blocks' | 'groupSize' | 'wings') => (controls.includes(key) ? Math.round(parameters[key]) : 0);
  return {
    block: Math.max(1, read('blocks')),
    group: Math.max(0, read('groupSize')),
    wings: Math.max(1, read('wings')),
  };
}

/** Which of the groups that are told apart by colour a target is in. */
export function previewGroup(index: number, count: number, slots: ReturnType<typeof previewSlots>): number {
  const block = Math.floor(index / slots.block);
  if (slots.group > 0) return Math.floor(block / slots.group);
  return slots.wings > 1 ? Math.floor(index / Math.max(1, Math.ceil(count / slots.wings))) : block;
}

export interface PreviewMoment {
  /** Of the playhead: 0..1 of the cycle, or of the whole of a finite run. */
  place: number;
  /** For each target the values of the attributes, 0..1. */
  levels: number[][];
}

/**
 * What the targets do at this time (seconds). They go on from the engine's own phases, which know of speed masters and of
 * changes of speed on the way.
 */
export function previewMoment(
  effect: EffectInstance,
  definition: EffectDefinition,
  targets: readonly EffectTarget[],
  attributes: readonly string[],
  time: number,
  engine: EnginePhases,
): PreviewMoment {
  const elapsedAt = (moment: number) => Math.max(0, (effect.pausedAt ?? moment) - effect.startedAt);
  /** Cycles beside those that the effect has run at its present speed. */
  const offsetOf = (target: EffectTarget | undefined) => {
    const known = target && engine.phases.get(effectPhaseKey(effect, target.id));
    if (!known) return undefined;
    const run = Math.min(elapsedAt(time), elapsedAt(engine.time)) * effectCycleRate(effect, known.speedScale);
    return { speedScale: known.speedScale, phaseOffset: known.phase - run };
  };
  const reference = offsetOf(targets[0]) ?? { speedScale: 1, phaseOffset: 0 };

  const parameters = effectParametersWithoutPositionBase(effect);
  const renders = new Map<string, ReturnType<typeof renderEffectInstance>>();
  const levels = targets.map((target) => {
    const { speedScale, phaseOffset } = offsetOf(target) ?? reference;
    const key = `${speedScale}:${phaseOffset}`;
    let render = renders.get(key);
    if (!render) {
      const scaled = { ...parameters, speed: parameters.speed * speedScale };
      const running = { ...effect, enabled: true, parameters: scaled };
      render = renderEffectInstance(running, targets, effect.pausedAt ?? time, { phaseOffset });
      renders.set(key, render);
    }
    const values = render.get(target.id);
    return attributes.map((attribute) => shownValue(attribute, values?.[attribute]));
  });

  const elapsed = elapsedAt(time);
  if (effect.runMode !== 'infinite') {
    const duration = Math.max(0.001, effectRunDuration(effect, targets.length));
    return { place: clampNumber(elapsed / duration, 0, 1), levels };
  }
  const start = definition.controls.includes('phase') ? effect.parameters.phase / 360 : 0;
  const phase = elapsed * effectCycleRate(effect, reference.speedScale) + reference.phaseOffset;
  return { place: cycleFraction(phase + start), levels };
}
