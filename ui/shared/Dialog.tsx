import { X } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { classes } from './classes';
import { DialogBackdrop } from './DialogBackdrop';
import { IconKey } from './Key';

export interface DialogProps {
  /** The question, or what this is about. */
  title: string;
  subtitle?: ReactNode;
  onClose(): void;
  closeLabel?: string;
  /** The keys, the safe way out first. */
  actions?: ReactNode;
  children?: ReactNode;
  className?: string;
}

/** A question, or a choice that is made with one press. */
export function Dialog({ title, subtitle, onClose, closeLabel, actions, children, className }: DialogProps) {
  const heading = useId();
  return (
    <DialogBackdrop>
      <div
        role="dialog"
        tabIndex={-1}
        aria-modal="true"
        aria-labelledby={heading}
        className={classes('dialog-panel', className)}
      >
        <DialogHeader id={heading} title={title} subtitle={subtitle} onClose={onClose} closeLabel={closeLabel} />
        {children && <div className="item-editor-body">{children}</div>}
        {actions && <div className="dialog-actions">{actions}</div>}
      </div>
    </DialogBackdrop>
  );
}

interface DialogHeaderProps extends Pick<DialogProps, 'title' | 'subtitle' | 'onClose' | 'closeLabel'> {
  id: string;
}

export function DialogHeader({ id, title, subtitle, onClose, closeLabel = 'Close' }: DialogHeaderProps) {
  return (
    <header>
      <div>
        <h2 id={id}>{title}</h2>
        {subtitle && <p>{subtitle}</p>}
      </div>
      <IconKey icon={X} look="quiet" label={closeLabel} onClick={onClose} />
    </header>
  );
}
