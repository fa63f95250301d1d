import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { forDrawing } from './drawing';

export type Store<State> = StoreApi<State>;
export { createStore };

/** Calls back whenever a slice of a store became another value. Answers with the way to stop. */
export function watch<State, Slice>(
  store: Store<State>,
  select: (state: State) => Slice,
  listener: (slice: Slice, previous: Slice) => void,
): () => void {
  let last = select(store.getState());
  return store.subscribe((state) => {
    const next = select(state);
    if (Object.is(next, last)) return;
    const previous = last;
    last = next;
    listener(next, previous);
  });
}

/** A component's view of a store: it renders again only when this slice changes. */
export function useSlice<State, Slice>(store: Store<State>, select: (state: State) => Slice): Slice {
  return useStore(forDrawing(store), select);
}
