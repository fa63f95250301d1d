import type { GdtfDocument } from '../../../domain/gdtf-document/records';
import { useEditor, useRun } from './context';
import { readAsset } from './editor-files';
import type { ChosenFile } from './media';
import { commit } from './session';

/** Takes a chosen file into the document once it has passed its check. */
export function useFile() {
  const session = useEditor();
  const run = useRun();
  return (
    file: File,
    check: (file: ChosenFile) => void,
    store: (document: GdtfDocument, file: ChosenFile, data: string) => GdtfDocument,
  ) =>
    run(async () => {
      check(file);
      const data = await readAsset(file);
      commit(session, store(session.store.getState().document, file, data));
    });
}
