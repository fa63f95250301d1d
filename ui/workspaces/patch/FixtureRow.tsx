/*
 * Draws one fixture as a row of the patch table whose fields write to the show when they commit.
 * Edits take one of two ways: `change` for what belongs to a single fixture, and `changeSelected`
 * for what a selection can share. The fields of the second way sit in a `SharedCell`, which tells,
 * while it has focus in a selected row, how many fixtures will follow. In delete mode the editing
 * fields are disabled and a click on the row presses the fixture instead. Dialogs are not opened
 * here but asked for through `onOpen`.
 */
import { type ComponentProps, memo, useState } from 'react';
import { dmxRangeText } from '../../../domain/fixtures/break-address';
import { highestUniverse } from '../../../domain/output/universes';
import { describeFixtureOptions } from '../../../domain/patch/attribute-options';
import type { FixtureChange } from '../../../domain/patch/edit-patch';
import type { Personality } from '../../../domain/records/fixture-types';
import type { Fixture, PatchLocation } from '../../../domain/records/patch';
import { hangingPositionOptions, isTrussLayoutType, normaliseHangingPosition } from '../../../domain/stage/trusses';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { actionTargetIds, putBackFixtures, updateFixtures } from '../../commands/patch/fixtures';
import { pressFixture } from '../../commands/programmer/press';
import { ColourField, ItemNumberField, NumberField, TextField } from '../../fields';
import { Badge, Cell, CheckBox, Key, type Marks, Row, Select } from '../../shared';
import { AddressField } from './AddressField';
import type { FixtureDialog } from './FixtureDialogs';
import { FixtureThumbnail } from './FixtureThumbnail';

/**
 * The three marks are not read here; they pass through to `Row` with the rest props.
 */
interface FixtureRowProps extends Pick<Marks, 'target' | 'deleteMarked' | 'moveSource'> {
  /** Among the rows of the table. */
  place: number;
  fixture: Fixture;
  personality: Personality;
  /**
   * Needs to stay the same array between renders, as does `onOpen`: the memo compares props by
   * identity, so a new one would draw all rows again.
   */
  locations: readonly PatchLocation[];
  /** Stands in the place of another one, which can be put back. */
  isExchanged: boolean;
  /** Delete mode wants the fixture itself, so its fields stay out of the way. */
  isDeleting: boolean;
  onOpen(dialog: FixtureDialog): void;
}

