// What tells whether the output has to be worked out anew. Unchanged records are the very same objects, so a look at
// each of them is enough.

import { memoised } from '../core/identity';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { fieldsWith } from './fields';

/** Fixtures are looked at one by one: some of their fields don't count. */
const comparedFields = fieldsWith(({ light }) => light !== false).filter((field) => field !== 'fixtures');

/** True when two versions of a show differ at most in what the output does not follow, such as the selection. */
export function isSameShowContent(a: Show, b: Show): boolean {
  if (a === b) return true;
  if (comparedFields.some((field) => a[field] !== b[field]) || a.fixtures.length !== b.fixtures.length) return false;
  return (
    a.fixtures === b.fixtures || a.fixtures.every((fixture, index) => isSameFixturePatch(fixture, b.fixtures[index]))
  );
}

/** Everything but the selection counts: inverts, limits and freezes change the output as much as an address does. */
function isSameFixturePatch(a: Fixture, b: Fixture | undefined): boolean {
  if (a === b) return true;
  if (!b) return false;
  const fields = new Set([...Object.keys(a), ...Object.keys(b)] as (keyof Fixture)[]);
  fields.delete('selected');
  fields.delete('selectedSegmentIds');
  return [...fields].every((field) => a[field] === b[field]);
}

const nothingSelected: string[] = [];

const unselected = memoised((fixtures: Fixture[]): Fixture[] => {
  const isSelected = ({ selected, selectedSegmentIds }: Fixture) => selected || Boolean(selectedSegmentIds?.length);
  if (!fixtures.some(isSelected)) return fixtures;
  return fixtures.map((fixture) =>
    isSelected(fixture) ? { ...fixture, selected: false, selectedSegmentIds: nothingSelected } : fixture,
  );
});

/** The show as the output sees it. The same fixtures give the same list again. */
export function showWithoutSelection(show: Show): Show {
  const fixtures = unselected(show.fixtures);
  if (fixtures === show.fixtures && show.fixtureSelectionOrder.length === 0) return show;
  return { ...show, fixtures, fixtureSelectionOrder: nothingSelected };
}
