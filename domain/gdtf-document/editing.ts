import { identityMatrixText } from '../gdtf/geometries';
import { allowedChildren, isGeometryKind } from './child-rules';
import { gdtfFieldCatalogue } from './fields';
import { findLinkUser } from './link-users';
import type { GdtfDocument, GdtfEdit, GdtfNode } from './records';
import { followRenames } from './renaming';
import {
  attributeOf,
  changeNode,
  changeNodes,
  createGdtfNode,
  findGdtfNode,
  firstChild,
  isElement,
  isNameTaken,
  ownText,
  pathTo,
  withAttribute,
} from './tree';

// What an operator does to the tree. Each edit gives a new document or fails with a sentence for the operator.

/** Sets an attribute, or removes it, and carries a new name to all that named the old one. */
export function setNodeAttribute(
  document: GdtfDocument,
  id: string,
  name: string,
  value: string | undefined,
): GdtfDocument {
  const edited = changeNode(document, id, (node) => withAttribute(node, name, value));
  return edited === document ? document : followRenames(document, edited, { id, name });
}

export const isKindName = (kind: string) => /^[A-Za-z_][\w.-]*$/.test(kind);

/** Adds a node as the last child, with a free name and the usual values if these are wanted. */
export function addChildNode(document: GdtfDocument, parentId: string, kind: string, withDefaults = true): GdtfEdit {
  if (!isKindName(kind)) throw new Error('Choose a valid object type.');
  const parent = findGdtfNode(document, parentId);
  if (!parent) throw new Error('Choose a parent object.');
  if (!allowedChildren(parent.tag).includes(kind)) throw new Error(`${kind} cannot be added inside ${parent.tag}.`);
  const node = createGdtfNode(kind, withDefaults ? defaultAttributes(document, parent, kind) : {});
  return { document: addInOrder(document, parent, node), id: node.id };
}

/** Of these the format wants the parts in the order of their rules. */
const ordered = new Set(['FixtureType', 'DMXMode']);

/** Adds a child where the format wants it: nearly always at the end. */
export function addInOrder(document: GdtfDocument, parent: GdtfNode, node: GdtfNode): GdtfDocument {
  const kinds = allowedChildren(parent.tag);
  const later = new Set(ordered.has(parent.tag) ? kinds.slice(kinds.indexOf(node.tag) + 1) : []);
  const next = parent.children.findIndex(({ tag }) => later.has(tag));
  const place = next < 0 ? parent.children.length : next;
  return changeNode(document, parent.id, (own) => ({ ...own, children: own.children.toSpliced(place, 0, node) }));
}

const usualValues: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  DMXChannel: { Offset: '1', DMXBreak: '1' },
  ChannelFunction: { DMXFrom: '0/1', Default: '0/1', PhysicalFrom: '0', PhysicalTo: '1' },
  MacroDMXStep: { Duration: '1' },
};

function defaultAttributes(document: GdtfDocument, parent: GdtfNode, kind: string): Record<string, string> {
  const isNamed = gdtfFieldCatalogue.get(kind)?.some(({ name }) => name === 'Name');
  return {
    ...(isNamed && { Name: numberedName(document, kind) }),
    ...(isGeometryKind(kind) && { Position: identityMatrixText }),
    ...takenAttributes(parent, kind),
    ...usualValues[kind],
  };
}

/** A function does what its channel is for: without an attribute other desks make nothing of it, and refuse the file. */
export function takenAttributes(parent: GdtfNode, kind: string): Record<string, string> {
  const attribute = kind === 'ChannelFunction' ? ownText(parent, 'Attribute') : undefined;
  return attribute === undefined ? {} : { Attribute: attribute };
}

/** With the first number that no name in the whole document has. */
function numberedName(document: GdtfDocument, kind: string): string {
  let number = 1;
  while (isNameTaken(document, `${kind} ${number}`)) number += 1;
  return `${kind} ${number}`;
}

const withoutChild = (id: string) => (parent: GdtfNode) => ({
  ...parent,
  children: parent.children.filter((child) => child.id !== id),
});

/**
 * Moves a node with all that is in it. The position counts all children of the new parent, blank text included, but
 * not the node itself.
 */
export function moveNode(document: GdtfDocument, id: string, parentId: string, position?: number): GdtfDocument {
  const path = pathTo(document, id);
  const node = path?.at(-1);
  const former = path?.at(-2);
  const target = pathTo(document, parentId);
  const parent = target?.at(-1);
  if (!node || !former || !parent || target?.includes(node)) {
    throw new Error('An object cannot be moved inside itself.');
  }
  if (!allowedChildren(parent.tag).includes(node.tag)) throw new Error('That parent cannot contain this object.');
  const remove = withoutChild(id);
  const insert = (into: GdtfNode) => ({
    ...into,
    children: into.children.toSpliced(position ?? into.children.length, 0, node),
  });
  if (former.id === parentId) return changeNode(document, parentId, (own) => insert(remove(own)));
  return changeNodes(
    document,
    new Map([
      [former.id, remove],
      [parentId, insert],
    ]),
  );
}

/** The position for `moveNode` that makes the node the given one of the parent's elements, from 0. */
export function placeAmongElements(parent: GdtfNode, id: string, place: number): number {
  const others = parent.children.filter((child) => child.id !== id);
  const next = others.filter(isElement)[place];
  return next ? others.indexOf(next) : others.length;
}

/** The first child of that kind, made where there is none. */
export function ensureChildNode(document: GdtfDocument, parentId: string, kind: string): GdtfEdit {
  const parent = findGdtfNode(document, parentId);
  const present = firstChild(parent, kind);
  if (!parent || present) return { document, id: present?.id ?? '' };
  const node = createGdtfNode(kind);
  return { document: addInOrder(document, parent, node), id: node.id };
}

/** Refused while anything else names what would go. */
export function deleteNode(document: GdtfDocument, id: string): GdtfDocument {
  const path = pathTo(document, id);
  const node = path?.at(-1);
  const parent = path?.at(-2);
  if (!node || !parent || node.tag === 'FixtureType' || node.tag === 'GDTF') {
    throw new Error('The fixture root cannot be deleted.');
  }
  const user = findLinkUser(document, node);
  if (user) {
    const name = attributeOf(user.owner, 'Name') || user.owner.tag;
    throw new Error(`${name} still uses this object (${user.attribute}). Update that link before deleting.`);
  }
  return changeNode(document, parent.id, withoutChild(id));
}
