// What the shell and its own script in each page tell each other.

import type { FileDialogOptions, MessageBoxOptions } from './types';

export interface PageSetup {
  windowId: string;
  title: string;
  origin: string;
  token: string;
}

export interface PageMenuItem {
  id: number;
  type: 'normal' | 'separator' | 'checkbox';
  label: string;
  accelerator?: string;
  /** The browser itself answers these keys. */
  isNative: boolean;
  checked: boolean;
  enabled: boolean;
  submenu?: PageMenuItem[];
}

export interface ContextMenu {
  items: PageMenuItem[];
  x: number;
  y: number;
}

/** A dialog that waits for its answer. After a reload the page gets it again. */
export type PageDialog = { id: number } & (
  | { kind: 'message'; options: MessageBoxOptions }
  | { kind: 'open' | 'save'; options: FileDialogOptions }
);

/** What the shell's script gets when it begins. */
export interface Welcome {
  menu: PageMenuItem[];
  dialogs: PageDialog[];
}

export interface FolderEntry {
  name: string;
  isFolder: boolean;
  size: number;
  modified: number;
}

export interface FolderListing {
  path: string;
  /** From the root to this folder. */
  trail: { name: string; path: string }[];
  places: { name: string; path: string }[];
  entries: FolderEntry[];
}

export interface FileChoice {
  folder: string;
  name: string;
  /** The endings of the chosen filter. */
  extensions: string[];
  replace: boolean;
}

export type FileVerdict =
  | { chosen: string }
  | { openFolder: string }
  /** A file of this name exists, and replacing it has not been agreed yet. */
  | { exists: string }
  | { problem: string };
