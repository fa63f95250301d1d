/** The same elements in the same order. */
export function arraysEqual(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((element, place) => element === b[place]);
}

/** The id while an item has it, else the id of the first item. */
export function validSelectionId(items: readonly { id: string }[], id: string | undefined): string | undefined {
  return items.some((item) => item.id === id) ? id : items[0]?.id;
}
