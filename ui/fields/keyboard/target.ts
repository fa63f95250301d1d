import { type KeyboardContext, onScreenKeyboardMode } from './editing';

export type TextEntry = HTMLInputElement | HTMLTextAreaElement;

/** The field that the on-screen keyboard would fill, and the keys that it needs. */
export function onScreenKeyboardTarget(
  element: EventTarget | null,
): { target: TextEntry; context: KeyboardContext } | undefined {
  if (!(element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement)) return undefined;
  if (element.disabled || element.readOnly || element.dataset.onscreenKeyboard === 'off') return undefined;
  const context =
    element instanceof HTMLTextAreaElement
      ? onScreenKeyboardMode('textarea')
      : onScreenKeyboardMode(element.type, element.inputMode, element.step, element.min);
  return context && { target: element, context };
}

export function onScreenKeyboardLabel(element: TextEntry, context: KeyboardContext): string {
  return (
    element.getAttribute('aria-label') ||
    element.title ||
    element.placeholder ||
    element.name ||
    element.closest('label')?.firstChild?.textContent?.trim() ||
    (context.mode === 'numeric' ? 'Numeric value' : 'Text value')
  );
}

/** What the field holds. A number that is cut short at rest carries the whole one. */
export const textIn = (element: TextEntry): string => element.dataset.exact ?? element.value;

/** Some kinds of fields refuse to tell their selection; then it is the end of the text. */
export function inputSelectionRange(element: TextEntry): { start: number; end: number } {
  const end = element.selectionEnd ?? textIn(element).length;
  return { start: element.selectionStart ?? end, end };
}
