/** The id while an item has it, else the id of the first item. */
export function validSelectionId(items: readonly { id: string }[], id: string | undefined): string | undefined {
  return items.some((item) => item.id === id) ? id : items[0]?.id;
}
