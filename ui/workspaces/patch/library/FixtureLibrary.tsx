/*
 * Lists the library as a table in which a fixture's row can be opened to show a row for each of
 * its modes. The search, the manufacturer and the set of open fixtures belong to the caller and
 * change only through onView; which editor is open is kept here. From the library and that view
 * come first the listed fixtures, then the flat rows, of which RowsInSight asks for one at a time
 * by its place. A row's keys report back to the table, which opens the editors, or pass the chosen
 * mode on to onPatch.
 */
import { ChevronRight, Search } from 'lucide-react';
import { lazy, Suspense, useEffect, useMemo, useState } from 'react';
import { counted } from '../../../../domain/core/text';
import { countPatched, listTypeUses } from '../../../../domain/patch/uses';
import type { Personality } from '../../../../domain/records/fixture-types';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { markForDelete } from '../../../commands/modes/delete/marks';
import { useModeMarks } from '../../../commands/modes/use-marks';
import {
  Cell,
  type Column,
  classes,
  EmptyState,
  Icon,
  Key,
  Row,
  RowsInSight,
  rowHeight,
  Select,
  Table,
} from '../../../shared';
import { FixtureThumbnail } from '../FixtureThumbnail';
import { libraryManufacturers } from '../picker-modes';
import { GdtfEditing } from './GdtfEditing';
import {
  footprintRange,
  type LibraryRow,
  type LibraryView,
  libraryRows,
  listedFixtures,
  searchableFixtures,
  sourceOf,
} from './library-rows';
import type { EditedType } from './type-editor/TypeEditors';
import './library.css';

/**
 * Loaded when an editor is first opened. The import of EditedType above is of a type only, so it
 * doesn't pull the editors in early.
 */
const TypeEditors = lazy(() => import('./type-editor/TypeEditors'));

interface FixtureLibraryProps {
  /** It lasts while other tabs are open. */
  view: LibraryView;
  /**
   * Gets the whole new view, not just what changed, so callers here spread the old one first.
   */
  onView(view: LibraryView): void;
  onPatch(mode: Personality): void;
}

