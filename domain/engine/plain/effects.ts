import { createRecord } from '../../core/maps';
import { clampPercent } from '../../core/numbers';
import { shakenGobo, shakesGobos } from '../../effects/gobo-shake';
import { continuousEffectPhase, effectPhaseKey } from '../../effects/phases';
import { renderEffectInstance } from '../../effects/render';
import {
  dimsCells,
  effectAttributes,
  effectColourForTarget,
  effectValueToPercent,
  percentToEffectValue,
  resolveEffectTargets,
} from '../../effects/targets';
import { isColourMixKey, virtualDimmerAttribute } from '../../fixtures/attributes';
import { isWheel } from '../../fixtures/wheels';
import type { EffectTarget } from '../../records/effects';
import type { Attribute } from '../../records/fixture-types';
import type { ValueMap } from '../../records/light';
import type { RuntimeLevels } from '../../records/playback';
import type { Show } from '../../records/show';
import { showIndex, type Target } from '../../show/show-index';
import { endsWithLook, isLight, travels, unseen } from '../attributes';
import { type DrivenAttribute, drivenAttributes, isTakenOver } from '../effect-outputs';
import { type EffectRun, type EffectShare, effectBlend, effectKind, scaleEffect } from '../gather/effect-runs';
import { masterFactor } from '../masters';
import { resolvePaletteValue } from '../palette-values';
import type { EngineContribution, EngineOptions } from '../records';
import { trackCueListValues } from '../tracking';
import { valueWithout } from './contributions';
import { mergeColourContribution, mergeIntensityContribution } from './merge';
import { type Picture, setNestedValue } from './values';

export interface EffectStage {
  show: Show;
  picture: Picture;
  /** What the layers alone give. */
  merged: Picture;
  /** The same with what is held, and home: what movements go around. */
  still: Picture;
  runtimeLevels: RuntimeLevels;
  /** Seconds. */
  time: number;
  options: EngineOptions;
}

type Run = EffectRun<ValueMap>;

/** Lays one effect over the picture. */
export function applyEffect(stage: EffectStage, run: Run): void {
  const targets = resolveEffectTargets(stage.show, run.effect).flatMap(
    (targetId) => showIndex(stage.show).target(targetId) ?? [],
  );
  const outputs = renderTargets(stage, run, targets);
  for (const target of targets) {
    const output = effectColourForTarget(stage.show, target.id, outputs.get(target.id) ?? {});
    for (const [key, value] of Object.entries(output)) writeOutput(stage, run, target, key, value);
  }
}

function renderTargets(stage: EffectStage, run: Run, targets: Target[]): Map<string, Record<string, number>> {
  const { show, runtimeLevels, time, options } = stage;
  const { effect } = run;
  const { isPosition, isScaled } = effectKind(effect);
  const effectTargets = describeTargets(stage, run, targets, isPosition);
  const renders = new Map<string, ReturnType<typeof renderEffectInstance>>();
  const outputs = new Map<string, Record<string, number>>();
  for (const { id } of targets) {
    const speedScale = masterFactor(show, runtimeLevels, id, 'speed');
    const sizeScale = isScaled ? masterFactor(show, runtimeLevels, id, 'size') : 1;
    const requested = options.effectSpeedPhaseOffsets?.[effectPhaseKey(effect, id)] ?? 0;
    const phaseOffset = continuousEffectPhase(effect, id, speedScale, requested, time, options.effectSpeedPhaseState);
    const sharedBy = `${speedScale}:${sizeScale}:${phaseOffset}`;
    let render = renders.get(sharedBy);
    if (!render) {
      const scaled = scaleEffect(effect, speedScale, sizeScale);
      render = renderEffectInstance(scaled, effectTargets, effect.pausedAt ?? time, { phaseOffset });
      renders.set(sharedBy, render);
    }
    const output = render.get(id);
    if (output) outputs.set(id, output);
  }
  return outputs;
}

