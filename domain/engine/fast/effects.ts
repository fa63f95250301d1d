import { createRecord } from '../../core/maps';
import { effectDefinitionById } from '../../effects/library';
import type { EffectInstance, EffectOutput, EffectTarget } from '../../effects/records';
import { renderEffectInstance } from '../../effects/render';
import { effectValueToPercent, percentToEffectValue } from '../../effects/targets';
import type { Show } from '../../show/records';
import { cueValue } from '../cue-columns';
import { type EffectRun, effectBlend } from '../gather/effect-runs';
import { resolvePaletteValue } from '../palette-values';
import type { EngineOptions } from '../records';
import type { Target } from '../show-index';
import { givesLight } from './arrangement';
import { type EffectPlan, effectPlan } from './effect-plan';
import { effectRange, effectWaves, targetLags, type Wave, waveCycles, waveValue } from './effect-waves';
import type { LabelTable } from './labels';
import { fadesToFader, limit, type MergeEntry, type MergeLists, replaces } from './merge-lists';
import type { EffectPhases } from './phases';
import { colour, gobo, intensity, type Plan } from './plan';

export interface EffectStage {
  show: Show;
  plan: Plan;
  /** Seconds. */
  time: number;
  options: EngineOptions;
  value: Float64Array;
  source: Int32Array;
  labels: LabelTable;
  lists: MergeLists;
  phases: EffectPhases;
  /** What speed and size masters make of each fixture; absent when there are none. */
  speedScales?: Float64Array;
  sizeScales?: Float64Array;
}

type Run = EffectRun<Float64Array>;

/** Lays one effect over the values. All outputs come first, since one target may be a cell of another. */
export function applyEffect(stage: EffectStage, run: Run): void {
  const { show, plan, time, options } = stage;
  const { effect, record } = run;
  const targets = effectPlan(show, plan, record);
  const phaseOffsets = stage.phases.update(effect, targets, stage.speedScales, options.effectSpeedPhaseOffsets, time);
  const waves = effectWaves(effect);
  const outputs = waves
    ? drawWaves(stage, run, targets, waves, phaseOffsets)
    : renderOutputs(stage, run, targets, phaseOffsets);
  writeOutputs(stage, run, targets, outputs);
}

/** The values of all lanes, one after the other, in percent; NaN for what the effect does not drive now. */
let outputs = new Float64Array(1024);

function roomForOutputs({ lanes, targets }: Pick<EffectPlan, 'lanes' | 'targets'>): Float64Array {
  const needed = targets.length * lanes.length;
  if (outputs.length < needed) outputs = new Float64Array(needed * 2);
  return outputs;
}

/** Swings attributes around their base, in columns. */
function drawWaves(
  stage: EffectStage,
  run: Run,
  { lanes, targets, fixturePlace }: EffectPlan,
  waves: ReadonlyMap<string, Wave>,
  phaseOffsets: Float64Array,
): Float64Array {
  const { effect } = run;
  const { speedScales, time } = stage;
  const { parameters } = effect;
  const output = roomForOutputs({ lanes, targets });
  const count = targets.length;
  const lags = targetLags(effect, count);
  const at = effect.pausedAt ?? time;
  const phase = parameters.phase / 360;
  const { isPosition, isScaled } = effectKind(effect);
  const sizeScales = isScaled ? stage.sizeScales : undefined;
  let lastSpeed = Number.NaN;
  let cycles = 0;
  for (const [lane, { key, own, fixture }] of lanes.entries()) {
    const wave = waves.get(key) as Wave;
    const { lowest, middle } = effectRange(key);
    const fixedBase = parameters.baseValues[key];
    for (let target = 0; target < count; target++) {
      const place = fixturePlace[target] as number;
      const speed = speedScales ? (speedScales[place] as number) : 1;
      if (speed !== lastSpeed) {
        lastSpeed = speed;
        cycles = waveCycles(effect, speed, at);
      }
      const position = cycles + (phaseOffsets[target] as number) + phase - (lags[target] as number);
      const ownSlot = own[target] as number;
      const fixtureSlot = fixture[target] as number;
      const current = percentToEffectValue(key, currentValue(stage, ownSlot, fixtureSlot));
      let base = isPosition
        ? positionBase(stage, run, targets, target, key, ownSlot, fixtureSlot, current)
        : Number.NaN;
      if (Number.isNaN(base)) base = fixedBase ?? (Number.isNaN(current) ? middle : current);
      const size = sizeScales ? parameters.size * (sizeScales[place] as number) : parameters.size;
      const value = waveValue(wave, position, base, size, parameters.offset);
      output[lane * count + target] = limit(effectValueToPercent(key, Math.min(1, Math.max(lowest, value))));
    }
  }
  return output;
}

