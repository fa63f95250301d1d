/*
 * Draws an empty slot that can be chosen only in the modes that use one.
 */
import type { GlobalMode } from '../../app/stores/modes';
import { EmptySlotCell } from '../../shared';

interface FreeSlotProps {
  /** Begins at 0. */
  place: number;
  mode: GlobalMode;
  onSelect(slot: number): void;
}

/** The modes that can use a free slot. */
export const takesSlots = (mode: GlobalMode) => mode === 'record' || mode === 'move';

export function FreeSlot({ place, mode, onSelect }: FreeSlotProps) {
  // Places begin at 0 and slots at 1, so place 0 is slot 1. Outside both modes the cell is still
  // given "move", but is not interactive.
  return (
    <EmptySlotCell
      slot={place + 1}
      interactive={takesSlots(mode)}
      mode={mode === 'record' ? 'record' : 'move'}
      onSelect={onSelect}
    />
  );
}
