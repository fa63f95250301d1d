import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes';
import { cssVariables } from './css-variables';
import { Icon } from './Icon';

interface PanelProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: string;
  icon?: LucideIcon;
  /** Keys at the end of the header. */
  actions?: ReactNode;
  hideHeader?: boolean;
  /** In cells of the grid, from 1. */
  area?: { x: number; y: number; w: number; h: number };
  bodyClassName?: string;
}

export function Panel({
  title,
  icon,
  actions,
  hideHeader,
  area,
  bodyClassName,
  className,
  style,
  children,
  ...section
}: PanelProps) {
  return (
    <section
      aria-label={title}
      {...section}
      className={classes('panel', className)}
      style={{ ...(area && cssVariables({ ...area })), ...style }}
    >
      {!hideHeader && (
        <header className="panel-header">
          {icon && <Icon of={icon} />}
          <h2>{title}</h2>
          {actions}
        </header>
      )}
      <div className={classes('panel-body', bodyClassName)}>{children}</div>
    </section>
  );
}
