/*
 * Narrows the stored rows in steps: by type, then by attribute and owner, and finally puts them in
 * the order of the targets. The attribute choices are made from the rows that the type filter
 * leaves, the owner choices from all rows, so apart from "all" both offer only what the stored
 * rows bring with them. The filters go back together with their setters, beside the visible rows.
 */
import { useMemo, useState } from 'react';
import type { ValueRow } from '../../../domain/cues/value-rows';
import type { ValueTargets } from '../../../domain/cues/value-targets';
import { attributeFamilyLabels } from '../../../domain/fixtures/attributes';
import { attributeBanks } from '../../../domain/programmer/attribute-banks';
import type { AttributeFamily } from '../../../domain/records/fixture-types';
import type { Group } from '../../../domain/records/palettes';
import type { Fixture } from '../../../domain/records/patch';
import type { SelectOption } from '../../shared/Select';
import { fixtureOption, groupOption } from './target-options';
import { attributeOption } from './use-value-targets';

type TypeFilter = AttributeFamily | 'all';

export interface ValueFilters {
  /** "all", "group:<id>" or "fixture:<id>". */
  owner: string;
  owners: readonly SelectOption<string>[];
  setOwner(owner: string): void;
  type: TypeFilter;
  types: readonly SelectOption<TypeFilter>[];
  setType(type: TypeFilter): void;
  attribute: string;
  /** The first one is "all". */
  attributes: readonly SelectOption<string>[];
  setAttribute(attribute: string): void;
}

const types: readonly SelectOption<TypeFilter>[] = [
  { value: 'all', label: 'All attribute types' },
  ...attributeBanks.map((bank) => ({ value: bank, label: attributeFamilyLabels[bank] })),
];

/** Which of the stored values are to be seen. */
export function useValueFilters(
  rows: readonly ValueRow[],
  targets: ValueTargets,
  known: readonly SelectOption<string>[],
): [filters: ValueFilters, visible: readonly ValueRow[]] {
  const [owner, setOwner] = useState('all');
  const [type, setTypeFilter] = useState<TypeFilter>('all');
  const [chosenAttribute, setAttribute] = useState('all');
  // Any choice of type puts the attribute back to "all", even if the new type has the old
  // attribute too.
  const setType = (next: TypeFilter) => {
    setTypeFilter(next);
    setAttribute('all');
  };

  const owners = useMemo(() => listOwners(rows, targets), [rows, targets]);
  // Kept apart from the visible rows because the attribute choices are built from it. Built from
  // the visible rows, they would shrink to the one attribute just chosen.
  const ofType = useMemo(
    () =>
      type === 'all' ? rows : rows.filter(({ fixtureId, attribute }) => targets.bank(fixtureId, attribute) === type),
    [rows, targets, type],
  );
  const attributes = useMemo(() => {
    // The set offers an attribute once, however many fixtures have a value for it.
    const keys = [...new Set(ofType.map((row) => row.attribute))];
    const options = keys.map((key) => attributeOption(key, known)).sort((a, b) => a.label.localeCompare(b.label));
    return [{ value: 'all', label: 'All attributes' }, ...options];
  }, [ofType, known]);
  // The chosen attribute can drop out of the list, for instance when its last row is removed. The
  // filter then acts as "all" instead of leaving the table empty. The choice stays in state and
  // takes hold again if such a row returns.
  const attribute = attributes.some(({ value }) => value === chosenAttribute) ? chosenAttribute : 'all';

  const visible = useMemo(() => {
    const shown = (row: ValueRow) =>
      (attribute === 'all' || row.attribute === attribute) && isOwner(targets, row, owner);
    return targets.inOrder(ofType.filter(shown));
  }, [ofType, targets, owner, attribute]);
  return [{ owner, owners, setOwner, type, types, setType, attribute, attributes, setAttribute }, visible];
}

function isOwner(targets: ValueTargets, { fixtureId }: ValueRow, owner: string): boolean {
  if (owner === 'all') return true;
  const target = targets.find(fixtureId);
  // A fixture in groups 1 and 2 is found under either group as well as under its own option.
  return owner === `fixture:${target.fixtureId}` || target.groups.some(({ id }) => owner === `group:${id}`);
}

function listOwners(rows: readonly ValueRow[], targets: ValueTargets): SelectOption<string>[] {
  // Sets drop duplicates by identity, so a group shared by several fixtures is listed once as long
  // as the targets hand out the same object for it.
  const groups = new Set<Group>();
  const fixtures = new Set<Fixture>();
  for (const id of new Set(rows.map(({ fixtureId }) => fixtureId))) {
    const target = targets.find(id);
    // A row can name a fixture that the targets have no record of. It gets no option of its own,
    // yet its rows still show under "all".
    if (target.fixture) fixtures.add(target.fixture);
    for (const group of target.groups) groups.add(group);
  }
  // Groups stand before fixtures, and each kind is sorted by number as a number, so 2 comes before
  // 10.
  return [
    { value: 'all', label: 'All fixtures' },
    ...[...groups].sort((a, b) => a.number - b.number).map(groupOption),
    ...[...fixtures].sort((a, b) => a.fixtureNumber - b.fixtureNumber).map(fixtureOption),
  ];
}
