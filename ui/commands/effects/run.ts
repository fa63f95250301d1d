import type { EffectInstance } from '../../../domain/records/effects';
import type { App } from '../../app/app';
import { updateShow, updateShowRuntime } from '../../app/show-changes';
import { recordMacroAction } from '../actions/recording';

export function findEffect(app: App, effectId: string): EffectInstance | undefined {
  return app.show.getState().show.effects.find(({ id }) => id === effectId);
}

export function pauseEffect(app: App, effectId: string): void {
  const now = app.clock.now() / 1000;
  changeRun(app, effectId, (effect) => {
    if (effect.enabled) Object.assign(effect, { enabled: false, pausedAt: now });
  });
  recordMacroAction(app, 'effect.pause', { effectId });
  app.status.say('Effect paused');
}

/** It goes on from where it stopped. */
export function playEffect(app: App, effectId: string): void {
  const now = app.clock.now() / 1000;
  changeRun(app, effectId, (effect) => {
    if (effect.pausedAt !== undefined) effect.startedAt += now - effect.pausedAt;
    Object.assign(effect, { enabled: true, pausedAt: undefined });
  });
  app.output.setState({ clockNow: now });
  recordMacroAction(app, 'effect.play', { effectId });
  app.status.say('Effect playing');
}

/** How an effect begins, whatever it did before. */
export const fromItsStart = (app: App) => ({
  startedAt: app.clock.now() / 1000,
  enabled: true,
  pausedAt: undefined,
});

export function restartEffect(app: App, effectId: string): void {
  const start = fromItsStart(app);
  changeRun(app, effectId, (effect) => Object.assign(effect, start));
  app.output.setState({ clockNow: start.startedAt });
  recordMacroAction(app, 'effect.restart', { effectId });
  app.status.say('Effect restarted');
}

export function removeEffect(app: App, effectId: string): void {
  updateShow(
    app,
    (show) => {
      show.effects = show.effects.filter(({ id }) => id !== effectId);
    },
    `Remove ${findEffect(app, effectId)?.name ?? 'effect'}`,
  );
  recordMacroAction(app, 'effect.remove', { effectId });
  app.status.say('Effect removed');
}

function changeRun(app: App, effectId: string, change: (effect: EffectInstance) => unknown): void {
  updateShowRuntime(app, ({ effects }) => {
    const effect = effects.find(({ id }) => id === effectId);
    if (effect) change(effect);
  });
}
