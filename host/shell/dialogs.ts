import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { textOr } from '../../domain/core/read';
import { judge, listFirst, listFolder, makeFolder } from './file-chooser';
import { ownFolders } from './own-folders';
import type { FileChoice, PageDialog } from './page-messages';
import type { FileDialogOptions, MessageBoxOptions } from './types';
import type { BrowserWindow } from './window';

interface OpenDialog {
  window: BrowserWindow;
  dialog: PageDialog;
  /** Where a file dialog begins. */
  folder?: string;
  answer(value: unknown): void;
}

/** The dialogs that pages show now. A page can ask for folders and files only while its file dialog is open. */
export class Dialogs {
  private readonly open = new Map<number, OpenDialog>();
  private lastId = 0;

  async messageBox(window: BrowserWindow, options: MessageBoxOptions): Promise<number> {
    const answer = await this.show(window, { kind: 'message', options });
    return Number.isInteger(answer) ? (answer as number) : (options.cancelId ?? 0);
  }

  async file(window: BrowserWindow, kind: 'open' | 'save', options: FileDialogOptions): Promise<string | null> {
    const { folder, name } = await splitDefault(options.defaultPath);
    const answer = await this.show(window, { kind, options: { ...options, defaultPath: name } }, folder);
    return typeof answer === 'string' ? answer : null;
  }

  /** Those of a page that has just been loaded, perhaps again. */
  of(window: BrowserWindow): PageDialog[] {
    return [...this.open.values()].filter((one) => one.window === window).map(({ dialog }) => dialog);
  }

  cancelAll(window: BrowserWindow) {
    for (const one of [...this.open.values()]) if (one.window === window) one.answer(null);
  }

  /** What a page asks for its dialog. */
  async hear(window: BrowserWindow, channel: string, [id, ...args]: unknown[]): Promise<unknown> {
    const one = this.open.get(Number(id));
    if (one?.window !== window) throw new Error('This dialog is closed');
    if (one.dialog.kind === 'message' || channel === 'shell:cancel') return one.answer(args[0]);
    switch (channel) {
      case 'shell:first-folder':
        return listFirst([one.folder, textOr(args[0], ''), (await ownFolders()).Documents, homedir()]);
      case 'shell:folder':
        return listFolder(textOr(args[0], ''));
      case 'shell:make-folder':
        return makeFolder(textOr(args[0], ''), textOr(args[1], ''));
      case 'shell:choose-file': {
        const verdict = await judge(one.dialog.kind, args[0] as FileChoice);
        if ('chosen' in verdict) one.answer(verdict.chosen);
        return verdict;
      }
      default:
        throw new Error(`Unknown request "${channel}"`);
    }
  }

  private show(
    window: BrowserWindow,
    dialog: { kind: 'message'; options: MessageBoxOptions } | { kind: 'open' | 'save'; options: FileDialogOptions },
    folder?: string,
  ): Promise<unknown> {
    const id = ++this.lastId;
    const open = { ...dialog, id };
    return new Promise((resolve) => {
      const answer = (value: unknown) => {
        this.open.delete(id);
        window.send('shell:close-dialog', id);
        resolve(value);
      };
      this.open.set(id, { window, dialog: open, folder, answer });
      window.send('shell:dialog', open);
    });
  }
}

async function splitDefault(defaultPath = ''): Promise<{ folder?: string; name: string }> {
  // The name of a show may hold what no file name can.
  if (!path.isAbsolute(defaultPath)) return { name: defaultPath.replace(/[\\/:*?"<>|]/g, '-') };
  const found = await stat(defaultPath).catch(() => null);
  if (found?.isDirectory()) return { folder: defaultPath, name: '' };
  return { folder: path.dirname(defaultPath), name: path.basename(defaultPath) };
}
