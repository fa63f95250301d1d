import { memo, useEffect, useMemo, useRef, useState } from 'react';
import {
  describePowerSource,
  fixturesOnPowerSource,
  powerSourcePhase,
  totalCableLength,
} from '../../../../domain/power/sources';
import type { Fixture } from '../../../../domain/records/patch';
import type { PowerSource } from '../../../../domain/records/power';
import { byId } from '../../../../domain/show/show-index';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { assignFixturePower, changeFixturePower } from '../../../commands/power/power';
import { OptionalNumberField, TextField } from '../../../fields';
import { Cell, type Column, Row, RowsInSight, rowHeight, Select, Table } from '../../../shared';

const columns: readonly Column[] = [
  { heading: 'Fixture', width: 136 },
  { heading: 'Source', width: 236 },
  { heading: 'Phase', figure: true, width: 56 },
  { heading: 'Load A', figure: true, width: 70 },
  { heading: 'Cable', figure: true, width: 62 },
  { heading: 'Connector', width: 128 },
  { heading: 'Circuit', width: 92 },
  { heading: 'Breakout', width: 128 },
  { heading: 'Network', width: 100 },
  { heading: 'Port / node', width: 116 },
  { heading: 'Notes', width: 160 },
];

const networks = [
  { value: '', label: '—' },
  { value: 'artnet', label: 'Art-Net' },
  { value: 'sacn', label: 'sACN' },
  { value: 'other', label: 'Other' },
];

interface PowerScheduleProps {
  sources: readonly PowerSource[];
  selectedId: string;
  /** The source that was pressed last, a new record for each press: its first fixture comes into sight. */
  pressed: { sourceId: string };
}

export function PowerSchedule({ sources, selectedId, pressed }: PowerScheduleProps) {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const [region, setRegion] = useState<HTMLElement | null>(null);
  const fed = useMemo(
    () => new Set(fixturesOnPowerSource(selectedId, fixtures, sources)),
    [selectedId, fixtures, sources],
  );
  const options = useMemo(
    () => [
      { value: '', label: '—' },
      ...sources
        .filter(({ assignable }) => assignable !== false)
        .map((source) => ({ value: source.id, label: describePowerSource(source, sources) })),
    ],
    [sources],
  );
  const firstFed = useRef(-1);
  firstFed.current = fixtures.findIndex(({ id }) => fed.has(id));
  useEffect(() => {
    if (pressed.sourceId && region) showRow(region, firstFed.current);
  }, [pressed, region]);
  return (
    <section className="power-schedule" aria-label="Fixture power and network schedule">
      <h3>Fixture power and network schedule</h3>
      <div ref={setRegion} className="table-region">
        <Table label="Fixture power and network" className="power-table" columns={columns}>
          <RowsInSight region={region} count={fixtures.length} height={rowHeight()}>
            {(place) => {
              const fixture = fixtures[place];
              return (
                fixture && (
                  <FixtureRow key={fixture.id} {...{ place, fixture, sources, options }} isFed={fed.has(fixture.id)} />
                )
              );
            }}
          </RowsInSight>
        </Table>
      </div>
    </section>
  );
}

/** Scrolls no further than it must. */
function showRow(region: HTMLElement, place: number) {
  if (place < 0) return;
  const headings = region.querySelector('thead')?.clientHeight ?? 0;
  const top = place * rowHeight();
  const least = headings + top + rowHeight() - region.clientHeight;
  const { scrollTop } = region;
  const next = Math.min(top, Math.max(least, scrollTop));
  if (next !== scrollTop) region.scrollTo({ top: next, behavior: 'smooth' });
}

interface FixtureRowProps {
  place: number;
  fixture: Fixture;
  sources: readonly PowerSource[];
  options: readonly { value: string; label: string }[];
  /** By the selected source. */
  isFed: boolean;
}

const FixtureRow = memo(function FixtureRow({ place, fixture, sources, options, isFed }: FixtureRowProps) {
  const app = useApp();
  const { id, fixtureNumber, name, powerSourceId = '' } = fixture;
  const source = byId(sources).get(powerSourceId);
  const cable = source && totalCableLength(source, sources);
  const chosen = options.find(({ value }) => value === powerSourceId);
  const change = (fields: Partial<Fixture>, label: string) => changeFixturePower(app, id, fields, label);
  const text = (key: 'powerConnector' | 'powerCircuit' | 'powerBreakout', what: string, list?: string) => (
    <Cell>
      <TextField
        aria-label={`${what} of fixture ${fixtureNumber}`}
        list={list}
        value={fixture[key] ?? ''}
        onCommit={(typed) => change({ [key]: typed }, 'Edit fixture power')}
      />
    </Cell>
  );
  return (
    <Row selected={fixture.selected} className={isFed ? 'power-fed' : undefined} data-place={place}>
      <Cell className="target" title={name}>
        <b>{fixtureNumber}.</b>
        {name}
      </Cell>
      <Cell>
        <Select
          isOneOfMany
          aria-label={`Source of fixture ${fixtureNumber}`}
          title={chosen?.label}
          value={chosen?.value ?? ''}
          options={options}
          onChange={(sourceId) => assignFixturePower(app, id, sourceId)}
        />
      </Cell>
      <Cell figure>{(source && powerSourcePhase(source, sources)) ?? '—'}</Cell>
      <Cell figure>
        <OptionalNumberField
          min={0}
          step={0.1}
          aria-label={`Power load for fixture ${fixtureNumber}`}
          value={fixture.powerLoadAmps}
          onCommit={(powerLoadAmps) => change({ powerLoadAmps }, 'Edit fixture power load')}
        />
      </Cell>
      <Cell figure>{cable === undefined ? '—' : `${cable} m`}</Cell>
      {text('powerConnector', 'Connector', 'power-connector-options')}
      {text('powerCircuit', 'Circuit')}
      {text('powerBreakout', 'Breakout')}
      <Cell>
        <Select
          isOneOfMany
          aria-label={`Network of fixture ${fixtureNumber}`}
          value={fixture.networkProtocol ?? ''}
          options={networks}
          onChange={(protocol) => change({ networkProtocol: protocol || undefined }, 'Edit fixture network')}
        />
      </Cell>
      <Cell>
        <TextField
          aria-label={`Port or node of fixture ${fixtureNumber}`}
          placeholder="Node / port"
          value={String(fixture.networkPort ?? '')}
          onCommit={(typed) => change({ networkPort: typed || undefined }, 'Edit fixture network port')}
        />
      </Cell>
      <Cell>
        <TextField
          aria-label={`Notes of fixture ${fixtureNumber}`}
          value={fixture.notes ?? ''}
          onCommit={(typed) => change({ notes: typed || undefined }, 'Edit fixture notes')}
        />
      </Cell>
    </Row>
  );
});
