import { type ComponentProps, useState } from 'react';
import { formatDecimal } from '../shared/format';
import { readNumber, type TypedNumber } from './number-rules';

interface DraftNumberFieldProps
  extends Omit<ComponentProps<'input'>, 'ref' | 'type' | 'value' | 'defaultValue' | 'onChange'> {
  /** Absent while the field is empty. */
  value: number | undefined;
  /** With every key; `NaN` for what is no number. */
  onChange(value: number | undefined): void;
  format?(value: number): string;
  /** Without it Enter leaves the field. */
  onEnter?(): void;
}

/** A number that is checked later: whatever is typed stays as it is. */
export function DraftNumberField({
  value,
  onChange,
  format = formatDecimal,
  onEnter,
  className = 'input',
  onKeyDown,
  ...input
}: DraftNumberFieldProps) {
  const [typed, setTyped] = useState<TypedNumber>();
  const isTyped = typed !== undefined && Object.is(readNumber(typed) ?? undefined, value);
  return (
    <input
      {...input}
      type="number"
      className={className}
      value={isTyped ? typed.text : value === undefined || Number.isNaN(value) ? '' : format(value)}
      onChange={({ currentTarget }) => {
        const next = { text: currentTarget.value, unreadable: currentTarget.validity.badInput };
        setTyped(next);
        onChange(readNumber(next) ?? undefined);
      }}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        if (event.key !== 'Enter') return;
        event.preventDefault();
        if (onEnter) onEnter();
        else event.currentTarget.blur();
      }}
    />
  );
}
