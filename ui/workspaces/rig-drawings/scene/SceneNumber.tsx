import { OptionalNumberField } from '../../../fields';
import { Field } from '../../../shared';

interface SceneNumberProps {
  label: string;
  title?: string;
  /** Absent where the selected things differ. */
  value: number | undefined;
  /** How many places it shows. */
  decimals?: number;
  min?: number;
  max?: number;
  step?: number;
  disabled?: boolean;
  onCommit(value: number): void;
}

/** A figure of the scene. Emptied, it shows what it was. */
export function SceneNumber({ label, value, decimals = 6, onCommit, ...field }: SceneNumberProps) {
  const shown = value === undefined ? undefined : Number(value.toFixed(decimals)) + 0;
  return (
    <Field label={label}>
      <OptionalNumberField
        {...field}
        value={shown}
        placeholder={value === undefined ? 'Multiple values' : undefined}
        onCommit={(number) => number !== undefined && onCommit(number)}
      />
    </Field>
  );
}
