import { isShutter } from '../gdtf/shutters';
import { type AttributeTargets, levelAttributeValues } from '../programmer/attribute-values';
import type { ValueChange } from '../programmer/values';
import type { Attribute } from '../records/fixture-types';
import { sameBeam } from '../visualiser/beam-ends';
import { sameStrobe } from './strobes';

/**
 * All do what the first one does at that value: where it is open, another maker has put a strobe, and where it is wide,
 * another zoom is narrow. A shutter that can't do it stays as it is.
 */
export function placeAttributeValues(targets: readonly AttributeTargets[], value: number): ValueChange[] {
  const [first] = targets;
  if (!first) return [];
  // Hundreds of lamps share one.
  const values = new Map<Attribute, number | undefined>([[first.attribute, value]]);
  return targets.flatMap((target) => {
    const { attribute } = target;
    if (!values.has(attribute)) values.set(attribute, samePlace(first.attribute, value, attribute));
    const own = values.get(attribute);
    return own === undefined ? [] : levelAttributeValues([target], own);
  });
}

function samePlace(from: Attribute, value: number, to: Attribute): number | undefined {
  if (isShutter(from) !== isShutter(to)) return undefined;
  return isShutter(from) ? sameStrobe(from, value, to) : sameBeam(from, value, to);
}
