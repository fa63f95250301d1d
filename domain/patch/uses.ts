import { isSameMode } from '../fixtures/identity';
import type { Personality, PersonalityReference } from '../records/fixture-types';
import { byId } from '../show/show-index';
import { collectUsedPersonalityIds, createPersonalityReference } from './used-types';

/** A fixture type that a show uses. */
interface TypeUse {
  reference: PersonalityReference;
  /** How many patched fixtures are of it. None while all of them are exchanged for others. */
  patched: number;
}

type ShowTypes = Parameters<typeof collectUsedPersonalityIds>[0] & { personalities: Personality[] };

export function listTypeUses(show: ShowTypes): TypeUse[] {
  const patched = new Map<string, number>();
  for (const { personalityId } of show.fixtures) patched.set(personalityId, (patched.get(personalityId) ?? 0) + 1);
  return [...collectUsedPersonalityIds(show)].map((id) => {
    const type = byId(show.personalities).get(id);
    const reference = type ? createPersonalityReference(type) : { id, manufacturer: '', model: '', mode: '' };
    return { reference, patched: patched.get(id) ?? 0 };
  });
}

/** A show from another computer may know the library's type under an id of its own. */
export const isUseOf = ({ reference }: TypeUse, personality: Personality) =>
  personality.id === reference.id || isSameMode(personality, reference);

/** How many patched fixtures are of any of these types. */
export function countPatched(uses: readonly TypeUse[], personalities: readonly Personality[]): number {
  return uses.reduce(
    (sum, use) => (personalities.some((personality) => isUseOf(use, personality)) ? sum + use.patched : sum),
    0,
  );
}
