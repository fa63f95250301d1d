// What the editor of a palette changes: its key, how it is recalled, and all that it holds.

import { storeButtonImage, waitForImage } from '../button-drawings/drawings';
import { clampTenths } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import { contentsOfCue, type StoredContents, withContents } from '../cues/stored-contents';
import type { ButtonImage } from '../records/button-drawings';
import type { OverlapDirection, Palette } from '../records/palettes';
import type { Show } from '../records/show';

/** The longest times that a palette can have for itself, in seconds. */
export const longestPaletteTimes = { fadeInTime: 60, fadeOutTime: 60, overlapTime: 10 } as const;

export type PaletteTime = keyof typeof longestPaletteTimes;

/**
 * A palette while it is edited. Nothing of it is in the show yet. Without a time or a direction of its own it takes those
 * of the top bar. What is typed and no number is `NaN`.
 */
export interface PaletteDraft extends ButtonImage, StoredContents, Partial<Record<PaletteTime, number>> {
  name: string;
  hideName: boolean;
  number: number;
  recallScope: NonNullable<Palette['recallScope']>;
  overlapDirection?: OverlapDirection;
  effectAction: NonNullable<Palette['effectAction']>;
}

export function draftPalette(palette: Palette): PaletteDraft {
  const { name, number, fadeInTime, fadeOutTime, overlapTime, overlapDirection, buttonDrawingId } = palette;
  return {
    ...{ name, number, fadeInTime, fadeOutTime, overlapTime, overlapDirection, buttonDrawingId },
    hideName: palette.hideName === true,
    recallScope: palette.recallScope ?? 'global',
    effectAction: palette.effectAction ?? 'start-stop',
    ...contentsOfCue(palette),
  };
}

/** Why the draft can't be saved, in words for the operator. */
export function findPaletteDraftProblem(
  palettes: readonly Palette[],
  { id, type }: Pick<Palette, 'id' | 'type'>,
  { isImageBusy, name, number, fadeInTime, fadeOutTime, overlapTime }: PaletteDraft,
): string | undefined {
  if (isImageBusy) return waitForImage;
  if (!name.trim()) return 'Name cannot be empty';
  if (Number.isNaN(fadeInTime)) return 'Fade in time must be a number or blank';
  if (Number.isNaN(fadeOutTime)) return 'Fade out time must be a number or blank';
  if (Number.isNaN(overlapTime)) return 'Overlap must be a number or blank';
  const isTaken = palettes.some((other) => other.id !== id && other.type === type && other.number === number);
  return isTaken ? `Palette ID ${number} is already used` : undefined;
}

/** Changes the show. A pixel-map palette keeps the values and effects that it may have. */
export function applyPaletteDraft(show: Show, id: string, draft: PaletteDraft, now: number): void {
  const place = show.palettes.findIndex((palette) => palette.id === id);
  const before = snapshot(show.palettes[place]);
  if (!before) return;
  const { name, hideName, number, recallScope, overlapDirection, effectAction, pixelMapper } = draft;
  const { buttonSvg, ...palette } =
    before.type === 'pixel-map' ? { ...before, pixelMapper } : withContents(before, draft);
  const own = (time: PaletteTime) =>
    draft[time] === undefined ? undefined : clampTenths(draft[time], longestPaletteTimes[time]);
  const edited: Palette = {
    ...palette,
    ...{ name: name.trim(), hideName, number, recallScope, overlapDirection, effectAction, updatedAt: now },
    ...{ fadeInTime: own('fadeInTime'), fadeOutTime: own('fadeOutTime'), overlapTime: own('overlapTime') },
  };
  storeButtonImage(show, edited, draft);
  show.palettes[place] = edited;
}