function describeTargets(stage: EffectStage, run: Run, targets: Target[], isPosition: boolean): EffectTarget[] {
  const { values } = stage.picture;
  const fixtures = new Map<string, number>();
  for (const { fixture } of targets) if (!fixtures.has(fixture.id)) fixtures.set(fixture.id, fixtures.size);
  return targets.map((target, index) => {
    const { id, fixture, personality } = target;
    const attributes = createRecord<number>();
    for (const { key, homeValue } of effectAttributes(stage.show, id)) {
      const home = target.unit.definitions.get(key)?.homeValue ?? homeValue;
      attributes[key] = percentToEffectValue(key, values[id]?.[key] ?? values[fixture.id]?.[key] ?? home);
    }
    return {
      id,
      index,
      profile: personality.id,
      attributes,
      fixtureIndex: fixtures.get(fixture.id) ?? 0,
      fixtureCount: fixtures.size,
      emitterIndex: index,
      emitterCount: targets.length,
      baseOverrides: isPosition ? positionBases(stage, run, target, attributes) : undefined,
    };
  });
}

/** A movement goes around the look under all movements. The programmer's joins the others. */
function positionBases(
  { show, still }: EffectStage,
  run: Run,
  { id, fixture }: Target,
  attributes: Record<string, number>,
): Record<string, number> {
  const bases = createRecord<number>();
  for (const key of ['pan', 'tilt']) {
    if (run.programmer) {
      if (attributes[key] !== undefined) bases[key] = attributes[key];
      continue;
    }
    const isGiven = still.sources[id]?.[key] ?? still.sources[fixture.id]?.[key];
    const centre = still.values[id]?.[key] ?? still.values[fixture.id]?.[key];
    if (!isGiven || centre === undefined) continue;
    const holder = run.baseValues?.[id]?.[key] ? id : fixture.id;
    const stored = run.faderMode === 'fade-to-fader' ? run.baseValues?.[holder]?.[key] : undefined;
    bases[key] = percentToEffectValue(key, stored ? resolvePaletteValue(show, holder, key, stored) : centre);
  }
  return bases;
}

function writeOutput(stage: EffectStage, run: Run, from: Target, key: string, value: number): void {
  const percent = clampPercent(effectValueToPercent(key, value));
  for (const driven of drivenAttributes(stage.show, from, key, dimsCells(run.effect))) {
    writeAttribute(stage, run, driven, driven.opens ? 100 : percent);
  }
}

/** How much of an effect is there of an attribute with each look of its list, 0..1. */
export function sharesOf({ shares }: Run, driven: DrivenAttribute): number[] {
  return (shares ?? [{ level: 1 }]).map(({ level, tracked }: EffectShare) => {
    if (!tracked) return level;
    const values = trackCueListValues(tracked.cueList, tracked.stepIndex);
    return isTakenOver(values, tracked.originStepIndex, driven) ? 0 : level;
  });
}

/** The colour out of which the first effect comes: on a lamp without a dimmer, a dimmer value alone is white. */
function shownBelow({ picture, merged }: EffectStage, target: Target, attribute: Attribute): number {
  const { id, fixture, unit } = target;
  const { key } = attribute;
  const isGiven = merged.sources[id]?.[key] ?? merged.sources[fixture.id]?.[key];
  const isKept = unit.isBehindDimmer && picture.sources[id]?.[key];
  if (unit.needsVirtualDimmer && !isGiven && !isKept) return valueWithout(merged.sources, target, attribute);
  return picture.values[id]?.[key] ?? picture.values[fixture.id]?.[key] ?? attribute.homeValue;
}

