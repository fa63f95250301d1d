/** Something that stands somewhere on an axis, in metres. */
export interface AxisItem {
  id: string;
  value: number;
}

export type AlignMode = 'min' | 'max' | 'center';

/** Where all of them go. */
export function alignTarget(items: readonly AxisItem[], mode: AlignMode): number {
  const values = items.map(({ value }) => value);
  const [min, max] = [Math.min(...values), Math.max(...values)];
  return mode === 'center' ? (min + max) / 2 : mode === 'min' ? min : max;
}

/** Evenly between the outer two, which stay. */
export function distributeTargets(items: readonly AxisItem[]): Map<string, number> {
  const sorted = items.toSorted((a, b) => a.value - b.value);
  const first = sorted[0]?.value ?? 0;
  const step = ((sorted.at(-1)?.value ?? 0) - first) / Math.max(1, sorted.length - 1);
  return new Map(sorted.map(({ id }, place) => [id, first + step * place]));
}
