/*
 * Lists the modes of a fixture library in a filtered table, where a press on a row or its key
 * picks one. The picked mode belongs to the caller: it comes in as `picked`, and changes go out
 * through `onPick`. Typing makes a new filter object, which narrows the list and scrolls it to the
 * top. With `onView` a picked row can be taken back, by a double click or its key, so the click
 * handling has to tell a first press from a second.
 */
import { type MouseEvent, type SyntheticEvent, useEffect, useMemo, useRef, useState } from 'react';
import { counted } from '../../../domain/core/text';
import type { Personality } from '../../../domain/records/fixture-types';
import { Cell, type Column, EmptyState, Field, Key, Row, RowsInSight, rowHeight, Table } from '../../shared';
import { FixtureThumbnail } from './FixtureThumbnail';
import { libraryManufacturers, type PickerFilters, pickerModes } from './picker-modes';
import { useFirstField } from './use-first-field';

interface ModePickerProps {
  library: readonly Personality[];
  picked: Personality | undefined;
  /**
   * Also called for a mode that is already picked. With `onView` the key then reads "Deselect", so
   * the caller has to treat such a call as taking it back.
   */
  onPick(personality: Personality): void;
  /** Where it is absent, one press chooses and there is nothing more to do. */
  onView?(personality: Personality): void;
}

/** Every mode of every fixture in the library, to be narrowed down by typing. */
export function ModePicker({ library, picked, onPick, onView }: ModePickerProps) {
  const [filters, setFilters] = useState<PickerFilters>({ search: '', manufacturer: '', fixtureName: '' });
  // State, not a ref: setting it draws again, so `RowsInSight` gets the element after a first
  // render in which it is still null.
  const [region, setRegion] = useState<HTMLElement | null>(null);
  const search = useFirstField();
  // Whether the row was picked before the first press. A ref, because that press can draw the row
  // again with a new `isPicked` before the double click arrives.
  const wasPicked = useRef(false);
  const modes = useMemo(() => pickerModes(library, filters), [library, filters]);
  const manufacturers = useMemo(() => libraryManufacturers(library), [library]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list begins at its top
  useEffect(() => void region?.scrollTo({ top: 0 }), [region, filters]);

  // A press on a row chooses it. A double click takes back only what was chosen before it.
  const choosing = (pick: () => void, isPicked: boolean) => ({
    // The second press leaves the hand in the field that the first one has opened.
    'data-command': '',
    onMouseDown: (event: MouseEvent) => event.detail > 1 && event.preventDefault(),
    onClick: ({ detail }: MouseEvent) => {
      // A double click gives clicks with `detail` 1 and 2, then its own event. Dropping the second
      // keeps `wasPicked` as the first one set it.
      if (detail > 1) return;
      wasPicked.current = isPicked;
      if (!isPicked || !onView) pick();
    },
    // On an unpicked row, click 1 stores false and picks, click 2 is dropped and the double click
    // does nothing, so the row stays picked. On a picked row with `onView`, click 1 just stores
    // true, and the double click calls `pick` to take it back.
    onDoubleClick: () => wasPicked.current && pick(),
  });
  const filter = (name: keyof PickerFilters) => ({
    type: 'search',
    value: filters[name],
    onChange: (event: { currentTarget: HTMLInputElement }) =>
      setFilters({ ...filters, [name]: event.currentTarget.value }),
  });
  return (
    <div className="mode-picker">
      <div className="mode-filters">
        <Field label="Quick search">
          <input ref={search} placeholder="Fixture, manufacturer, mode or revision" {...filter('search')} />
        </Field>
        <Field label="Manufacturer">
          <input placeholder="Filter manufacturer" list="library-manufacturers" {...filter('manufacturer')} />
        </Field>
        <datalist id="library-manufacturers">
          {manufacturers.map((name) => (
            <option key={name} value={name} />
          ))}
        </datalist>
        <Field label="Fixture name">
          <input placeholder="Filter fixture name" {...filter('fixtureName')} />
        </Field>
        <span className="caption">{counted(modes.length, 'mode')}</span>
      </div>
      <div ref={setRegion} className="table-region goes-on">
        {modes.length === 0 ? (
          <EmptyState
            title="No matching fixtures"
            body="Change the search or filters to see more fixture modes, or import the maker's file."
          />
        ) : (
          <Table label="Fixture modes" columns={columns} className="mode-table" aria-rowcount={modes.length + 1}>
            <RowsInSight region={region} count={modes.length} height={rowHeight()}>
              {(place) => {
                // The cast holds as long as `place` stays below `count`, which is the length of
                // this same list.
                const mode = modes[place] as Personality;
                const isPicked = mode.id === picked?.id;
                return (
                  <Row
                    key={mode.id}
                    selected={isPicked}
                    data-place={place}
                    data-personality={mode.id}
                    {...choosing(() => onPick(mode), isPicked)}
                  >
                    <Cell className="mode-image">
                      <FixtureThumbnail personality={mode} />
                    </Cell>
                    <Cell className="mode-manufacturer">{mode.manufacturer}</Cell>
                    <Cell>
                      <b>{mode.model}</b>
                    </Cell>
                    <Cell>{mode.mode}</Cell>
                    <Cell figure>{`${mode.footprint}ch`}</Cell>
                    <Cell className="mode-keys" onClick={stay} onDoubleClick={stay}>
                      {onView && (
                        <Key look="quiet" onClick={() => onView(mode)}>
                          View
                        </Key>
                      )}
                      <Key
                        className={isPicked ? 'active' : undefined}
                        // The second press of a double click would take the first one back.
                        onClick={(event) => event.detail < 2 && onPick(mode)}
                      >
                        {isPicked ? (onView ? 'Deselect' : 'Selected') : 'Select'}
                      </Key>
                    </Cell>
                  </Row>
                );
              }}
            </RowsInSight>
          </Table>
        )}
      </div>
    </div>
  );
}

/**
 * Keeps clicks on the keys from the row's own handlers. Without it, "Select" would call `onPick`
 * through the key and again through the row.
 */
const stay = (event: SyntheticEvent) => event.stopPropagation();

/**
 * In the order of the cells in a row. The image and manufacturer headings carry the same class
 * names as their cells, so one style rule can reach both.
 */
const columns: readonly Column[] = [
  { heading: <span className="mode-image">Image</span>, width: 52 },
  { heading: <span className="mode-manufacturer">Manufacturer</span>, width: '20%' },
  { heading: 'Fixture' },
  { heading: 'Mode', width: '24%' },
  { heading: 'DMX', figure: true, width: 64 },
  { heading: 'Actions', width: 152 },
];
