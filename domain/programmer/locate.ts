import { copyRecord } from '../core/maps';
import { virtualDimmerColourDefault } from '../engine/attributes';
import { colourMixingKeys, needsVirtualDimmer, virtualDimmerAttribute } from '../fixtures/attributes';
import type { Attribute } from '../fixtures/records';
import { allPersonalityAttributes } from '../patch/attribute-targets';
import type { Fixture } from '../patch/records';
import type { Show } from '../show/records';
import { fixturePersonality, targetAttributes } from '../show/show-index';
import { attributeBank } from './attribute-banks';
import type { ProgrammerValues } from './records';
import { selectedFixturesInOrder, selectedTargetsOf } from './selection';

/** The programmer's values with every attribute of the selection where its fixture is easiest to find. */
export function locateValues(show: Show, values: ProgrammerValues, now: number): ProgrammerValues {
  const located = copyRecord(values);
  for (const fixture of selectedFixturesInOrder(show)) {
    for (const [targetId, attributes] of locatedAttributes(show, fixture)) {
      const target = copyRecord(located[targetId]);
      for (const attribute of attributes) {
        target[attribute.key] = { value: locateValue(attribute, attributes), source: 'locate', updatedAt: now };
      }
      located[targetId] = target;
    }
  }
  return located;
}

/** Many types say nothing of their colours. Without any the lamp would stay dark at full. */
function locateValue(attribute: Attribute, attributes: readonly Attribute[]): number {
  const isMixed = colourMixingKeys.has(attribute.key);
  const saysNothing = attributes.every((own) => !colourMixingKeys.has(own.key) || own.locateValue === 0);
  return isMixed && saysNothing ? virtualDimmerColourDefault(attribute, attributes) : attribute.locateValue;
}

function locatedAttributes(show: Show, fixture: Fixture): (readonly [string, readonly Attribute[]])[] {
  const personality = fixturePersonality(show, fixture);
  const hasVirtualDimmer = needsVirtualDimmer(allPersonalityAttributes(personality));
  const targets = selectedTargetsOf(show, fixture).map((targetId) => {
    const attributes = targetAttributes(show, targetId);
    const hasDimmer = attributes.some(({ key }) => key === 'dimmer');
    return [targetId, hasVirtualDimmer && !hasDimmer ? [...attributes, virtualDimmerAttribute] : attributes] as const;
  });
  if (targets.some(([targetId]) => targetId === fixture.id)) return targets;
  // Cells stay dark behind a dimmer or shutter that all of them share.
  const shared = personality.attributes.filter((attribute) => attributeBank(attribute) === 'dimmer');
  return shared.length > 0 ? [...targets, [fixture.id, shared]] : targets;
}
