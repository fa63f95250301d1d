/*
 * Previews an automatic Socapex power patch and applies it on request. The counts of fixtures per
 * circuit live in the power desk store, keyed by fixture type; a change in a row writes a new
 * record there, which works out the preview again and with it the figures under the table. The
 * preview is a full patch made from the show and those counts, of which the dialog reads the
 * totals and whether there are assignments. Missing or high loads are marked in the rows but don't
 * hold back Apply.
 */
import { Check } from 'lucide-react';
import { useMemo } from 'react';
import { ownValue } from '../../../../domain/core/maps';
import { counted } from '../../../../domain/core/text';
import { nominalRatingAmps } from '../../../../domain/fixtures/amounts';
import { autoPatchSocapexPower } from '../../../../domain/power/auto-patch';
import {
  circuitCapacity,
  circuitLoadForType,
  summariseLoadByFixtureType,
  type TypeLoadSummary,
} from '../../../../domain/power/loads';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { powerDesk } from '../../../commands/power/desk';
import { autoPatchPower } from '../../../commands/power/power';
import { NumberField } from '../../../fields';
import { Cell, type Column, Dialog, Key, Row, Table } from '../../../shared';

const columns: readonly Column[] = [
  { heading: 'Fixture type' },
  { heading: 'Fixtures', figure: true, width: 84 },
  { heading: 'Amps each', figure: true, width: 130 },
  { heading: 'Per circuit', figure: true, width: 92 },
  { heading: 'Circuit load', figure: true, width: 116 },
];

/** What an automatic patch would make, before it makes it. */
export function AutoPatchDialog({ onClose }: { onClose(): void }) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  // Held in the desk store, so the dialog has no state of its own. A row's change spreads this
  // record into a new one, which the preview needs, because its memo compares by reference.
  const perCircuit = useSlice(powerDesk(app), (state) => state.fixturesPerCircuit);
  // Depends on the fixtures alone, so another count per circuit doesn't group them again.
  const types = useMemo(() => summariseLoadByFixtureType(show.fixtures), [show.fixtures]);
  const preview = useMemo(() => {
    // Gives each call a text of its own, as the count is shared by all prefixes: a first call with
    // 'a' and a second with 'b' give "preview-a-1" and "preview-b-2". It starts at zero in each
    // run, so nothing carries over from an earlier preview.
    let count = 0;
    return autoPatchSocapexPower(show, perCircuit, (prefix) => `preview-${prefix}-${++count}`);
  }, [show, perCircuit]);
  // The keys are the labels on the screen, and their order here is the order of display.
  const figures = {
    Locations: preview.locationCount,
    'Socapex trunks': preview.trunkCount,
    Circuits: preview.circuitCount,
    'Estimated cable': `${preview.estimatedCableLengthMetres} m`,
  };
  return (
    <Dialog
      title="Auto Patch Socapex Power"
      subtitle="Fixtures are grouped by location, ordered by their position, and connected to six-circuit Socapex breakouts."
      closeLabel="Close auto patch"
      className="power-dialog"
      closesBeside
      onClose={onClose}
      actions={
        <>
          <Key onClick={onClose}>Cancel</Key>
          <Key
            icon={Check}
            look="primary"
            disabled={preview.assignments.length === 0}
            onClick={() => {
              // The command gets the counts and not the preview, so the ids made up for the
              // preview stay in this dialog.
              autoPatchPower(app, perCircuit);
              onClose();
            }}
          >
            Apply Auto Patch
          </Key>
        </>
      }
    >
      <Table label="Fixtures per circuit" className="power-types" columns={columns}>
        {types.map((type) => (
          <TypeRow
            key={type.id}
            type={type}
            count={circuitCapacity(ownValue(perCircuit, type.id))}
            onChange={(count) => powerDesk(app).setState({ fixturesPerCircuit: { ...perCircuit, [type.id]: count } })}
          />
        ))}
      </Table>
      <section className="power-figures" aria-label="Auto patch preview">
        {Object.entries(figures).map(([label, figure]) => (
          <div key={label}>
            <b>{figure}</b>
            <span>{label}</span>
          </div>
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

interface TypeRowProps {
  type: TypeLoadSummary;
  /** On one circuit. */
  count: number;
  onChange(count: number): void;
}

function TypeRow({ type, count, onChange }: TypeRowProps) {
  const { label, fixtureCount, minimumLoadAmps: least, maximumLoadAmps: most, fixturesWithoutLoad: missing } = type;
  // The Set folds equal ends into one, and a load that isn't known drops out. Loads of 2 and 2
  // read "2 A", 2 and 3.5 read "2 A–3.5 A", and with none the empty list falls back to "Not set".
  const each = [...new Set([least, most])].flatMap((amps) => (amps === undefined ? [] : [formatAmps(amps)]));
  const load = circuitLoadForType(type, count);
  // A load that equals the rating still passes; only more than that is too much. An unknown load
  // isn't counted as too much, and the cell marks it by a test of its own.
  const isTooMuch = load !== undefined && load > nominalRatingAmps;
  // Too high a load is told first. If it fits but the fixtures of the type differ in load, the
  // title explains which one was used. When neither holds this is false, and the cell turns it
  // into undefined to get no title.
  const reason = isTooMuch
    ? `More than the ${nominalRatingAmps} A of a circuit`
    : least !== most && 'Uses the highest per-fixture load for a conservative maximum';
  return (
    <Row>
      <Cell title={label}>{label}</Cell>
      <Cell figure>{fixtureCount}</Cell>
      <Cell
        figure
        className={missing > 0 ? 'power-doubt' : undefined}
        title={missing > 0 ? `${counted(missing, 'fixture has', 'fixtures have')} no power load set` : undefined}
      >
        {each.join('–') || 'Not set'}
      </Cell>
      <Cell>
        <div className="power-count">
          <NumberField
            commitWhileTyping
            integer
            min={1}
            max={24}
            aria-label={`${label} fixtures per circuit`}
            value={count}
            onCommit={onChange}
          />
        </div>
      </Cell>
      <Cell figure className={load === undefined || isTooMuch ? 'power-doubt' : undefined} title={reason || undefined}>
        {load === undefined ? 'Not set' : formatAmps(load)}
      </Cell>
    </Row>
  );
}

/**
 * toFixed cuts to two decimals but pads with zeros, and Number drops them again: 2.5 reads "2.5 A"
 * and not "2.50 A", and 3 reads "3 A".
 */
const formatAmps = (amps: number) => `${Number(amps.toFixed(2))} A`;
