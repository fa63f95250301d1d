import { createRecord, ownValue } from '../../../domain/core/maps';
import { clampNumber } from '../../../domain/core/numbers';
import { addTap, tempoOfTaps } from '../../../domain/core/tap-tempo';
import { effectPhaseKey } from '../../../domain/effects/phases';
import { effectCycleDuration, isEffectOn } from '../../../domain/effects/run';
import { expandEffectTargets } from '../../../domain/effects/targets';
import type { EffectInstance } from '../../../domain/records/effects';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { updateShow, updateShowRuntime } from '../../app/show-changes';
import { runsRecordedEffects } from './recorded';

const tapsOf = perApp(() => ({ taps: [] as number[] }));

/** One tap on each beat: all effects of the hand follow the tempo from then on. What is recorded stays as it is. */
export function tapGlobalEffectTempo(app: App): void {
  const state = tapsOf(app);
  state.taps = addTap(state.taps, app.clock.monotonic());
  const tempo = tempoOfTaps(state.taps);
  if (tempo === undefined) {
    app.status.say('Global effect tempo: tap again');
    return;
  }
  const bpm = clampNumber(tempo, 1, 400);
  app.timing.setState({ effectBpm: bpm });
  updateShow(
    app,
    ({ effects }) => {
      for (const effect of effects) Object.assign(effect, { bpm, syncMode: 'tapTempo' });
    },
    'Tap effect tempo',
  );
  const others = 'Effects of cues and looks keep theirs: use a Speed Master, or edit their BPM';
  app.status.say(`Global effect tempo ${Math.round(bpm)} BPM${runsRecordedEffects(app) ? `. ${others}` : ''}`);
}

/**
 * The tempo of the music. Only effects on tapped tempo take it, and each goes on from where it is. It comes every few
 * seconds, so it is nothing to undo.
 */
export function applyTapTempo(app: App, tempo: number): void {
  const bpm = clampNumber(tempo, 40, 240);
  app.timing.setState({ effectBpm: bpm });
  const { show } = app.show.getState();
  const takesIt = (effect: EffectInstance) => effect.syncMode === 'tapTempo' && effect.bpm !== bpm;
  if (!show.effects.some(takesIt)) return;
  const now = app.clock.now() / 1000;
  const { effectPhaseOffsets: before } = app.playback.getState();
  const changes = new Map<string, Partial<EffectInstance>>();
  const offsets = createRecord<number>();
  for (const effect of show.effects.filter(takesIt)) {
    if (effect.runMode === 'infinite') {
      // It keeps its phase as with any other change of tempo. One that ends would also have another length.
      changes.set(effect.id, { bpm });
      continue;
    }
    const targets = expandEffectTargets(show, effect);
    const startedAt = startInTempo(effect, bpm, targets.length, now);
    changes.set(effect.id, { bpm, startedAt });
    // What speed masters have done to the phases goes along: it is kept by the start of the run.
    for (const targetId of targets) {
      const offset = ownValue(before, effectPhaseKey(effect, targetId));
      if (offset !== undefined) offsets[effectPhaseKey({ ...effect, startedAt }, targetId)] = offset;
    }
  }
  updateShowRuntime(app, ({ effects }) => {
    for (const effect of effects) Object.assign(effect, changes.get(effect.id));
  });
  if (Object.keys(offsets).length === 0) return;
  app.playback.setState(({ effectPhaseOffsets }) => ({ effectPhaseOffsets: { ...effectPhaseOffsets, ...offsets } }));
}

/** When the effect would have begun at the new tempo, to stand where it stands. */
function startInTempo(effect: EffectInstance, bpm: number, targetCount: number, now: number): number {
  const duration = effectCycleDuration(effect, targetCount);
  const next = effectCycleDuration({ ...effect, bpm }, targetCount);
  const counts = (seconds: number) => Number.isFinite(seconds) && seconds > 0;
  if (!isEffectOn(effect) || !counts(duration) || !counts(next)) return effect.startedAt;
  const at = effect.pausedAt ?? now;
  return at - ((at - effect.startedAt) / duration) * next;
}
