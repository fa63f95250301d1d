/*
 * Runs compareEngines with seeds 1 to 100 and expects no reported difference.
 */
import { expect, it } from 'vitest';
import { compareEngines } from './testing/compare-engines';

it('the fast engine gives what the plain one gives', () => {
  for (let seed = 1; seed <= 100; seed++) expect(compareEngines(seed, 60)).toBeUndefined();
});
