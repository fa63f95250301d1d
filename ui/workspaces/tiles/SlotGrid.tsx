import { useVirtualizer } from '@tanstack/react-virtual';
import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { isSameData } from '../../../domain/core/identity';
import { fitVisibleRows } from '../../../domain/patch/visible-rows';
import { TileGrid } from '../../shared';
import { nextTile } from './next-tile';

const GAP = 4;
/** Below this height a panel draws its tiles closer. */
const LOW_PANEL = 400;
/** In the drawer, tiles are no higher than this. */
const HIGHEST = 76;
/** What a workspace stands in, and scrolls with. */
const SCROLLERS = '.panel-body, .workspace-drawer-body, .panel-popout-content';

interface SlotGridProps {
  /** As many as the operator wants to see at least. */
  rows: number;
  columns: number;
  /** Slots that there must be. */
  count: number;
  /** The first place that has something in it: the grid goes there when it would show only empty ones. */
  begin?: number;
  /** Pixels that a tile needs. */
  rowHeight: number;
  /** The same in a low panel, where it is drawn closer. */
  lowRowHeight?: number;
  /** Lets the rows fill the height, as in a panel. */
  fill: boolean;
  /** Whether there is something to press in a place: the arrow keys go there. */
  isKey(place: number): boolean;
  /** The place begins at 0. */
  children(place: number): ReactNode;
}

/** Rows of numbered slots, of which only those in sight are drawn. */
export function SlotGrid({
  rows,
  columns,
  count,
  begin = 0,
  rowHeight: ownHeight,
  lowRowHeight = ownHeight,
  fill,
  isKey,
  children,
}: SlotGridProps) {
  const grid = useRef<HTMLDivElement>(null);
  const [space, setSpace] = useState({ height: 0, top: 0, isLow: false });
  const lowest = space.isLow ? lowRowHeight : ownHeight;
  const needed = Math.max(rows, Math.ceil(count / columns));
  const fitted = fitVisibleRows(space.height, fill ? rows : needed, GAP, lowest, needed);
  const rowHeight = fill ? fitted.rowHeight : Math.min(fitted.rowHeight, HIGHEST);
  const virtualizer = useVirtualizer({
    count: needed,
    getScrollElement: () => grid.current?.closest(SCROLLERS) ?? null,
    estimateSize: () => rowHeight,
    gap: GAP,
    overscan: 2,
    scrollMargin: space.top,
  });

  useLayoutEffect(() => {
    const scroller = grid.current?.closest<HTMLElement>(SCROLLERS);
    if (!scroller) return undefined;
    const measure = () => {
      if (!grid.current) return;
      const style = getComputedStyle(scroller);
      const padding = Number.parseFloat(style.paddingTop) + Number.parseFloat(style.paddingBottom);
      const above = grid.current.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
      const top = above + scroller.scrollTop - Number.parseFloat(style.paddingTop);
      const isLow = (scroller.closest('.panel')?.clientHeight ?? LOW_PANEL) < LOW_PANEL;
      const next = { top, height: scroller.clientHeight - padding - top, isLow };
      setSpace((space) => (isSameData(space, next) ? space : next));
    };
    measure();
    const observer = new ResizeObserver(measure);
    // What comes and goes above the tiles moves them, and changes only what lies between them and the scroller.
    for (let around = grid.current?.parentElement; around; around = around.parentElement) {
      observer.observe(around);
      if (around === scroller) break;
    }
    return () => observer.disconnect();
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: rows that became higher or lower are measured anew
  useLayoutEffect(() => virtualizer.measure(), [rowHeight]);

  const isMeasured = space.height > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: who scrolls on, or makes the panel larger, stays where they are
  useEffect(() => {
    const scrolled = grid.current?.closest(SCROLLERS)?.scrollTop;
    if (!isMeasured || scrolled === undefined) return;
    // Another show may have come while somebody had scrolled on.
    const top = Math.ceil(Math.max(0, scrolled - space.top) / (rowHeight + GAP));
    const bottom = Math.floor((scrolled + space.height + GAP) / (rowHeight + GAP));
    const row = Math.floor(begin / columns);
    if (row >= top && row < bottom) return;
    for (let place = top * columns; place < bottom * columns; place++) if (isKey(place)) return;
    if (row === 0) virtualizer.scrollToOffset(0);
    else virtualizer.scrollToIndex(row, { align: 'start' });
  }, [begin, isMeasured]);

  const drawn = virtualizer.getVirtualItems();
  const first = drawn[0];

  /** The place that gets the focus as soon as it is drawn. */
  const wanted = useRef<number>(undefined);
  const focusWanted = () => {
    const cell = grid.current?.firstElementChild?.children[(wanted.current ?? -1) - (first?.index ?? 0) * columns];
    if (!(cell instanceof HTMLElement)) return;
    wanted.current = undefined;
    cell.focus();
  };
  useLayoutEffect(focusWanted);
  const goToNext = (event: KeyboardEvent<HTMLElement>) => {
    const cell = [...event.currentTarget.children].indexOf(event.target as HTMLElement);
    if (cell < 0 || !event.key.startsWith('Arrow')) return;
    event.preventDefault();
    wanted.current = nextTile((first?.index ?? 0) * columns + cell, event.key, { columns, rows: needed, isKey });
    if (wanted.current === undefined) return;
    virtualizer.scrollToIndex(Math.floor(wanted.current / columns));
    focusWanted();
  };
  return (
    <div ref={grid} className="slots" style={{ height: virtualizer.getTotalSize() }}>
      <TileGrid
        columns={columns}
        tileHeight={rowHeight}
        onKeyDown={goToNext}
        style={{ transform: `translateY(${(first?.start ?? 0) - space.top}px)` }}
      >
        {drawn.flatMap((row) => Array.from({ length: columns }, (_, column) => children(row.index * columns + column)))}
      </TileGrid>
    </div>
  );
}
