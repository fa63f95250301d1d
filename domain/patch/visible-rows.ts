import { clampNumber, roundToHundredth } from '../core/numbers';

/** How many rows of a list fit into a height, and how tall they are when they fill it. */
export function fitVisibleRows(
  height: number,
  minRows: number,
  gap: number,
  minRowHeight: number,
  maxRows = 32,
): { visibleRows: number; rowHeight: number } {
  const fewest = Math.max(1, Math.round(minRows));
  const most = Math.max(fewest, Math.round(maxRows));
  const space = Math.max(0, gap);
  const lowest = Math.max(1, minRowHeight);
  if (!(height > 0 && Number.isFinite(height))) return { visibleRows: fewest, rowHeight: lowest };
  const visibleRows = clampNumber(Math.floor((height + space) / (lowest + space)), fewest, most);
  const rowHeight = Math.max(lowest, (height - space * (visibleRows - 1)) / visibleRows);
  return { visibleRows, rowHeight: roundToHundredth(rowHeight) };
}
