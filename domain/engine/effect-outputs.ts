import { copyRecord } from '../core/maps';
import { outputKeys } from '../effects/library';
import { isEffectOn } from '../effects/run';
import { dimsCells, effectOutputAttributes, ownDimmer, resolveEffectTargets } from '../effects/targets';
import { isColourMixKey, isSubtractiveKey } from '../fixtures/attributes';
import { fixtureUnits } from '../fixtures/fixture-units';
import { laserCells } from '../fixtures/lasers';
import type { Cue, CueList, CueValues } from '../records/cues';
import type { EffectInstance } from '../records/effects';
import type { Attribute } from '../records/fixture-types';
import type { Show } from '../records/show';
import { showIndex, type Target } from '../show/show-index';
import { isLightOrColour } from './attributes';
import { type TrackedValues, trackCueListValues, trackedCueListEffects } from './tracking';

/** An attribute that an effect moves, and whose it is. */
export interface DrivenAttribute {
  target: Target;
  attribute: Attribute;
  /** What the effect itself calls it: "dimmer" for each of several dimmers. */
  output: string;
  /** It is full while the effect dims the cells below it. */
  opens?: true;
}

/**
 * What an output key of an effect moves on a target. Where a cell lacks the attribute, that of its fixture is meant, or of
 * the laser beside it. `byCell` as `dimsCells` says.
 */
export function drivenAttributes(show: Show, from: Target, key: string, byCell = false): DrivenAttribute[] {
  const attribute = key === 'dimmer' && from.isCell ? ownDimmer(from.unit, byCell) : undefined;
  if (key === 'dimmer' && (from.unit.isBehindDimmer || (attribute && attribute.key !== key))) {
    const lamp = from.unit.isBehindDimmer && showIndex(show).target(from.fixture.id);
    const above = lamp ? drivenAttributes(show, lamp, key) : [];
    if (!attribute) return above;
    return [{ target: from, attribute, output: key }, ...above.map((each) => ({ ...each, opens: true as const }))];
  }
  const [whole] = fixtureUnits(from.personality);
  const { definitions } = from.unit;
  const laser = laserCells(from.personality).find((cell) => cell.attributes.some((own) => own.key === key));
  const other = whole?.own.has(key) ? '' : laser && `.${laser.id}`;
  const target = definitions.has(key) || other === undefined ? from : showIndex(show).target(from.fixture.id + other);
  if (!target) return [];
  return effectOutputAttributes(show, target.id, key)
    .filter((attribute) => target.unit.definitions.has(attribute.key))
    .map((attribute) => ({ target, attribute, output: key }));
}

/** All that an effect moves, on all its targets. */
export function drivenBy(show: Show, effect: EffectInstance): DrivenAttribute[] {
  const byCell = dimsCells(effect);
  return resolveEffectTargets(show, effect).flatMap((id) => {
    const from = showIndex(show).target(id);
    return from ? outputKeys(effect).flatMap((key) => drivenAttributes(show, from, key, byCell)) : [];
  });
}

/** What a look holds, with the colours that its effects move at their darkest: there, others are seen most. */
export function withEffectColours(show: Show, { values, effects }: Cue): CueValues {
  const all = copyRecord(values);
  for (const { target, attribute } of effects.filter(isEffectOn).flatMap((effect) => drivenBy(show, effect))) {
    const { key } = attribute;
    if (!isColourMixKey(key)) continue;
    all[target.id] = copyRecord({ ...all[target.id], [key]: { value: isSubtractiveKey(key) ? 100 : 0 } });
  }
  return all;
}

/** The targets whose levels are among them: they have light while the effect runs. */
export const litTargets = (driven: readonly DrivenAttribute[]): string[] =>
  driven.flatMap(({ target, attribute }) => (attribute.group === 'intensity' ? target.id : []));

/**
 * Whether a later step has set what an effect of an earlier one drives. That is so for light and colours: heads and beams go
 * on moving, around their new place. A cell without a value of its own has its fixture's, and all dimmers that an effect
 * moves as one also give way to what is set as the dimmer.
 */
export function isTakenOver(
  { origins }: Pick<TrackedValues, 'origins'>,
  originStepIndex: number,
  { target, attribute, output }: DrivenAttribute,
): boolean {
  const setBy = (key: string) => origins[target.id]?.[key] ?? origins[target.fixture.id]?.[key] ?? -1;
  return Math.max(setBy(attribute.key), setBy(output)) > originStepIndex && isLightOrColour(attribute);
}

/** What effects from earlier steps, or from this one, still drive in a step. */
export function drivenInStep(
  show: Show,
  cueList: CueList,
  place: number,
  isMeant: (originStepIndex: number) => boolean,
) {
  const values = trackCueListValues(cueList, place);
  return trackedCueListEffects(cueList, place).flatMap(({ effect, originStepIndex }) => {
    if (!effect.enabled || !isMeant(originStepIndex)) return [];
    return drivenBy(show, effect).filter((driven) => !isTakenOver(values, originStepIndex, driven));
  });
}

/** A chase, a pulse: it moves levels. */
export const isDimming = (effect: EffectInstance) => outputKeys(effect).includes('dimmer');
