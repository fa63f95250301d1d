// Where effects meet fixtures: the targets they run on, what they see there, and the attributes that their output moves.

import { isFiniteNumber } from '../core/numbers';
import {
  isColourMixKey,
  isRealDimmer,
  isRgbKey,
  isSubtractiveKey,
  needsVirtualDimmer,
  virtualDimmerAttribute,
} from '../fixtures/attributes';
import type { FixtureUnit } from '../fixtures/fixture-units';
import { lampCells, laserCells, lasersBeside } from '../fixtures/lasers';
import type { EffectInstance } from '../records/effects';
import type { Attribute, Personality } from '../records/fixture-types';
import type { Show } from '../records/show';
import {
  baseFixtureId,
  fixturePersonality,
  showIndex,
  targetAttribute,
  targetAttributes,
  targetFixture,
  targetGroup,
} from '../show/show-index';
import { cachedCustomEffect } from './custom-effect';
import { effectDefinitionById, outputKeys } from './library';
import { rotatingAttributes } from './shaping';

export function isEmitterDistributed(
  effect: Pick<EffectInstance, 'definitionId' | 'distributionScope' | 'parameters'>,
): boolean {
  if (effect.distributionScope === 'emitter') return true;
  if (effect.definitionId !== 'custom') return false;
  return cachedCustomEffect(effect.parameters.customEffect).attributes.some(
    (track) => track.distributionScope === 'emitter',
  );
}

/** A laser goes with the lamp beside it: it would take a step of its own without light. */
export function lampTarget(show: Show, targetId: string): string {
  const { fixture, personality, unit } = showIndex(show).target(targetId) ?? {};
  const isLaser = personality && laserCells(personality).some(({ id }) => unit?.suffix === `.${id}`);
  const [lamp] = isLaser ? lampCells(personality) : [];
  return lamp ? `${fixture?.id}.${lamp.id}` : targetId;
}

/** Pixels and emitters are dimmed one by one, also where the lamp has a dimmer for all of them. */
export const dimsCells = (effect: EffectInstance): boolean =>
  effectDefinitionById(effect.definitionId)?.category === 'pixel' || isEmitterDistributed(effect);

/** What dims a cell alone. Its colours can do so too, but behind a dimmer they are asked only `byCell`. */
export function ownDimmer({ own, attributes, ...unit }: FixtureUnit, byCell: boolean): Attribute | undefined {
  const isMixed = unit.isBehindDimmer && unit.needsVirtualDimmer;
  return isMixed && !byCell ? undefined : (own.get('dimmer') ?? (byCell ? attributes.find(isRealDimmer) : undefined));
}

/**
 * A cell takes a step of its own only with something of its own to move. Else all cells of a lamp would move the same thing,
 * each in its turn.
 */
function steppingTarget(show: Show, targetId: string, keys: readonly string[], byCell: boolean): string {
  const target = showIndex(show).target(targetId);
  const lamp = target?.isCell && showIndex(show).target(target.fixture.id);
  if (!target || !lamp) return targetId;
  const colours = keys.filter(isColourMixKey);
  const leading = colours.length > 0 ? colours : keys.includes('dimmer') ? ['dimmer'] : keys;
  const isOwn = (key: string) => (key === 'dimmer' ? ownDimmer(target.unit, byCell) : target.unit.own.get(key));
  return leading.some((key) => lamp.unit.own.has(key)) && !leading.some(isOwn) ? lamp.id : targetId;
}

/** The distinct fixtures and cells of an effect, in the order in which it lists them. */
export function expandEffectTargets(show: Show, effect: EffectInstance): string[] {
  const byEmitter = isEmitterDistributed(effect);
  const byCell = dimsCells(effect);
  const keys = outputKeys(effect);
  const targets = new Set<string>();
  for (const entry of effect.fixtureIds) {
    for (const id of targetGroup(show, entry)?.fixtureIds ?? [entry]) {
      const fixture = targetFixture(show, id);
      if (!fixture) continue;
      const cells = byEmitter && id === fixture.id ? lampCells(fixturePersonality(show, fixture)) : [];
      const listed = cells.length === 0 ? [lampTarget(show, id)] : cells.map((cell) => `${id}.${cell.id}`);
      for (const each of listed) targets.add(steppingTarget(show, each, keys, byCell));
    }
  }
  return [...targets];
}

