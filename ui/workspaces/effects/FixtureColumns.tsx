import { ArrowDown, ArrowUp, ChevronRight } from 'lucide-react';
import { useMemo, useState } from 'react';
import {
  cellTargets,
  chooseCell,
  chooseFixture,
  fixturesOf,
  isChosen,
  moveFixture,
} from '../../../domain/effects/chosen-targets';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import { toggleIds } from '../../../domain/programmer/selection';
import type { Fixture } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import { targetFixture } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { CheckBox, Icon, IconKey } from '../../shared';
import './fixtures-dialog.css';
import { LongList } from './LongList';

interface ColumnProps {
  /** Whole fixtures and single cells, in their order. */
  targets: readonly string[];
  onChange(targets: string[]): void;
}

/** Every fixture and emitter of the show, to be taken in or left out. */
export function FixtureColumn({ targets, onChange }: ColumnProps) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set());
  const all = useMemo(() => show.fixtures.toSorted((a, b) => a.fixtureNumber - b.fixtureNumber), [show.fixtures]);
  const chosen = new Set(targets);
  return (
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
            onChange={(on) => onChange(chooseFixture(targets, fixture.id, on))}
            onChangeCell={(cell, on) => onChange(chooseCell(show, targets, fixture, cell, on))}
          />
        )}
      </LongList>
    </section>
  );
}

/** The fixtures that were taken in, one after the other. */
export function OrderColumn({ targets, none, onChange }: ColumnProps & { none: string }) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  const fixtures = fixturesOf(targets).flatMap((id) => targetFixture(show, id) ?? []);
  return (
    <section className="pick-column" aria-label="Fixture order">
      <h3>Fixture order</h3>
      {fixtures.length === 0 && <p className="caption">{none}</p>}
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
              onClick={() => onChange(moveFixture(targets, fixture.id, -1))}
            />
            <IconKey
              icon={ArrowDown}
              look="quiet"
              label={`Move ${fixture.name} later`}
              disabled={place === fixtures.length - 1}
              onClick={() => onChange(moveFixture(targets, fixture.id, 1))}
            />
          </div>
        )}
      </LongList>
    </section>
  );
}

interface FixtureRowProps {
  show: Show;
  fixture: Fixture;
  chosen: ReadonlySet<string>;
  /** Shows its emitters. */
  isOpen: boolean;
  onOpen(open: boolean): void;
  onChange(on: boolean): void;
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
