// Pages and handles as they come from files. Every page has its handles without gaps, so that a number always finds one.

import { isRecord } from '../core/maps';
import { clampInteger, clampNumber, isFiniteNumber } from '../core/numbers';
import { asList, finiteOr, idOr, oneOf, textOr } from '../core/read';
import { priorities } from '../cues/choices';
import { masterMaximumLevel } from '../playback/masters';
import type { SavedLayout } from '../records/layout';
import type { Master, Playback, PlaybackPage } from '../records/playback';
import { normalisePlaybackHandle } from '../show/items';
import { createPlaybackHandle, createPlaybackPages, defaultHandlesPerPage } from './defaults';

/** Missing handles are made up to this number. A mistyped higher one must not fill a page with millions. */
const lastFilledHandle = 1000;

export function normalisePlaybackPages(stored: unknown): PlaybackPage[] {
  const pages = new Map<string, PlaybackPage>();
  for (const [index, page] of asList(stored).filter(isRecord).entries()) {
    // A page without a number takes its place in the list, and that number also makes its name.
    const number = clampInteger(page.number, index + 1);
    const id = idOr(page.id, 'page');
    // Of two pages with one id the first stays, because handles find their page by id.
    if (!pages.has(id)) pages.set(id, { ...page, id, number, name: textOr(page.name, `Page ${number}`) });
  }
  // A show without any usable page gets the default ones, as handles need a page to lie on.
  return pages.size > 0 ? [...pages.values()] : createPlaybackPages();
}

export function normalisePlaybacks(
  stored: unknown,
  pages: readonly PlaybackPage[],
  views: readonly SavedLayout[],
  masters: readonly Master[],
): Playback[] {
  const shown = views.flatMap(({ windows }) =>
    windows.map((window) => (window.view === 'playbacks' ? window : undefined)),
  );
  // The largest playback window in any view decides how many handles a page gets at least, so that
  // no window shows an empty place.
  const perPage = Math.max(defaultHandlesPerPage, ...shown.map((window) => window?.playbacksPerPage ?? 0));
  const mastersById = new Map(masters.map((master) => [master.id, master]));
  // Handles are gathered by page and number. One that names a missing page finds no map here and
  // is dropped.
  const handles = new Map(pages.map((page) => [page.id, new Map<number, Playback>()]));
  for (const entry of asList(stored).filter(isRecord)) {
    const page = handles.get(String(entry.pageId));
    const number = entry.handleNumber;
    // A number stored as text, a fraction, 0 or a negative one drops the handle. If two handles
    // claim one number, the later one replaces the earlier.
    if (page && Number.isSafeInteger(number) && (number as number) >= 1) {
      page.set(
        number as number,
        readHandle(entry as Partial<Playback>, String(entry.pageId), number as number, mastersById),
      );
    }
  }
  return pages.flatMap((page) => {
    const onPage = handles.get(page.id) ?? new Map<number, Playback>();
    const numbers = [...onPage.keys()].sort((a, b) => a - b);
    // With 24 per page and a highest handle of 30 the page is filled to 30. With a highest of
    // 5,000,000 it is filled to 1000, and that one handle follows as number 1001 in the list.
    const filled = Math.min(lastFilledHandle, Math.max(perPage, numbers.at(-1) ?? 0));
    return [
      ...Array.from(
        { length: filled },
        (_, index) => onPage.get(index + 1) ?? createPlaybackHandle(page.id, index + 1),
      ),
      ...numbers.filter((number) => number > filled).map((number) => onPage.get(number) as Playback),
    ];
  });
}

function readHandle(
  stored: Partial<Playback>,
  pageId: string,
  handleNumber: number,
  masters: ReadonlyMap<string, Master>,
): Playback {
  // The empty handle lies beneath the stored fields and supplies whatever they lack.
  const empty = createPlaybackHandle(pageId, handleNumber);
  const id = textOr(stored.id, empty.id);
  // These two are taken out so that a damaged value cannot overwrite the default through the
  // spread.
  const { flashLevel, keyProfile, ...fields } = stored;
  const handle = normalisePlaybackHandle({
    ...empty,
    ...fields,
    id,
    label: textOr(stored.label, empty.label),
    colour: textOr(stored.colour, empty.colour),
    level: clampNumber(stored.level),
    ...(isFiniteNumber(flashLevel) && { flashLevel: clampNumber(flashLevel) }),
    active: Boolean(stored.active),
    locked: Boolean(stored.locked),
    priority: oneOf(priorities, stored.priority, 'normal'),
    activatedAt: finiteOr(stored.activatedAt, 0),
    keyProfile: isRecord(keyProfile) ? { ...empty.keyProfile, ...keyProfile } : empty.keyProfile,
  });
  if (handle.assignedType !== 'master') return handle;
  const master = masters.get(handle.assignedId ?? '');
  // The id is kept although the rest is emptied, so whatever names this handle still finds it.
  if (!master) return { ...empty, id };
  // A stored range wins. Without one the fader runs from 0 to the maximum of the master's type.
  const { masterMin = 0, masterMax = masterMaximumLevel(master.type) } = handle;
  return { ...handle, masterMin, masterMax };
}
