/*
 * Draws the table of patch locations, with an editable row for each and the load it carries.
 * `Locations` subscribes to the whole show and works out, for all rows together, the sorted list,
 * a load per location and the scene object options; each `LocationRow` gets its share as props and
 * writes back through the location commands. Delete mode disables the fields and keys in the rows,
 * and a click on a row marks the location instead. Fixtures of unknown power or weight are counted
 * beside the totals, which leave them out.
 */
import { MapPin, Plus } from 'lucide-react';
import { useMemo } from 'react';
import { counted } from '../../../domain/core/text';
import { type LocationLoad, summariseLocationLoad } from '../../../domain/fixtures/personality-power';
import type { PatchLocation } from '../../../domain/records/patch';
import type { PatchLocationChange } from '../../../domain/stage/edit-locations';
import { patchLocationLayouts, sortedPatchLocations } from '../../../domain/stage/locations';
import { sceneObjectKindLabel } from '../../../domain/stage/objects';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { markForDelete } from '../../commands/modes/delete/marks';
import { useModeMarks } from '../../commands/modes/use-marks';
import {
  addPatchLocation,
  autoPositionLocations,
  setDefaultPatchLocation,
  updatePatchLocation,
} from '../../commands/patch/locations';
import { NumberField, TextField } from '../../fields';
import { Cell, type Column, EmptyState, Key, Row, Select, Table } from '../../shared';

/** The trusses, booms and floors of the rig, and what hangs and stands on them. */
export function Locations() {
  const app = useApp();
  // The whole show is taken, so any change to it draws this again; the memos below tie the costly
  // parts to the lists they read.
  const show = useSlice(app.show, (state) => state.show);
  const isDeleting = useSlice(app.modes, ({ globalMode }) => globalMode === 'delete');
  const marks = useModeMarks('patch-location');
  const { fixtures, personalities, powerSources, patchLocations, sceneObjects, defaultPatchLocationId } = show;
  // Depends on the locations alone, so a change to a fixture doesn't sort again.
  const locations = useMemo(() => sortedPatchLocations({ patchLocations }), [patchLocations]);
  // Keyed by id, because the sorted list can have another order than `patchLocations`. An edit to
  // any fixture, type or power source works out all loads again.
  const loads = useMemo(
    () =>
      new Map(
        patchLocations.map(({ id }) => [id, summariseLocationLoad({ fixtures, personalities, powerSources }, id)]),
      ),
    [fixtures, personalities, powerSources, patchLocations],
  );
  // The first option stands for no link. `toSorted` gives a copy, so the show's own array keeps
  // its order, and the id settles the order of objects with equal names.
  const objects = useMemo(
    () => [
      { value: '', label: 'Not linked' },
      ...sceneObjects
        .toSorted((a, b) => a.name.localeCompare(b.name) || a.id.localeCompare(b.id))
        .map(({ id, name, kind }) => ({ value: id, label: `${name} (${sceneObjectKindLabel(kind)})` })),
    ],
    [sceneObjects],
  );

  return (
    <>
      <div className="toolbar">
        <b>{counted(locations.length, 'patch location')}</b>
        <Key icon={Plus} onClick={() => addPatchLocation(app)}>
          Add Location
        </Key>
        <Key disabled={locations.length === 0} onClick={() => autoPositionLocations(app)}>
          Auto Position Fixtures
        </Key>
      </div>
      <div className="table-region goes-on">
        <Table label="Patch locations" className="patch-table location-table" columns={columns}>
          {locations.map((location) => (
            <LocationRow
              key={location.id}
              location={location}
              load={loads.get(location.id)}
              objects={objects}
              isDefault={location.id === defaultPatchLocationId}
              isDeleting={isDeleting}
              isMarked={marks(location.id).deleteMarked}
            />
          ))}
        </Table>
        {locations.length === 0 && (
          <EmptyState
            icon={MapPin}
            title="No patch locations"
            body="Add locations such as Truss 1, Truss 2, Stage Right Floor or Booms, then assign fixtures to them when patching."
          />
        )}
      </div>
    </>
  );
}

interface LocationRowProps {
  location: PatchLocation;
  /**
   * Undefined if the map has no entry for the location; the row then shows zeros.
   */
  load: LocationLoad | undefined;
  objects: readonly { value: string; label: string }[];
  isDefault: boolean;
  isDeleting: boolean;
  isMarked: boolean | undefined;
}

