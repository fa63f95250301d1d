/*
 * Draws the fields for the settings of a grid: numbers for its rows and columns, and check boxes
 * for what a grid of fixtures has besides. No state is kept here; each field reports a patch with
 * its own key alone.
 */
import type { GridSettings } from '../../../domain/records/layout';
import { NumberField } from '../../fields';
import { CheckBox, Field } from '../../shared';

interface GridFieldsProps {
  rows: number;
  columns: number;
  /**
   * The upper limit for rows and for columns alike; the lower one is 1, so neither field accepts
   * an empty grid.
   */
  max: number;
  /**
   * Called with one key at a time, so the owner must merge the patch into its settings, not
   * replace them with it.
   */
  onChange(patch: { rows: number } | { columns: number }): void;
}

/** Rows and columns, whatever they divide. */
export function GridFields({ rows, columns, max, onChange }: GridFieldsProps) {
  return (
    <>
      <Field label="Rows" className="short">
        <NumberField value={rows} integer min={1} max={max} onCommit={(value) => onChange({ rows: value })} />
      </Field>
      <Field label="Columns" className="short">
        <NumberField value={columns} integer min={1} max={max} onCommit={(value) => onChange({ columns: value })} />
      </Field>
    </>
  );
}

interface FixtureGridFieldsProps {
  grid: GridSettings;
  onChange(patch: Partial<GridSettings>): void;
}

/** What a grid of fixtures has besides rows and columns. */
export function FixtureGridFields({ grid, onChange }: FixtureGridFieldsProps) {
  return (
    <>
      <CheckBox
        label="Hide empty slots"
        checked={grid.hideEmptySlots}
        onChange={(hideEmptySlots) => onChange({ hideEmptySlots })}
      />
      <CheckBox
        label="Show Type Filter"
        checked={grid.showTypeFilter}
        onChange={(showTypeFilter) => onChange({ showTypeFilter })}
      />
      <CheckBox
        label="Show Selection Order"
        checked={grid.showSelectionOrder}
        onChange={(showSelectionOrder) => onChange({ showSelectionOrder })}
      />
    </>
  );
}
