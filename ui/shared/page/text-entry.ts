const TEXT_ENTRY = 'input, textarea, select, [contenteditable="true"], [role="textbox"], [role="spinbutton"]';

/** True where keys are meant for a text, so that shortcuts leave them alone. */
export function isTextEntryTarget(element: EventTarget | null): boolean {
  if (!(element instanceof Element)) return false;
  return (element instanceof HTMLElement && element.isContentEditable) || element.closest(TEXT_ENTRY) !== null;
}

/** Fields commit when they are left. What stands in one now counts as well, and the typing can go on. */
export function finishTyping(within: Element | null = document.documentElement): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLElement) || !isTextEntryTarget(field) || !within?.contains(field)) return;
  field.blur();
  field.focus();
}
