import { shakenGobo } from '../../effects/gobo-shake';
import { unseen } from '../attributes';
import { effectBlend } from '../gather/effect-runs';
import { givesLight } from './arrangement';
import { type EffectPlan, effectPlan } from './effect-plan';
import { renderOutputs } from './effect-renders';
import { type WriteShares, writeShares } from './effect-shares';
import { currentValue, type EffectStage, type PlayedEffect, sourceAt } from './effect-stage';
import { drawWaves, effectWaves } from './effect-waves';
import { covers, fadesToFader, isEffect, type MergeEntry, replaces } from './merge-lists';
import { colour, dimmedAbove, head, intensity, passing, smooth, wheel } from './plan';

/** Lays one effect over the values. All outputs come first, since one target may be a cell of another. */
export function applyEffect(stage: EffectStage, run: PlayedEffect): void {
  const { show, plan, time, options } = stage;
  const { effect, record } = run;
  const targets = effectPlan(show, plan, record);
  const phaseOffsets = stage.phases.update(effect, targets, stage.speedScales, options.effectSpeedPhaseOffsets, time);
  const waves = effectWaves(effect);
  const outputs = waves
    ? drawWaves(stage, run, targets, waves, phaseOffsets)
    : renderOutputs(stage, run, targets, phaseOffsets);
  writeOutputs(stage, run, targets, outputs, writeShares(run, targets, stage.tracker));
}

function writeOutputs(
  stage: EffectStage,
  run: PlayedEffect,
  { writes, targets, fixturePlace }: EffectPlan,
  output: Float64Array,
  shares: WriteShares | undefined,
): void {
  const { plan, value, source, labels, lists, time } = stage;
  const { effect, programmer, level, rank, activatedAt, raisedAt, fadeFrom } = run;
  const isFader = run.faderMode === 'fade-to-fader';
  const blend = effectBlend(effect, time);
  const share = level * blend;
  const label = labels.number(`${run.source}: ${effect.name}`, programmer ? 'Programmer' : run.source, 'Effect');
  const kind =
    isEffect | (run.colourMode === 'replace' ? replaces : 0) | (isFader ? fadesToFader : 0) | (run.covers ? covers : 0);
  const sparesLocated = !programmer || effect.pausedAt !== undefined;
  // One record for all: only its value and start differ from target to target.
  const entry: MergeEntry = {
    value: 0,
    level,
    blend,
    arrived: 1,
    together: run.together ?? 0,
    dimmerLevel: level,
    kind,
    label,
    fadeFrom: 0,
    rank,
    activatedAt,
    raisedAt,
    look: run.look,
  };
  const leaves = run.leaves === true;
  for (let place = 0; place < writes.count; place++) {
    const drawn = output[(writes.lane[place] as number) * targets.length + (writes.target[place] as number)] as number;
    if (Number.isNaN(drawn)) continue;
    const slot = writes.slot[place] as number;
    const fixtureSlot = writes.fixtureSlot[place] as number;
    const flag = plan.flags[slot] as number;
    const isIntensity = (flag & intensity) !== 0;
    const isCover = (flag & dimmedAbove) !== 0;
    const arrived = shares ? (shares.arrived[place] as number) : 1;
    if (arrived === 0) continue;
    // What has no way from one value to another goes over at once, and heads are led.
    const fades = (flag & (intensity | colour | smooth)) !== 0;
    const isLed = (flag & head) !== 0;
    if ((isLed || !fades) && (leaves || shares?.present[place] === 0)) continue;
    if (run.falling && !givesLight(flag) && !(flag & passing)) continue;
    if (!isIntensity && sparesLocated && labels.isLocated(source[slot] || sourceAt(source, fixtureSlot))) continue;
    if (isIntensity) {
      const isSet =
        isCover ||
        !Number.isNaN(value[slot] as number) ||
        (fixtureSlot >= 0 && !Number.isNaN(value[fixtureSlot] as number));
      lists.takeFromColour(slot, isSet, arrived * blend);
    }
    // Colours behind a dimmer are open, however low that is, until an effect takes of their light.
    const isOpen = isCover && Number.isNaN(value[slot] as number);
    const current = isOpen ? 100 : currentValue(stage, slot, fixtureSlot);
    const gobos = writes.wheels?.[place];
    const speed = stage.speedScales?.[fixturePlace[writes.target[place] as number] as number];
    const shaken = gobos && shakenGobo(gobos, current, effect, speed);
    const goal = writes.opens[place] === 1 ? 100 : (shaken ?? drawn);
    if (programmer) {
      value[slot] = current + (goal - current) * share;
      source[slot] = label;
      if (flag & colour) lists.writeOver(slot, share);
      continue;
    }
    const captured = fadeFrom ? capturedValue(fadeFrom, slot, fixtureSlot) : Number.NaN;
    if ((isIntensity && !isCover) || flag & colour) {
      entry.value = goal;
      entry.level = isIntensity ? level : share;
      entry.dimmerLevel = isIntensity ? level * arrived : share;
      entry.arrived = arrived;
      entry.activatedAt = isIntensity ? raisedAt : activatedAt;
      entry.fadeFrom = isFader ? captured : Number.NaN;
      if (!isIntensity && arrived < 1 && entry.fadeFrom !== unseen) {
        const below = stage.below(slot);
        const start = Number.isNaN(captured) ? (plan.start[slot] as number) : captured;
        entry.fadeFrom = isFader ? below + (start - below) * arrived : below;
      }
      lists.add(slot, entry, isIntensity);
      if (isIntensity) lists.mergeIntensity(slot, value, source);
      else lists.mergeColour(slot, value, source, labels);
      continue;
    }
    let shown = goal;
    if (isCover) shown = current + (goal - current) * share;
    else if (isFader) {
      const start = Number.isNaN(captured) || captured === unseen ? current : captured;
      shown = flag & wheel ? (share > 0 ? goal : current) : start + (goal - start) * share;
    } else if (!(level > 0)) continue;
    value[slot] = fades && (isFader || !isLed) ? current + (shown - current) * arrived : shown;
    source[slot] = label;
  }
}

function capturedValue(fadeFrom: Float64Array, slot: number, fixtureSlot: number): number {
  const own = fadeFrom[slot] as number;
  return Number.isNaN(own) && fixtureSlot >= 0 ? (fadeFrom[fixtureSlot] as number) : own;
}
