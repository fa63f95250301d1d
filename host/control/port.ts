import { clampNumber } from '../../domain/core/numbers';
import { roundOr } from '../../domain/core/read';

/** A port that needs no rights of the system. The operator names it; only a settings file can leave it open. */
export function portOr(value: unknown, fallback: number): number {
  return clampNumber(roundOr(value, fallback), 1024, 65535);
}
