/** Leads to the line of a list that has this place in `data-line`. */
export function focusLine(list: HTMLElement | null, place: number): void {
  const field = list?.querySelector<HTMLInputElement>(`[data-line="${place}"] input`);
  field?.focus({ preventScroll: true });
  field?.scrollIntoView({ block: 'nearest' });
}
