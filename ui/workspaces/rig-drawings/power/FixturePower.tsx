/*
 * Draws the power and network schedule, one editable row for each fixture, with the rows handed
 * out by RowsInSight for the scrolling region. Sources come from the parent and fixtures from the
 * show. The set of fixtures fed by the selected source marks their rows and also tells where to
 * scroll when a source is pressed. Edits leave through two commands, one for the source and one
 * for the other fields, and come back as changed fixtures.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { fixtureDisplayLabel } from '../../../../domain/patch/fixture-types';
import type { Fixture } from '../../../../domain/patch/records';
import type { PowerSource } from '../../../../domain/power/records';
import {
  describePowerSource,
  fixturesOnPowerSource,
  powerSourcePhase,
  totalCableLength,
} from '../../../../domain/power/sources';
import { byId } from '../../../../domain/show/show-index';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { assignFixturePower, changeFixturePower } from '../../../commands/rig-drawings/power';
import { OptionalNumberField, TextField } from '../../../fields';
import { Cell, type Column, Row, RowsInSight, rowHeight, Select, Table } from '../../../shared';

const columns: readonly Column[] = [
  { heading: 'Fixture', width: 150 },
  { heading: 'Source', width: 230 },
  { heading: 'Phase', figure: true, width: 56 },
  { heading: 'Load A', figure: true, width: 76 },
  { heading: 'Cable', figure: true, width: 64 },
  { heading: 'Connector', width: 150 },
  { heading: 'Circuit', width: 110 },
  { heading: 'Breakout', width: 150 },
  { heading: 'Network', width: 100 },
  { heading: 'Port / node', width: 120 },
  { heading: 'Notes', width: 180 },
];

/**
 * The blank value stands for no protocol; the row turns it into undefined before it goes to the
 * command.
 */
const networks = [
  { value: '', label: '—' },
  { value: 'artnet', label: 'Art-Net' },
  { value: 'sacn', label: 'sACN' },
  { value: 'other', label: 'Other' },
];

interface FixturePowerProps {
  sources: readonly PowerSource[];
  /**
   * The source whose fixtures are marked. It is apart from shown, which asks for scrolling, so a
   * change of the selection alone moves nothing.
   */
  selectedId: string;
  /** The source that was pressed last: its first fixture comes into sight. */
  shown: { sourceId: string; turn: number };
}

export function FixturePower({ sources, selectedId, shown }: FixturePowerProps) {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  // Held in state, so that the row window and the scroll effect run again once the element is
  // there; a ref would change without a render.
  const [region, setRegion] = useState<HTMLElement | null>(null);
  // A Set, because every row drawn and the search for the first fed fixture ask it by id.
  const fed = useMemo(
    () => new Set(fixturesOnPowerSource(selectedId, fixtures, sources)),
    [selectedId, fixtures, sources],
  );
  // Only an explicit false leaves a source out; one whose assignable isn't set can be chosen. Made
  // once here for all rows, since describing a source takes the whole list.
  const options = useMemo(
    () => [
      { value: '', label: '—' },
      ...sources
        .filter(({ assignable }) => assignable !== false)
        .map((source) => ({ value: source.id, label: describePowerSource(source, sources) })),
    ],
    [sources],
  );
  // A ref lets the effect read the newest place without depending on it. As a dependency it would
  // scroll the table whenever an edit moved the first fed fixture.
  const place = useRef(-1);
  // Written while rendering, so it is up to date when the effect runs. It is -1 when the source
  // feeds no fixture, and then nothing scrolls.
  place.current = fixtures.findIndex(({ id }) => fed.has(id));
  // Runs when shown is another object, even with the same source in it, so a repeated press can
  // bring the row back after the table was scrolled away.
  useEffect(() => {
    if (!shown.sourceId || !region || place.current < 0) return;
    // Reckoned from the row height and not measured, because the row may not be mounted yet. With
    // rows of 30 px, place 10 and a region 240 px high at scroll 0, top is 300 and the lower edge
    // 360, so the row is below and the target is 360 - 240 = 120.
    const top = place.current * rowHeight();
    const isAbove = top < region.scrollTop;
    const isBelow = top + 2 * rowHeight() > region.scrollTop + region.clientHeight;
    if (isAbove || isBelow) {
      // Scrolls no further than needed: a place above goes to its top, one below comes up until
      // its lower edge meets the bottom of the region.
      region.scrollTo({ top: isAbove ? top : top + 2 * rowHeight() - region.clientHeight, behavior: 'smooth' });
    }
  }, [shown, region]);
  return (
    <section className="power-schedule" aria-label="Fixture power and network schedule">
      <h3>Fixture power and network schedule</h3>
      <div ref={setRegion} className="table-region goes-on">
        <Table label="Fixture power and network schedule" className="power-table" columns={columns}>
          <RowsInSight region={region} count={fixtures.length} heights={[rowHeight()]}>
            {(index) => {
              // An index with no fixture behind it draws nothing.
              const fixture = fixtures[index];
              return (
                fixture && (
                  <FixtureRow
                    key={fixture.id}
                    place={index}
                    fixture={fixture}
                    sources={sources}
                    options={options}
                    isFed={fed.has(fixture.id)}
                  />
                )
              );
            }}
          </RowsInSight>
        </Table>
      </div>
    </section>
  );
}

