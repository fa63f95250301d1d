/*
 * Checks that a maker's name is left out just where the model begins with it as a whole word.
 */
import { expect, it } from 'vitest';
import { testFixture } from '../patch/test-records';
import { fixtureKeyEntries } from './fixture-lists';

it.each([
  ['ACME', 'ACME Par', 'ACME Par — Basic'],
  ['Acme', 'Acmelight', 'Acme Acmelight — Basic'],
])('names the maker %s of %s once', (manufacturer, model, label) => {
  expect(fixtureKeyEntries([testFixture('a', { manufacturer, model })], [])).toMatchObject([{ label }]);
});
