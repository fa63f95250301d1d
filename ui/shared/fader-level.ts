import { clampPercent } from '../../domain/core/numbers';

/** Half a thumb: the thumb stops this far from both ends. */
const INSET = 14;

interface Track {
  top: number;
  bottom: number;
}

/** The level, 0 to 100, for a pointer at this height. `offset` is how far from the thumb's centre the hand holds it. */
export function levelAt(y: number, { top, bottom }: Track, offset = 0): number {
  const height = bottom - top;
  const inset = Math.min(INSET, height / 2);
  return Math.round(clampPercent(((bottom - inset - y + offset) / Math.max(1, height - 2 * inset)) * 100));
}

/** A press on the thumb holds it where it was touched; a press elsewhere, undefined, brings the thumb there. */
export function gripOffset(y: number, { top, bottom }: Track, level: number): number | undefined {
  const centre = bottom - INSET - ((bottom - top - 2 * INSET) * level) / 100;
  return Math.abs(y - centre) <= INSET ? y - centre : undefined;
}
