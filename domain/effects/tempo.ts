import type { EffectInstance, SyncMode, TapDivision } from '../records/effects';

/** How often an effect beats against the tapped tempo. */
export const tapDivisionFactors: Readonly<Record<TapDivision, number>> = {
  halfBeat: 2,
  beat: 1,
  '2beats': 0.5,
  '4beats': 0.25,
  '8beats': 0.125,
  '16beats': 0.0625,
};

export function isSynced(syncMode: SyncMode): boolean {
  return syncMode === 'bpm' || syncMode === 'tapTempo';
}

export function effectBpm(effect: Pick<EffectInstance, 'bpm' | 'syncMode' | 'tapDivision'>): number {
  const bpm = Math.max(1, effect.bpm || 120);
  return effect.syncMode === 'tapTempo' ? bpm * (tapDivisionFactors[effect.tapDivision] ?? 1) : bpm;
}

/** The tempo at which an effect runs as fast as it does freely. */
export const freeBpm = 60;

/** Cycles after so many seconds. */
export function effectCycles(time: number, speed: number, bpm = 120, syncMode: SyncMode = 'free'): number {
  return isSynced(syncMode) && bpm !== 0 ? time * speed * (bpm / freeBpm) : time * speed;
}
