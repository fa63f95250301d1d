import type { ItemEditorTargetKind, ItemOf } from '../commands/modes/item-kinds';

export interface ItemEditorProps<Kind extends ItemEditorTargetKind> {
  /** As it is in the show now. An item that goes takes its editor along. */
  item: ItemOf<Kind>;
  close(): void;
  /** Loads what it holds into the programmer, where the kind can do that. */
  include?(): void;
}
