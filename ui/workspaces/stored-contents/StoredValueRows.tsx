/*
 * Shows the stored rows as a table in a Stack section, behind filters and with tools for many rows
 * at once. The rows belong to the owner: each edit goes out through onChange as a full new array,
 * and only the filters, the selection and whether the form for a new value is open live here. The
 * filter hook makes the visible rows, which the table draws and the selection hook measures itself
 * against. Edits run over all rows by id, so rows that the filters hide are never lost.
 */
import { Plus, SlidersVertical, X } from 'lucide-react';
import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { changeRow, type ValueRow } from '../../../domain/cues/value-rows';
import { CheckBox, type Column, Key, RowsInSight, rowHeight, Table } from '../../shared';
import { NewValue } from './NewValue';
import { StackSection, useStackRegion } from './Stack';
import './stored-values.css';
import { useRowSelection } from './use-row-selection';
import { useValueFilters } from './use-value-filters';
import { useAttributeOptions, useValueTargets } from './use-value-targets';
import { type ChangeRow, ValueRowLine } from './ValueRowLine';
import { ValueTools } from './ValueTools';

interface StoredValueRowsProps {
  rows: readonly ValueRow[];
  /** The fixtures that a new value can be for; all without it. */
  availableFixtureIds?: readonly string[];
  /** With the times that values have for themselves. */
  showTiming?: boolean;
  /** With the palette that a value comes from. */
  showSource?: boolean;
  /**
   * Gets the whole list, hidden rows included.
   */
  onChange(rows: ValueRow[]): void;
}

/**
 * In pixels, as it is added to offsetTop to find where the first row begins: a table at 50 gives a
 * start of 80.
 */
const HEADINGS_HEIGHT = 30;

/** All stored values of an item: to be filtered, set at once, timed, removed and added. */
export function StoredValueRows({
  rows,
  availableFixtureIds,
  showTiming = false,
  showSource = false,
  onChange,
}: StoredValueRowsProps) {
  const targets = useValueTargets();
  const attributes = useAttributeOptions();
  const [isAdding, setAdding] = useState(false);
  // The filters must come before the selection, which needs the visible rows for its check box at
  // the head of the table.
  const [filters, visible] = useValueFilters(rows, targets, attributes);
  const selection = useRowSelection(rows, visible, targets);

  // The lines are memoised, so what they call must stay the same.
  const latest = useRef({ rows, onChange });
  // Written on each render. Without it changeLine, which is made only once, would go on using the
  // rows and the handler of the first render and undo later edits.
  latest.current = { rows, onChange };
  // The change is given the row as it stands in the latest rows, not as the line last drew it.
  // With flatMap one pass can replace or remove: an answer of undefined becomes an empty array,
  // which flattens to nothing. From rows a, b and c, such an answer for b hands on a and c.
  const changeLine = useCallback<ChangeRow>((id, change) => {
    const { rows: all, onChange: hand } = latest.current;
    hand(all.flatMap((row) => (row.id === id ? (change(row) ?? []) : row)));
  }, []);

  // Must match the cells of ValueRowLine in number and order, and the same two switches add the
  // source and the times there. With both on there are 7 + 1 + 4 = 12 columns, and the note for an
  // empty table spans however many there are.
  const columns: Column[] = [
    {
      heading: (
        <CheckBox
          aria-label="Select all visible attributes"
          checked={selection.isWhole}
          some={selection.isPart}
          onChange={selection.toggleVisible}
        />
      ),
      width: 40,
    },
    { heading: 'Fixture', width: 132 },
    { heading: <span className="value-groups">Groups</span>, width: 124 },
    { heading: 'Attribute', width: 116 },
    { heading: <span className="value-type">Type</span>, width: 92 },
    { heading: 'Value', figure: true, width: 112 },
    ...(showSource ? [{ heading: 'Source', width: 150 }] : []),
    ...(showTiming ? times.map((heading) => ({ heading, figure: true, width: 66 })) : []),
    { heading: '', width: 40 },
  ];
  const region = useStackRegion();
  // State and not a plain ref, because the element is only known after the first commit; setting
  // it renders again and lets the effect below measure it.
  const [table, setTable] = useState<HTMLDivElement | null>(null);
  const [start, setStart] = useState(HEADINGS_HEIGHT);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the fields for a new value push the table down
  useLayoutEffect(() => setStart((table?.offsetTop ?? 0) + HEADINGS_HEIGHT), [table, isAdding]);

  // Set Value goes over all rows and not over the visible ones, so a selected row that is hidden
  // by the filters gets the value too.
  return (
    <StackSection
      title="Attributes"
      icon={SlidersVertical}
      count={rows.length}
      actions={
        <Key look="quiet" icon={isAdding ? X : Plus} onClick={() => setAdding(!isAdding)}>
          {isAdding ? 'Cancel' : 'Add'}
        </Key>
      }
    >
      <ValueTools
        filters={filters}
        selectedCount={selection.count}
        onSet={(value) => onChange(rows.map((row) => (selection.has(row.id) ? changeRow(row, { value }) : row)))}
        onClear={selection.clear}
      />
      {isAdding && (
        <NewValue
          rows={rows}
          attributes={attributes}
          availableFixtureIds={availableFixtureIds}
          onAdd={(next) => {
            // The form gives back the full list, ready to pass on. Closing it moves the table up,
            // and the change of isAdding has the start measured again.
            onChange(next);
            setAdding(false);
          }}
        />
      )}
      <div ref={setTable}>
        <Table
          label="Stored attributes"
          columns={columns}
          className={`value-table${isAdding ? ' below-new' : ''}`}
          aria-rowcount={visible.length + 1}
        >
          {visible.length === 0 && (
            <tr>
              <td colSpan={columns.length} className="caption">
                No attributes match these filters.
              </td>
            </tr>
          )}
          <RowsInSight region={region} start={start} height={rowHeight()} count={visible.length}>
            {(place) => {
              // A place without a row draws nothing. Lines are keyed by place, not by row id, so
              // after filtering a mounted line may be given another row. At place 0 there is no
              // row before, so the first line always counts as the beginning of a fixture.
              const row = visible[place];
              if (!row) return null;
              return (
                <ValueRowLine
                  key={place}
                  place={place}
                  row={row}
                  target={targets.find(row.fixtureId)}
                  bank={targets.bank(row.fixtureId, row.attribute)}
                  begins={visible[place - 1]?.fixtureId !== row.fixtureId}
                  attributes={attributes}
                  selected={selection.has(row.id)}
                  showTiming={showTiming}
                  showSource={showSource}
                  onChange={changeLine}
                  onSelect={selection.select}
                />
              );
            }}
          </RowsInSight>
        </Table>
      </div>
    </StackSection>
  );
}

/**
 * In the order of the time cells in ValueRowLine, which has its own list; change both together.
 */
const times = ['Fade in', 'Fade out', 'Delay in', 'Delay out'];
