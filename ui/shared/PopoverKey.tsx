/*
 * Holds the open state and joins the key that the caller draws to a `Popover`, mounted only while
 * open. The caller must attach the handed `ref`, since `Popover` measures that element for its
 * place.
 */
import { type ComponentProps, type ReactNode, useRef, useState } from 'react';
import { classes } from './classes';
import { Popover } from './Popover';

export type TriggerProps = Pick<ComponentProps<'button'>, 'ref' | 'aria-haspopup' | 'aria-expanded' | 'onClick'>;

interface PopoverKeyProps {
  /** Accessible name of what opens. */
  label: string;
  minWidth: number;
  inLine?: 'left' | 'right';
  className: string;
  /** Draws the key, and hands it these properties. */
  trigger(props: TriggerProps): ReactNode;
  /**
   * The function form receives `close`, so that the content can shut the popover itself.
   */
  children: ReactNode | ((close: () => void) => ReactNode);
}

/** A key that opens a small dialog beside it. */
export function PopoverKey({ label, minWidth, inLine, className, trigger, children }: PopoverKeyProps) {
  // `Popover` ignores presses inside this element; otherwise a press on the open key would close
  // it and the click open it again.
  const key = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <>
      {trigger({ ref: key, 'aria-haspopup': 'dialog', 'aria-expanded': open, onClick: () => setOpen(!open) })}
      {open && (
        <Popover
          trigger={key}
          minWidth={minWidth}
          inLine={inLine}
          className={classes('menu', className)}
          role="dialog"
          aria-label={label}
          onClose={close}
        >
          {typeof children === 'function' ? children(close) : children}
        </Popover>
      )}
    </>
  );
}
