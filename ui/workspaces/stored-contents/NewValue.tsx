/*
 * A small form that adds a value for one attribute to a list of value rows. The hook below it
 * joins fixtures and groups into one list of targets, each with the fixture ids it stands for, so
 * adding works the same for both. The rows belong to the caller: addValues works out the new list
 * and onAdd hands it back.
 */
import { Plus } from 'lucide-react';
import { useMemo, useState } from 'react';
import { addValues, type ValueRow } from '../../../domain/cues/value-rows';
import { baseFixtureId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { DraftNumberField } from '../../fields';
import { Key, Select } from '../../shared';
import type { SelectOption } from '../../shared/Select';
import { fixtureOption, groupOption } from './target-options';

interface NewValueProps {
  rows: readonly ValueRow[];
  attributes: readonly SelectOption<string>[];
  /**
   * Leaving this out means that all fixtures may be chosen, while an empty list means none.
   */
  availableFixtureIds?: readonly string[];
  onAdd(rows: ValueRow[]): void;
}

/** A value for a fixture, or for all of a group. */
export function NewValue({ rows, attributes, availableFixtureIds, onAdd }: NewValueProps) {
  const targets = useAvailableTargets(availableFixtureIds);
  const [chosen, setChosen] = useState<string>();
  // Read from the attributes on the first render only; a later change of the list does not move
  // the choice.
  const [attribute, setAttribute] = useState(attributes[0]?.value ?? 'dimmer');
  const [value, setValue] = useState<number | undefined>(0);
  // Before the first choice, or when the chosen target is no longer available, the first target
  // serves. There is no target at all when the list is empty.
  const target = targets.find((candidate) => candidate.value === chosen) ?? targets[0];
  const add = () => {
    // Enter in the number field comes straight here, past the disabled key, so the same checks are
    // needed again. An empty field gives undefined, which is added as 0; NaN adds nothing.
    if (target && !Number.isNaN(value)) onAdd(addValues(rows, target.targetIds, attribute, value ?? 0));
  };
  return (
    <div className="new-value">
      <Select
        aria-label="Fixture or group"
        disabled={!target}
        value={target?.value ?? ''}
        options={targets}
        onChange={setChosen}
      />
      <Select aria-label="New attribute" value={attribute} options={attributes} onChange={setAttribute} />
      <DraftNumberField aria-label="New value" min={0} max={100} value={value} onChange={setValue} onEnter={add} />
      <Key icon={Plus} disabled={!target || Number.isNaN(value)} onClick={add}>
        Add Value
      </Key>
    </div>
  );
}

/** Of a group only those of its members that are available. */
function useAvailableTargets(ids: readonly string[] | undefined) {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const groups = useSlice(app.show, ({ show }) => show.groups);
  // Compares ids by identity, so a caller that builds a new array for each render makes this run
  // each time.
  return useMemo(() => {
    const available = ids && new Set(ids);
    // The available ids are base ids, so a group member is reduced to its base fixture before the
    // lookup but stays in targetIds under its full id.
    const isAvailable = (id: string) => !available || available.has(baseFixtureId(id));
    // Fixtures come first, by number, then groups in the order of the show. A group is cut down to
    // its available members before the check for emptiness, so one that has lost them all is not
    // offered.
    return [
      ...fixtures
        .filter(({ id }) => isAvailable(id))
        .toSorted((a, b) => a.fixtureNumber - b.fixtureNumber)
        .map((fixture) => ({ ...fixtureOption(fixture), targetIds: [fixture.id] })),
      ...groups
        .map((group) => ({ ...groupOption(group), targetIds: group.fixtureIds.filter(isAvailable) }))
        .filter(({ targetIds }) => targetIds.length > 0),
    ];
  }, [fixtures, groups, ids]);
}
