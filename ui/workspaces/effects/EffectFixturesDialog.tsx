import { type FormEvent, useMemo, useState } from 'react';
import { counted } from '../../../domain/core/text';
import {
  chooseGroup,
  chosenTargets,
  fixturesOf,
  isChosen,
  presentTargets,
  sortByNumber,
} from '../../../domain/effects/chosen-targets';
import type { EffectInstance } from '../../../domain/records/effects';
import type { Group } from '../../../domain/records/palettes';
import type { Show } from '../../../domain/records/show';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { CheckBox, ItemEditorDialog } from '../../shared';
import { FixtureColumn, OrderColumn } from './FixtureColumns';
import { LongList } from './LongList';

interface EffectFixturesDialogProps {
  effect: EffectInstance;
  onClose(): void;
  onSave(fixtureIds: string[], fixtureOrderMode: 'custom' | undefined): void;
}

/** On which fixtures or emitters an effect runs, and in which order it reaches them. */
export function EffectFixturesDialog({ effect, onClose, onSave }: EffectFixturesDialogProps) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  const [targets, setTargets] = useState(() => chosenTargets(show, effect));
  const [hasOwnOrder, setOwnOrder] = useState(effect.fixtureOrderMode === 'custom');
  const chosen = new Set(targets);
  const groups = useMemo(() => show.groups.toSorted((a, b) => a.number - b.number), [show.groups]);
  const count = fixturesOf(presentTargets(show, targets)).length;

  const change = (next: string[]) => setTargets(hasOwnOrder ? next : sortByNumber(show, next));
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSave(presentTargets(show, targets), hasOwnOrder ? 'custom' : undefined);
  };
  return (
    <ItemEditorDialog
      title="Select Effect Fixtures"
      subtitle={`${effect.name} · ${counted(count, 'fixture')} selected`}
      submitLabel="Apply Selection"
      className="effect-fixtures-dialog"
      onClose={onClose}
      onSubmit={submit}
    >
      <section className="pick-column" aria-label="Groups">
        <h3>Groups</h3>
        {show.groups.length === 0 && <p className="caption">No groups are available.</p>}
        <LongList items={groups}>
          {(group) => (
            <GroupRow
              show={show}
              group={group}
              chosen={chosen}
              onChange={(on) => change(chooseGroup(show, targets, group, on))}
            />
          )}
        </LongList>
      </section>
      <FixtureColumn targets={targets} onChange={change} />
      <OrderColumn
        targets={targets}
        none="No fixtures selected."
        onChange={(next) => {
          setOwnOrder(true);
          setTargets(next);
        }}
      />
    </ItemEditorDialog>
  );
}

interface GroupRowProps {
  show: Show;
  group: Group;
  chosen: ReadonlySet<string>;
  onChange(on: boolean): void;
}

function GroupRow({ show, group, chosen, onChange }: GroupRowProps) {
  const members = presentTargets(show, group.fixtureIds);
  const isTicked = members.length > 0 && members.every((member) => isChosen(show, chosen, member));
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the box is the control
    <label className="check-row">
      <CheckBox checked={isTicked} onChange={onChange} />
      <b>{group.number}</b>
      <span>{group.name}</span>
      <small>{counted(fixturesOf(members).length, 'fixture')}</small>
    </label>
  );
}
