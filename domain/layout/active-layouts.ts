import { createRecord, ownValue } from '../core/maps';
import { asObject, hasText } from '../core/read';
import { parseStoredJson } from './grids';

/** Which saved view each display shows, by show and then by display. */
type ActiveLayoutByDisplay = Record<string, Record<string, string>>;

/** Reads the map from its stored text. Whatever is wrong with it, the rest still counts. */
export function parseActiveLayoutByDisplay(stored: string | null): ActiveLayoutByDisplay {
  const shows = createRecord<Record<string, string>>();
  for (const [showKey, displays] of Object.entries(asObject(parseStoredJson(stored)))) {
    const entries = Object.entries(asObject(displays)).filter((entry): entry is [string, string] => hasText(entry[1]));
    if (entries.length > 0) shows[showKey] = createRecord(entries);
  }
  return shows;
}

export function activeLayoutForDisplay(
  active: ActiveLayoutByDisplay,
  showKey: string,
  displayId: string | number,
  viewIds: readonly string[],
): string | undefined {
  const viewId = ownValue(ownValue(active, showKey), String(displayId));
  return viewId !== undefined && viewIds.includes(viewId) ? viewId : undefined;
}

export function setActiveLayoutForDisplay(
  active: ActiveLayoutByDisplay,
  showKey: string,
  displayId: string | number,
  viewId: string,
): ActiveLayoutByDisplay {
  const displays = createRecord([...Object.entries(ownValue(active, showKey) ?? {}), [String(displayId), viewId]]);
  return createRecord([...Object.entries(active), [showKey, displays]]);
}
