import { needsVirtualDimmer, virtualDimmerAttribute } from '../fixtures/attributes';
import type { Attribute, Personality } from '../fixtures/records';
import { isColourMixKey } from './attributes';

/** What can hold values in a fixture: first the fixture itself, then each of its cells. */
export interface FixtureUnit {
  /** Follows the fixture id in a target id: nothing for the fixture itself, ".<segment id>" for a cell. */
  suffix: string;
  attributes: Attribute[];
  /** The unit's own attributes by key, the virtual dimmer included. */
  own: ReadonlyMap<string, Attribute>;
  /** Every key that the unit takes values for. A fixture also takes values for what only its cells have. */
  definitions: Map<string, Attribute>;
  needsVirtualDimmer: boolean;
  /** Somewhere in this fixture colour makes light by itself. */
  litByColour: boolean;
  /** A colour value is enough to make light here, or for a fixture in one of its cells: no dimmer stands over it. */
  colourIsLight: boolean;
  /** The fixture has a dimmer channel of its own, which puts out its cells as well. */
  hasMainDimmer: boolean;
}

const known = new WeakMap<Personality, FixtureUnit[]>();

export function fixtureUnits(personality: Personality): FixtureUnit[] {
  let units = known.get(personality);
  if (!units) {
    units = buildUnits(personality);
    known.set(personality, units);
  }
  return units;
}

function buildUnits(personality: Personality): FixtureUnit[] {
  const whole = buildUnit('', personality.attributes);
  const cells = (personality.segments ?? []).map((segment) => buildUnit(`.${segment.id}`, segment.attributes));
  const units = [whole, ...cells];
  const hasMainDimmer = personality.attributes.some(({ key, group }) => group === 'intensity' && !isColourMixKey(key));
  const litByColour = units.some(({ needsVirtualDimmer }) => needsVirtualDimmer);
  for (const unit of units) {
    unit.litByColour = litByColour;
    unit.colourIsLight = !hasMainDimmer && (unit === whole ? litByColour : unit.needsVirtualDimmer);
    unit.hasMainDimmer = hasMainDimmer;
    for (const [key, attribute] of unit.definitions) {
      if (!whole.definitions.has(key)) whole.definitions.set(key, attribute);
    }
  }
  return units;
}

function buildUnit(suffix: string, attributes: Attribute[]): FixtureUnit {
  const own = new Map<string, Attribute>();
  for (const attribute of attributes) if (!own.has(attribute.key)) own.set(attribute.key, attribute);
  const virtual = needsVirtualDimmer(attributes);
  if (virtual) own.set('dimmer', virtualDimmerAttribute);
  return {
    suffix,
    attributes,
    own,
    definitions: new Map(own),
    needsVirtualDimmer: virtual,
    litByColour: false,
    colourIsLight: false,
    hasMainDimmer: false,
  };
}
