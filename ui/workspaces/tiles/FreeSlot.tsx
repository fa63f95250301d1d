import type { GlobalMode } from '../../app/stores/modes';
import { EmptySlotCell } from '../../shared';

interface FreeSlotProps {
  /** Begins at 0. */
  place: number;
  mode: GlobalMode;
  onSelect(slot: number): void;
}

/** Record and Move can use it. */
export function FreeSlot({ place, mode, onSelect }: FreeSlotProps) {
  return (
    <EmptySlotCell
      slot={place + 1}
      interactive={mode === 'record' || mode === 'move'}
      mode={mode === 'record' ? 'record' : 'move'}
      onSelect={onSelect}
    />
  );
}
