interface Label<Id> {
  id: Id;
  /** Its middle, 0..1 of the drawing. */
  at: number;
  /** Pixels. */
  width: number;
}

/** Of labels that would touch, only those stay that come earlier in the list. */
export function labelsWithRoom<Id>(labels: readonly Label<Id>[], drawingWidth: number): Set<Id> {
  const shown: Label<Id>[] = [];
  for (const label of labels) {
    const touches = ({ at, width }: Label<Id>) => Math.abs(at - label.at) * drawingWidth < (width + label.width) / 2;
    if (!shown.some(touches)) shown.push(label);
  }
  return new Set(shown.map(({ id }) => id));
}
