import type { ComponentProps } from 'react';
import { useLiveState } from './live-state';

interface CommitTextAreaProps extends Omit<ComponentProps<'textarea'>, 'value' | 'onChange'> {
  value: string;
  /** Called when the field is left with another text. */
  onCommit(value: string): void;
}

export function CommitTextArea({ value, onCommit, className = 'input', onBlur, ...area }: CommitTextAreaProps) {
  const [typed, setTyped] = useLiveState<string | null>(null);
  return (
    <textarea
      {...area}
      className={className}
      value={typed.current ?? value}
      onChange={(event) => setTyped(event.currentTarget.value)}
      onBlur={(event) => {
        const text = typed.current;
        setTyped(null);
        if (text !== null && text !== value) onCommit(text);
        onBlur?.(event);
      }}
    />
  );
}
