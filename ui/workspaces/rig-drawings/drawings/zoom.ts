/*
 * Holds the zoom limits and steps of the sheet preview, and reads the page size out of a drawing.
 */
import { clampNumber, roundToThousandth } from '../../../../domain/core/numbers';
import type { RigSheet } from '../../../../domain/records/rig-drawings';

/** "fit" fills the room across; 1 is the size of the paper. */
export type Zoom = 'fit' | number;

/**
 * Rounding comes first and the limits last, so the result stays within 0.25 and 4: a factor of 5
 * gives 4.
 */
export const fitZoom = (factor: number) => clampNumber(roundToThousandth(factor), 0.25, 4);

/**
 * One step in and one out cancel each other, as 1.25 × 0.8 is 1, except where a limit cuts in.
 */
export const stepZoom = (zoom: Zoom, way: 'in' | 'out') =>
  fitZoom((zoom === 'fit' ? 1 : zoom) * (way === 'in' ? 1.25 : 0.8));

/**
 * CSS has 96 pixels to the inch of 25.4 mm, so about 3.78 to the millimetre.
 */
export const pixelsPerMm = 96 / 25.4;

/** Millimetres, as the drawing itself says. */
export function previewPageSize({ svg, orientation }: Pick<RigSheet, 'svg' | 'orientation'>): {
  width: number;
  height: number;
} {
  // Searches only the start of the text, which spares a scan of a long drawing. A viewBox of "0 0
  // 420 297" gives 420 by 297.
  const viewBox = /\bviewBox\s*=\s*["']([^"']*)["']/.exec(svg.slice(0, 2000))?.[1];
  const [, , width = 0, height = 0] = (viewBox ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  // A missing or unreadable number is 0 or NaN and fails this test, so the fallback below is used.
  if (width > 0 && height > 0) return { width, height };
  return orientation === 'portrait' ? { width: 297, height: 420 } : { width: 420, height: 297 };
}
