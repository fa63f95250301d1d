import { createId } from '../../../domain/core/ids';
import { customEffectFromEffect } from '../../../domain/effects/convert';
import { effectDefinitionById } from '../../../domain/effects/library';
import { normaliseEffectParameters } from '../../../domain/effects/parameters';
import { snapshotEffect } from '../../../domain/effects/snapshots';
import { expandEffectTargets } from '../../../domain/effects/targets';
import type { EffectInstance, EffectParameters } from '../../../domain/records/effects';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { findEffect, fromItsStart } from './run';

export function updateEffect(app: App, effectId: string, fields: Partial<EffectInstance>): void {
  change(app, effectId, (effect) => Object.assign(effect, fields));
}

/** A new way to run starts the effect afresh. */
export function updateEffectRun(app: App, effectId: string, fields: Partial<EffectInstance>): void {
  updateEffect(app, effectId, fields.runMode ? { ...fields, ...fromItsStart(app) } : fields);
}

export function updateEffectParameters(app: App, effectId: string, parameters: Partial<EffectParameters>): void {
  change(app, effectId, (effect) => {
    effect.parameters = normaliseEffectParameters({ ...effect.parameters, ...parameters });
  });
}

function change(app: App, effectId: string, recipe: (effect: EffectInstance) => unknown): void {
  const name = findEffect(app, effectId)?.name;
  if (name === undefined) return;
  updateShow(
    app,
    ({ effects }) => {
      const effect = effects.find(({ id }) => id === effectId);
      if (effect) recipe(effect);
    },
    `Edit ${name}`,
  );
}

/** Puts a copy with a timeline of keyframes beside a built-in effect. Answers with its id. */
export function convertEffectToCustom(app: App, effectId: string): string | undefined {
  const effect = findEffect(app, effectId);
  const definition = effect && effectDefinitionById(effect.definitionId);
  const custom = effectDefinitionById('custom');
  if (!definition || !custom || definition === custom) return undefined;
  const { enabled, releaseOnComplete, paletteId, parameters } = effect;
  const now = app.clock.now() / 1000;
  const pausedAt = enabled ? undefined : (effect.pausedAt ?? now);
  // A built-in effect spreads over the cells that it was started on, whatever it says.
  const hasCells = expandEffectTargets(app.show.getState().show, effect).some((id) => id !== baseFixtureId(id));
  const converted: EffectInstance = {
    ...snapshotEffect(effect),
    id: createId('effect'),
    definitionId: custom.id,
    name: `${effect.name} Custom`,
    parameters: {
      ...custom.defaultParameters,
      direction: parameters.direction,
      baseValues: parameters.baseValues,
      customEffect: customEffectFromEffect(effect, definition),
    },
    distributionScope: hasCells ? 'emitter' : effect.distributionScope,
    enabled,
    releaseOnComplete,
    paletteId,
    // A paused one has not run at all yet: Play moves its start on by the whole pause.
    startedAt: pausedAt ?? now,
    pausedAt,
  };
  updateShow(app, ({ effects }) => effects.push(converted), `Convert ${effect.name}`);
  app.output.setState({ clockNow: now });
  app.status.say(`Converted ${effect.name} to a custom effect`);
  return converted.id;
}
