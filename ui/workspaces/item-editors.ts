import type { ComponentType } from 'react';
import type { ItemEditorTargetKind } from '../commands/modes/item-kinds';
import { ExecutorEditor } from './executors/ExecutorEditor';
import { GroupEditor } from './groups/GroupEditor';
import type { ItemEditorProps } from './item-editor-props';
import { OutputDeviceEditor } from './output/OutputDeviceEditor';
import { PaletteEditor } from './palettes/PaletteEditor';
import { FixtureEditor } from './patch/FixtureEditor';
import { PlaybackEditor } from './playbacks/editor/PlaybackEditor';
import { ViewEditor } from './views/ViewEditor';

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
