import { ArrowDown, ArrowUp, ChevronRight } from 'lucide-react';
import { type FormEvent, useMemo, useState } from 'react';
import {
  cellTargets,
  chooseCell,
  chooseFixture,
  chooseGroup,
  chosenTargets,
  fixturesOf,
  isChosen,
  moveFixture,
  presentTargets,
  sortByNumber,
} from '../../../domain/effects/chosen-targets';
import type { EffectInstance } from '../../../domain/effects/records';
import type { Group } from '../../../domain/palettes/records';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { Fixture } from '../../../domain/patch/records';
import { toggleIds } from '../../../domain/programmer/selection';
import type { Show } from '../../../domain/show/records';
import { targetFixture } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { CheckBox, Icon, IconKey, ItemEditorDialog } from '../../shared';
import './fixtures-dialog.css';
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
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set());
  const chosen = new Set(targets);
  const groups = useMemo(() => show.groups.toSorted((a, b) => a.number - b.number), [show.groups]);
  const all = useMemo(() => show.fixtures.toSorted((a, b) => a.fixtureNumber - b.fixtureNumber), [show.fixtures]);
  const fixtures = fixturesOf(targets).flatMap((id) => targetFixture(show, id) ?? []);

  const change = (next: string[]) => setTargets(hasOwnOrder ? next : sortByNumber(show, next));
  const move = (fixture: Fixture, step: -1 | 1) => {
    setOwnOrder(true);
    setTargets(moveFixture(targets, fixture.id, step));
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSave(presentTargets(show, targets), hasOwnOrder ? 'custom' : undefined);
  };
  return (
    <ItemEditorDialog
      title="Select Effect Fixtures"
      subtitle={`${effect.name} · ${fixtures.length} ${fixtures.length === 1 ? 'fixture' : 'fixtures'} selected`}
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
      <section className="pick-column" aria-label="Fixtures">
        <h3>Fixtures</h3>
        <LongList items={all}>
          {(fixture) => (
            <FixtureRow
              show={show}
              fixture={fixture}
              chosen={chosen}
              isOpen={opened.has(fixture.id)}
              onOpen={(open) => setOpened(new Set(toggleIds([...opened], [fixture.id], open)))}
              onChange={(on) => change(chooseFixture(targets, fixture.id, on))}
              onChangeCell={(cell, on) => change(chooseCell(show, targets, fixture, cell, on))}
            />
          )}
        </LongList>
      </section>
      <section className="pick-column" aria-label="Fixture order">
        <h3>Fixture order</h3>
        {fixtures.length === 0 && <p className="caption">No fixtures selected.</p>}
        <LongList items={fixtures}>
          {(fixture, place) => (
            <div className="order-row">
              <i>{place + 1}</i>
              <span>{fixtureDisplayLabel(fixture)}</span>
              <IconKey
                icon={ArrowUp}
                look="quiet"
                label={`Move ${fixture.name} earlier`}
                disabled={place === 0}
                onClick={() => move(fixture, -1)}
              />
              <IconKey
                icon={ArrowDown}
                look="quiet"
                label={`Move ${fixture.name} later`}
                disabled={place === fixtures.length - 1}
                onClick={() => move(fixture, 1)}
              />
            </div>
          )}
        </LongList>
      </section>
    </ItemEditorDialog>
  );
}

interface RowProps {
  show: Show;
  chosen: ReadonlySet<string>;
  onChange(on: boolean): void;
}

function GroupRow({ show, group, chosen, onChange }: RowProps & { group: Group }) {
  const members = presentTargets(show, group.fixtureIds);
  const isTicked = members.length > 0 && members.every((member) => isChosen(show, chosen, member));
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the box is the control
    <label className="check-row">
      <CheckBox checked={isTicked} onChange={onChange} />
      <b>{group.number}</b>
      <span>{group.name}</span>
      <small>{`${fixturesOf(members).length} fixtures`}</small>
    </label>
  );
}

interface FixtureRowProps extends RowProps {
  fixture: Fixture;
  /** Shows its emitters. */
  isOpen: boolean;
  onOpen(open: boolean): void;
  onChangeCell(cell: string, on: boolean): void;
}

function FixtureRow({ show, fixture, chosen, isOpen, onOpen, onChange, onChangeCell }: FixtureRowProps) {
  const { id, name, fixtureNumber } = fixture;
  const cells = cellTargets(show, fixture);
  const isWhole = isChosen(show, chosen, id);
  if (cells.length < 2) {
    return (
      // biome-ignore lint/a11y/noLabelWithoutControl: the box is the control
      <label className="check-row">
        <CheckBox checked={isWhole} onChange={onChange} />
        <b>{fixtureNumber}</b>
        <span>{name}</span>
      </label>
    );
  }
  const count = cells.filter((cell) => chosen.has(cell)).length;
  return (
    <details className="emitters" open={isOpen} onToggle={(event) => onOpen(event.currentTarget.open)}>
      <summary>
        <Icon of={ChevronRight} />
        <b>{fixtureNumber}</b>
        <span>{name}</span>
        <small className={isWhole || count > 0 ? 'some' : undefined}>
          {isWhole ? 'All emitters' : count > 0 ? `${count}/${cells.length} emitters` : 'No emitters'}
        </small>
      </summary>
      {isOpen && (
        <div className="emitter-cells">
          <CheckBox label="All" checked={isWhole} onChange={onChange} />
          {cells.map((cell, place) => (
            <CheckBox
              key={cell}
              label={String(place + 1).padStart(2, '0')}
              checked={chosen.has(cell)}
              disabled={chosen.has(id)}
              onChange={(on) => onChangeCell(cell, on)}
            />
          ))}
        </div>
      )}
    </details>
  );
}
