const CONTROLS = [
  'input, textarea, select, button, a[href], label, summary, canvas',
  '[contenteditable]:not([contenteditable="false"])',
  '[tabindex]:not([tabindex="-1"])',
  ...['button', 'slider', 'spinbutton', 'combobox', 'textbox', 'checkbox'].map((role) => `[role="${role}"]`),
  ...['radio', 'switch', 'tab', 'menuitem', 'option'].map((role) => `[role="${role}"]`),
  '[data-command]',
  '.onscreen-keyboard',
].join(', ');

/**
 * A press beside all controls takes the focus out of a field, which then commits. Answers with the way to stop.
 */
export function installBlurOnOutsidePointer(page: Document, onOutside: () => void = () => {}): () => void {
  const press = (event: PointerEvent) => {
    const { target } = event;
    if (event.button !== 0 || !(target instanceof Element) || target.closest(CONTROLS)) return;
    const focused = page.activeElement;
    const holdsFocus = focused && focused !== page.body && focused !== page.documentElement;
    if (holdsFocus && focused instanceof HTMLElement && !focused.contains(target)) focused.blur();
    onOutside();
  };
  page.addEventListener('pointerdown', press, true);
  return () => page.removeEventListener('pointerdown', press, true);
}

/** Finishes an edit in there, before its field goes away: one that is taken off the page commits nothing. */
export function leaveFieldIn(place: Element | null): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && place?.contains(focused)) focused.blur();
}
