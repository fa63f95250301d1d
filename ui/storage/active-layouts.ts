import { createRecord, isRecord, ownValue } from '../../domain/core/maps';
import { parseStoredJson } from '../../domain/layout/grids';
import { json, text } from './formats';
import { type PageStorage, writeText } from './page-storage';

// Each display goes on with the view that it showed last.

/** The view of a window that has no host, and so no displays to tell apart. */
export const activeSavedLayoutId = text('kestrane.activeSavedLayoutId');

type ByDisplay = Record<string, Record<string, string>>;

const byDisplay = json('kestrane.activeSavedLayoutByDisplay.v1', (stored): ByDisplay => {
  const shows = parseStoredJson(stored);
  if (!isRecord(shows)) return createRecord();
  return createRecord(
    Object.entries(shows).map(([showId, displays]) => [
      showId,
      createRecord(
        Object.entries(isRecord(displays) ? displays : {}).filter(
          (entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1] !== '',
        ),
      ),
    ]),
  );
});

/** Nothing when the view is none of these any more. */
export function readActiveSavedLayout(
  storage: PageStorage,
  showId: string,
  displayId: number,
  layoutIds: readonly string[],
): string | undefined {
  const id = ownValue(ownValue(byDisplay.read(storage), showId), String(displayId));
  return id !== undefined && layoutIds.includes(id) ? id : undefined;
}

export function writeActiveSavedLayout(
  storage: PageStorage,
  showId: string,
  displayId: number,
  layoutId: string,
): void {
  const shows = byDisplay.read(storage);
  shows[showId] = createRecord([...Object.entries(shows[showId] ?? {}), [String(displayId), layoutId]]);
  writeText(storage, byDisplay.key, byDisplay.write(shows));
}
