import type { ComponentProps } from 'react';
import { classes } from './classes';

type Input = Omit<ComponentProps<'input'>, 'type' | 'onChange' | 'checked'>;

interface CheckProps extends Input {
  /** Without it the box stands alone, for a table; then give it an `aria-label`. */
  label?: string;
  checked: boolean;
  /** Some of the things that it stands for are checked. */
  some?: boolean;
  onChange(checked: boolean): void;
}

export function CheckBox({ label, checked, some = false, onChange, className, ...input }: CheckProps) {
  const box = (
    <input
      {...input}
      type="checkbox"
      ref={(element) => {
        if (element) element.indeterminate = some;
      }}
      checked={checked}
      className={label ? undefined : className}
      onChange={(event) => onChange(event.currentTarget.checked)}
    />
  );
  if (!label) return box;
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the box is the control
    <label className={classes('check', className)}>
      {box}
      {label}
    </label>
  );
}

/** For what takes effect at once and stays on. */
export function Switch({ label, checked, onChange, className, ...input }: Input & Omit<CheckProps, 'some'>) {
  return (
    <label className={classes('switch', className)}>
      <input
        {...input}
        type="checkbox"
        role="switch"
        aria-checked={checked}
        checked={checked}
        onChange={(event) => onChange(event.currentTarget.checked)}
      />
      {label}
    </label>
  );
}
