import { NumberField } from '../fields';
import { Field } from '../shared';

interface GridFieldsProps {
  rows: number;
  columns: number;
  max: number;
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
