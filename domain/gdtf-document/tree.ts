import { ownValue } from '../core/maps';
import { linkAttributes } from './link-attributes';
import type { GdtfDocument, GdtfNode } from './records';

// How the tree of a description is read and changed. An edit makes new the nodes on the way to what it changes; all
// others are the same objects in both documents, so that undo keeps little.

type Attributes = Readonly<Record<string, string>>;

const nothing: readonly GdtfNode[] = [];

export const newGdtfNodeId = () => crypto.randomUUID();

export function createGdtfNode(tag: string, attrs: Attributes = {}, children = nothing): GdtfNode {
  return { id: newGdtfNodeId(), tag, attrs, children };
}

export const isElement = (node: GdtfNode) => !node.tag.startsWith('#');

/** The attribute's text, empty when it is missing. Any name may be asked for. */
export const attributeOf = (node: GdtfNode | undefined, name: string): string => ownValue(node?.attrs, name) ?? '';

/** The same, but nothing when it is missing. */
export const ownText = (node: GdtfNode | undefined, name: string) => ownValue(node?.attrs, name);

export const childrenOf = (node: GdtfNode | undefined, tag?: string): GdtfNode[] =>
  node?.children.filter((child) => (tag === undefined ? isElement(child) : child.tag === tag)) ?? [];

export const firstChild = (node: GdtfNode | undefined, tag: string) =>
  node?.children.find((child) => child.tag === tag);

/** The node and all below it, in the order of the file. */
export function collectSubtree(node: GdtfNode, nodes: GdtfNode[] = []): GdtfNode[] {
  nodes.push(node);
  for (const child of node.children) collectSubtree(child, nodes);
  return nodes;
}

export const fixtureTypeNode = (document: GdtfDocument) => firstChild(document.root, 'FixtureType');

/**
 * Where the nodes of a document and of all that edits made of it have been, and which names they have held. Whoever
 * asks looks whether it is still so: then nothing has to be forgotten, and undo costs nothing.
 */
interface Register {
  parents: Map<string, string>;
  /** Of nodes that were moved. */
  formerParents: Map<string, string[]>;
  /** By the text of a name, or of an attribute that may name something. */
  holders: Map<string, Set<string>>;
}

const registers = new WeakMap<GdtfNode, Register>();

function registerOf(root: GdtfNode): Register {
  let register = registers.get(root);
  if (!register) {
    register = { parents: new Map(), formerParents: new Map(), holders: new Map() };
    enter(register, root);
    registers.set(root, register);
  }
  return register;
}

function enter(register: Register, node: GdtfNode): void {
  enterNames(register, node);
  for (const child of node.children) {
    enterParent(register, child, node);
    enter(register, child);
  }
}

function enterParent({ parents, formerParents }: Register, { id }: GdtfNode, parent: GdtfNode): void {
  const former = parents.get(id);
  if (former === parent.id) return;
  if (former !== undefined) formerParents.set(id, [...(formerParents.get(id) ?? []), former]);
  parents.set(id, parent.id);
}

function enterNames({ holders }: Register, { id, attrs }: GdtfNode): void {
  for (const name in attrs) {
    const value = attrs[name];
    if (!value || !(name === 'Name' || linkAttributes.has(name))) continue;
    const ids = holders.get(value);
    if (ids) ids.add(id);
    else holders.set(value, new Set([id]));
  }
}

/** From the root to the node, both included. */
export function pathTo({ root }: GdtfDocument, id: string): GdtfNode[] | undefined {
  return findPath(registerOf(root), root, id, []);
}

function findPath(register: Register, root: GdtfNode, id: string, below: readonly string[]): GdtfNode[] | undefined {
  if (id === root.id) return [root];
  const parent = register.parents.get(id);
  if (parent === undefined) return undefined;
  for (const parentId of [parent, ...(register.formerParents.get(id) ?? [])]) {
    // Two nodes may have been inside each other, one after the other.
    if (below.includes(parentId)) continue;
    const path = findPath(register, root, parentId, [...below, id]);
    const node = path?.at(-1)?.children.find((child) => child.id === id);
    if (path && node) {
      path.push(node);
      return path;
    }
  }
  return undefined;
}

