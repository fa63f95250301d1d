import { clampPercent } from '../core/numbers';
import { isColourMixKey, isSubtractiveKey } from '../fixtures/attributes';
import type { FixtureUnit } from '../fixtures/fixture-units';
import type { Attribute } from '../records/fixture-types';

/** How masters, the virtual dimmer and blackout reach an attribute. */
export const LightKind = {
  none: 0,
  emitter: 1,
  /** Cyan, magenta and yellow of a fixture without a dimmer close toward 100. */
  filter: 2,
  /** The same in a cell that a dimmer channel stands over: masters and blackout have that one. */
  coveredEmitter: 3,
  coveredFilter: 4,
} as const;
export type LightKind = (typeof LightKind)[keyof typeof LightKind];

export function lightKind(attribute: Attribute, { needsVirtualDimmer, isBehindDimmer }: FixtureUnit): LightKind {
  if (needsVirtualDimmer && isColourMixKey(attribute.key)) {
    if (isSubtractiveKey(attribute.key)) return isBehindDimmer ? LightKind.coveredFilter : LightKind.filter;
    return isBehindDimmer ? LightKind.coveredEmitter : LightKind.emitter;
  }
  if (attribute.group !== 'intensity') return LightKind.none;
  return isBehindDimmer ? LightKind.coveredEmitter : LightKind.emitter;
}

/** `scale` is what the masters let through, `dimmer` the virtual dimmer, both 0..1. */
export function scaleLight(value: number, kind: LightKind, scale: number, dimmer: number, blackout: boolean): number {
  if (kind === LightKind.none) return value;
  if (kind === LightKind.coveredEmitter) return value * dimmer;
  if (kind === LightKind.coveredFilter) return 100 - (100 - value) * dimmer;
  if (kind === LightKind.filter) return blackout ? 100 : 100 - (100 - value) * scale * dimmer;
  return blackout ? 0 : value * scale * dimmer;
}

/** Halves round up. */
export function percentToRaw(percent: number, bits: number): number {
  return Math.floor((clampPercent(percent) / 100) * (2 ** bits - 1) + 0.5);
}
