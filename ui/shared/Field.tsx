import { type FormEvent, type ReactNode, useState } from 'react';
import { classes } from './classes';

interface FieldProps {
  label: string;
  /** What is wrong, in a sentence that says what to do. */
  error?: string;
  hint?: string;
  className?: string;
  /** One input. */
  children: ReactNode;
}

/** A caption, the input that it names, and what there is to say about it. */
export function Field({ label, error, hint, className, children }: FieldProps) {
  const [refusal, setRefusal] = useState('');
  const problem = error || refusal;

  // The browser would say it in a bubble of its own look, over the fields beside this one.
  const refuse = (event: FormEvent) => {
    event.preventDefault();
    const input = event.target as HTMLInputElement;
    setRefusal(input.validationMessage);
    if (input.form?.querySelector(':is(input, select, textarea):invalid') === input) input.focus();
  };
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the input is the child
    <label
      className={classes('field', problem && 'invalid', className)}
      onInvalid={refuse}
      onInput={() => setRefusal('')}
    >
      <span>{label}</span>
      {children}
      {hint && <span className="hint">{hint}</span>}
      {problem && (
        <span className="field-error" role="alert">
          {problem}
        </span>
      )}
    </label>
  );
}

interface DialProps {
  label: string;
  title?: string;
  className?: string;
  /** One input. */
  children: ReactNode;
}

/** A low field with its caption inside, for the top bar and wherever many values stand close together. */
export function Dial({ label, title, className, children }: DialProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the input is the child
    <label className={classes('dial', className)} title={title}>
      <span>{label}</span>
      {children}
    </label>
  );
}
