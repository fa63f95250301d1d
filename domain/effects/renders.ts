// How the built-in effects paint a cycle over their targets. These come in the order in which the cycle passes them;
// the place of a target in that order decides how far it lags.

import { clampNumber } from '../core/numbers';
import type {
  EffectColour,
  EffectDefinition,
  EffectOutput,
  EffectParameters,
  EffectRenderContext,
  EffectTarget,
} from '../records/effects';
import { effectCyclePosition, effectFixtureSlot, effectSlotKey } from './distribution';
import {
  applyEffectSize,
  bipolarWaveform,
  bouncePosition,
  colourParameter,
  effectBaseValue,
  effectColourPalette,
  hashUnit,
  hueToRgb,
  pulseShape,
  type Waveform,
  waveformValue,
} from './shaping';
import { effectCycles } from './tempo';

/** What an effect reads for one target. */
interface Place {
  target: EffectTarget;
  index: number;
  count: number;
  parameters: EffectParameters;
  context: EffectRenderContext;
  /** Cycles run so far, the same for all targets. */
  cycles: number;
  /** Cycles of this target: its phase and its share of the spread included. */
  position: number;
}

type Values = Record<string, number>;

/** A render that works out each target by itself. */
function forEachTarget(values: (place: Place) => Values): EffectDefinition['render'] {
  return (targets, parameters, context): EffectOutput => {
    const count = targets.length;
    const cycles = renderCycles(parameters, context);
    const output: EffectOutput = new Map();
    for (const [index, target] of targets.entries()) {
      const position = effectCyclePosition(cycles, index, count, parameters);
      output.set(target.id, values({ target, index, count, parameters, context, cycles, position }));
    }
    return output;
  };
}

function renderCycles(parameters: EffectParameters, context: EffectRenderContext): number {
  return effectCycles(context.time, parameters.speed, context.bpm, context.syncMode) + context.phaseOffset;
}

const unit = (value: number) => clampNumber(value, 0, 1);
const bipolar = (value: number) => clampNumber(value, -1, 1);

/** The attribute swings around its base and stays within its range. */
const waveAroundBase = (attribute: string, shape: Waveform) =>
  forEachTarget(({ target, parameters, position }) => {
    const base = effectBaseValue(target, parameters, attribute, 0.5);
    const wave = applyEffectSize(base, waveformValue(shape, position), parameters.size);
    return { [attribute]: unit(wave + parameters.offset) };
  });

/** Where a swing (-1..1) of the given size takes the attribute. */
function swing({ target, parameters }: Place, attribute: string, amount: number, size = parameters.size): number {
  return bipolar(effectBaseValue(target, parameters, attribute, 0) + amount * size + parameters.offset);
}

const sweep = (attribute: string) =>
  forEachTarget((place) => ({ [attribute]: swing(place, attribute, bipolarWaveform('sine', place.position)) }));

/** Pan and tilt around a circle. */
function circle(place: Place, size?: number): Values {
  return {
    pan: swing(place, 'pan', bipolarWaveform('sine', place.position), size),
    tilt: swing(place, 'tilt', bipolarWaveform('cosine', place.position), size),
  };
}

/** The radius grows along the slots. */
function spiral(place: Place): Values {
  const slot = effectFixtureSlot(place.index, place.count, place.parameters);
  const radius = slot.total <= 1 ? 1 : (slot.index + 1) / slot.total;
  return circle(place, place.parameters.size * radius);
}

/** Stands still: the slots are spread over the width. */
function fan(place: Place): Values {
  const slot = effectFixtureSlot(place.index, place.count, place.parameters);
  const amount = slot.total <= 1 ? 0 : (slot.index / (slot.total - 1)) * 2 - 1;
  return { pan: swing(place, 'pan', amount) };
}

function waterfall(place: Place): Values {
  const fall = waveformValue('triangle', place.position);
  return {
    tilt: swing(place, 'tilt', 2 * fall - 1),
    dimmer: pulseShape(place.position, 0.5, place.parameters.fade),
  };
}

function twoColourChase({ parameters, position }: Place): Values {
  const palette = effectColourPalette(parameters);
  const [first, second = first] = palette as readonly [EffectColour, EffectColour?];
  const a = colourParameter(parameters.paletteValues?.colourA, first);
  const b = colourParameter(parameters.paletteValues?.colourB, second);
  const share = pulseShape(position, parameters.dutyCycle, parameters.fade);
  return {
    red: b.red + (a.red - b.red) * share,
    green: b.green + (a.green - b.green) * share,
    blue: b.blue + (a.blue - b.blue) * share,
  };
}

