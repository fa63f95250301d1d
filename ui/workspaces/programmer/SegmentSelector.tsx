/*
 * Lets the user pick single cells of the edited fixtures, or each fixture as a whole. When several
 * fixtures have cells in the same layout, one shared selector works by place in the list, and a
 * choice there is carried over to every fixture's own cells. Otherwise each fixture gets a
 * selector that works by cell id. Both take the marks for programmed cells from the programmer's
 * values and change the selection through commands.
 */
import { memoised } from '../../../domain/core/identity';
import { choosableCells } from '../../../domain/fixtures/lasers';
import { cellSelections, hasNoSegmentSelection, isSegmentIndexSelected } from '../../../domain/programmer/selection';
import type { Segment } from '../../../domain/records/fixture-types';
import type { Fixture } from '../../../domain/records/patch';
import { fixturePersonality } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { selectCells, toggleCell, toggleCellIndex } from '../../commands/programmer/selection';
import { Key } from '../../shared';
import { CellSelector } from './CellSelector';
import { useEditedFixtures } from './use-editor';

interface Entry {
  fixture: Fixture;
  cells: readonly Segment[];
}

/** Chooses the cells on which the controls act: for all fixtures at once when their cells lie alike. */
export function SegmentSelector() {
  const app = useApp();
  const fixtures = useEditedFixtures();
  // Read without subscribing: a new render comes from useEditedFixtures, which follows the show
  // and the programmer.
  const { show } = app.show.getState();
  const entries = fixtures
    .map((fixture) => ({ fixture, cells: choosableCells(fixturePersonality(show, fixture)) }))
    .filter(({ cells }) => cells.length > 0);
  const [first] = entries;
  if (!first) return null;
  const layout = layoutOf(first.cells);
  // A single fixture keeps its own selector, which carries its name. For several, one differing
  // layout is enough to split them all up.
  const isAlike = entries.length > 1 && entries.every(({ cells }) => layoutOf(cells) === layout);
  return (
    <div className="segment-selectors">
      {isAlike ? (
        <SharedCells entries={entries} cells={first.cells} />
      ) : (
        entries.map((entry) => <FixtureCells key={entry.fixture.id} {...entry} />)
      )}
    </div>
  );
}

/**
 * Turns a layout into text that can be compared. A cell without a position counts as lying in one
 * row at its index, so three such cells give "0,0 1,0 2,0".
 */
const layoutOf = memoised((cells: readonly Segment[]) =>
  cells.map(({ cellLayout }, index) => `${cellLayout?.layoutX ?? index},${cellLayout?.layoutY ?? 0}`).join(' '),
);

/**
 * The returned test asks whether the programmer has an entry for a target. The target of a cell is
 * written as fixture id, dot, cell id.
 */
function useProgrammedTargets(): (targetId: string) => boolean {
  const app = useApp();
  const values = useSlice(app.programmer, ({ programmer }) => programmer.values);
  return (targetId) => Object.hasOwn(values, targetId);
}

function SharedCells({ entries, cells }: { entries: readonly Entry[]; cells: readonly Segment[] }) {
  const app = useApp();
  const isProgrammed = useProgrammedTargets();
  const selections = cellSelections(
    app.show.getState().show,
    entries.map(({ fixture }) => fixture),
  );
  const places = cells.map((_, index) => index);
  // The selector knows only the cells of the first fixture, so places are translated into that
  // fixture's ids.
  const idsOf = (indexes: readonly number[]) => new Set(indexes.map((index) => cells[index]?.id ?? ''));
  // One fixture with values at a place is enough to mark it for all.
  const programmed = places.filter((index) =>
    entries.some(({ fixture, cells: own }) => isProgrammed(`${fixture.id}.${own[index]?.id}`)),
  );
  return (
    <section>
      <Key
        latched={hasNoSegmentSelection(selections)}
        title="Control the selected fixtures as a whole"
        onClick={() => toggleCellIndex(app, null)}
      >
        * Whole
      </Key>
      <CellSelector
        label="Cells on all compatible selected fixtures"
        cells={cells}
        selected={idsOf(places.filter((index) => isSegmentIndexSelected(selections, index)))}
        programmed={idsOf(programmed)}
        onSelect={(id) =>
          toggleCellIndex(
            app,
            cells.findIndex((cell) => cell.id === id),
          )
        }
        onMarquee={(ids, remove) => {
          // The marquee reports ids of the first fixture. They become places, and those become
          // each fixture's own ids: the first fixture's second and third cells give places 1 and
          // 2, then own[1] and own[2] everywhere.
          const indexes = places.filter((index) => ids.includes(cells[index]?.id ?? ''));
          const chosen = entries.map(({ fixture, cells: own }) => {
            return [fixture.id, indexes.flatMap((index) => own[index]?.id ?? [])] as const;
          });
          selectCells(app, new Map(chosen), !remove);
        }}
      />
    </section>
  );
}

function FixtureCells({ fixture, cells }: Entry) {
  const app = useApp();
  const isProgrammed = useProgrammedTargets();
  const { id, name, fixtureNumber, selectedSegmentIds } = fixture;
  // No stored selection means that every cell is selected. An empty list is kept as it is and
  // latches the key for the whole fixture.
  const selected = new Set(selectedSegmentIds ?? cells.map((cell) => cell.id));
  return (
    <section>
      <h3 className="caption">{`${name} · Cells`}</h3>
      <Key latched={selected.size === 0} title={`Control ${name} as a whole`} onClick={() => toggleCell(app, id, null)}>
        All
      </Key>
      <CellSelector
        label={`${fixtureNumber}. ${name} cells`}
        cells={cells}
        selected={selected}
        programmed={new Set(cells.map((cell) => cell.id).filter((cellId) => isProgrammed(`${id}.${cellId}`)))}
        onSelect={(cellId) => toggleCell(app, id, cellId)}
        onMarquee={(ids, remove) => selectCells(app, new Map([[id, ids]]), !remove)}
      />
    </section>
  );
}
