import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useEffect, useRef } from 'react';

const HEADER_HEIGHT = 30;

/** Fingers get higher rows. */
export const rowHeight = () => Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--row'));

interface RowsInSightProps {
  /** What scrolls. */
  region: HTMLElement | null;
  count: number;
  /** Of the rows in turn, in pixels. */
  heights: readonly number[];
  /** Where the first row begins in the region, when more than the headings stands above it. */
  start?: number;
  /** The running one: it comes into sight, with the one after it. */
  running?: number;
  /** Somebody is about to press a row: none moves when another one runs. */
  isStill?: boolean;
  /** A row says its place in `data-place`. */
  children(place: number): ReactNode;
}

/** The rows of a long table, of which only those in sight are drawn, and the one in which somebody types. */
export function RowsInSight({
  region,
  count,
  heights,
  start = HEADER_HEIGHT,
  running,
  isStill = false,
  children,
}: RowsInSightProps) {
  const heightOf = (place: number) => heights[place % heights.length] ?? 0;
  const virtualizer = useVirtualizer({
    count,
    getScrollElement: () => region,
    estimateSize: heightOf,
    paddingStart: start,
    scrollPaddingStart: start,
    overscan: 6,
    rangeExtractor: (range) => withFocusedRow(range, region),
  });
  /** Unless it is in sight with the next one, it comes to the top, behind the one before it: whole rows, and what follows. */
  const showRunning = () => {
    if (running === undefined || !region) return;
    let top = 0;
    for (let place = 0; place < running; place++) top += heightOf(place);
    const end = start + top + heightOf(running) + heightOf(running + heights.length);
    const isInSight = top >= region.scrollTop && end <= region.scrollTop + region.clientHeight;
    if (!isInSight) virtualizer.scrollToIndex(Math.max(0, running - 1), { align: 'start' });
  };
  const layout = [start, ...heights].join(' ');
  const showsRunning = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a mode brings other rows
  useEffect(() => {
    virtualizer.measure();
    // They push the running one away.
    if (showsRunning.current) showRunning();
  }, [virtualizer, layout]);
  useEffect(() => {
    const { startIndex = 0, endIndex = -1 } = virtualizer.range ?? {};
    showsRunning.current = running !== undefined && startIndex <= running && running <= endIndex;
  });
  useEffect(() => scrollOverFields(region), [region]);
  const height = virtualizer.scrollRect?.height;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another size of the panel shows other rows
  useEffect(() => {
    // Who writes in the list goes on where they are.
    if (isStill || region?.contains(document.activeElement)) return;
    showRunning();
  }, [virtualizer, region, running, isStill, height]);

  const rows: ReactNode[] = [];
  let end = start;
  const leaveOut = (until: number) => {
    if (until > end) rows.push(<tr key={`space ${rows.length}`} style={{ height: until - end }} />);
  };
  for (const item of virtualizer.getVirtualItems()) {
    leaveOut(item.start);
    rows.push(children(item.index));
    end = item.end;
  }
  leaveOut(virtualizer.getTotalSize());
  return rows;
}

/** A field that is scrolled away keeps what was typed into it. Rows say their place in `data-place`. */
export function withFocusedRow(range: Range, region: HTMLElement | null): number[] {
  const places = defaultRangeExtractor(range);
  const row = region?.contains(document.activeElement)
    ? document.activeElement?.closest<HTMLElement>('[data-place]')
    : undefined;
  const focused = Number(row?.dataset.place ?? -1);
  if (focused < 0 || focused >= range.count || places.includes(focused)) return places;
  return [...places, focused].sort((a, b) => a - b);
}

/** The wheel scrolls the table, also over a field that would take it. */
export function scrollOverFields(region: HTMLElement | null) {
  const scroll = (event: WheelEvent) => {
    const { deltaX, deltaY, shiftKey, target } = event;
    if (shiftKey || Math.abs(deltaX) > Math.abs(deltaY)) return;
    if (!(target instanceof Element) || !target.closest('input, select')) return;
    event.preventDefault();
    region?.scrollBy({ top: deltaY });
  };
  region?.addEventListener('wheel', scroll, { passive: false });
  return () => region?.removeEventListener('wheel', scroll);
}
