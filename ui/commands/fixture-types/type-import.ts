import { messageOf } from '../../../domain/core/text';
import { perApp } from '../../app/per-app';
import { createStore, type Store } from '../../app/store';

/** A file of fixture types that the operator is about to import. */
export interface TypeImport<Preview> {
  /** The file that is being read, or was. Nothing is imported without one. */
  fileName: string | null;
  /** What it holds, once it is read. */
  preview: Preview | null;
  /** The ids of the modes to be imported. */
  selectedModes: readonly string[];
  problem: string;
}

const nothing = { fileName: null, preview: null, selectedModes: [], problem: '' };

export const typeImport = <Preview>() => perApp(() => createStore<TypeImport<Preview>>(() => nothing));

/** Reads a file, for the operator to choose from its modes. The signal says that nobody waits for it any more. */
export async function loadTypes<Preview extends { modes: readonly { id: string }[] }>(
  store: Store<TypeImport<Preview>>,
  fileName: string,
  read: (signal: AbortSignal) => Promise<Preview>,
): Promise<void> {
  store.setState({ ...nothing, fileName });
  // Until it is closed, or another file is chosen.
  const end = new AbortController();
  const stop = store.subscribe(() => end.abort());
  const result = await read(end.signal).then(
    (preview) => ({ preview, selectedModes: preview.modes.map(({ id }) => id) }),
    (error) => ({ problem: messageOf(error) }),
  );
  stop();
  if (!end.signal.aborted) store.setState(result);
}

export const closeTypeImport = <Preview>(store: Store<TypeImport<Preview>>) => store.setState(nothing);
