import type { EnginePhases } from '../../../domain/effects/preview';
import { sharedOutputSnapshotStore } from '../../../domain/engine/snapshot-store';
import type { Clock } from '../clock';

/** Where the engine had the effects last, with the time for which it was asked. */
export function readEnginePhases(clock: Pick<Clock, 'now' | 'monotonic'>): EnginePhases {
  const now = clock.now() / 1000;
  const latest = sharedOutputSnapshotStore.getSnapshot();
  if (!latest) return { phases: new Map(), time: now };
  const { effectPhases, timing } = latest.snapshot;
  const age = clock.monotonic() - latest.publishedAt + timing.roundTripMs;
  return { phases: effectPhases, time: now - age / 1000 };
}
