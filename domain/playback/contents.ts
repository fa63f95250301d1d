import type { Playback } from '../records/playback';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';

/** What the handle holds, by its present name. */
export function contentsName(show: Show, { assignedType, assignedId = '' }: Playback): string | undefined {
  const lists: Partial<Record<typeof assignedType, readonly { id: string; name: string }[]>> = {
    master: show.masters,
    macro: show.macros,
    cue: show.cues,
    chase: show.chases,
    'cue-list': show.cueLists,
  };
  return byId(lists[assignedType] ?? []).get(assignedId)?.name;
}

/** The same for lists, where every handle needs a name. */
export function playbackAssignmentLabel(show: Show, playback: Playback): string {
  const pixels = byId(show.pixelMapperPalettes).get(playback.pixelMapperPaletteId ?? '')?.name;
  return contentsName(show, playback) ?? pixels ?? playback.label;
}