export const findGdtfNode = (document: GdtfDocument, id: string) => pathTo(document, id)?.at(-1);

/** Root first, without the node itself. */
export const nodeAncestors = (document: GdtfDocument, id: string): GdtfNode[] =>
  pathTo(document, id)?.slice(0, -1) ?? [];

/** The nodes in which a name or a link has this text. */
export function holdersOf(document: GdtfDocument, text: string): GdtfNode[][] {
  const paths: GdtfNode[][] = [];
  for (const id of registerOf(document.root).holders.get(text) ?? []) {
    const path = pathTo(document, id);
    if (path) paths.push(path);
  }
  return paths;
}

/** Whether any node that counts has this name. */
export function isNameTaken(document: GdtfDocument, name: string, counts: (node: GdtfNode) => boolean = () => true) {
  for (const id of registerOf(document.root).holders.get(name) ?? []) {
    const node = findGdtfNode(document, id);
    if (node?.attrs.Name === name && counts(node)) return true;
  }
  return false;
}

/** The document with other nodes in place of some. Each keeps its id, and its children unless the change names others. */
export function changeNodes(
  document: GdtfDocument,
  changes: ReadonlyMap<string, (node: GdtfNode) => GdtfNode>,
): GdtfDocument {
  const register = registerOf(document.root);
  const onTheWay = new Set<string>();
  for (const id of changes.keys()) for (const node of pathTo(document, id) ?? []) onTheWay.add(node.id);
  const rebuild = (node: GdtfNode): GdtfNode => {
    if (!onTheWay.has(node.id)) return node;
    const children = node.children.map(rebuild);
    const isChanged = children.some((child, place) => child !== node.children[place]);
    const own = isChanged ? { ...node, children } : node;
    const changed = changes.get(node.id)?.(own) ?? own;
    if (changed === own) return own;
    enterNames(register, changed);
    if (changed.children === own.children) return changed;
    const known = new Set(own.children);
    for (const child of changed.children) {
      if (known.has(child)) continue;
      enterParent(register, child, changed);
      enter(register, child);
    }
    return changed;
  };
  const root = rebuild(document.root);
  if (root === document.root) return document;
  registers.set(root, register);
  return { ...document, root };
}

export function changeNode(document: GdtfDocument, id: string, change: (node: GdtfNode) => GdtfNode): GdtfDocument {
  if (!findGdtfNode(document, id)) throw new Error('This object no longer exists.');
  return changeNodes(document, new Map([[id, change]]));
}

/** A value that is missing removes the attribute. */
export function withAttribute(node: GdtfNode, name: string, value: string | undefined): GdtfNode {
  if (ownValue(node.attrs, name) === value) return node;
  const { [name]: _, ...others } = node.attrs;
  // The present place among the attributes stays.
  return { ...node, attrs: value === undefined ? others : { ...node.attrs, [name]: value } };
}

export const appendNodes = (document: GdtfDocument, parentId: string, nodes: readonly GdtfNode[]) =>
  changeNode(document, parentId, (parent) => ({ ...parent, children: [...parent.children, ...nodes] }));

interface Canonical {
  tag: string;
  attrs: Record<string, string>;
  text?: string;
  children: Canonical[];
}

/** What the node says, whatever its ids, the order of its attributes and the blank text between elements. */
export function canonicalGdtfNode({ tag, attrs, text, children }: GdtfNode): Canonical | undefined {
  if (tag === '#text' && !text?.trim()) return undefined;
  return {
    tag,
    attrs: Object.fromEntries(Object.entries(attrs).sort(([one], [other]) => (one < other ? -1 : 1))),
    ...(text !== undefined && { text }),
    children: children.flatMap((child) => canonicalGdtfNode(child) ?? []),
  };
}
