import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { classes } from './classes';
import { Key, type KeyProps } from './Key';
import { Popover } from './Popover';

export interface MenuItem {
  id: string;
  label: string;
  /** Beside the label: a shortcut, or the time of a change. */
  note?: string;
  disabled?: boolean;
  /** A line above it. */
  separated?: boolean;
  onSelect(): void;
}

interface MenuProps {
  /** Accessible name, and the heading when `heading` is set. */
  label: string;
  heading?: boolean;
  items: readonly MenuItem[];
  trigger: RefObject<HTMLElement | null>;
  onClose(): void;
  className?: string;
}

/** A floating list of commands. The arrow keys go through them. */
export function Menu({ label, heading, items, trigger, onClose, className }: MenuProps) {
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => enabledItems(list.current)[0]?.focus(), []);

  const move = (event: KeyboardEvent) => {
    const reached = enabledItems(list.current);
    const at = reached.indexOf(document.activeElement as HTMLElement);
    const next = { ArrowDown: at + 1, ArrowUp: at - 1 + (at < 0 ? 1 : 0), Home: 0, End: -1 }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    reached.at(next % reached.length)?.focus();
  };

  return (
    <Popover trigger={trigger} minWidth={220} inLine="left" onClose={onClose}>
      <div ref={list} role="menu" aria-label={label} className={classes('menu', className)} onKeyDown={move}>
        {heading && <h3>{label}</h3>}
        {items.map((item) => (
          <button
            key={item.id}
            type="button"
            role="menuitem"
            className={classes(item.separated && 'separated') || undefined}
            disabled={item.disabled}
            onClick={() => {
              onClose();
              trigger.current?.focus();
              item.onSelect();
            }}
          >
            {item.label}
            {item.note && <kbd>{item.note}</kbd>}
          </button>
        ))}
      </div>
    </Popover>
  );
}

/** A key that opens a menu. */
export function MenuKey({
  items,
  label,
  ...key
}: Omit<KeyProps, 'onClick'> & { items: readonly MenuItem[]; label: string }) {
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  return (
    <>
      <Key
        {...key}
        ref={trigger}
        aria-haspopup="menu"
        aria-expanded={open}
        className={classes(!key.children && 'icon-only', key.className)}
        aria-label={key.children ? undefined : label}
        title={key.title ?? label}
        onClick={() => setOpen(!open)}
      />
      {open && <Menu label={label} items={items} trigger={trigger} onClose={() => setOpen(false)} />}
    </>
  );
}

const enabledItems = (list: Element | null) => [
  ...(list?.querySelectorAll<HTMLElement>('[role="menuitem"]:not(:disabled)') ?? []),
];
