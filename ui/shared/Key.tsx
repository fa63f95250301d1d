import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes';
import { Icon } from './Icon';

export interface KeyProps extends ComponentProps<'button'> {
  icon?: LucideIcon;
  /** One `primary` per place; `go` puts light on the stage; `danger` says that something will be lost. */
  look?: 'plain' | 'quiet' | 'primary' | 'go' | 'danger';
  /** Makes it a key that stays on: lit while true. */
  latched?: boolean;
  /** The light of a latched key is tungsten: it holds values of the programmer. */
  holdsProgrammed?: boolean;
  /** Icon above the word, for the top bar. */
  stacked?: boolean;
}

export function Key({
  icon,
  look = 'plain',
  latched,
  holdsProgrammed,
  stacked,
  className,
  children,
  ...button
}: KeyProps) {
  return (
    <button
      type="button"
      aria-pressed={latched}
      {...button}
      className={classes(
        'key',
        look !== 'plain' && look,
        latched !== undefined && 'latch',
        holdsProgrammed && 'holds-programmed',
        stacked && 'stacked',
        className,
      )}
    >
      {icon && <Icon of={icon} />}
      {typeof children === 'string' ? <span>{children}</span> : children}
    </button>
  );
}

interface IconKeyProps extends Omit<KeyProps, 'children' | 'stacked'> {
  icon: LucideIcon;
  /** Its accessible name and its title. */
  label: string;
  children?: ReactNode;
}

export function IconKey({ label, className, ...key }: IconKeyProps) {
  return <Key aria-label={label} title={label} {...key} className={classes('icon-only', className)} />;
}