/** Memoised: a change draws only the rows of the fixtures that it made new. */
export const FixtureRow = memo(function FixtureRow({
  place,
  fixture,
  personality,
  locations,
  isExchanged,
  isDeleting,
  onOpen,
  ...marks
}: FixtureRowProps) {
  const app = useApp();
  const { id, fixtureNumber: number, name, universe, address, selected } = fixture;
  // Undefined for a fixture with no location and for one whose location is not in the list; the
  // select then shows "Unassigned".
  const location = locations.find((entry) => entry.id === fixture.locationId);
  // Decides whether the chord can be chosen, which options there are and which one is shown.
  // Without chords a single dash stands in the select, though `fixture.trussChord` keeps its
  // value.
  const hasChords = isTrussLayoutType(location?.layoutType);
  // An empty text is drawn as "Default".
  const options = describeFixtureOptions(fixture, personality);
  const channels = dmxRangeText(fixture, personality);
  // For number, name and address: this fixture alone. An address typed with its universe comes
  // through here too, so it moves just this one, while the universe field moves the selection.
  const change = (fields: FixtureChange) => updateFixtures(app, [id], fields);
  // The ids are worked out when a field commits, not when the row is drawn, so they fit the
  // selection of that moment. The location select sends undefined for its empty option.
  const changeSelected = (fields: FixtureChange) => updateFixtures(app, actionTargetIds(app, id), fields);

  // The checkbox stops its click from reaching the row. In delete mode the row has a click handler
  // of its own, so one click would otherwise press the fixture twice, from the checkbox's change
  // and from the row.
  return (
    <Row
      selected={selected}
      {...marks}
      data-place={place}
      data-fixture={id}
      onClick={isDeleting ? () => pressFixture(app, id) : undefined}
    >
      <Cell>
        <CheckBox
          aria-label={`Select fixture ${number}`}
          checked={selected}
          onClick={(event) => event.stopPropagation()}
          onChange={() => pressFixture(app, id)}
        />
      </Cell>
      <Cell className="patch-image">
        <FixtureThumbnail personality={personality} />
      </Cell>
      <Cell figure>
        <ItemNumberField
          className="input number"
          aria-label={`Number of fixture ${number}`}
          disabled={isDeleting}
          value={number}
          onCommit={(fixtureNumber) => change({ fixtureNumber })}
        />
      </Cell>
      <Cell>
        <TextField
          aria-label={`Name of fixture ${number}`}
          disabled={isDeleting}
          required
          value={name}
          onCommit={(text) => change({ name: text })}
        />
      </Cell>
      <SharedCell selected={selected} className="patch-colour">
        <ColourField
          title="Fixture colour"
          disabled={isDeleting}
          value={fixture.typeColour || personality.colour}
          onCommit={(typeColour) => changeSelected({ typeColour })}
        />
      </SharedCell>
      <Cell className="words patch-type">
        <div>
          <button
            type="button"
            title="Exchange fixture type"
            disabled={isDeleting}
            onClick={() => onOpen({ kind: 'exchange', fixtureIds: actionTargetIds(app, id) })}
          >
            {fixture.model}
          </button>
          {isExchanged && (
            <Key look="quiet" disabled={isDeleting} onClick={() => putBackFixtures(app, [id])}>
              Put Back
            </Key>
          )}
        </div>
      </Cell>
      <SharedCell selected={selected} className="patch-location">
        <Select
          aria-label={`Location of fixture ${number}`}
          disabled={isDeleting}
          value={location?.id ?? ''}
          options={[
            { value: '', label: 'Unassigned' },
            ...locations.map((entry) => ({ value: entry.id, label: entry.name })),
          ]}
          onChange={(locationId) => changeSelected({ locationId: locationId || undefined })}
        />
      </SharedCell>
      <SharedCell selected={selected} className="patch-chord">
        <Select
          aria-label={`Truss chord for fixture ${number}`}
          title={hasChords ? "Select the fixture's truss chord" : 'Chord selection is available for truss locations'}
          disabled={isDeleting || !hasChords}
          value={hasChords ? normaliseHangingPosition(fixture.trussChord) : ''}
          options={hasChords ? hangingPositionOptions : [{ value: '', label: '—' }]}
          onChange={(trussChord) => changeSelected({ trussChord: normaliseHangingPosition(trussChord) })}
        />
      </SharedCell>
      <SharedCell selected={selected} figure>
        <NumberField
          integer
          min={1}
          max={highestUniverse}
          aria-label={`Universe of fixture ${number}`}
          disabled={isDeleting}
          value={universe}
          onCommit={(value) => changeSelected({ universe: value })}
        />
      </SharedCell>
      <Cell figure>
        <AddressField
          aria-label={`Address of fixture ${number}`}
          disabled={isDeleting}
          value={address}
          onCommit={change}
        />
      </Cell>
      <Cell className="words patch-footprint" title={channels}>
        {channels}
      </Cell>
      <Cell className="words patch-options" title={options}>
        {options || <span className="caption">Default</span>}
      </Cell>
      <Cell className="patch-edit">
        <Key
          look="quiet"
          aria-label={`Edit options of fixture ${number}`}
          disabled={isDeleting}
          onClick={() => onOpen({ kind: 'options', fixtureIds: actionTargetIds(app, id) })}
        >
          Edit
        </Key>
      </Cell>
    </Row>
  );
});

interface SharedCellProps extends ComponentProps<typeof Cell> {
  selected: boolean;
}

/** What is changed in it changes for all selected fixtures if its own is one of them. */
function SharedCell({ selected, children, ...cell }: SharedCellProps) {
  // React lets focus and blur bubble, so the cell hears them from the field inside it. Moving
  // between two controls of the cell gives blur, then focus, and ends held.
  const [isHeld, hold] = useState(false);
  return (
    <Cell {...cell} onFocus={() => hold(true)} onBlur={() => hold(false)}>
      {children}
      {selected && isHeld && <Followers />}
    </Cell>
  );
}

/** Many of them can be out of sight, or were selected on a phone. */
function Followers() {
  // Mounted only while a shared cell of a selected row has focus, so the other rows don't count
  // the selection.
  const app = useApp();
  const count = useSlice(app.show, ({ show }) => show.fixtures.filter((fixture) => fixture.selected).length);
  // A single selected fixture is the row's own, so no other would follow and there is nothing to
  // tell. With five selected it says "Changes all 5 selected".
  if (count < 2) return null;
  return (
    <div className="followers" role="status">
      <Badge tone="selected">{`Changes all ${count} selected`}</Badge>
    </div>
  );
}