/** Every fixture that can be patched; an open one shows its modes. */
export function FixtureLibrary({ view, onView, onPatch }: FixtureLibraryProps) {
  const app = useApp();
  const library = useSlice(app.show, ({ fixtureLibrary }) => fixtureLibrary);
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const personalities = useSlice(app.show, ({ show }) => show.personalities);
  const fixtureExchanges = useSlice(app.show, ({ show }) => show.fixtureExchanges);
  const isDeleting = useSlice(app.modes, ({ globalMode }) => globalMode === 'delete');
  const marks = useModeMarks('personality');
  // State and not a ref, because RowsInSight and the scrolling effect need another render once the
  // element exists.
  const [region, setRegion] = useState<HTMLElement | null>(null);
  // The fixture, and perhaps one mode of it, that is open in TypeEditors; null closes them.
  const [edited, edit] = useState<EditedType | null>(null);
  // The modes handed to the GDTF editor, which are those of a whole fixture and never a single
  // one.
  const [described, describe] = useState<readonly Personality[] | null>(null);

  // Depends on the library alone, so typing in the search or opening a row doesn't build it again.
  const all = useMemo(() => searchableFixtures(library), [library]);
  const manufacturers = useMemo(() => libraryManufacturers(library), [library]);
  // The last fixture of a manufacturer may have been deleted.
  const manufacturer = manufacturers.includes(view.manufacturer) ? view.manufacturer : '';
  const { search, open } = view;
  // Filters by the manufacturer as checked above and not by the one in the view, which may name
  // one that has no fixtures left. The view itself isn't corrected, so its choice takes effect
  // again if that manufacturer comes back.
  const listed = useMemo(() => listedFixtures(all, { search, manufacturer }), [all, search, manufacturer]);
  const rows = useMemo(() => libraryRows(listed, open), [listed, open]);
  // Built once for the whole table; each row then only counts its own modes in it.
  const uses = useMemo(
    () => listTypeUses({ fixtures, personalities, fixtureExchanges }),
    [fixtures, personalities, fixtureExchanges],
  );
  // Counts the modes of closed fixtures too: two listed fixtures with 3 and 5 modes give 8,
  // whichever of them is open.
  const modeCount = listed.reduce((sum, fixture) => sum + fixture.personalities.length, 0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list begins at its top
  useEffect(() => void region?.scrollTo({ top: 0 }), [region, search, manufacturer]);

  const toggle = (id: string) => {
    // A copy, since the set in the view belongs to the caller and the memo of the rows notices
    // only another set. With a and b open, toggling a leaves b, and toggling c gives a, b and c,
    // because delete returns false for an id that wasn't there.
    const others = new Set(open);
    if (!others.delete(id)) others.add(id);
    onView({ ...view, open: others });
  };

  return (
    <>
      <div className="toolbar library-filters">
        <label>
          <Icon of={Search} />
          <input
            className="input"
            type="search"
            aria-label="Search"
            placeholder="Manufacturer, fixture, profile, revision"
            value={search}
            onChange={(event) => onView({ ...view, search: event.currentTarget.value })}
          />
        </label>
        <Select
          aria-label="Manufacturer"
          value={manufacturer}
          options={[
            { value: '', label: 'All manufacturers' },
            ...manufacturers.map((name) => ({ value: name, label: name })),
          ]}
          onChange={(name) => onView({ ...view, manufacturer: name })}
        />
        <p>{`${counted(listed.length, 'fixture')} · ${counted(modeCount, 'mode')}`}</p>
      </div>
      <div ref={setRegion} className="table-region goes-on">
        <Table label="Fixture Library" className="library-table" columns={columns} aria-rowcount={rows.length + 1}>
          <RowsInSight region={region} count={rows.length} height={rowHeight()}>
            {(place) => {
              // The cast holds as long as only places below the given count are asked for.
              const row = rows[place] as LibraryRow;
              // A fixture's row stands for all its modes: it counts the patched ones of them
              // together, and shows as marked as soon as one of them is marked for deletion.
              const modes = row.mode ? [row.mode] : row.fixture.personalities;
              return (
                <TypeRow
                  key={row.mode?.id ?? row.fixture.id}
                  {...row}
                  place={place}
                  isOpen={open.has(row.fixture.id)}
                  patched={countPatched(uses, modes)}
                  isDeleting={isDeleting}
                  isMarked={modes.some(({ id }) => marks(id).deleteMarked)}
                  onToggle={() => toggle(row.fixture.id)}
                  onPatch={onPatch}
                  onEdit={edit}
                  onDescribe={describe}
                />
              );
            }}
          </RowsInSight>
        </Table>
        {rows.length === 0 && (
          <EmptyState
            title="No fixture types"
            body="Import a GDTF file or create a custom fixture type from Add Fixture Type."
          />
        )}
      </div>
      {described && <GdtfEditing personalities={described} onClose={() => describe(null)} />}
      <Suspense>{edited && <TypeEditors {...edited} onClose={() => edit(null)} />}</Suspense>
    </>
  );
}

interface TypeRowProps extends LibraryRow {
  /** Among the rows of the table. */
  place: number;
  /**
   * Refers to the fixture, so the rows of its modes have it set as well.
   */
  isOpen: boolean;
  patched: number;
  isDeleting: boolean;
  isMarked: boolean;
  onToggle(): void;
  onPatch(mode: Personality): void;
  onEdit(edited: EditedType): void;
  /** Opens the whole fixture in the GDTF editor. */
  onDescribe(modes: readonly Personality[]): void;
}

function TypeRow(props: TypeRowProps) {
  const { fixture, mode, place, isOpen, patched, isDeleting, isMarked, onToggle, onPatch, onEdit, onDescribe } = props;
  const app = useApp();
  // One mode for a mode's row, all of them for a fixture's row. Marking, the mode count, the
  // footprint and the GDTF editor work on this list.
  const modes = mode ? [mode] : fixture.personalities;
  // While deleting, a press on a fixture's row marks all its modes, even when they aren't
  // unfolded. Otherwise it opens or closes the fixture, and a press on a mode's row does nothing.
  const press = () => {
    if (isDeleting)
      markForDelete(
        app,
        'personality',
        modes.map(({ id }) => id),
      );
    else if (!mode) onToggle();
  };
  return (
    <Row
      className={classes(isOpen && 'open', mode ? 'library-mode' : 'library-fixture')}
      data-place={place}
      target={isDeleting}
      deleteMarked={isMarked}
      onClick={press}
    >
      <Cell className="library-image">{!mode && <FixtureThumbnail personality={fixture.representative} />}</Cell>
      <Cell>{!mode && fixture.manufacturer}</Cell>
      <Cell className="library-name">
        {mode ? (
          mode.mode
        ) : (
          // The press goes on to the row.
          <button type="button" aria-expanded={isOpen}>
            <Icon of={ChevronRight} />
            <b>{fixture.model}</b>
          </button>
        )}
      </Cell>
      <Cell className="library-profile">{mode ? 'DMX personality' : counted(modes.length, 'mode')}</Cell>
      <Cell figure>{footprintRange(modes)}</Cell>
      <Cell figure className={patched === 0 ? 'none' : undefined}>
        {patched}
      </Cell>
      <Cell className="library-source">{sourceOf(mode ?? fixture.representative)}</Cell>
      <Cell>
        <Key
          title={patchTitle(mode, isOpen)}
          disabled={isDeleting || (!mode && isOpen)}
          onClick={(event) => {
            // Without this the click would go on to the row's own press, which calls onToggle a
            // second time for a fixture.
            event.stopPropagation();
            // A fixture can't be patched without a mode, so its key unfolds the modes to choose
            // from. Once they are in sight the key is disabled, as it would only fold them up
            // again.
            if (mode) onPatch(mode);
            else onToggle();
          }}
        >
          Patch
        </Key>
        <Key
          look="quiet"
          title={mode ? `Edit ${mode.mode}` : 'Edit fixture details'}
          disabled={isDeleting}
          onClick={(event) => {
            // Otherwise editing a fixture would also open or close its row.
            event.stopPropagation();
            // On a fixture's row the mode is undefined, which is how the editors are told that the
            // fixture as a whole is meant.
            onEdit({ fixture, mode });
          }}
        >
          Edit
        </Key>
        {!mode && (
          <Key
            look="quiet"
            title="Edit GDTF fixture profile"
            disabled={isDeleting}
            onClick={(event) => {
              // Keeps the row from opening or closing behind the editor.
              event.stopPropagation();
              onDescribe(modes);
            }}
          >
            GDTF Edit
          </Key>
        )}
      </Cell>
    </Row>
  );
}

/**
 * The title also tells why the key is disabled on an open fixture: the choice is made in the rows
 * below it.
 */
function patchTitle(mode: Personality | undefined, isOpen: boolean): string {
  if (mode) return `Patch ${mode.mode}`;
  return isOpen ? 'Choose a personality below to patch' : 'Expand to choose a personality to patch';
}

/**
 * The order must match that of the cells in TypeRow, which are placed by position alone. A column
 * added here needs a cell there, for both kinds of row.
 */
const columns: readonly Column[] = [
  { heading: <span className="library-image">Image</span>, width: 56 },
  { heading: 'Manufacturer', width: '16%' },
  { heading: 'Fixture' },
  { heading: <span className="library-profile">Profile</span>, width: 118 },
  { heading: 'Footprint', figure: true, width: 96 },
  { heading: 'Patched', figure: true, width: 76 },
  { heading: <span className="library-source">Source</span>, width: 104 },
  { heading: 'Actions', width: 218 },
];
