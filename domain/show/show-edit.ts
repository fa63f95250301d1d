import type { Show } from '../records/show';

/**
 * A change, thought through on the present show: what the operator reads and, where it is possible, the change itself.
 * Nothing is written before all of it is known to work.
 */
export type ShowEdit = {
  status?: string;
} & (
  | {
      /** Says in the undo history what was done. */
      undoLabel: string;
      apply: (show: Show) => void;
    }
  | { undoLabel?: undefined; apply?: undefined }
);
