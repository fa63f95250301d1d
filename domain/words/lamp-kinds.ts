import { allPersonalityAttributes } from '../fixtures/fixture-units';
import { attributeFamily } from '../programmer/attribute-banks';
import type { Personality } from '../records/fixture-types';

// What people call a lamp by what it can do, whatever its maker or its owner has named it.

interface Abilities {
  moves: boolean;
  hasGobos: boolean;
  hasColours: boolean;
  hasCells: boolean;
  /** Nothing but a level. */
  onlyDims: boolean;
}

function abilitiesOf(type: Personality): Abilities {
  const attributes = allPersonalityAttributes(type);
  const has = (family: string) => attributes.some((attribute) => attributeFamily(attribute) === family);
  return {
    moves: attributes.some(({ key }) => key === 'pan' || key === 'tilt'),
    hasGobos: has('gobo'),
    hasColours: has('colour'),
    hasCells: (type.segments?.length ?? 0) > 0,
    onlyDims: attributes.length > 0 && attributes.every(({ key }) => key === 'dimmer'),
  };
}

const isHead = ({ moves }: Abilities) => moves;

const kinds: ReadonlyMap<string, (abilities: Abilities) => boolean> = new Map([
  ['mover', isHead],
  ['moving', isHead],
  ['head', isHead],
  ['spot', ({ moves, hasGobos }) => moves && hasGobos],
  ['wash', ({ moves, hasGobos }) => moves && !hasGobos],
  ['par', ({ moves, hasColours, hasCells }) => !moves && hasColours && !hasCells],
  ['dimmer', ({ onlyDims }) => onlyDims],
]);

/** Whether people would call a lamp of this type so: the word in its singular. */
export const isOfKind = (type: Personality, word: string): boolean => kinds.get(word)?.(abilitiesOf(type)) ?? false;
