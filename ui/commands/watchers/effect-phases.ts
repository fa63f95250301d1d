import { isSameData } from '../../../domain/core/identity';
import { effectCycleRate } from '../../../domain/effects/phases';
import { effectSpeedOffsets } from '../../../domain/playback/phase-offsets';
import type { EffectInstance } from '../../../domain/records/effects';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { readEnginePhases } from '../../app/output/engine-phases';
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
      const time = app.clock.now() / 1000;
      const shown = (effect: EffectInstance, key: string) => {
        const engine = readEnginePhases(app.clock);
        const known = engine.phases.get(key);
        const since = effect.pausedAt === undefined ? time - engine.time : 0;
        return known && known.phase + since * effectCycleRate(effect, known.speedScale);
      };
      const now = { show: before, levels };
      const next = effectSpeedOffsets(now, { show, levels }, effectPhaseOffsets, time, shown);
      if (!isSameData(next, effectPhaseOffsets)) app.playback.setState({ effectPhaseOffsets: next });
    },
  );
}
