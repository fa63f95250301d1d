import { Check } from 'lucide-react';
import { useMemo, useState } from 'react';
import { autoPatchSocapexPower } from '../../../../domain/power/auto-patch';
import {
  circuitCapacity,
  circuitLoadForType,
  summariseLoadByFixtureType,
  type TypeLoadSummary,
} from '../../../../domain/power/loads';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { autoPatchPower, powerDesk } from '../../../commands/rig-drawings/power';
import { DraftNumberField } from '../../../fields';
import { Cell, type Column, Dialog, Key, Row, Table } from '../../../shared';
import { useWayOut } from '../scene/use-way-out';

const formatAmps = (amps: number) => `${amps.toFixed(2).replace(/\.?0+$/, '')} A`;

const columns: readonly Column[] = [
  { heading: 'Fixture type' },
  { heading: 'Fixtures', figure: true, width: 76 },
  { heading: 'Amps each', figure: true, width: 120 },
  { heading: 'Per circuit', figure: true, width: 90 },
  { heading: 'Circuit load', figure: true, width: 110 },
];

/** Shows what an automatic patch would make before it makes it. */
export function AutoPatchDialog({ onClose }: { onClose(): void }) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  const types = useMemo(() => summariseLoadByFixtureType(show.fixtures), [show.fixtures]);
  // As typed: an empty field stays empty while it counts as 1.
  const [typed, type] = useState<Readonly<Record<string, number | undefined>>>(
    () => powerDesk(app).getState().perCircuit,
  );
  const counts = useMemo(
    () => Object.fromEntries(types.map(({ id }) => [id, circuitCapacity(typed[id] ?? 1)])),
    [types, typed],
  );
  const preview = useMemo(() => {
    let number = 0;
    return autoPatchSocapexPower(show, counts, (prefix) => `preview-${prefix}-${++number}`);
  }, [show, counts]);
  const close = () => {
    powerDesk(app).setState({ perCircuit: counts });
    onClose();
  };
  useWayOut(close);
  const figures = [
    ['Locations', preview.locationCount],
    ['Socapex trunks', preview.trunkCount],
    ['Circuits', preview.circuitCount],
    ['Estimated cable', `${preview.estimatedCableLengthMetres} m`],
  ] as const;
  return (
    <Dialog
      className="power-auto"
      title="Auto Patch Socapex Power"
      subtitle="Fixtures are grouped by location, ordered by their position, and connected to six-circuit Socapex breakouts."
      closeLabel="Close auto patch"
      onClose={close}
      actions={
        <>
          <Key onClick={close}>Cancel</Key>
          <Key
            icon={Check}
            look="primary"
            disabled={preview.assignments.length === 0}
            onClick={() => {
              autoPatchPower(app, counts);
              close();
            }}
          >
            Apply Auto Patch
          </Key>
        </>
      }
    >
      <Table label="Fixtures per circuit" columns={columns}>
        {types.map((summary) => (
          <Row key={summary.id}>
            <Cell>{summary.label}</Cell>
            <Cell figure>{summary.fixtureCount}</Cell>
            <AmpsEach {...summary} />
            <Cell figure>
              <DraftNumberField
                min={1}
                max={24}
                step={1}
                aria-label={`${summary.label} fixtures per circuit`}
                value={summary.id in typed ? typed[summary.id] : 1}
                onChange={(count) => type({ ...typed, [summary.id]: count })}
              />
            </Cell>
            <CircuitLoad summary={summary} count={counts[summary.id] ?? 1} />
          </Row>
        ))}
      </Table>
      <section className="power-figures" aria-label="Auto patch preview">
        {figures.map(([label, figure]) => (
          <p key={label}>
            <b>{figure}</b>
            {label}
          </p>
        ))}
      </section>
      <p className="caption">
        Each trunk run uses the highest fixture elevation at its location plus 5 m on the ground. Breakout tails are
        estimated from the truss centre to the furthest fixture on each circuit. Every estimated run is rounded up to
        the next 5 m cable length.
      </p>
    </Dialog>
  );
}

function AmpsEach({ minimumLoadAmps, maximumLoadAmps, fixturesWithoutLoad }: TypeLoadSummary) {
  const missing = `${fixturesWithoutLoad} ${fixturesWithoutLoad === 1 ? 'fixture has' : 'fixtures have'} no power load set`;
  const isKnown = minimumLoadAmps !== undefined && maximumLoadAmps !== undefined;
  const range = isKnown && [...new Set([minimumLoadAmps, maximumLoadAmps])].map(formatAmps).join('–');
  return (
    <Cell
      figure
      className={fixturesWithoutLoad > 0 ? 'power-missing' : undefined}
      title={fixturesWithoutLoad > 0 ? missing : undefined}
    >
      {range || 'Not set'}
    </Cell>
  );
}

function CircuitLoad({ summary, count }: { summary: TypeLoadSummary; count: number }) {
  const load = circuitLoadForType(summary, count);
  const isRange = summary.minimumLoadAmps !== summary.maximumLoadAmps;
  return (
    <Cell
      figure
      className={load === undefined ? 'power-missing' : undefined}
      title={isRange ? 'Uses the highest per-fixture load for a conservative maximum' : undefined}
    >
      {load === undefined ? 'Not set' : formatAmps(load)}
    </Cell>
  );
}
