import { classes } from './classes';

/** What a tile, a table row or a playback can say about its item. Each mark has a shape besides its colour. */
export interface Marks {
  /** In the follow spot. */
  selected?: boolean;
  /** Holds a value of the programmer. */
  programmed?: boolean;
  /** A palette that is in use. */
  recalled?: boolean;
  /** Has nothing for what is selected. It can be pressed all the same. */
  idle?: boolean;
  /** Runs by itself. */
  active?: boolean;
  /** The mode that is on can act on it. */
  target?: boolean;
  deleteMarked?: boolean;
  moveSource?: boolean;
}

/** Takes the marks out of a component's properties: their classes, and what is left for the element. */
export function splitMarks<Props extends Marks>(props: Props): [classNames: string, rest: Omit<Props, keyof Marks>] {
  const { selected, programmed, recalled, idle, active, target, deleteMarked, moveSource, ...rest } = props;
  return [markClasses({ selected, programmed, recalled, idle, active, target, deleteMarked, moveSource }), rest];
}

function markClasses(marks: Marks): string {
  return classes(
    marks.selected && 'selected',
    marks.programmed && 'programmed',
    marks.recalled && 'recalled',
    marks.idle && 'idle',
    marks.active && 'active',
    marks.target && 'global-target',
    marks.deleteMarked && 'delete-marked',
    marks.moveSource && 'move-source',
  );
}
