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
export function Tabs<Id extends string>(props: TabsProps<Id>) {
  return <OneOf {...props} roles={['tablist', 'tab']} checked="aria-selected" />;
}

/** Chooses one of a few values, all of them in sight. */
export function Choice<Id extends string>(props: TabsProps<Id>) {
  return <OneOf {...props} roles={['radiogroup', 'radio']} checked="aria-checked" />;
}

function OneOf<Id extends string>({
  label,
  tabs,
  active,
  onSelect,
  vertical,
  className,
  roles: [rowRole, keyRole],
  checked,
}: TabsProps<Id> & { roles: [row: string, key: string]; checked: 'aria-selected' | 'aria-checked' }) {
  const reached = tabs.some((tab) => tab.id === active) ? active : tabs[0]?.id;

  const move = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key];
    if (!step) return;
    const next = (tabs.findIndex((tab) => tab.id === reached) + step + tabs.length) % tabs.length;
    const tab = tabs[next];
    if (!tab) return;
    event.preventDefault();
    (event.currentTarget.children[next] as HTMLElement).focus();
    onSelect(tab.id);
  };

  return (
    <div
      role={rowRole}
      aria-label={label}
      aria-orientation={vertical ? 'vertical' : undefined}
      className={classes('tabs', vertical && 'vertical', className)}
      onKeyDown={move}
    >
      {tabs.map(({ id, label: name, icon, programmed, empty, ...attributes }) => (
        <button
          key={id}
          type="button"
          role={keyRole}
          {...attributes}
          {...{ [checked]: id === active }}
          tabIndex={id === reached ? 0 : -1}
          className={classes(id === active && 'active', programmed && 'programmed', empty && 'empty')}
          onClick={() => onSelect(id)}
        >
          {icon && <Icon of={icon} />}
          <span>{name}</span>
        </button>
      ))}
    </div>
  );
}
