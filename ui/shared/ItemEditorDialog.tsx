import { Check, X } from 'lucide-react';
import { type FormEvent, type ReactNode, useId } from 'react';
import { classes } from './classes';
import { DialogBackdrop } from './DialogBackdrop';
import { IconKey, Key } from './Key';

export interface ItemEditorDialogProps {
  title: string;
  subtitle: string;
  onClose(): void;
  /** Prevents the page's own submit, and closes the dialog when it is content. */
  onSubmit(event: FormEvent<HTMLFormElement>): void;
  children?: ReactNode;
  /** At the start of the action row, such as a key that deletes. */
  footerStart?: ReactNode;
  hideSubmit?: boolean;
  submitLabel?: string;
  hideCancel?: boolean;
  cancelLabel?: string;
  onCancel?(): void;
  /** For editors that check their fields themselves. */
  noValidate?: boolean;
  className?: string;
}

/** The form in which every item of the show is edited. Nothing is changed before it is submitted. */
export function ItemEditorDialog({
  title,
  subtitle,
  onClose,
  onSubmit,
  children,
  footerStart,
  hideSubmit = false,
  submitLabel = 'Save',
  hideCancel = false,
  cancelLabel = 'Cancel',
  onCancel = onClose,
  noValidate = false,
  className = '',
}: ItemEditorDialogProps) {
  const heading = useId();
  const isBuilder = className.split(' ').includes('personality-builder-dialog');
  return (
    <DialogBackdrop className={classes('dialog-backdrop', isBuilder && 'personality-builder-backdrop')}>
      <form
        // biome-ignore lint/a11y/useSemanticElements: the on-screen keyboard must stay above it
        role="dialog"
        tabIndex={-1}
        aria-modal="true"
        aria-labelledby={heading}
        className={classes('dialog-panel item-editor-dialog', className)}
        noValidate={noValidate}
        onSubmit={onSubmit}
      >
        <DialogHeader id={heading} title={title} subtitle={subtitle} onClose={onClose} />
        <div className="item-editor-body">{children}</div>
        {!(hideCancel && hideSubmit && !footerStart) && (
          <div className="dialog-actions">
            {footerStart && <div className="dialog-actions-start">{footerStart}</div>}
            {!hideCancel && <Key onClick={onCancel}>{cancelLabel}</Key>}
            {!hideSubmit && (
              <Key type="submit" look="primary" icon={Check}>
                {submitLabel}
              </Key>
            )}
          </div>
        )}
      </form>
    </DialogBackdrop>
  );
}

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
        // biome-ignore lint/a11y/useSemanticElements: the on-screen keyboard must stay above it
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

interface DialogHeaderProps {
  id: string;
  title: string;
  subtitle?: ReactNode;
  onClose(): void;
  closeLabel?: string;
}

function DialogHeader({ id, title, subtitle, onClose, closeLabel = 'Close' }: DialogHeaderProps) {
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
