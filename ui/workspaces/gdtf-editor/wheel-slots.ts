import type { GdtfDocument, GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, childrenOf, collectSubtree, nodeAncestors } from '../../../domain/gdtf-document/tree';
import { assetUrl, findImageAsset } from './media';

/** The wheels that belong to what is selected. */
export function wheelsFor(document: GdtfDocument, selected: GdtfNode): GdtfNode[] {
  if (selected.tag === 'Wheel') return [selected];
  const above = nodeAncestors(document, selected.id).findLast(({ tag }) => tag === 'Wheel');
  return above ? [above] : collectSubtree(selected).filter(({ tag }) => tag === 'Wheel');
}

/** The address of a slot's picture; nothing when it has none, and empty when that is missing. */
export function slotPicture(document: GdtfDocument, slot: GdtfNode): string | undefined {
  const name = attributeOf(slot, 'MediaFileName');
  if (!name) return undefined;
  const path = findImageAsset(document, 'MediaFileName', name);
  return path === undefined ? '' : assetUrl(document.assets, path);
}

/** Where a slot lands that is dropped over another one, counted without itself. */
export function dropPosition(wheel: GdtfNode, draggedId: string, over: number, isRightHalf: boolean): number {
  const slots = childrenOf(wheel, 'Slot');
  const from = slots.findIndex(({ id }) => id === draggedId);
  const place = isRightHalf ? over + 1 : over;
  return Math.min(slots.length - 1, Math.max(0, from < place ? place - 1 : place));
}