/** The targets in the order of their fixture numbers, unless the operator has set an order. */
export function resolveEffectTargets(show: Show, effect: EffectInstance): string[] {
  const targets = expandEffectTargets(show, effect);
  if (effect.fixtureOrderMode === 'custom') return targets;
  const numbered = targets.map((id) => {
    const fixture = targetFixture(show, id);
    return {
      id,
      fixtureId: fixture?.id ?? baseFixtureId(id),
      number: fixture?.fixtureNumber ?? Number.MAX_SAFE_INTEGER,
    };
  });
  numbered.sort((a, b) => a.number - b.number || a.fixtureId.localeCompare(b.fixtureId));
  return numbered.map(({ id }) => id);
}

/** Everything that an effect may read on a target: a cell also shows what its fixture has. */
export function effectAttributes(show: Show, targetId: string): Attribute[] {
  const fixture = targetFixture(show, targetId);
  const personality = fixture && fixturePersonality(show, fixture);
  const segments = personality?.segments ?? [];
  let attributes = [...targetAttributes(show, targetId)];
  if (fixture && personality && segments.length > 0) {
    const own = segments.filter((segment) => `${fixture.id}.${segment.id}` === targetId);
    const cells = (own.length > 0 ? own : segments).flatMap((segment) => segment.attributes);
    const byKey = new Map([...personality.attributes, ...cells].map((attribute) => [attribute.key, attribute]));
    attributes = [...byKey.values()];
  }
  return needsVirtualDimmer(attributes) ? [...attributes, virtualDimmerAttribute] : attributes;
}

/** Effects count pan, tilt and rotations from -1 to 1 around the centre, all others from 0 to 1. */
export function percentToEffectValue(key: string, percent: number): number {
  return rotatingAttributes.has(key) ? percent / 50 - 1 : percent / 100;
}

export function effectValueToPercent(key: string, value: number): number {
  return rotatingAttributes.has(key) ? (value + 1) * 50 : value * 100;
}

const dimmerName = /^dimmer(\s*\d+)?$/i;

export function isDimmerAttribute(attribute: Attribute): boolean {
  const names = [attribute.gdtf?.attributeName, attribute.gdtf?.originalName, attribute.name];
  return attribute.key === 'dimmer' || names.some((name) => dimmerName.test(name?.trim() ?? ''));
}

/** Dims the light of the lamp, not that of a laser beside it. */
export function isLampDimmer(type: Personality, attribute: Attribute): boolean {
  return isDimmerAttribute(attribute) && !lasersBeside(type).has(attribute);
}

/** The attributes that an output moves: one, save for a dimmer output on a fixture with several equal dimmers. */
export function effectOutputAttributes(show: Show, targetId: string, key: string): Attribute[] {
  if (key === 'dimmer') {
    const all = targetAttributes(show, targetId).filter(isDimmerAttribute);
    // One that follows "dimmer" is reached by that name alone: there lies what a look holds for it.
    const isFollower = ({ name, channel }: Attribute) =>
      all.some((other) => other.key === key && other.name === name && other.channel === channel);
    const dimmers = all.filter((own, place) =>
      own.key === key ? all.findIndex((other) => other.key === key) === place : !isFollower(own),
    );
    if (dimmers.length > 1) return leadingDimmers(dimmers);
  }
  const attribute = targetAttribute(show, targetId, key);
  return attribute ? [attribute] : [];
}

/** The master dimmer when one can be told from the others, else all of them. */
function leadingDimmers(dimmers: Attribute[]): Attribute[] {
  const master = dimmers.find(({ name }) => /\bmaster\s+dimmer\b/i.test(name));
  if (master) return [master];
  const plain = dimmers.filter(({ name }) => name.trim().toLowerCase() === 'dimmer');
  const hasOthers = dimmers.some(({ name }) => !dimmerName.test(name.trim()));
  return plain.length === 1 && hasOthers ? plain : dimmers;
}

/**
 * Red, green and blue also as cyan, magenta and yellow where a target mixes with those alone. A cell may have nothing but a
 * dimmer, with the filters of its lamp before it.
 */
export function effectColourForTarget(
  show: Show,
  targetId: string,
  output: Record<string, number>,
): Record<string, number> {
  const { red, green, blue } = output;
  if (!isFiniteNumber(red) || !isFiniteNumber(green) || !isFiniteNumber(blue)) return output;
  const keys = effectAttributes(show, targetId).map(({ key }) => key);
  if (keys.some(isRgbKey) || !keys.some(isSubtractiveKey)) return output;
  return { ...output, cyan: filter(red), magenta: filter(green), yellow: filter(blue) };
}

function filter(colour: number): number {
  return 1 - Math.min(1, Math.max(0, colour));
}
