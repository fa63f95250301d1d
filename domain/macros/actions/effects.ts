/*
 * Declares the rows for starting and steering effects and for the pixel mapper; no action is
 * carried out here. Each row passes through `action`, which returns it unchanged but ties its
 * example and checks to the field names in the type argument. The catalogue spreads the object
 * into its list, and validateActionInput later runs a row's checks and puts the action id before
 * each message. Starting consults the effect library, while the other rows only test that a field
 * is present.
 */
import { asText } from '../../core/read';
import { findEffectDefinition } from '../../effects/library';
import { action } from './action';
import { isPresent, needs, needsValue } from './checks';

/**
 * Either field is enough: { id: 'a' } passes, { effectId: '' } does not. Whether such an effect is
 * running is not tested here.
 */
const needsEffect = needs(['effectId', 'id'], 'requires effectId.');

/** Effects and the pixel mapper. */
export const effectActions = {
  'effect.start': action<'definitionId' | 'parameters' | 'syncMode' | 'bpm'>({
    title: 'Start effect',
    description: 'Start an effect definition on selected fixtures.',
    scope: 'programmer:control',
    recordable: true,
    example: { definitionId: 'dimmer-chase' },
    checks: [
      ({ definitionId }) => {
        // Answered first, so that undefined, null and '' are reported as missing and not as an
        // unknown definition.
        if (!isPresent(definitionId)) return 'requires definitionId.';
        // The typeof test narrows the unknown input before the lookup, so a number such as 5
        // counts as unknown without reaching the library.
        const isKnown = typeof definitionId === 'string' && findEffectDefinition(definitionId) !== undefined;
        // The field may hold anything at this point, so it goes through asText before it becomes
        // part of the message.
        return isKnown ? undefined : `references unknown effect definition ${asText(definitionId)}.`;
      },
    ],
  }),
  'effect.play': action<'effectId' | 'id'>({
    title: 'Play effect',
    description: 'Play a running effect.',
    scope: 'programmer:control',
    recordable: true,
    example: { effectId: 'effect-id' },
    checks: [needsEffect],
  }),
  'effect.pause': action<'effectId' | 'id'>({
    title: 'Pause effect',
    description: 'Pause a running effect.',
    scope: 'programmer:control',
    recordable: true,
    example: { effectId: 'effect-id' },
    checks: [needsEffect],
  }),
  'effect.restart': action<'effectId' | 'id'>({
    title: 'Restart effect',
    description: 'Restart a running effect.',
    scope: 'programmer:control',
    recordable: true,
    example: { effectId: 'effect-id' },
    checks: [needsEffect],
  }),
  'effect.remove': action<'effectId' | 'id'>({
    title: 'Remove effect',
    description: 'Remove a running effect.',
    scope: 'programmer:control',
    recordable: true,
    example: { effectId: 'effect-id' },
    checks: [needsEffect],
  }),
  'pixelMapper.enabled.set': action<'value'>({
    title: 'Set pixel mapper',
    description: 'Enable, disable, or toggle the pixel mapper.',
    scope: 'programmer:control',
    recordable: true,
    example: { value: true },
    checks: [needsValue],
  }),
  'pixelMapper.opacity.set': action<'value'>({
    title: 'Set pixel mapper opacity',
    description: 'Set pixel-mapper master opacity from zero to one.',
    scope: 'programmer:control',
    recordable: true,
    example: { value: { mode: 'absolute', value: 1 } },
    checks: [needsValue],
  }),
};
