import { memoised } from '../../core/identity';
import { createRecord } from '../../core/maps';
import { renderEffectInstance } from '../../effects/render';
import { effectValueToPercent, percentToEffectValue } from '../../effects/targets';
import type { EffectOutput, EffectTarget } from '../../records/effects';
import { effectKind, scaleEffect } from '../gather/effect-runs';
import type { EffectPlan } from './effect-plan';
import { currentValue, type EffectStage, type PlayedEffect, positionBase, roomForOutputs } from './effect-stage';
import { limit } from './merge-lists';

/** Has the effect library draw the effect, target by target. */
export function renderOutputs(
  stage: EffectStage,
  run: PlayedEffect,
  targets: EffectPlan,
  phaseOffsets: Float64Array,
): Float64Array {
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
    private readonly run: PlayedEffect,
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

/** The same records for every frame, with the present values of the attributes that the effect drives. */
function describeTargets(
  stage: EffectStage,
  run: PlayedEffect,
  effectPlan: EffectPlan,
  isPosition: boolean,
): EffectTarget[] {
  const targets = targetsOf(effectPlan);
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

const targetsOf = memoised(({ targets }: EffectPlan): EffectTarget[] => {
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
});
