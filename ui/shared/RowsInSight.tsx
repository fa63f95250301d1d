import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';

const HEADER_HEIGHT = 30;

/** Fingers get higher rows. */
export const rowHeight = () => Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--row'));

interface RowsInSightProps {
  /** What scrolls. */
  region: HTMLElement | null;
  count: number;
  /** Of a row, in pixels. */
  height: number;
  /** Where the first row begins in the region, when more than the headings stands above it. */
  start?: number;
  /** The running one comes into sight, with the one after it. */
  running?: { row: number; id: string };
  /** Somebody is about to press a row: none moves when another one runs. */
  isStill?: boolean;
  /** A row says its place in `data-place`. */
  children(place: number): ReactNode;
}

/** The rows of a long table, of which only those in sight are drawn, and the one in which somebody types. */
export function RowsInSight({
  region,
  count,
  height,
  start = HEADER_HEIGHT,
  running,
  isStill = false,
  children,
}: RowsInSightProps) {
  const virtualizer = useVirtualizer({
    count,
    getScrollElement: () => region,
    estimateSize: () => height,
    paddingStart: start,
    overscan: 6,
    rangeExtractor: (range) => withFocusedRow(range, region),
  });
  const { row: runningRow = -1, id: runningId } = running ?? {};

  // biome-ignore lint/correctness/useExhaustiveDependencies: rows of another height
  useLayoutEffect(() => virtualizer.measure(), [virtualizer, start, height]);

  const shown = useRef<{ id?: string; room?: number }>({});
  const showsRunning = useRef(false);
  const room = virtualizer.scrollRect?.height;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another row of the same place may run
  useEffect(() => {
    // Who writes in the list goes on where they are.
    if (!region || !room || isStill || region.contains(document.activeElement)) return;
    const isAnother = runningId !== shown.current.id;
    // Another size of the panel shows other rows.
    const isPushedAway = room !== shown.current.room && showsRunning.current;
    shown.current = { id: runningId, room };
    if (runningRow >= 0 && (isAnother || isPushedAway)) showRow(region, runningRow, height, start);
  }, [region, runningId, isStill, room]);
  useEffect(() => {
    const { startIndex = 0, endIndex = -1 } = virtualizer.range ?? {};
    showsRunning.current = startIndex <= runningRow && runningRow <= endIndex;
  });
  useEffect(() => scrollOverFields(region), [region]);

  const rows: ReactNode[] = [];
  let end = start;
  const leaveOut = (until: number) => {
    if (until > end) rows.push(<tr key={`space ${rows.length}`} style={{ height: until - end }} />);
  };
  for (const item of virtualizer.getVirtualItems()) {
    leaveOut(item.start);
    // Flat, or each row would be another one as soon as the first in sight changes, and a field lose what is typed.
    rows.push(...[children(item.index)].flat());
    end = item.end;
  }
  leaveOut(virtualizer.getTotalSize());
  return rows;
}

/** Unless it is in sight with the next one, a row comes to the top, behind the one before it: whole rows, and what follows. */
export function showRow(region: HTMLElement, row: number, height: number, start = HEADER_HEIGHT): void {
  const top = row * height;
  const isInSight = top >= region.scrollTop && start + top + 2 * height <= region.scrollTop + region.clientHeight;
  if (!isInSight) region.scrollTop = Math.max(0, top - height);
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
