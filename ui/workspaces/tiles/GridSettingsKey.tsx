import { Settings } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import type { GridSettings } from '../../../domain/layout/records';
import { GridFields } from '../../layout/GridFields';
import { IconKey, Popover } from '../../shared';

interface GridSettingsKeyProps {
  label: string;
  grid: GridSettings;
  onChange(patch: Partial<GridSettings>): void;
  /** What this grid has besides rows and columns. */
  children?: ReactNode;
}

export function GridSettingsKey({ label, grid, onChange, children }: GridSettingsKeyProps) {
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  return (
    <>
      <IconKey
        ref={trigger}
        icon={Settings}
        look="quiet"
        label={label}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      {open && (
        <Popover
          trigger={trigger}
          minWidth={200}
          className="menu grid-settings"
          role="dialog"
          aria-label={label}
          onClose={() => setOpen(false)}
        >
          <GridFields {...grid} max={32} onChange={onChange} />
          {children}
        </Popover>
      )}
    </>
  );
}
