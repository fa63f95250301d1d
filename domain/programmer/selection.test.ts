/*
 * Checks how choices build on one another, on a small patch with and without cells. Each test
 * starts from a fresh `rig()`, and `choose` merges the result of each step into the show before
 * the next one runs. Results are read back in two orders: `orderOf` and `groupTargetIds` follow
 * the order of choosing, `selectedTargetIds` follows the patch.
 */
import { describe, expect, it } from 'vitest';
import { testFixture, testPersonality, testShow } from '../patch/test-records';
import type { Show } from '../records/show';
import {
  groupTargetIds,
  isGroupFullySelected,
  type Selection,
  selectCells,
  selectedFixturesInOrder,
  selectedTargetIds,
  selectFixtures,
  selectGroup,
  toggleCell,
  toggleCellIndex,
  toggleFixture,
} from './selection';

/**
 * Ids count from 1 while indexes count from 0, so index 2 is the cell with id '3'.
 */
const cells = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: String(index + 1), name: '', attributes: [] }));

/** Three spots, a bar of four cells and one of two. */
function rig(): Show {
  return testShow({
    fixtures: [
      ...['a', 'b', 'c'].map((id) => testFixture(id)),
      testFixture('bar', { personalityId: 'bar' }),
      testFixture('duo', { personalityId: 'duo' }),
    ],
    personalities: [
      testPersonality('spot', 'dimmer'),
      testPersonality('bar', '', { segments: cells(4) }),
      testPersonality('duo', '', { segments: cells(2) }),
    ],
  });
}

/** Carries out one selection after the other. */
function choose(show: Show, ...steps: ((show: Show) => Selection)[]): Show {
  let now = show;
  // A selection holds only two fields of the show, so it is laid over the rest; each step sees
  // what the one before it chose.
  for (const step of steps) now = { ...now, ...step(now) };
  return now;
}

const orderOf = (show: Show) => selectedFixturesInOrder(show).map(({ id }) => id);

describe('the selection', () => {
  it('keeps the order in which fixtures were chosen', () => {
    const one = choose(rig(), (show) => selectFixtures(show, ['a']));
    expect(orderOf(choose(one, (show) => selectFixtures(show, ['b', 'a'], true)))).toEqual(['a', 'b']);
    expect(orderOf(choose(one, (show) => selectFixtures(show, ['c', 'b'])))).toEqual(['c', 'b']);
    expect(orderOf(choose(one, (show) => selectFixtures(show, ['gone'])))).toEqual([]);
    // Starting from a, the toggles give a b, then b, then b a: a fixture that is switched on again
    // goes to the end.
    const again = choose(
      one,
      (show) => toggleFixture(show, 'b'),
      ...['a', 'a'].map((id) => (show: Show) => toggleFixture(show, id)),
    );
    expect(orderOf(again)).toEqual(['b', 'a']);
  });

  it('gives back the same records when nothing changes', () => {
    const show = choose(rig(), (now) => selectFixtures(now, ['a', 'bar']));
    // `toEqual` alone would accept equal copies, so identity is checked for each list.
    expect(selectFixtures(show, ['a', 'bar'])).toEqual({
      fixtures: expect.toSatisfy((list) => list === show.fixtures),
      fixtureSelectionOrder: expect.toSatisfy((list) => list === show.fixtureSelectionOrder),
    });
    expect(toggleFixture(show, 'gone')).toBe(show);
  });

  it('keeps chosen cells when a fixture is selected again, but not when it was switched off and on', () => {
    const show = choose(
      rig(),
      (now) => selectFixtures(now, ['bar']),
      (now) => selectCells(now, new Map([['bar', ['1', '4', 'gone']]]), false),
    );
    expect(selectedTargetIds(show)).toEqual(['bar.2', 'bar.3']);
    expect(selectedTargetIds(choose(show, (now) => selectFixtures(now, ['bar'])))).toEqual(['bar.2', 'bar.3']);
    // Off empties the list of cells and on fills it with all four; the earlier choice of 2 and 3
    // is not restored.
    const toggled = choose(show, ...[1, 2].map(() => (now: Show) => toggleFixture(now, 'bar')));
    expect(selectedTargetIds(toggled)).toHaveLength(4);
  });

  it('adds the cells of a group to those that are chosen, and takes only them away again', () => {
    const group = { fixtureIds: ['bar.1'] };
    const show = choose(
      rig(),
      (now) => selectFixtures(now, ['a', 'bar']),
      (now) => selectCells(now, new Map([['bar', ['1', '2', '4']]]), false),
      (now) => selectGroup(now, group),
    );
    // Only cell 3 was left, and the group's cell 1 is added behind it, so the cells stand in the
    // order of choosing.
    expect(selectedTargetIds(show)).toEqual(['a', 'bar.3', 'bar.1']);
    expect(isGroupFullySelected(show, group)).toBe(true);
    expect(isGroupFullySelected(show, { fixtureIds: [] })).toBe(false);
    expect(isGroupFullySelected(show, { fixtureIds: ['a', 'bar.2'] })).toBe(false);
    const without = choose(show, (now) => selectGroup(now, group, true));
    expect(selectedTargetIds(without)).toEqual(['a', 'bar.3']);
    // With its last cell gone the fixture is deselected; if it stayed selected, its empty list
    // would mean the whole fixture.
    expect(orderOf(choose(without, (now) => selectGroup(now, { fixtureIds: ['bar.3'] }, true)))).toEqual(['a']);
  });

  it('chooses the same cell of several fixtures at once', () => {
    const show = choose(
      rig(),
      (now) => selectFixtures(now, ['duo', 'bar']),
      (now) => toggleCellIndex(now, null),
    );
    expect(groupTargetIds(show, 'sub-fixtures')).toEqual(['duo', 'bar']);
    const third = choose(show, (now) => toggleCellIndex(now, 2));
    // The duo has no cell at index 2 and stays a whole target; only the bar changes.
    expect(groupTargetIds(third, 'sub-fixtures')).toEqual(['duo', 'bar.3']);
    expect(groupTargetIds(third, 'fixtures')).toEqual(['duo', 'bar']);
    // The duo does not count when deciding on or off, so the second toggle takes cell 3 out and
    // leaves the bar whole. The bar now comes first because this list follows the patch.
    expect(selectedTargetIds(choose(third, (now) => toggleCellIndex(now, 2)))).toEqual(['bar', 'duo']);
    const whole = choose(
      third,
      (now) => toggleCell(now, 'bar', '4'),
      (now) => toggleCell(now, 'bar', null),
    );
    expect(selectedTargetIds(whole)).toEqual(['bar', 'duo']);
  });
});
