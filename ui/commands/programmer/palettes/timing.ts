/*
 * Settles fade, overlap and direction for a recall or a release, each one separately from the
 * palette or else from the app's timing.
 */
import type { FadeTiming } from '../../../../domain/programmer/recall';
import type { Palette } from '../../../../domain/records/palettes';
import type { App } from '../../../app/app';

/** A palette's own times go before those of the top bar. */
export function paletteTiming(app: App, palette: Palette, way: 'in' | 'out'): FadeTiming {
  // A palette time of 0 counts as set, because ?? passes over only null and undefined.
  const { fadeTime, fixtureOffset, overlapDirection } = app.timing.getState();
  return {
    fade: (way === 'in' ? palette.fadeInTime : palette.fadeOutTime) ?? fadeTime,
    overlap: palette.overlapTime ?? fixtureOffset,
    direction: palette.overlapDirection ?? overlapDirection,
  };
}
