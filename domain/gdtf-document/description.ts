import { define } from '../core/maps';
import { finish, type Steps } from '../core/steps';
import { parseXml, type XmlElement, type XmlNode } from '../core/xml';
import { readPlainXml } from './plain-xml';
import type { GdtfDocument, GdtfNode } from './records';
import { childrenOf, newGdtfNodeId } from './tree';

const longestText = 12_000_000;

/** No fixture comes near it. Whatever walks through the tree goes a step deeper for each. */
const deepest = 1000;

const invalid = () => new Error('Choose a valid GDTF description with one fixture type.');

/** Reads a fixture's description with all that is in it, known or not. */
export function parseGdtfXml(text: string, fileName?: string): GdtfDocument {
  return finish(readGdtfXml(text, fileName));
}

/** The same in steps: the largest take a second. */
export function* readGdtfXml(text: string, fileName = 'Fixture.gdtf'): Steps<GdtfDocument> {
  if (text.length > longestText || /<!(DOCTYPE|ENTITY)/i.test(text)) {
    throw new Error('This fixture contains an unsupported XML declaration or is too large.');
  }
  const root = (yield* readPlainXml(text, deepest)) ?? readRoot(text);
  if (root.tag !== 'GDTF' || childrenOf(root, 'FixtureType').length !== 1) throw invalid();
  return { version: 1, root, assets: {}, fileName };
}

function readRoot(text: string): GdtfNode {
  let element: XmlElement | null;
  try {
    element = parseXml(text).documentElement;
  } catch {
    throw invalid();
  }
  if (!element) throw invalid();
  return readNode(element, 0);
}

const textTags: Readonly<Record<number, string>> = { 4: '#cdata', 7: '#instruction', 8: '#comment' };
const elementNode = 1;
const noAttributes = {};
const noChildren: readonly GdtfNode[] = [];

function readNode(node: XmlNode, depth: number): GdtfNode {
  if (depth > deepest) throw invalid();
  const id = newGdtfNodeId();
  if (node.nodeType !== elementNode) {
    const tag = textTags[node.nodeType] ?? '#text';
    const attrs = tag === '#instruction' ? { target: node.nodeName } : noAttributes;
    return { id, tag, attrs, children: noChildren, text: node.nodeValue ?? '' };
  }
  const element = node as XmlElement;
  const attrs: Record<string, string> = {};
  for (const { name, value } of element.attributes) define(attrs, name, value);
  const children: GdtfNode[] = [];
  for (let child = node.firstChild; child; child = child.nextSibling) children.push(readNode(child, depth + 1));
  return { id, tag: element.tagName, attrs, children: children.length > 0 ? children : noChildren };
}

/** The text of "description.xml". Nothing is indented: the blank text between elements is in the tree. */
export function serialiseGdtfXml({ root }: GdtfDocument): string {
  const pieces = ['<?xml version="1.0" encoding="UTF-8"?>'];
  writeNode(root, pieces);
  return pieces.join('');
}

function writeNode({ tag, attrs, children, text = '' }: GdtfNode, pieces: string[], declared = xmlPrefixes): void {
  if (tag.startsWith('#')) {
    pieces.push(writeText(tag, text, attrs.target));
    return;
  }
  pieces.push('<', tag);
  let prefixes = declared;
  for (const name in attrs) {
    pieces.push(' ', name, '="', escapeText(attrs[name] ?? '', /[&<>"\t\n\r]/g), '"');
    if (name.startsWith('xmlns:')) prefixes = new Set([...prefixes, name.slice('xmlns:'.length)]);
  }
  for (const prefix of undeclaredPrefixes([tag, ...Object.keys(attrs)], prefixes)) {
    pieces.push(` xmlns:${prefix}="urn:${prefix}"`);
    prefixes = new Set([...prefixes, prefix]);
  }
  if (children.length === 0) {
    pieces.push('/>');
    return;
  }
  pieces.push('>');
  for (const child of children) writeNode(child, pieces, prefixes);
  pieces.push('</', tag, '>');
}

const xmlPrefixes: ReadonlySet<string> = new Set(['xml', 'xmlns']);

/** What is pasted from elsewhere may bring a prefix without its declaration. Nobody could read the file again. */
function undeclaredPrefixes(names: readonly string[], declared: ReadonlySet<string>): Set<string> {
  const prefixes = names.filter((name) => name.includes(':')).map((name) => name.slice(0, name.indexOf(':')));
  return new Set(prefixes.filter((prefix) => !declared.has(prefix)));
}

/** What would end such a node early comes only from drafts, and is taken apart. */
function writeText(tag: string, text: string, target = ''): string {
  if (tag === '#comment') return `<!--${writable(text).replace(/-(?=-|$)/g, '- ')}-->`;
  if (tag === '#cdata') return `<![CDATA[${writable(text).replaceAll(']]>', ']]]]><![CDATA[>')}]]>`;
  if (tag === '#instruction') return `<?${target}${text && ' '}${writable(text).replaceAll('?>', '? >')}?>`;
  return escapeText(text, /[&<>\r]/g);
}

/** XML has no place for these characters, not even escaped; a paste from elsewhere may bring them. */
const unwritable = /[^\P{Cc}\t\n\r\x7f-\x9f]|[\ufffe\uffff]/gu;

const writable = (text: string) => text.replace(unwritable, '');

const references: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Tabs and line breaks as references: in an attribute a reader would make blanks of them. */
const escapeText = (text: string, special: RegExp) =>
  writable(text).replace(special, (character) => references[character] ?? `&#${character.charCodeAt(0)};`);
