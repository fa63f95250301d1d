import { childElements, descendantElements, type XmlElement } from '../core/xml';

// How the format writes values. An attribute that is missing and one that is empty differ.

export function readText(element: XmlElement, name: string, fallback = ''): string {
  return element.getAttribute(name) ?? fallback;
}

/** The attribute's text, or nothing when it is empty or missing. */
export function optionalAttribute(element: XmlElement, name: string): string | undefined {
  return element.getAttribute(name) || undefined;
}

/** What is blank is no number. */
export function parseNumber(text: string | null | undefined): number | undefined {
  const number = text?.trim() ? Number(text) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
}

/** The first of the attributes that is a number. */
export function readFinite(element: XmlElement, ...names: string[]): number | undefined {
  for (const name of names) {
    const number = parseNumber(element.getAttribute(name));
    if (number !== undefined) return number;
  }
  return undefined;
}

/** The first of the attributes that is a number above 0. */
export function readPositive(element: XmlElement, ...names: string[]): number | undefined {
  return names.map((name) => readFinite(element, name)).find((number) => number !== undefined && number > 0);
}

/** "128/1" is 128; what is written but no number, such as "None", is 0. */
export function readDmx(element: XmlElement, name: string): number | undefined {
  const text = element.getAttribute(name);
  return text === null ? undefined : (parseNumber(text.split('/')[0]) ?? 0);
}

/** The elements of that name somewhere within a container, each once. */
export function descendantsWithin(parent: XmlElement, container: string, name: string): XmlElement[] {
  return [...descendantElements(parent, container, true)].flatMap((list) => [...descendantElements(list, name)]);
}

export function firstDescendant(parent: XmlElement, name: string): XmlElement | undefined {
  for (const element of descendantElements(parent, name)) return element;
  return undefined;
}

/** The children of that name, or else all such elements below. */
export function childrenOrDescendants(parent: XmlElement, name: string): XmlElement[] {
  const children = childElements(parent, name);
  return children.length > 0 ? children : [...descendantElements(parent, name)];
}