/** Size masters scale position and beam effects. */
function effectKind({ definitionId }: EffectInstance): { isPosition: boolean; isScaled: boolean } {
  const category = effectDefinitionById(definitionId)?.category;
  return { isPosition: category === 'position', isScaled: category === 'position' || category === 'beam' };
}

function renderOutputs(stage: EffectStage, run: Run, targets: EffectPlan, phaseOffsets: Float64Array): Float64Array {
  const { lanes, filtersOnly } = targets;
  const count = targets.targets.length;
  const outputs = roomForOutputs(targets);
  const renders = new Renders(stage, run, targets);
  for (let target = 0; target < count; target++) {
    const output = renders.outputOf(target, phaseOffsets[target] as number);
    for (let lane = 0; lane < lanes.length; lane++) {
      const { key } = lanes[lane] as EffectPlan['lanes'][number];
      const value = filtersOnly[target] ? filterValue(key, output) : output?.[key];
      outputs[lane * count + target] = value === undefined ? Number.NaN : limit(effectValueToPercent(key, value));
    }
  }
  return outputs;
}

const standsFor = new Map([
  ['cyan', 'red'],
  ['magenta', 'green'],
  ['yellow', 'blue'],
]);

/** Fixtures that only filter take each colour as the filter that lets it through. */
function filterValue(key: string, output: Record<string, number> | undefined): number | undefined {
  const emitter = output?.[standsFor.get(key) ?? ''];
  return emitter === undefined ? output?.[key] : 1 - Math.min(1, Math.max(0, emitter));
}

/** Targets of equal speed, size and phase share one render. */
class Renders {
  private readonly rendered = new Map<string, EffectOutput>();
  private readonly targets: EffectTarget[];
  private readonly isScaled: boolean;
  private last?: { speed: number; size: number; offset: number; output: EffectOutput };

  constructor(
    private readonly stage: EffectStage,
    private readonly run: Run,
    private readonly effectPlan: EffectPlan,
  ) {
    const { isPosition, isScaled } = effectKind(run.effect);
    this.isScaled = isScaled;
    this.targets = describeTargets(stage, run, effectPlan, isPosition);
  }

  outputOf(target: number, phaseOffset: number): Record<string, number> | undefined {
    const { speedScales, sizeScales, time } = this.stage;
    const { effect } = this.run;
    const fixture = this.effectPlan.fixturePlace[target] as number;
    const speed = speedScales ? (speedScales[fixture] as number) : 1;
    const size = this.isScaled && sizeScales ? (sizeScales[fixture] as number) : 1;
    const { last } = this;
    const id = this.targets[target]?.id ?? '';
    if (last && last.speed === speed && last.size === size && last.offset === phaseOffset) return last.output.get(id);
    const sharedBy = `${speed}:${size}:${phaseOffset}`;
    let output = this.rendered.get(sharedBy);
    if (!output) {
      const at = effect.pausedAt ?? time;
      output = renderEffectInstance(scaleEffect(effect, speed, size), this.targets, at, { phaseOffset });
      this.rendered.set(sharedBy, output);
    }
    this.last = { speed, size, offset: phaseOffset, output };
    return output.get(id);
  }
}

/** A paused effect is drawn like a running one, at the time of its pause. */
export function scaleEffect(effect: EffectInstance, speedScale: number, sizeScale: number): EffectInstance {
  const { speed, size } = effect.parameters;
  return {
    ...effect,
    enabled: true,
    parameters: { ...effect.parameters, speed: speed * speedScale, size: size * sizeScale },
  };
}

const described = new WeakMap<EffectPlan, EffectTarget[]>();

/** The same records for every frame, with the present values of the attributes that the effect drives. */
function describeTargets(stage: EffectStage, run: Run, effectPlan: EffectPlan, isPosition: boolean): EffectTarget[] {
  let targets = described.get(effectPlan);
  if (!targets) {
    targets = makeTargets(effectPlan);
    described.set(effectPlan, targets);
  }
  for (const lane of effectPlan.lanes) {
    const movesAroundLook = isPosition && (lane.key === 'pan' || lane.key === 'tilt');
    for (const [place, target] of targets.entries()) {
      const own = lane.own[place] as number;
      const fixture = lane.fixture[place] as number;
      const value = percentToEffectValue(lane.key, currentValue(stage, own, fixture));
      setOrDelete(target.attributes, lane.key, value);
      if (movesAroundLook && target.baseOverrides) {
        const base = positionBase(stage, run, effectPlan.targets, place, lane.key, own, fixture, value);
        setOrDelete(target.baseOverrides, lane.key, base);
      }
    }
  }
  return targets;
}

function setOrDelete(record: Record<string, number>, key: string, value: number): void {
  if (Number.isNaN(value)) delete record[key];
  else record[key] = value;
}

