import type { ReactNode } from 'react';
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
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the input is the child
    <label className={classes('field', error && 'invalid', className)}>
      <span>{label}</span>
      {children}
      {hint && <span className="hint">{hint}</span>}
      {error && (
        <span className="field-error" role="alert">
          {error}
        </span>
      )}
    </label>
  );
}

/** The low field of the top bar, with its caption inside. */
export function Dial({ label, title, children }: { label: string; title?: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the input is the child
    <label className="dial" title={title}>
      <span>{label}</span>
      {children}
    </label>
  );
}
