import type { LucideIcon } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { classes } from './classes';
import { Icon } from './Icon';

/** One key of the row. Names with a hyphen, such as `data-midi-control`, go to the key itself. */
export interface Tab<Id extends string> {
  id: Id;
  label: ReactNode;
  icon?: LucideIcon;
  title?: string;
  /** Holds values of the programmer. */
  programmed?: boolean;
  /** Has nothing to show at present. */
  empty?: boolean;
  [attribute: `data-${string}`]: string | number | undefined;
}

interface TabsProps<Id extends string> {
  /** Accessible name of the row. */
  label: string;
  tabs: readonly Tab<Id>[];
  active: Id;
  onSelect(id: Id): void;
  vertical?: boolean;
  className?: string;
}

/** Opens one of several places. The arrow keys go through them. */
export function Tabs<Id extends string>({ label, vertical, className, ...row }: TabsProps<Id>) {
  return (
    <div
      role="tablist"
      aria-label={label}
      aria-orientation={vertical ? 'vertical' : 'horizontal'}
      className={classes('tabs', vertical && 'vertical', className)}
    >
      <OneOf {...row} keyRole="tab" checked="aria-selected" />
    </div>
  );
}

/** Chooses one of a few values, all of them in sight. */
export function Choice<Id extends string>({ label, vertical, className, ...row }: TabsProps<Id>) {
  return (
    <div role="radiogroup" aria-label={label} className={classes('tabs', vertical && 'vertical', className)}>
      <OneOf {...row} keyRole="radio" checked="aria-checked" />
    </div>
  );
}

interface OneOfProps<Id extends string> extends Pick<TabsProps<Id>, 'tabs' | 'active' | 'onSelect'> {
  keyRole: 'tab' | 'radio';
  checked: 'aria-selected' | 'aria-checked';
}

function OneOf<Id extends string>({ tabs, active, onSelect, keyRole, checked }: OneOfProps<Id>) {
  const reached = tabs.some((tab) => tab.id === active) ? active : tabs[0]?.id;

  const move = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const next = (tabs.findIndex((tab) => tab.id === reached) + step + tabs.length) % tabs.length;
    const tab = tabs[next];
    const key = event.currentTarget.parentElement?.children[next];
    if (tab) onSelect(tab.id);
    if (key instanceof HTMLElement) key.focus();
  };

  return tabs.map(({ id, label, icon, programmed, empty, ...attributes }) => (
    <button
      key={id}
      type="button"
      role={keyRole}
      {...attributes}
      {...{ [checked]: id === active }}
      tabIndex={id === reached ? 0 : -1}
      className={classes(id === active && 'active', programmed && 'programmed', empty && 'empty')}
      onClick={() => onSelect(id)}
      onKeyDown={move}
    >
      {icon && <Icon of={icon} />}
      <span>{label}</span>
    </button>
  ));
}
