import type { ComponentProps } from 'react';
import { classes } from './classes';

interface SelectProps<Value extends string> extends Omit<ComponentProps<'select'>, 'onChange' | 'value'> {
  value: Value;
  options: readonly { value: NoInfer<Value>; label: string; disabled?: boolean }[];
  onChange(value: NoInfer<Value>): void;
}

export function Select<Value extends string>({ options, onChange, className, ...select }: SelectProps<Value>) {
  return (
    <select
      {...select}
      className={classes('input', className)}
      onChange={(event) => onChange(event.currentTarget.value as Value)}
    >
      {options.map((option) => (
        <option key={option.value} value={option.value} disabled={option.disabled}>
          {option.label}
        </option>
      ))}
    </select>
  );
}
