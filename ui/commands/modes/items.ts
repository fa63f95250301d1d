import type { PaletteType } from '../../../domain/records/palettes';
import type { App } from '../../app/app';
import type { ItemKind } from '../../app/stores/modes';
import { recordGroup } from '../programmer/record/group';
import { recordPalette } from '../programmer/record/palette';
import { markForDelete } from './delete/marks';
import { resetGlobalMode } from './global-modes';
import { hasEditor, itemKinds } from './item-kinds';
import { handleMoveSelection, moveSourceTo } from './move/move';

interface PressedItem {
  kind: ItemKind;
  id: string;
  /** What the status line calls it. */
  label: string;
  /** Its number, slot or place. */
  slot: number;
  /** Record mode: stores into it. */
  record?(): void;
  /** Edit mode: opens its editor, when it has one that is not the common item editor. */
  edit?(): void;
}

/**
 * Lets the mode that is on act on a pressed item. False when no mode is on: then the press does what the item is for.
 *
 *   if (!pressItem(app, { kind: 'group', ... })) selectGroup(app, group);
 */
export function pressItem(app: App, item: PressedItem): boolean {
  const { kind, id, label, slot } = item;
  switch (app.modes.getState().globalMode) {
    case 'delete':
      markForDelete(app, kind, [id]);
      return true;
    case 'record':
      if (item.record) item.record();
      else app.status.say('Record mode: select a palette, group, or playback target');
      return true;
    case 'edit':
      if (item.edit) {
        resetGlobalMode(app);
        item.edit();
      } else openItemEditor(app, kind, id);
      return true;
    case 'move':
      handleMoveSelection(app, kind, id, label, slot);
      return true;
    default:
      return false;
  }
}

function openItemEditor(app: App, kind: ItemKind, id: string): void {
  if (!hasEditor(kind)) {
    const names = Object.values(itemKinds).flatMap(({ editor }) => editor ?? []);
    app.status.say(`Edit mode: select a ${new Intl.ListFormat('en-GB', { type: 'disjunction' }).format(names)}`);
    return;
  }
  resetGlobalMode(app);
  app.dialogs.setState({ itemEditor: { kind, id } });
}

/** A press on a free slot, which only Record and Move can use. */
export function selectEmptySlot(app: App, kind: 'fixture' | 'group' | 'palette', slot: number, type?: PaletteType) {
  const { globalMode } = app.modes.getState();
  if (globalMode === 'move') moveSourceTo(app, kind, slot, { paletteType: type });
  if (globalMode !== 'record') return;
  if (kind === 'group') recordGroup(app, { number: slot });
  else if (kind === 'palette' && type) recordPalette(app, type, slot);
  else app.status.say('Record mode: this slot cannot store the current programmer');
}
