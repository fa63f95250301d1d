/*
 * Nominal mains figures, and two checks that turn a value unfit for a power sum into `undefined`.
 */
import { isFiniteNumber } from '../core/numbers';

export const nominalVoltage = 230;
export const nominalRatingAmps = 16;

export function positive(value: unknown): number | undefined {
  return isFiniteNumber(value) && value > 0 ? value : undefined;
}

/**
 * Zero passes here.
 */
export function nonNegative(value: unknown): number | undefined {
  return isFiniteNumber(value) && value >= 0 ? value : undefined;
}
