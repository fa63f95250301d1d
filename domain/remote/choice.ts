import type { Fixture } from '../records/patch';

/** What was chosen last of all that the desk and the phones select together. */
export interface Choice {
  /** The id of the phone; null when it was the desk, and empty before anybody has chosen. */
  phone: string | null;
  fixtureIds: readonly string[];
}

/** Short enough for a line on a phone. */
export function nameChosen(fixtures: readonly Pick<Fixture, 'fixtureNumber'>[]): string {
  const numbers = fixtures.map(({ fixtureNumber }) => fixtureNumber);
  return numbers.length > 3 ? `${numbers.length} fixtures` : numbers.join(', ');
}
