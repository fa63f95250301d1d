import type { ComponentProps } from 'react';

type Mode = 'none' | 'record' | 'move' | 'edit';

interface EmptySlotCellProps extends Omit<ComponentProps<'button'>, 'slot' | 'onSelect'> {
  slot: number;
  /** A mode can use it. */
  interactive: boolean;
  mode: Mode;
  onSelect(slot: number): void;
}

const titles: Record<Mode, string> = { none: 'Empty', record: 'Record into', move: 'Move to', edit: 'Edit' };

export function EmptySlotCell({ slot, interactive, mode, onSelect, ...button }: EmptySlotCellProps) {
  if (!interactive)
    return (
      <div className="slot" data-slot={slot}>
        {slot}
      </div>
    );
  const title = `${titles[mode]} slot ${slot}`;
  return (
    <button type="button" title={title} aria-label={title} {...button} className="slot" onClick={() => onSelect(slot)}>
      {slot}
    </button>
  );
}
