import type { ComponentType } from 'react';
import type { ItemEditorTargetKind, ItemOf } from '../commands/modes/item-kinds';
import { ExecutorEditor } from './executors/ExecutorEditor';
import { GroupEditor } from './groups/GroupEditor';
import { OutputDeviceEditor } from './output/OutputDeviceEditor';
import { PaletteEditor } from './palettes/PaletteEditor';
import { FixtureEditor } from './patch/FixtureEditor';
import { PlaybackEditor } from './playbacks/editor/PlaybackEditor';
import { ViewEditor } from './views/ViewEditor';

export interface ItemEditorProps<Kind extends ItemEditorTargetKind> {
  /** As it is in the show now. An item that goes takes its editor along. */
  item: ItemOf<Kind>;
  close(): void;
  /** Loads what it holds into the programmer, where the kind can do that. */
  include?(): void;
}

/**
 * The editor of every kind that has one: a component in the folder of its workspace, imported directly, or with `lazy`
 * when it brings much along. Which kinds these are says `editor` in their rows in `commands/modes/item-kinds`.
 */
export const itemEditors: { readonly [Kind in ItemEditorTargetKind]: ComponentType<ItemEditorProps<Kind>> } = {
  fixture: FixtureEditor,
  group: GroupEditor,
  palette: PaletteEditor,
  playback: PlaybackEditor,
  executor: ExecutorEditor,
  layout: ViewEditor,
  'output-device': OutputDeviceEditor,
};
