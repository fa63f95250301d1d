import { sharedOutputSnapshotStore } from '../../../domain/engine/snapshot-store';
import type { EngineResult } from '../../../domain/records/light';
import type { App } from '../app';

/**
 * What the lamps do at this moment, apart from Highlight: that must not get into anything that is stored. While the
 * programmer is blind, on request what it would make them do.
 */
export function latestOutput(app: App, { preview = false } = {}): EngineResult {
  const { beneathHighlight } = sharedOutputSnapshotStore.getSnapshot()?.snapshot ?? app.output.getState().displayed;
  return preview ? beneathHighlight.visualiserEngine : beneathHighlight.engine;
}
