import {
  activeLayoutForDisplay,
  parseActiveLayoutByDisplay,
  setActiveLayoutForDisplay,
} from '../../../domain/layout/active-layouts';
import { json, text } from './formats';
import { type PageStorage, writeText } from './page-storage';

// Each display goes on with the view that it showed last.

/** The view of a window that has no host, and so no displays to tell apart. */
export const activeSavedLayoutId = text('kestrane.activeSavedLayoutId');

const byDisplay = json('kestrane.activeSavedLayoutByDisplay.v1', parseActiveLayoutByDisplay);

/** Nothing when the view is none of these any more. */
export function readActiveSavedLayout(
  storage: PageStorage,
  showId: string,
  displayId: number,
  layoutIds: readonly string[],
): string | undefined {
  return activeLayoutForDisplay(byDisplay.read(storage), showId, displayId, layoutIds);
}

export function writeActiveSavedLayout(
  storage: PageStorage,
  showId: string,
  displayId: number,
  layoutId: string,
): void {
  const changed = setActiveLayoutForDisplay(byDisplay.read(storage), showId, displayId, layoutId);
  writeText(storage, byDisplay.key, byDisplay.write(changed));
}