function makeTargets({ targets }: EffectPlan): EffectTarget[] {
  const fixtures = new Map<string, number>();
  for (const { fixture } of targets) if (!fixtures.has(fixture.id)) fixtures.set(fixture.id, fixtures.size);
  return targets.map(({ id, fixture, personality }, index) => ({
    id,
    index,
    profile: personality.id,
    attributes: createRecord(),
    fixtureIndex: fixtures.get(fixture.id) ?? 0,
    fixtureCount: fixtures.size,
    emitterIndex: index,
    emitterCount: targets.length,
    baseOverrides: createRecord(),
  }));
}

/** The target's value, or its fixture's, or home; NaN for an attribute that neither has. */
function currentValue({ plan, value }: EffectStage, own: number, fixture: number): number {
  const first = own < 0 ? Number.NaN : (value[own] as number);
  if (!Number.isNaN(first)) return first;
  const second = fixture < 0 ? Number.NaN : (value[fixture] as number);
  if (!Number.isNaN(second)) return second;
  return own >= 0 || fixture >= 0 ? (plan.start[own >= 0 ? own : fixture] as number) : Number.NaN;
}

/** A movement goes around the look under it, unless that is itself a movement: then NaN. */
function positionBase(
  { show, source, labels }: EffectStage,
  run: Run,
  targets: EffectPlan['targets'],
  place: number,
  key: string,
  own: number,
  fixture: number,
  current: number,
): number {
  if (!run.programmer && !labels.isBase(sourceAt(source, own) || sourceAt(source, fixture))) return Number.NaN;
  if (run.faderMode === 'fade-to-fader' && run.baseValues) {
    const { id, fixture: holder } = targets[place] as Target;
    const stored = cueValue(run.baseValues, id, key) ?? cueValue(run.baseValues, holder.id, key);
    if (stored) return percentToEffectValue(key, resolvePaletteValue(show, id, key, stored));
  }
  return current;
}

function sourceAt(source: Int32Array, slot: number): number {
  return slot < 0 ? 0 : (source[slot] as number);
}

function writeOutputs(stage: EffectStage, run: Run, { writes, targets }: EffectPlan, output: Float64Array): void {
  const { plan, value, source, labels, lists, time } = stage;
  const { effect, programmer, level, rank, activatedAt, fadeFrom } = run;
  const isFader = run.faderMode === 'fade-to-fader';
  const blend = effectBlend(effect, time);
  const share = level * blend;
  const label = labels.number(`${run.source}: ${effect.name}`, programmer ? 'Programmer' : run.source, 'Effect');
  const kind = (run.colourMode === 'replace' ? replaces : 0) | (isFader ? fadesToFader : 0);
  const sparesLocated = !programmer || effect.pausedAt !== undefined;
  // One record for all: only its value and start differ from target to target.
  const entry: MergeEntry = { value: 0, level, blend, dimmerLevel: level, kind, label, fadeFrom: 0, rank, activatedAt };
  for (let place = 0; place < writes.count; place++) {
    const goal = output[(writes.lane[place] as number) * targets.length + (writes.target[place] as number)] as number;
    if (Number.isNaN(goal)) continue;
    const slot = writes.slot[place] as number;
    const fixtureSlot = writes.fixtureSlot[place] as number;
    const flag = plan.flags[slot] as number;
    const isIntensity = (flag & intensity) !== 0;
    if (run.falling && !givesLight(flag)) continue;
    if (!isIntensity && sparesLocated && labels.isLocated(source[slot] || sourceAt(source, fixtureSlot))) continue;
    const shown = value[slot] as number;
    const current = Number.isNaN(shown) ? (plan.start[slot] as number) : shown;
    if (programmer) {
      value[slot] = current + (goal - current) * share;
      source[slot] = label;
      continue;
    }
    const captured = fadeFrom ? capturedValue(fadeFrom, slot, fixtureSlot) : Number.NaN;
    if (isIntensity || flag & colour) {
      entry.value = goal;
      entry.fadeFrom = isFader ? captured : Number.NaN;
      entry.level = isIntensity ? level : share;
      entry.dimmerLevel = entry.level;
      lists.add(slot, entry, isIntensity);
      if (isIntensity) lists.mergeIntensity(slot, value, source);
      else lists.mergeColour(slot, value, source, labels);
      continue;
    }
    if (isFader) {
      const start = Number.isNaN(captured) ? current : captured;
      value[slot] = flag & gobo ? (share > 0 ? goal : current) : start + (goal - start) * share;
    } else if (level > 0) value[slot] = goal;
    else continue;
    source[slot] = label;
  }
}

function capturedValue(fadeFrom: Float64Array, slot: number, fixtureSlot: number): number {
  const own = fadeFrom[slot] as number;
  return Number.isNaN(own) && fixtureSlot >= 0 ? (fadeFrom[fixtureSlot] as number) : own;
}
