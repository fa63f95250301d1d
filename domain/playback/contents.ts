import type { Cue } from '../records/cues';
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

/** A name that the desk gives by itself. */
const givenName = /^(Handle|Cue List|Macro) \d+$/;

/**
 * What the desk calls a handle: as somebody has named it, or else as what it holds. Looks and masters take the name of their
 * handle themselves.
 */
export function playbackName(show: Show, playback: Playback): string | undefined {
  const { assignedType, label } = playback;
  const name = contentsName(show, playback);
  const canDiffer = assignedType === 'cue-list' || assignedType === 'macro';
  return name !== undefined && canDiffer && label.trim() && !givenName.test(label) ? label : name;
}

/** The same for lists, where every handle needs a name. */
export function playbackAssignmentLabel(show: Show, playback: Playback): string {
  const pixels = byId(show.pixelMapperPalettes).get(playback.pixelMapperPaletteId ?? '')?.name;
  return playbackName(show, playback) ?? pixels ?? playback.label;
}

/** A look on a handle, as messages name it. "Cue 11" alone would be taken for that of a list. */
export function describeLook({ cueLists }: Show, { label, handleNumber }: Playback, cue: Cue): string {
  const name = label || cue.name;
  const isInList = cueLists.some(({ steps }) => steps.some((step) => name === `Cue ${step.cue.number}`));
  return isInList ? `${name} on playback ${handleNumber}` : name;
}
