import type { Personality } from '../fixtures/records';
import type { FixtureMacro } from './records';

/** The timed sequences that the maker of the fixture defined. */
export function personalityFixtureMacros(personality: Pick<Personality, 'metadata'>): FixtureMacro[] {
  const macros: unknown = personality.metadata?.fixtureMacros;
  return Array.isArray(macros) ? macros : [];
}
