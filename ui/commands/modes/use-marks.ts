import { useMemo } from 'react';
import type { Show } from '../../../domain/show/records';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { ItemKind } from '../../app/stores/modes';
import type { Marks } from '../../shared';
import { editableKinds } from './items';
import { isNumberedKind, numberedLists, numberOf } from './move/places';

/** What the mode that is on says about items of a kind: to be spread into their tiles or rows. */
export function useModeMarks(kind: ItemKind): (id: string) => Pick<Marks, 'target' | 'deleteMarked' | 'moveSource'> {
  const app = useApp();
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const marked = useSlice(app.modes, (state) => state.deleteMarks[kind]);
  const source = useSlice(app.modes, (state) => (state.moveSource?.kind === kind ? state.moveSource.id : undefined));
  const before = useSlice(app.modes, (state) => state.moveBatch?.show);
  const show = useSlice(app.show, (state) => (before ? state.show : undefined));
  const moved = useMemo(() => (before && show ? movedIds(kind, before, show) : undefined), [kind, before, show]);
  return useMemo(() => {
    const target = mode !== 'none' && (mode !== 'edit' || editableKinds.has(kind));
    const marks = new Set(mode === 'delete' ? marked : []);
    return (id) => ({
      target,
      deleteMarked: marks.has(id),
      moveSource: mode === 'move' && (id === source || moved?.has(id) === true),
    });
  }, [kind, mode, marked, source, moved]);
}

/** Items that stand elsewhere than when the latched batch began. */
function movedIds(kind: ItemKind, before: Show, show: Show): Set<string> {
  if (kind === 'playback') {
    const old = byId(before.playbacks);
    const hasMoved = ({ id, pageId, handleNumber }: Show['playbacks'][number]) => {
      const handle = old.get(id);
      return handle && (handle.pageId !== pageId || handle.handleNumber !== handleNumber);
    };
    return new Set(show.playbacks.filter(hasMoved).map(({ id }) => id));
  }
  if (!isNumberedKind(kind)) return new Set();
  const old = byId(numberedLists[kind](before));
  const items = numberedLists[kind](show);
  return new Set(items.filter((item) => numberOf(old.get(item.id) ?? item) !== numberOf(item)).map(({ id }) => id));
}
