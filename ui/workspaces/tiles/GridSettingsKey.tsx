/*
 * Puts the settings of a grid behind a key that opens a popover, with the rows and columns first
 * and the caller's own fields below.
 */
import { Settings } from 'lucide-react';
import type { ReactNode } from 'react';
import type { GridSettings } from '../../../domain/records/layout';
import { IconKey, PopoverKey } from '../../shared';
import { GridFields } from './GridFields';

interface GridSettingsKeyProps {
  label: string;
  grid: GridSettings;
  onChange(patch: Partial<GridSettings>): void;
  /** What this grid has besides rows and columns. */
  children?: ReactNode;
}

export function GridSettingsKey({ label, grid, onChange, children }: GridSettingsKeyProps) {
  // GridFields takes just the rows and columns from the spread grid. With 32 as the limit for
  // each, a grid has at most 1024 slots.
  return (
    <PopoverKey
      label={label}
      minWidth={200}
      className="grid-settings"
      trigger={(key) => <IconKey {...key} icon={Settings} look="quiet" label={label} />}
    >
      <GridFields {...grid} max={32} onChange={onChange} />
      {children}
    </PopoverKey>
  );
}
