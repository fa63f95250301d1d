const TEXT_ENTRY = 'input, textarea, select, [contenteditable="true"], [role="textbox"], [role="spinbutton"]';

/** True where keys are meant for a text, so that shortcuts leave them alone. */
export function isTextEntryTarget(element: EventTarget | null): boolean {
  if (!(element instanceof Element)) return false;
  return (element instanceof HTMLElement && element.isContentEditable) || element.closest(TEXT_ENTRY) !== null;
}