/** A new colour for each slot at every whole cycle. */
function randomColour({ index, count, parameters, position }: Place): Values {
  const colours = effectColourPalette(parameters);
  const choice = hashUnit(`${effectSlotKey(index, count, parameters)}:colour:${Math.floor(position)}`);
  return { ...(colours[Math.floor(choice * colours.length) % colours.length] as EffectColour) };
}

/** A head with a soft tail on both sides that runs there and back. */
const runningHead = (width: (fade: number, count: number) => number) =>
  forEachTarget(({ index, count, parameters, cycles }) => {
    const distance = Math.abs(index - bouncePosition(cycles, count));
    return { dimmer: unit(1 - distance / width(parameters.fade, count)) * parameters.size };
  });

/** One cycle passes a single target, and the head starts again behind the last one. */
function pixelChase({ index, count, parameters, cycles }: Place): Values {
  const wrap = (place: number) => ((place % count) + count) % count;
  const width = Math.max(1, Math.round(parameters.groupSize));
  return { dimmer: wrap(index - wrap(cycles)) < width ? parameters.size : 0 };
}

function strobe({ parameters, cycles }: Place): Values {
  const flash = pulseShape(cycles + parameters.phase / 360, parameters.dutyCycle, parameters.fade) * parameters.size;
  return { dimmer: flash, strobe: flash };
}

/** Each slot is on or off for whole cycles; a fade eases the change at the start of a cycle. */
function randomStrobe({ index, count, parameters, cycles }: Place): Values {
  const slot = effectSlotKey(index, count, parameters);
  const cycle = Math.floor(cycles);
  const isOn = (number: number) => (hashUnit(`${slot}:strobe:${number}`) < parameters.dutyCycle ? 1 : 0);
  const ease = unit(parameters.fade);
  const fraction = cycles - cycle;
  const share = ease > 0 && fraction < ease ? fraction / ease : 1;
  const before = isOn(cycle - 1);
  const flash = (before + (isOn(cycle) - before) * share) * parameters.size;
  return { dimmer: flash, strobe: flash };
}

function sparkle({ target, parameters, cycles }: Place): Values {
  const cycle = Math.floor(cycles);
  const lit = hashUnit(`${target.id}:sparkle:${cycle}`) < parameters.dutyCycle;
  return { dimmer: lit ? waveformValue('triangle', cycles - cycle) * parameters.size : 0 };
}

const rotation = (attribute: string) =>
  forEachTarget(({ parameters, context, cycles }) => {
    const turn = bipolarWaveform('saw', cycles * (context.direction === 'reverse' ? -1 : 1));
    return { [attribute]: bipolar(turn * parameters.size + parameters.offset) };
  });

function goboShake({ target, parameters, position }: Place): Values {
  const shake = bipolarWaveform('triangle', position) * parameters.size;
  return { gobo: unit(effectBaseValue(target, parameters, 'gobo', 0.5) + shake + parameters.offset) };
}

/** A ramp from 0 that drops back at every cycle. It stays within 0..1 on rotations, too. */
const snap = (attribute: string) =>
  forEachTarget(({ parameters, position }) => ({
    [attribute]: unit(waveformValue('saw', position) * parameters.size + parameters.offset),
  }));

export const effectRenders = {
  custom: (): EffectOutput => new Map(),
  dimmerChase: waveAroundBase('dimmer', 'square'),
  dimmerWave: waveAroundBase('dimmer', 'sine'),
  twoColourChase: forEachTarget(twoColourChase),
  rainbow: forEachTarget(({ parameters, position }) => ({ ...hueToRgb(position + parameters.offset) })),
  randomColour: forEachTarget(randomColour),
  panSweep: sweep('pan'),
  tiltSweep: sweep('tilt'),
  circle: forEachTarget((place) => circle(place)),
  figureEight: forEachTarget((place) => ({
    pan: swing(place, 'pan', bipolarWaveform('sine', 2 * place.position)),
    tilt: swing(place, 'tilt', bipolarWaveform('sine', place.position)),
  })),
  spiral: forEachTarget(spiral),
  fan: forEachTarget(fan),
  waterfall: forEachTarget(waterfall),
  bounce: runningHead((fade, count) => Math.max(0.05, fade * Math.max(1, count))),
  knightRider: runningHead((fade, count) => Math.max(1, fade * Math.max(2, count))),
  strobe: forEachTarget(strobe),
  randomStrobe: forEachTarget(randomStrobe),
  zoomPulse: waveAroundBase('zoom', 'sine'),
  irisPulse: waveAroundBase('iris', 'sine'),
  focusPulse: waveAroundBase('focus', 'sine'),
  goboRotation: rotation('goboRotate'),
  goboShake: forEachTarget(goboShake),
  prismRotation: rotation('prismRotate'),
  pixelChase: forEachTarget(pixelChase),
  sparkle: forEachTarget(sparkle),
  snap,
};