function LocationRow({ location, load, objects, isDefault, isDeleting, isMarked }: LocationRowProps) {
  const app = useApp();
  // `sceneObjectId` may name an object that is not among the options. The select then falls back
  // to "Not linked", but drawing it so doesn't change the stored id.
  const { id, name, layoutType, lengthMeters, order, sceneObjectId } = location;
  // The two `without` counts are fixtures whose figure is unknown, so with them above zero the
  // true total can be higher than the one shown.
  const { fixtureCount = 0, powerDrawWatts = 0, withoutPower = 0, weightKg = 0, withoutWeight = 0 } = load ?? {};
  const change = (fields: PatchLocationChange) => updatePatchLocation(app, id, fields);
  // Spreads the fixtures of this location alone, by number or by type. The toolbar's key passes
  // neither ids nor a mode.
  const spread = (mode: 'fixture-number' | 'by-type') => autoPositionLocations(app, [id], mode);
  // A click on the row does something only in delete mode. The radio buttons of the rows share one
  // `name`, so the browser treats them as one group, and which is checked follows `isDefault`.
  return (
    <Row
      target={isDeleting}
      deleteMarked={isMarked}
      onClick={isDeleting ? () => markForDelete(app, 'patch-location', [id]) : undefined}
    >
      <Cell>
        <input
          type="radio"
          name="default-patch-location"
          aria-label={`New fixtures go to ${name}`}
          disabled={isDeleting}
          checked={isDefault}
          onChange={() => setDefaultPatchLocation(app, id)}
        />
      </Cell>
      <Cell figure>
        <NumberField
          integer
          min={1}
          aria-label={`Order of ${name}`}
          disabled={isDeleting}
          value={order}
          onCommit={(value) => change({ order: value })}
        />
      </Cell>
      <Cell>
        <TextField
          aria-label={`Name of location ${order}`}
          disabled={isDeleting}
          required
          value={name}
          onCommit={(text) => change({ name: text })}
        />
      </Cell>
      <Cell className="location-layout">
        <Select
          aria-label={`Layout type of ${name}`}
          disabled={isDeleting}
          value={layoutType}
          options={layouts}
          onChange={(value) => change({ layoutType: value })}
        />
      </Cell>
      <Cell className="location-object">
        <Select
          aria-label={`Scene object linked to ${name}`}
          disabled={isDeleting}
          value={objects.some(({ value }) => value === sceneObjectId) ? (sceneObjectId ?? '') : ''}
          options={objects}
          onChange={(value) => change({ sceneObjectId: value })}
        />
      </Cell>
      <Cell figure className="location-length">
        <NumberField
          min={1}
          max={100}
          step={0.1}
          aria-label={`Length of ${name} in metres`}
          disabled={isDeleting}
          value={lengthMeters}
          onCommit={(value) => change({ lengthMeters: value })}
        />
        <span>m</span>
      </Cell>
      <Cell figure className="location-fixtures">
        {fixtureCount}
      </Cell>
      <Cell
        figure
        className="location-power"
        title={`${Math.round(powerDrawWatts)} W${without(withoutPower, 'power')}`}
      >
        {powerText(powerDrawWatts)}
        {withoutPower > 0 && <small className="location-unknown">{`${withoutPower} unknown`}</small>}
      </Cell>
      <Cell figure className="location-weight" title={`${weightKg.toFixed(1)} kg${without(withoutWeight, 'weight')}`}>
        {`${weightKg.toFixed(1)} kg`}
        {withoutWeight > 0 && <small className="location-unknown">{`${withoutWeight} unknown`}</small>}
      </Cell>
      <Cell className="location-keys">
        <Key look="quiet" disabled={isDeleting || fixtureCount === 0} onClick={() => spread('fixture-number')}>
          All Fixtures
        </Key>
        <Key look="quiet" disabled={isDeleting || fixtureCount === 0} onClick={() => spread('by-type')}>
          By Type
        </Key>
      </Cell>
    </Row>
  );
}

/**
 * Starts with a comma because it is put right after the total in a cell's title; empty when
 * nothing is unknown. 850 W with two unknown reads "850 W, without 2 fixtures of unknown power".
 */
const without = (count: number, what: string) =>
  count > 0 ? `, without ${counted(count, 'fixture')} of unknown ${what}` : '';

/**
 * The cell shows this short form and its title the full watts: 1534 gives "1.53 kW" in the cell
 * and "1534 W" in the title, while 850 is "850 W" in both.
 */
const powerText = (watts: number) => (watts >= 1000 ? `${(watts / 1000).toFixed(2)} kW` : `${Math.round(watts)} W`);

/**
 * Built once when the module loads and shared by the rows, with `id` renamed to the `value` that
 * the select options use.
 */
const layouts = patchLocationLayouts.map(({ id, label }) => ({ value: id, label }));

// The name takes what the others leave. `patch.css` takes columns away before it is too short to be read.
const columns: readonly Column[] = [
  { heading: 'Default', width: 60 },
  { heading: 'Order', figure: true, width: 56 },
  { heading: 'Name' },
  { heading: <span className="location-layout">Layout type</span>, width: '14%' },
  { heading: <span className="location-object">Scene object</span>, width: '14%' },
  { heading: 'Length', figure: true, width: 80 },
  { heading: 'Fixtures', figure: true, width: 70 },
  { heading: <span className="location-power">Power</span>, figure: true, width: 88 },
  { heading: <span className="location-weight">Weight</span>, figure: true, width: 88 },
  { heading: <span className="location-keys">Distribute Fixtures</span>, width: 172 },
];
