import type { ComponentType } from 'react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { ItemEditorTargetKind } from '../../app/stores/dialogs';
import { OutputDeviceEditor } from '../../workspaces/output/OutputDeviceEditor';
import { PlaybackEditor } from '../../workspaces/playbacks/editor/PlaybackEditor';

/** Each shows nothing when its item is gone. */
const editors: Partial<Record<ItemEditorTargetKind, ComponentType<{ id: string }>>> = {
  playback: PlaybackEditor,
  'output-device': OutputDeviceEditor,
};

/** The editor of the item that Edit mode has chosen. Another item begins a new one. */
export function ShowItemEditor() {
  const app = useApp();
  const target = useSlice(app.dialogs, (state) => state.itemEditor);
  const Editor = target && editors[target.kind];
  return Editor ? <Editor key={`${target.kind}-${target.id}`} id={target.id} /> : null;
}
