import { isEffectOn, isEffectRunComplete } from '../../../domain/effects/run';
import { resolveEffectTargets } from '../../../domain/effects/targets';
import { masterFactor } from '../../../domain/engine/masters';
import type { EffectInstance } from '../../../domain/records/effects';
import type { RuntimeLevels } from '../../../domain/records/playback';
import type { ProgrammerValues } from '../../../domain/records/programmer';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { updateShowRuntime } from '../../app/show-changes';
import { watch } from '../../app/store';

// What has run its course leaves the show.

export function endColourTransitions(app: App, time: number): void {
  const hasEnded = ({ colourTransition }: Show['masters'][number]) =>
    colourTransition !== undefined && time >= colourTransition.startedAt + colourTransition.duration;
  if (!app.show.getState().show.masters.some(hasEnded)) return;
  updateShowRuntime(app, ({ masters }) => {
    for (const master of masters) if (hasEnded(master)) master.colourTransition = undefined;
  });
}

export function removeFinishedEffects(app: App, time: number): void {
  const { show } = app.show.getState();
  const { levels } = app.playback.getState();
  const finished = show.effects.filter((effect) => effect.releaseOnComplete && isComplete(show, levels, effect, time));
  if (finished.length === 0) return;
  const ids = new Set(finished.map(({ id }) => id));
  updateShowRuntime(app, (draft) => {
    draft.effects = draft.effects.filter(({ id }) => !ids.has(id));
  });
  const { recalledPaletteId } = app.programmer.getState();
  const wasOf = ({ paletteId }: EffectInstance) => recalledPaletteId !== null && paletteId === recalledPaletteId;
  const { effects } = app.show.getState().show;
  if (finished.some(wasOf) && !effects.some((effect) => wasOf(effect) && isEffectOn(effect))) {
    app.programmer.setState({ recalledPaletteId: null });
  }
}

/**
 * A palette that has left the programmer, or of which something was set otherwise since, is no longer recalled: the next
 * press brings it back.
 */
export function followRecalledPalette(app: App): () => void {
  return watch(
    app.programmer,
    ({ programmer }) => programmer.values,
    (values, before) => {
      const { recalledPaletteId: id } = app.programmer.getState();
      if (id === null || !holdsPalette(before, id)) return;
      if (!holdsPalette(values, id) || isOverruled(values, before, id)) {
        app.programmer.setState({ recalledPaletteId: null });
      }
    },
  );
}

function holdsPalette(values: ProgrammerValues, paletteId: string): boolean {
  for (const targetId in values) {
    const entries = values[targetId] ?? {};
    for (const key in entries) if (entries[key]?.paletteId === paletteId) return true;
  }
  return false;
}

/** Whether something else stands where the palette was. */
function isOverruled(values: ProgrammerValues, before: ProgrammerValues, paletteId: string): boolean {
  return Object.entries(before).some(([targetId, entries]) => {
    const target = values[targetId];
    if (!target || target === entries) return false;
    return Object.keys(entries).some(
      (key) => entries[key]?.paletteId === paletteId && target[key] && target[key].paletteId !== paletteId,
    );
  });
}

/** A speed master makes a run last longer, for the slowest of its targets. At 0 it stands still. */
function isComplete(show: Show, levels: RuntimeLevels, effect: EffectInstance, time: number): boolean {
  const targets = resolveEffectTargets(show, effect);
  const factors = targets.map((targetId) => masterFactor(show, levels, targetId, 'speed'));
  const factor = factors.length > 0 ? Math.min(...factors) : 1;
  if (factor === 0) return false;
  const { parameters } = effect;
  const paced = { ...effect, parameters: { ...parameters, speed: parameters.speed * factor } };
  return isEffectRunComplete(paced, time, targets.length);
}
