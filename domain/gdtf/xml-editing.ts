import { childElements, type XmlElement } from '../core/xml';

// How descriptions are changed in place, so that all that the console doesn't know stays in them.

type Values = Readonly<Record<string, string | number | undefined>>;

/** XML has no place for them, not even escaped. */
const controlCharacters = /[^\P{Cc}\t\n\r]/gu;

/** A value that is missing removes the attribute. */
export function setAttributes(element: XmlElement, values: Values): void {
  for (const [name, value] of Object.entries(values)) {
    if (value === undefined) element.removeAttribute(name);
    else element.setAttribute(name, String(value).replace(controlCharacters, ''));
  }
}

/** Puts a new element before the given child, or at the end. */
export function addElement(
  parent: XmlElement,
  name: string,
  values: Values = {},
  before: XmlElement | null = null,
): XmlElement {
  const element = parent.ownerDocument?.createElementNS(parent.namespaceURI, name);
  if (!element) throw new Error('An element without a document.');
  setAttributes(element, values);
  parent.insertBefore(element, before);
  return element;
}

export function ensureChild(parent: XmlElement, name: string): XmlElement {
  return childElements(parent, name)[0] ?? addElement(parent, name);
}

export const copyElement = (element: XmlElement, withChildren = true) => element.cloneNode(withChildren) as XmlElement;

export function removeChildren(parent: XmlElement, name: string): void {
  for (const child of childElements(parent, name)) parent.removeChild(child);
}
