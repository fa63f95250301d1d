/**
 * Puts a text into a field as if it had been typed. React overrides `value` on each element to see who wrote it, so the
 * setter of the element's kind has to be used, or the change would be ignored.
 */
export function setNativeInputValue(element: HTMLInputElement | HTMLTextAreaElement, value: string): void {
  const kind = element instanceof HTMLTextAreaElement ? HTMLTextAreaElement : HTMLInputElement;
  Object.getOwnPropertyDescriptor(kind.prototype, 'value')?.set?.call(element, value);
  element.dispatchEvent(new Event('input', { bubbles: true }));
  element.dispatchEvent(new Event('change', { bubbles: true }));
}
