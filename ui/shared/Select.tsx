import type { ComponentProps, KeyboardEvent } from 'react';
import { classes } from './classes';

interface SelectProps<Value extends string> extends Omit<ComponentProps<'select'>, 'onChange' | 'value'> {
  value: Value;
  options: readonly { value: NoInfer<Value>; label: string; disabled?: boolean }[];
  onChange(value: NoInfer<Value>): void;
}

export function Select<Value extends string>({ options, onChange, className, ...select }: SelectProps<Value>) {
  // The arrow keys go on to the next value without opening the list. In the open list an option has the focus.
  const step = (event: KeyboardEvent<HTMLSelectElement>) => {
    const way = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!way || event.altKey || event.target !== event.currentTarget) return;
    event.preventDefault();
    let place = event.currentTarget.selectedIndex + way;
    while (options[place]?.disabled) place += way;
    const next = options[place];
    if (next) onChange(next.value);
  };
  return (
    <select
      {...select}
      className={classes('input', className)}
      onKeyDown={step}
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
