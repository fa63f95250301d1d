import { childElements, parseXml, type XmlElement } from '../core/xml';

/** The trimmed text of the element's own child; nothing when it is blank. */
export function childText(element: XmlElement, name: string): string | undefined {
  return childElements(element, name)[0]?.textContent?.trim() || undefined;
}

export const readUuid = (element: XmlElement) => element.getAttribute('uuid')?.trim() || undefined;

/** An element of an imported file as the show has kept it. */
export function parseKept(xml: string | undefined): XmlElement | undefined {
  try {
    return (xml && parseXml(xml).documentElement) || undefined;
  } catch {
    return undefined;
  }
}
