import { isSameData } from '../../../domain/core/identity';
import { sharedOutputSnapshotStore } from '../../../domain/engine/snapshot-store';
import { effectSpeedOffsets } from '../../../domain/playback/phase-offsets';
import type { Show } from '../../../domain/show/records';
import type { App } from '../../app/app';
import { watch } from '../../app/store';

/** An edit of these can change how fast an effect runs, or on what. */
const parts = ['effects', 'cues', 'cueLists', 'groups'] as const satisfies readonly (keyof Show)[];

/**
 * A running effect that gets another speed, tempo or timeline goes on from where it stands, and so does one that is played
 * again. It makes no difference who changes it: a hand, undo, or another window.
 */
export function keepEffectPhases(app: App): () => void {
  return watch(
    app.show,
    ({ show }) => show,
    (show, before) => {
      const { lastChange } = app.show.getState();
      // A GO changes the cue lists too, but not how anything runs.
      const watched = lastChange === 'runtime' || lastChange === 'part' ? parts.slice(0, 1) : parts;
      if (show.id !== before.id || watched.every((part) => show[part] === before[part])) return;
      const { levels, effectPhaseOffsets } = app.playback.getState();
      const stopped = (key: string) => sharedOutputSnapshotStore.getSnapshot()?.snapshot.effectPhases.get(key)?.phase;
      const time = app.clock.now() / 1000;
      const now = { show: before, levels };
      const next = effectSpeedOffsets(now, { show, levels }, effectPhaseOffsets, time, stopped);
      if (!isSameData(next, effectPhaseOffsets)) app.playback.setState({ effectPhaseOffsets: next });
    },
  );
}
