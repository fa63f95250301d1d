import { createRecord, isRecord } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import { asObject } from '../core/read';
import type { EffectInstance, EffectParameters } from '../records/effects';
import { normaliseCustomEffect } from './custom-effect';
import { normaliseEffectDirection } from './distribution';

// Damaged colours are mended where they are read, since each effect has its own fallbacks.
type PaletteValues = EffectParameters['paletteValues'];

const defaultNumbers = {
  speed: 1,
  size: 0.5,
  offset: 0,
  phase: 0,
  spread: 360,
  groupSize: 0,
  blocks: 0,
  wings: 0,
  fade: 0.15,
  dutyCycle: 0.5,
};

/** Fills what is missing. Numbers are carried as given: an operator may go beyond the usual ranges. */
export function normaliseEffectParameters(stored: unknown): EffectParameters {
  const fields = asObject(stored);
  const numbers = { ...defaultNumbers };
  for (const key of Object.keys(numbers) as (keyof typeof numbers)[]) {
    if (isFiniteNumber(fields[key])) numbers[key] = fields[key];
  }
  const parameters: EffectParameters = {
    ...numbers,
    direction: normaliseEffectDirection(fields.direction),
    baseValues: normaliseBaseValues(fields.baseValues),
  };
  if (isRecord(fields.paletteValues)) parameters.paletteValues = { ...fields.paletteValues } as PaletteValues;
  if (fields.customEffect) parameters.customEffect = normaliseCustomEffect(fields.customEffect);
  return parameters;
}

function normaliseBaseValues(stored: unknown): Record<string, number> {
  const values = createRecord<number>();
  for (const [key, value] of Object.entries(asObject(stored))) {
    if (isFiniteNumber(value)) values[key] = value;
  }
  return values;
}

/** For previews, which show position effects around the centre. */
export function effectParametersWithoutPositionBase(
  effect: Pick<EffectInstance, 'definitionId' | 'parameters'>,
): EffectParameters {
  const { parameters } = effect;
  if (effect.definitionId === 'custom') return parameters;
  return {
    ...parameters,
    baseValues: createRecord([...Object.entries(parameters.baseValues), ['pan', 0], ['tilt', 0]]),
  };
}
