import { childElements, type XmlElement } from '../core/xml';

/** The trimmed text of the element's own child; nothing when it is blank. */
export function childText(element: XmlElement, name: string): string | undefined {
  return childElements(element, name)[0]?.textContent?.trim() || undefined;
}

export const readUuid = (element: XmlElement) => element.getAttribute('uuid')?.trim() || undefined;
