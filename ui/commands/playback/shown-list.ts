import type { CueList } from '../../../domain/records/cues';
import type { Show } from '../../../domain/records/show';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { readText, writeText } from '../../app/storage/page-storage';

const KEY = 'kestrane.selectedCueList';

/** The next start begins with it. */
export function keepShownList(app: App, cueListId: string): void {
  // Other shows have lists of the same id.
  writeText(app.storage, KEY, `${app.show.getState().show.id} ${cueListId}`);
}

/**
 * The selected cue list. After a start, as after a power cut, it is the one that was chosen before; but Go belongs to what is
 * on stage, if that is not.
 */
export function findShownList(
  app: App,
  { id, cueLists }: Pick<Show, 'id' | 'cueLists'>,
  selectedId: string | null,
): CueList | undefined {
  const known = byId(cueLists);
  const selected = known.get(selectedId ?? '');
  if (selected) return selected;
  const stored = readText(app.storage, KEY) ?? '';
  const before = stored.startsWith(`${id} `) ? known.get(stored.slice(id.length + 1)) : undefined;
  return (before?.active ? before : (latestRunning(cueLists) ?? before)) ?? cueLists[0];
}

function latestRunning(cueLists: readonly CueList[]): CueList | undefined {
  const startOf = ({ stepStartedAt = 0 }: CueList) => stepStartedAt;
  return cueLists.filter(({ active }) => active).sort((a, b) => startOf(b) - startOf(a))[0];
}
