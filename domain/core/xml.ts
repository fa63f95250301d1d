import { DOMParser, type Document, type Element, type Node, XMLSerializer } from '@xmldom/xmldom';

// The same parser in pages, workers and the host, so that a file reads alike everywhere.

export type XmlDocument = Document;
export type XmlElement = Element;
export type XmlNode = Node;

const elementNode = 1;

/** Reads a well-formed document; anything else is refused with an error. */
export function parseXml(text: string): XmlDocument {
  const parser = new DOMParser({
    locator: false,
    onError: (level, message) => {
      // The parser reads on past faults that other programs refuse. Only a character lost in decoding is no fault.
      if (level !== 'warning' || !message.startsWith('Unicode replacement character')) throw new Error(message);
    },
  });
  return parser.parseFromString(text.replace(/^\uFEFF/, ''), 'application/xml');
}

export function writeXml(node: XmlNode): string {
  return new XMLSerializer().serializeToString(node);
}

/** The direct children that are elements, of the given local name when there is one. */
export function childElements(parent: XmlNode, name?: string): XmlElement[] {
  const elements: XmlElement[] = [];
  for (let node = parent.firstChild; node; node = node.nextSibling) {
    if (node.nodeType !== elementNode) continue;
    const element = node as XmlElement;
    if (name === undefined || element.localName === name) elements.push(element);
  }
  return elements;
}

/** All elements below, in document order; of nested ones only the outermost where that is asked. */
export function* descendantElements(parent: XmlNode, name?: string, onlyOutermost = false): Generator<XmlElement> {
  let node = parent.firstChild;
  while (node) {
    const isWanted = node.nodeType === elementNode && (name === undefined || (node as XmlElement).localName === name);
    if (isWanted) yield node as XmlElement;
    if (node.firstChild && !(isWanted && onlyOutermost)) {
      node = node.firstChild;
      continue;
    }
    while (node && node !== parent && !node.nextSibling) node = node.parentNode;
    node = node && node !== parent ? node.nextSibling : null;
  }
}
