/*
 * Looks up the name of what a handle holds in the show list that fits its type.
 */
import type { Playback } from '../../../domain/playback/records';
import type { Show } from '../../../domain/show/records';
import { byId } from '../../../domain/show/show-index';

/** What the handle holds, by its present name. */
export function contentsName(show: Show, { assignedType, assignedId = '' }: Playback): string | undefined {
  // A type without an entry here searches an empty list and gives undefined, as does an unknown
  // id.
  const lists: Partial<Record<typeof assignedType, readonly { id: string; name: string }[]>> = {
    master: show.masters,
    macro: show.macros,
    cue: show.cues,
    'cue-list': show.cueLists,
  };
  return byId(lists[assignedType] ?? []).get(assignedId)?.name;
}
