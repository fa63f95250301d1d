/*
 * Carries out the actions for effects and the pixel mapper by reading the input and calling the
 * commands of the desk. The four actions on an existing effect share `onEffect`, which finds it by
 * id; starting one looks the wanted words up in the library and may take a speed from them. The
 * pixel-mapper actions work out the new value from the stored one and answer with it.
 */
import { isRecord } from '../../../domain/core/maps';
import { isFiniteNumber, toNumber } from '../../../domain/core/numbers';
import { asText } from '../../../domain/core/read';
import { effectLibrary, findEffectDefinition } from '../../../domain/effects/library';
import { isPresent } from '../../../domain/macros/actions/checks';
import type { effectActions } from '../../../domain/macros/actions/effects';
import type { ActionInput } from '../../../domain/macros/catalogue';
import type { EffectParameters } from '../../../domain/records/effects';
import type { App } from '../../app/app';
import { pauseEffect, playEffect, removeEffect, restartEffect } from '../effects/run';
import { startEffect } from '../effects/start';
import { setPixelMapper } from '../pixel-mapper/layouts';
import { setPixelMapperOpacity } from '../pixel-mapper/opacity';
import { type ActionHandlers, findItem, levelFrom, switched } from './handler';

const onEffect =
  (press: (app: App, effectId: string) => void) =>
  (app: App, { effectId, id }: ActionInput<'effect.play'>) => {
    // No effect is picked without an id. `effectId` goes before `id`, and an unknown one is an
    // error even if the other would fit.
    const effect = findItem('Effect', app.show.getState().show.effects, [effectId, id], () => false);
    press(app, effect.id);
    return { effectId: effect.id };
  };

/** "slow rainbow" says how fast, too. */
function spokenSpeed(wanted: string, speed: number): Partial<EffectParameters> {
  // A default of 1 becomes 0.5, and the result does not fall below 0.05. Slow wins where both
  // kinds of words occur.
  if (/\bslow(er)?\b/.test(wanted)) return { speed: Math.max(0.05, speed * 0.5) };
  return /\b(fast(er)?|quick)\b/.test(wanted) ? { speed: speed * 2 } : {};
}

export const effectHandlers: ActionHandlers<keyof typeof effectActions> = {
  'effect.start'(app, { definitionId, parameters, syncMode, bpm }) {
    const wanted = asText(definitionId);
    const definition = findEffectDefinition(wanted);
    if (!definition) {
      const known = effectLibrary.map(({ id }) => id).join(', ');
      throw new Error(`Effect definition ${wanted} was not found. Use one of: ${known}`);
    }
    // Given parameters, even an empty object, replace the speed heard in the words.
    const effectId = startEffect(
      app,
      definition.id,
      isRecord(parameters) ? parameters : spokenSpeed(wanted.toLowerCase(), definition.defaultParameters.speed),
      syncMode === 'bpm' || syncMode === 'tapTempo' ? syncMode : 'free',
      isPresent(bpm) && isFiniteNumber(toNumber(bpm)) ? toNumber(bpm) : undefined,
    );
    if (!effectId) throw new Error(`${definition.name} could not be started. Select compatible fixtures`);
    return { effectId };
  },
  'effect.play': onEffect(playEffect),
  'effect.pause': onEffect(pauseEffect),
  'effect.restart': onEffect(restartEffect),
  'effect.remove': onEffect(removeEffect),

  'pixelMapper.enabled.set'(app, input) {
    const value = switched(input.value, app.show.getState().show.pixelMapper.enabled);
    setPixelMapper(app, { enabled: value }, 'Set pixel mapper');
    return { value };
  },
  'pixelMapper.opacity.set'(app, input, call) {
    const current = app.show.getState().show.pixelMapper.masterOpacity;
    // A stored 1 times 0.25 gives 0.25; results outside 0 to 1 are cut to the nearer end.
    const value = levelFrom('Pixel-mapper opacity', { value: input.value, current, max: 1 }, call);
    setPixelMapperOpacity(app, value);
    return { value };
  },
};
