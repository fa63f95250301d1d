import type { Show } from '../show/records';

/**
 * A change, thought through on the present show: what the operator reads and, where it is possible, the change itself.
 * Nothing is written before all of it is known to work.
 */
export interface ShowEdit {
  status?: string;
  undoLabel?: string;
  apply?: (show: Show) => void;
}
