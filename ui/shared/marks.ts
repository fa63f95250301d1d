import { classes } from './classes';

/** What a tile, a table row or a playback can say about its item. Each mark has a shape besides its colour. */
export interface Marks {
  /** In the follow spot. */
  selected?: boolean;
  /** Holds a value of the programmer. */
  programmed?: boolean;
  /** Runs by itself. */
  active?: boolean;
  /** The mode that is on can act on it. */
  target?: boolean;
  deleteMarked?: boolean;
  moveSource?: boolean;
}

export function markClasses(marks: Marks): string {
  return classes(
    marks.selected && 'selected',
    marks.programmed && 'programmed',
    marks.active && 'active',
    marks.target && 'global-target',
    marks.deleteMarked && 'delete-marked',
    marks.moveSource && 'move-source',
  );
}
