import { type LucideIcon, X } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react';
import { classes } from './classes';
import { cssVariables } from './css-variables';
import { Icon } from './Icon';
import { IconKey } from './Key';
import { takeFocus } from './page/take-focus';
import { ResizeHandle } from './ResizeHandle';

interface DrawerProps extends Omit<ComponentProps<'aside'>, 'title' | 'onResize'> {
  title: string;
  subtitle?: ReactNode;
  icon?: LucideIcon;
  onClose(): void;
  width: number;
  minWidth: number;
  maxWidth: number;
  /** The side of the window from which it opens. */
  side?: 'left' | 'right';
  onResize(width: number): void;
  bodyClassName?: string;
  children: ReactNode;
}

/** Of the panels beside it, less than this would be nothing but cut words. */
const LEAST_BESIDE = 150;

/** A workspace over the panels. The top bar stays in sight. */
export function Drawer({
  title,
  subtitle,
  icon,
  onClose,
  width,
  minWidth,
  maxWidth,
  side = 'left',
  onResize,
  bodyClassName,
  className,
  style,
  children,
  ...aside
}: DrawerProps) {
  // It leaves a strip free only where a hand has pulled it to, and then nothing can be seen or pressed there.
  const [isPulled, setPulled] = useState(false);
  const isNearlyFull = maxWidth - width < LEAST_BESIDE;
  const shownWidth = isNearlyFull && !isPulled ? maxWidth : width;
  const drawer = useRef<HTMLElement>(null);
  // Whoever has opened it goes on in it.
  useEffect(() => (drawer.current ? takeFocus(drawer.current) : undefined), []);
  return (
    <aside
      ref={drawer}
      tabIndex={-1}
      aria-label={`${title} panel`}
      {...aside}
      className={classes('workspace-drawer', side === 'right' && 'from-right', isNearlyFull && 'hides-rest', className)}
      style={{ ...cssVariables({ 'drawer-width': `${shownWidth}px`, rest: `${maxWidth - shownWidth}px` }), ...style }}
    >
      <header>
        {icon && <Icon of={icon} />}
        <h2>{title}</h2>
        <p className="caption">{subtitle}</p>
        <IconKey icon={X} look="quiet" label={`Close ${title}`} onClick={onClose} />
      </header>
      <div className={classes('workspace-drawer-body', bodyClassName)}>{children}</div>
      <ResizeHandle
        className="workspace-drawer-resize-handle"
        label="Resize pop-out panel"
        title="Drag to resize panel"
        width={shownWidth}
        min={minWidth}
        max={maxWidth}
        edge={side === 'left' ? 'right' : 'left'}
        onResize={(wanted) => {
          setPulled(true);
          onResize(wanted);
        }}
      />
    </aside>
  );
}
