import type { FileVerdict, FolderListing, PageDialog } from '../page-messages';
import type { Connection } from './connection';
import { type FileSystem, showFileDialog } from './file-dialog';
import { showMessageBox } from './message-box';

const LAST_FOLDER = 'kestrane.shell.folder';
/** Under this key the console's own page keeps the file of the open show. */
const OPEN_SHOW = 'kestrane.currentShowPath';

/** Beside the open show; without one where the last file was. */
function firstFolder() {
  const beside = localStorage.getItem(OPEN_SHOW)?.replace(/(?<=[^:\\/])[\\/][^\\/]*$|[^\\/]+$/, '');
  return beside || localStorage.getItem(LAST_FOLDER);
}

/** Shows what the host asks for and brings back the answers. */
export function createDialogs({ invoke, notify }: Pick<Connection, 'invoke' | 'notify'>) {
  const open = new Map<number, () => void>();

  function show(dialog: PageDialog) {
    if (open.has(dialog.id)) return;
    if (dialog.kind === 'message') {
      const box = showMessageBox(dialog.options);
      open.set(dialog.id, box.close);
      void box.answer.then((button) => notify('shell:answer', [dialog.id, button]));
    } else {
      open.set(dialog.id, showFileDialog(dialog.kind, dialog.options, filesFor(dialog.id)));
    }
  }

  function filesFor(id: number): FileSystem {
    return {
      list: (folder) =>
        (folder === null
          ? invoke('shell:first-folder', [id, firstFolder()])
          : invoke('shell:folder', [id, folder])) as Promise<FolderListing>,
      makeFolder: (parent, name) => invoke('shell:make-folder', [id, parent, name]) as Promise<string>,
      async choose(choice) {
        const verdict = (await invoke('shell:choose-file', [id, choice])) as FileVerdict;
        if ('chosen' in verdict) localStorage.setItem(LAST_FOLDER, choice.folder);
        return verdict;
      },
      cancel: () => notify('shell:cancel', [id]),
    };
  }

  return {
    show,
    close(id: number) {
      open.get(id)?.();
      open.delete(id);
    },
  };
}
