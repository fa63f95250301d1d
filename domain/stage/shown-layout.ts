import type { Show } from '../records/show';
import type { VisualiserLayoutPosition } from '../records/visualiser';

interface Layouts<Layout> {
  visualiserLayouts: readonly Layout[];
  activeVisualiserLayoutId: string;
}

/** The layout of that id, else the one that the show has active. */
export function shownLayout<Layout extends { id: string }>(
  { visualiserLayouts: layouts, activeVisualiserLayoutId }: Layouts<Layout>,
  layoutId?: string,
): Layout | undefined {
  const find = (wanted: string | undefined) => layouts.find(({ id }) => id === wanted);
  return find(layoutId) ?? find(activeVisualiserLayoutId) ?? layouts[0];
}

/** Where fixtures stand in the active layout. */
export function activePlacements(
  show: Pick<Show, 'visualiserLayouts' | 'activeVisualiserLayoutId' | 'visualiserLayout'>,
): Readonly<Record<string, VisualiserLayoutPosition>> {
  return shownLayout(show)?.fixtures ?? show.visualiserLayout;
}
