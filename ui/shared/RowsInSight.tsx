import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';

const HEADER_HEIGHT = 30;

/** Fingers get higher rows. */
export const rowHeight = () => Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--row'));

interface RowsInSightProps {
  /** What scrolls. */
  region: HTMLElement | null;
  count: number;
  /** In pixels: of a row, behind those of what stands before each one. */
  heights: readonly number[];
  /** Where the first row begins in the region, when more than the headings stands above it. */
  start?: number;
  /** The running one comes into sight, with the one after it. What stands before the rows doesn't count. */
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
    overscan: 6,
    rangeExtractor: (range) => withFocusedRow(range, region),
  });
  /** Of a row with what stands before it. */
  const step = heights.reduce((sum, height) => sum + height, 0);
  const ownHeight = heights.at(-1) ?? 0;
  const { row: runningRow = -1, id: runningId } = running ?? {};

  const lastStep = useRef(step);
  const layout = [start, ...heights].join(' ');
  // biome-ignore lint/correctness/useExhaustiveDependencies: a mode brings other rows
  useLayoutEffect(() => {
    const before = lastStep.current;
    lastStep.current = step;
    virtualizer.measure();
    if (!region || step === before) return;
    // What the operator looks at stays where it is: the running row, or else the first one in sight.
    const top = virtualizer.scrollOffset ?? 0;
    const first = Math.ceil((top + ownHeight) / before) - 1;
    const last = Math.floor((top + region.clientHeight - start) / before) - 1;
    const held = first <= runningRow && runningRow <= last ? runningRow : first;
    const foot = region.querySelector('tfoot')?.clientHeight ?? 0;
    const lowest = start + (held + 1) * step + foot - region.clientHeight;
    region.scrollTop = Math.max(top + (held + 1) * (step - before), lowest);
  }, [virtualizer, layout]);

  /** Unless it is in sight with the next one, it comes to the top, behind the one before it: whole rows, and what follows. */
  const showRunning = () => {
    if (runningRow < 0 || !region) return;
    const end = (runningRow + 1) * step;
    const isInSight =
      end - ownHeight >= region.scrollTop && start + end + step <= region.scrollTop + region.clientHeight;
    if (!isInSight) region.scrollTop = Math.max(0, end - ownHeight - step);
  };
  const shown = useRef<{ id?: string; height?: number }>({});
  const showsRunning = useRef(false);
  const height = virtualizer.scrollRect?.height;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another row of the same place may run
  useEffect(() => {
    // Who writes in the list goes on where they are.
    if (!region || !height || isStill || region.contains(document.activeElement)) return;
    const isAnother = runningId !== shown.current.id;
    // Another size of the panel shows other rows.
    const isPushedAway = height !== shown.current.height && showsRunning.current;
    shown.current = { id: runningId, height };
    if (isAnother || isPushedAway) showRunning();
  }, [region, runningId, isStill, height]);
  useEffect(() => {
    const { startIndex = 0, endIndex = -1 } = virtualizer.range ?? {};
    const place = (runningRow + 1) * heights.length - 1;
    showsRunning.current = startIndex <= place && place <= endIndex;
  });
  useEffect(() => scrollOverFields(region), [region]);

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
