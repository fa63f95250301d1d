import type { ComponentType } from 'react';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { ItemEditorTarget } from '../../app/stores/dialogs';
import { hasEditor, type Item, itemKinds } from '../../commands/modes/item-kinds';
import { itemEditors } from '../../workspaces/item-editors';

type AnyEditor = ComponentType<{ item: Item; close(): void; include?(): void }>;

/** The editor of the item that Edit mode has chosen. Another item begins a new one. */
export function ShowItemEditor({ subject: { kind, id } }: { subject: ItemEditorTarget }) {
  const app = useApp();
  const { list, include } = itemKinds[kind];
  const item = useSlice(app.show, ({ show, savedLayouts }) => list && byId(list(show, savedLayouts)).get(id));
  if (!item || !hasEditor(kind)) return null;
  const Editor = itemEditors[kind] as AnyEditor;
  return (
    <Editor
      key={`${kind}-${id}`}
      item={item}
      close={() => app.dialogs.setState({ itemEditor: null })}
      include={include && (() => include(app, id))}
    />
  );
}
