import { useMemo } from 'react';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { ItemKind, ModesState } from '../../app/stores/modes';
import type { Marks } from '../../shared';
import { hasEditor, type Item, itemKinds } from './item-kinds';
import { placeOf } from './move/places';

type Places = NonNullable<ModesState['moveBatch']>;

/** What the mode that is on says about items of a kind: to be spread into their tiles or rows. */
export function useModeMarks(kind: ItemKind): (id: string) => Pick<Marks, 'target' | 'deleteMarked' | 'moveSource'> {
  const app = useApp();
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const marked = useSlice(app.modes, (state) => state.deleteMarks[kind]);
  const source = useSlice(app.modes, (state) => (state.moveSource?.kind === kind ? state.moveSource.id : undefined));
  const before = useSlice(app.modes, (state) => state.moveBatch);
  const now = useSlice(app.show, (state) => (before ? state : undefined));
  const moved = useMemo(() => (before && now ? movedIds(kind, before, now) : undefined), [kind, before, now]);
  return useMemo(() => {
    const target = mode !== 'none' && (mode !== 'edit' || hasEditor(kind) || itemKinds[kind].hasOwnEditor === true);
    const marks = new Set(mode === 'delete' ? marked : []);
    return (id) => ({
      target,
      deleteMarked: marks.has(id),
      moveSource: mode === 'move' && (id === source || moved?.has(id) === true),
    });
  }, [kind, mode, marked, source, moved]);
}

/** Items that stand elsewhere than when the latched batch began. */
function movedIds(kind: ItemKind, before: Places, now: Places): Set<string> {
  const { list, move } = itemKinds[kind];
  if (!list || !move) return new Set();
  const old = byId(list(before.show, before.savedLayouts));
  const hasMoved = (item: Item) => placeOf(old.get(item.id) ?? item) !== placeOf(item);
  return new Set(
    list(now.show, now.savedLayouts)
      .filter(hasMoved)
      .map(({ id }) => id),
  );
}
