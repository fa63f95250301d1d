import { type RefCallback, useCallback, useState } from 'react';
import { fitVisibleRows } from '../../../domain/patch/visible-rows';

/**
 * Fills the height of a panel with rows of tiles: at least `rows`, and none lower than `minRowHeight`. Put the reference
 * on the element whose height they may use.
 */
export function useVisibleRows(
  rows: number,
  gap: number,
  minRowHeight: number,
  enabled = true,
  maxRows = 32,
): [measured: RefCallback<Element>, rowHeight: number, visibleRows: number] {
  const [height, setHeight] = useState(0);
  const measured = useCallback<RefCallback<Element>>((element) => {
    if (!element) return;
    const observer = new ResizeObserver((entries) => {
      const latest = entries.at(-1)?.contentRect.height ?? 0;
      if (latest > 0) setHeight(latest);
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  if (!enabled) return [measured, minRowHeight, Math.max(1, Math.round(rows))];
  const fit = fitVisibleRows(height, rows, gap, minRowHeight, maxRows);
  return [measured, fit.rowHeight, fit.visibleRows];
}