function writeAttribute(stage: EffectStage, run: Run, driven: DrivenAttribute, drawn: number): void {
  const { target, attribute } = driven;
  const { show, picture, time, runtimeLevels } = stage;
  const { id, fixture, unit } = target;
  const { key, group } = attribute;
  const { effect, programmer, faderMode } = run;
  if (run.falling && !isLight(target, attribute) && !endsWithLook(attribute)) return;
  // What has no way from one value to another goes over at once, and heads are led.
  const isColourMix = isColourMixKey(key);
  const fades = group === 'intensity' || isColourMix || (unit.attributes.includes(attribute) && travels(attribute));
  const isLed = key === 'pan' || key === 'tilt';
  const shares = sharesOf(run, driven);
  if ((isLed || !fades) && (run.leaves || shares.at(-1) === 0)) return;
  const arrived = shares.reduce((sum, share) => sum + share, 0);
  if (arrived === 0) return;
  if (group !== 'intensity' && !(programmer && effect.pausedAt === undefined)) {
    const source = picture.sources[id]?.[key] ?? picture.sources[fixture.id]?.[key];
    if (source?.source === 'Programmer (locate)') return;
  }
  // Colours behind a dimmer are open, however low that is, until an effect takes of their light.
  const isCover = unit.isBehindDimmer && attribute === virtualDimmerAttribute;
  const shownBefore = picture.values[id]?.[key] ?? (isCover ? 100 : picture.values[fixture.id]?.[key]);
  const current = shownBefore ?? attribute.homeValue;
  const speed = () => masterFactor(show, runtimeLevels, id, 'speed');
  const shaken = shakesGobos(effect) ? shakenGobo(attribute, current, effect, speed()) : undefined;
  const value = shaken ?? drawn;
  const blend = effectBlend(effect, time);
  const share = run.level * blend;
  if (group === 'intensity') {
    const left = shownBefore === undefined ? 1 : (picture.leftToColour[id]?.[key] ?? 0);
    setNestedValue(picture.leftToColour, id, key, left * (1 - arrived * blend));
  }
  const fadeFrom = run.fadeFrom?.[id]?.[key] ?? run.fadeFrom?.[fixture.id]?.[key];
  const contribution: EngineContribution = {
    fixtureId: id,
    attribute: key,
    value,
    source: `${run.source}: ${effect.name}`,
    valueSource: programmer ? 'Programmer' : run.source,
    valueGenerator: 'Effect',
    rank: run.rank,
    activatedAt: group === 'intensity' ? run.raisedAt : run.activatedAt,
    raisedAt: run.raisedAt,
    covers: run.covers,
    level: run.level,
    dimmerLevel: run.level * arrived,
    arrived,
    together: run.together,
    isEffect: true,
    look: run.look,
    faderMode,
    colourMode: run.colourMode,
  };
  if (!programmer && group === 'intensity' && !isCover) {
    mergeIntensityContribution(picture, { effectBlend: blend, ...contribution });
    return;
  }
  if (!programmer && isColourMix) {
    const fadesToFader = faderMode === 'fade-to-fader';
    let start = fadesToFader ? fadeFrom : undefined;
    if (arrived < 1 && start !== unseen) {
      const below = shownBelow(stage, target, attribute);
      start = fadesToFader ? below + ((start ?? attribute.homeValue) - below) * arrived : below;
    }
    mergeColourContribution(show, picture, {
      ...contribution,
      fadeFromValue: start,
      level: share,
      dimmerLevel: share,
    });
    return;
  }
  let shown = value;
  if (programmer || isCover) shown = current + (value - current) * share;
  else if (faderMode === 'fade-to-fader') {
    const start = fadeFrom === undefined || fadeFrom === unseen ? current : fadeFrom;
    shown = isWheel(attribute) ? (share > 0 ? value : current) : start + (value - start) * share;
  } else if (!(run.level > 0)) return;
  if (fades && !(isLed && faderMode === 'normal')) shown = current + (shown - current) * arrived;
  const written = picture.written[id]?.[key] ?? 0;
  setNestedValue(picture.written, id, key, written + (1 - written) * share);
  const { source, valueSource, valueGenerator } = contribution;
  setNestedValue(picture.values, id, key, shown);
  setNestedValue(picture.sources, id, key, {
    fixtureId: id,
    attribute: key,
    source,
    valueSource,
    valueGenerator,
    value: shown,
  });
}