interface FixtureRowProps {
  /**
   * The index among the show's fixtures, written to the row as data-place, since a row's position
   * in the document says little when only some are mounted.
   */
  place: number;
  fixture: Fixture;
  sources: readonly PowerSource[];
  options: readonly { value: string; label: string }[];
  isFed: boolean;
}

function FixtureRow({ place, fixture, sources, options, isFed }: FixtureRowProps) {
  const app = useApp();
  const { id, fixtureNumber, powerSourceId = '', powerLoadAmps } = fixture;
  // Looked up among all sources, not just the assignable ones. Without a match the phase and cable
  // cells show a dash. The select checks its value against the options separately, as a source
  // found here may not be among them.
  const source = byId(sources).get(powerSourceId);
  // Undefined only without a source or a known length; the cell tests for that and not for falsy,
  // so a length of 0 reads "0 m".
  const cable = source && totalCableLength(source, sources);
  // Puts the fixture number in the name of a field, such as "Notes of fixture 12", so that the
  // same column can be told apart from row to row.
  const named = (what: string) => `${what} of fixture ${fixtureNumber}`;
  // Carries only the fields that changed, with a text that names the edit. The source doesn't go
  // this way, as it has a command of its own.
  const change = (fields: Partial<Fixture>, label: string) => changeFixturePower(app, id, fields, label);
  // Builds the cell for one of three text fields that differ only in key and name; the connector
  // alone is tied to a list of suggestions. An emptied text is passed on as it is here, while
  // network, port and notes pass undefined instead.
  const power = (key: 'powerConnector' | 'powerCircuit' | 'powerBreakout', what: string) => (
    <Cell>
      <TextField
        aria-label={named(what)}
        list={key === 'powerConnector' ? 'power-connector-options' : undefined}
        value={fixture[key] ?? ''}
        onCommit={(text) => change({ [key]: text }, 'Edit fixture power')}
      />
    </Cell>
  );
  return (
    <Row selected={fixture.selected} className={isFed ? 'power-fed' : undefined} data-place={place}>
      <Cell>{fixtureDisplayLabel(fixture)}</Cell>
      <Cell>
        <Select
          isOneOfMany
          aria-label={named('Source')}
          value={options.some(({ value }) => value === powerSourceId) ? powerSourceId : ''}
          options={options}
          onChange={(sourceId) => assignFixturePower(app, id, byId(sources).get(sourceId))}
        />
      </Cell>
      <Cell figure>{(source && powerSourcePhase(source, sources)) ?? '—'}</Cell>
      <Cell figure>
        <OptionalNumberField
          min={0}
          step={0.1}
          aria-label={`Power load for fixture ${fixtureNumber}`}
          value={powerLoadAmps}
          onCommit={(amps) => change({ powerLoadAmps: amps }, 'Edit fixture power load')}
        />
      </Cell>
      <Cell figure>{cable === undefined ? '—' : `${cable} m`}</Cell>
      {power('powerConnector', 'Connector')}
      {power('powerCircuit', 'Circuit')}
      {power('powerBreakout', 'Breakout')}
      <Cell>
        <Select
          isOneOfMany
          aria-label={named('Network')}
          value={fixture.networkProtocol ?? ''}
          options={networks}
          onChange={(protocol) => change({ networkProtocol: protocol || undefined }, 'Edit fixture network')}
        />
      </Cell>
      <Cell>
        <TextField
          aria-label={named('Port or node')}
          placeholder="Node / port"
          value={String(fixture.networkPort ?? '')}
          onCommit={(text) => change({ networkPort: text || undefined }, 'Edit fixture network port')}
        />
      </Cell>
      <Cell>
        <TextField
          aria-label={named('Notes')}
          value={fixture.notes ?? ''}
          onCommit={(text) => change({ notes: text || undefined }, 'Edit fixture notes')}
        />
      </Cell>
    </Row>
  );
}
