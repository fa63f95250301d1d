/*
 * Checks how a choice of targets changes when groups, single cells and whole fixtures go in and
 * out. The tests share one small show, and each result is fed into the next call where the steps
 * build on each other. Order matters in the expected lists, as it is the order of the effect.
 */
import { expect, test } from 'vitest';
import { testFixture, testPersonality, testShow } from '../patch/test-records';
import type { EffectInstance } from '../records/effects';
import type { Group } from '../records/palettes';
import { chooseCell, chooseFixture, chooseGroup, chosenTargets, isChosen, moveFixture } from './chosen-targets';

const bar = testPersonality('bar', '', { segments: ['a', 'b', 'c'].map((id) => ({ id, name: id, attributes: [] })) });
/**
 * Has one whole fixture, two of the three cells of the bar, and an id without a fixture, which
 * must drop out.
 */
const group = { id: 'g', number: 4, name: 'Some', fixtureIds: ['two', 'bar.a', 'bar.b', 'gone'] } as Group;
const fixture = testFixture('bar', { personalityId: 'bar', fixtureNumber: 3 });
const show = testShow({
  personalities: [testPersonality('spot', 'dimmer'), bar],
  fixtures: [testFixture('one'), testFixture('two', { fixtureNumber: 2 }), fixture],
  groups: [group],
});

// Taking the group out of a chosen "bar" splits it: a and b go, and "bar.c" stands where "bar"
// stood.
test.each([
  ['a group brings its members', ['one'], true, ['one', 'two', 'bar.a', 'bar.b']],
  ['but not the cells of a whole fixture', ['bar'], true, ['bar', 'two']],
  ['and takes them along', ['two', 'bar.b', 'one'], false, ['one']],
  ['of a whole fixture the other cells stay', ['bar', 'one'], false, ['bar.c', 'one']],
  ['and where they were', ['bar.c', 'bar.b', 'one'], false, ['bar.c', 'one']],
])('%s', (_, targets, on, expected) => {
  expect(chooseGroup(show, targets, group, on)).toEqual(expected);
});

test('cells and whole fixtures take the place of each other', () => {
  const cells = chooseCell(show, ['bar', 'one'], fixture, 'bar.b', false);
  expect(cells).toEqual(['one', 'bar.a', 'bar.c']);
  expect(isChosen(show, new Set(cells), 'bar')).toBe(false);
  // With all three cells in, the bar counts as chosen although "bar" itself isn't in the list.
  expect(isChosen(show, new Set(chooseCell(show, cells, fixture, 'bar.b', true)), 'bar')).toBe(true);
  expect(chooseFixture(cells, 'bar', true)).toEqual(['one', 'bar']);
});

test('groups are taken apart, and an own order keeps all cells of a fixture together', () => {
  const effect = { fixtureIds: ['group:4', 'one', 'two'] } as EffectInstance;
  const targets = chosenTargets(show, effect);
  expect(targets).toEqual(['one', 'two', 'bar.a', 'bar.b']);
  const moved = moveFixture(targets, 'bar', -1);
  expect(moved).toEqual(['one', 'bar.a', 'bar.b', 'two']);
  // Only the custom mode keeps this order; otherwise sorting by fixture number would put "two"
  // before the bar's cells again.
  expect(chosenTargets(show, { ...effect, fixtureIds: moved, fixtureOrderMode: 'custom' })).toEqual(moved);
  expect(moveFixture(moved, 'one', -1)).toEqual(moved);
});
