import { X } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { classes } from './classes';
import { DialogBackdrop } from './DialogBackdrop';
import { IconKey } from './Key';

interface DialogProps {
  /** The question, or what this is about. */
  title: string;
  subtitle?: ReactNode;
  /** Absent: only the keys below lead out. */
  onClose?(): void;
  closeLabel?: string;
  /** As the close key, unless a dialog has none. */
  onEscape?: (() => void) | undefined;
  /** A press beside it closes it too. */
  closesBeside?: boolean;
  /** Nothing can be closed now. */
  busy?: boolean;
  /** The keys, the safe way out first. */
  actions?: ReactNode;
  children?: ReactNode;
  className?: string;
  /** Nothing in it can be learnt by a controller. */
  'data-midi-ignore'?: 'true';
}

/** A question, or a choice that is made with one press. */
export function Dialog({
  title,
  subtitle,
  onClose,
  closeLabel,
  onEscape = onClose,
  closesBeside = false,
  busy = false,
  actions,
  children,
  className,
  ...panel
}: DialogProps) {
  const heading = useId();
  return (
    <DialogBackdrop onEscape={busy ? undefined : onEscape} onPressBeside={closesBeside ? onClose : undefined}>
      <div
        {...panel}
        role="dialog"
        tabIndex={-1}
        aria-modal="true"
        aria-labelledby={heading}
        className={classes('dialog-panel', className)}
      >
        <DialogHeader
          id={heading}
          title={title}
          subtitle={subtitle}
          onClose={onClose}
          closeLabel={closeLabel}
          busy={busy}
        />
        {children && <div className="item-editor-body">{children}</div>}
        {actions && <div className="dialog-actions">{actions}</div>}
      </div>
    </DialogBackdrop>
  );
}

interface DialogHeaderProps extends Pick<DialogProps, 'title' | 'subtitle' | 'onClose' | 'closeLabel' | 'busy'> {
  id: string;
}

export function DialogHeader({ id, title, subtitle, onClose, closeLabel = 'Close', busy }: DialogHeaderProps) {
  return (
    <header>
      <div>
        <h2 id={id}>{title}</h2>
        {subtitle && <p>{subtitle}</p>}
      </div>
      {onClose && <IconKey icon={X} look="quiet" label={closeLabel} disabled={busy} onClick={onClose} />}
    </header>
  );
}
