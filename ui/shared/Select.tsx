import { type ComponentProps, type KeyboardEvent, useState } from 'react';
import { groupBy } from '../../domain/core/maps';
import { classes } from './classes';

export interface SelectOption<Value extends string> {
  value: Value;
  label: string;
  disabled?: boolean;
  /** The heading under which it stands, with those beside it. */
  group?: string;
}

interface SelectProps<Value extends string> extends Omit<ComponentProps<'select'>, 'onChange' | 'value'> {
  value: Value;
  options: readonly SelectOption<NoInfer<Value>>[];
  onChange(value: NoInfer<Value>): void;
  /** For tables: it holds only what it shows until somebody turns to it. */
  isOneOfMany?: boolean;
}

export function Select<Value extends string>({
  options,
  onChange,
  isOneOfMany = false,
  className,
  ...select
}: SelectProps<Value>) {
  const [isMet, setMet] = useState(!isOneOfMany);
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
  const drawn = isMet ? options : options.filter(({ value }) => value === select.value);
  return (
    <select
      {...select}
      className={classes('input', className)}
      onKeyDown={step}
      onChange={(event) => onChange(event.currentTarget.value as Value)}
      {...(!isMet && { onPointerDown: () => setMet(true), onFocus: () => setMet(true) })}
    >
      {[...groupBy(drawn, ({ group }) => group)].map(([group, members]) => {
        const entries = members.map(({ value, label, disabled }) => (
          <option key={value} value={value} disabled={disabled}>
            {label}
          </option>
        ));
        return group === undefined ? (
          entries
        ) : (
          <optgroup key={group} label={group}>
            {entries}
          </optgroup>
        );
      })}
    </select>
  );
}
