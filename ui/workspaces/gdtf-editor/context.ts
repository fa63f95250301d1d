import { createContext, useContext } from 'react';
import type { GdtfDocument, GdtfEdit } from '../../../domain/gdtf-document/records';
import { useSlice } from '../../app/store';
import { commit, commitNew, type EditorSession, type EditorState, run } from './session';

/** Everything in the dialog edits the same fixture. */
export const EditorContext = createContext<EditorSession | null>(null);

export function useEditor(): EditorSession {
  const session = useContext(EditorContext);
  if (!session) throw new Error('This belongs into the fixture editor.');
  return session;
}

export const useEditorSlice = <Slice>(select: (state: EditorState) => Slice): Slice =>
  useSlice(useEditor().store, select);

/** One value of the dialog that a control changes. */
export function useEditorValue<Key extends keyof EditorState>(key: Key) {
  const { store } = useEditor();
  const value = useEditorSlice((state) => state[key]);
  const set = (next: EditorState[Key]) => store.setState({ [key]: next } as Pick<EditorState, Key>);
  return [value, set] as const;
}

/** Runs a command, and shows what went wrong. */
export function useRun(): (command: () => unknown) => void {
  const session = useEditor();
  return (command) => void run(session, command);
}

/** Edits the document as it is by then, in one undo step. */
export function useEdit(): (change: (document: GdtfDocument) => GdtfDocument) => void {
  const session = useEditor();
  const run = useRun();
  return (change) => run(() => commit(session, change(session.store.getState().document)));
}

/** The same for an edit that makes a node, which is filled in next. */
export function useAdd(): (change: (document: GdtfDocument) => GdtfEdit) => void {
  const session = useEditor();
  const run = useRun();
  return (change) => run(() => commitNew(session, change(session.store.getState().document)));
}
