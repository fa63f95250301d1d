import type { ComponentProps } from 'react';
import { CheckBox } from '../shared/CheckBox';
import { Select } from '../shared/Select';
import { useLiveState } from './live-state';

type SelectProps<Value extends string> = ComponentProps<typeof Select<Value>>;

interface CommitSelectProps<Value extends string> extends Omit<SelectProps<Value>, 'onChange' | 'onBlur'> {
  /** Called when the field is left with another choice. */
  onCommit(value: NoInfer<Value>): void;
}

/** For choices that each are a step to undo: going through the list with the arrow keys makes none. */
export function CommitSelect<Value extends string>({ value, onCommit, ...select }: CommitSelectProps<Value>) {
  const [chosen, choose] = useLiveState<Value | null>(null);
  return (
    <Select<Value>
      {...(select as SelectProps<Value>)}
      value={chosen.current ?? value}
      onChange={choose}
      onBlur={() => {
        const next = chosen.current;
        choose(null);
        if (next !== null && next !== value) onCommit(next);
      }}
    />
  );
}

interface CommitCheckBoxProps extends Omit<ComponentProps<typeof CheckBox>, 'onChange' | 'onBlur'> {
  onCommit(checked: boolean): void;
}

/** The same for a box. */
export function CommitCheckBox({ checked, onCommit, ...box }: CommitCheckBoxProps) {
  const [chosen, choose] = useLiveState<boolean | null>(null);
  return (
    <CheckBox
      {...box}
      checked={chosen.current ?? checked}
      onChange={choose}
      onBlur={() => {
        const next = chosen.current;
        choose(null);
        if (next !== null && next !== checked) onCommit(next);
      }}
    />
  );
}
