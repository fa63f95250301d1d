import { restoreCueListOrder } from '../../../../domain/cues/steps';
import { dark } from '../../../../domain/playback/handles';
import type { Playback } from '../../../../domain/records/playback';
import type { Show } from '../../../../domain/records/show';
import { byId } from '../../../../domain/show/show-index';
import type { App } from '../../../app/app';
import { updateShow } from '../../../app/show-changes';
import type { ModesState } from '../../../app/stores/modes';
import { itemKinds } from '../item-kinds';
import { numberOf, setNumber } from './places';

type MoveBatch = NonNullable<ModesState['moveBatch']>;

/**
 * Puts everything back to where it was when the batch began. Only places go back: what has been played or edited since
 * stays as it is.
 */
export function putBackMoves(app: App, { show: before, savedLayouts }: MoveBatch): void {
  if (before.id !== app.show.getState().show.id) return;
  updateShow(app, (show) => putBackPlaces(show, before), undefined, { history: false });
  const slots = byId(savedLayouts);
  app.show.setState((state) => ({
    savedLayouts: state.savedLayouts
      .map((view) => ({ ...view, slot: slots.get(view.id)?.slot ?? view.slot }))
      .sort((a, b) => a.slot - b.slot),
  }));
}

function putBackPlaces(show: Show, before: Show): void {
  for (const { list, move } of Object.values(itemKinds)) {
    if (!list || move !== 'number') continue;
    const old = byId(list(before, []));
    for (const item of list(show, [])) setNumber(item, numberOf(old.get(item.id) ?? item));
  }
  const pages = byId(before.playbackPages);
  for (const page of show.playbackPages) page.number = pages.get(page.id)?.number ?? page.number;
  const cueLists = byId(before.cueLists);
  for (const cueList of show.cueLists) restoreCueListOrder(cueList, cueLists.get(cueList.id)?.steps ?? []);
  const handles = byId(before.playbacks);
  show.playbacks = show.playbacks.map((handle) => {
    const old = handles.get(handle.id);
    return old ? putBackHandle(handle, old) : handle;
  });
}

/** A handle that another one replaced gets its contents back as well, and stands at 0. */
function putBackHandle(handle: Playback, old: Playback): Playback {
  const { pageId, handleNumber, label, assignedType, assignedId, pixelMapperPaletteId } = old;
  const isSame =
    handle.assignedType === assignedType &&
    handle.assignedId === assignedId &&
    handle.pixelMapperPaletteId === pixelMapperPaletteId;
  if (!isSame) return { ...old, ...dark };
  const stands = handle.pageId === pageId && handle.handleNumber === handleNumber;
  return stands ? handle : { ...handle, pageId, handleNumber, label };
}
