/*
 * Pastes a copied node into a document, which may be the one it came from or another. The copy
 * gets new ids and free names; a part of a mode from another document also brings that document's
 * definitions. Every copying step adds to one map from original ids to copy ids, and the links to
 * rewrite are worked out from it, so all copying has to be finished first. Documents are replaced,
 * not changed, so an error at any step leaves the given one as it was.
 */
import { groupBy, ownValue } from '../core/maps';
import { setAsset } from './archive';
import { allowedChildren } from './child-rules';
import { addInOrder } from './editing';
import { governingMode, isSameScope, linkedNode, linkTargets } from './links';
import type { GdtfClipboard, GdtfDocument, GdtfEdit, GdtfNode, LinkTarget } from './records';
import {
  appendNodes,
  attributeOf,
  canonicalGdtfNode,
  changeNodes,
  childrenOf,
  collectSubtree,
  findGdtfNode,
  firstChild,
  fixtureTypeNode,
  isElement,
  isNameTaken,
  newGdtfNodeId,
  ownText,
  pathTo,
  withAttribute,
} from './tree';

/** What parts of a mode may depend on. */
const definitions = new Set(['AttributeDefinitions', 'Geometries', 'Models', 'Wheels', 'PhysicalDescriptions']);
/**
 * Only these bring definitions along. Other kinds, such as a geometry, arrive alone, and their
 * links to anything outside the copy keep their text.
 */
const dependentKinds = new Set(['DMXMode', 'DMXChannel', 'LogicalChannel', 'ChannelFunction']);

/** The ids of the copies by those of their originals. */
type Copies = Map<string, string>;

/**
 * Puts a copy of the copied node into the parent, with free names, links among the copies, and everything from another
 * fixture that it depends on. Refused where this fixture has something else under the same name.
 */
export function pasteNode(document: GdtfDocument, parentId: string, clipboard: GdtfClipboard): GdtfEdit {
  const source = clipboard.document;
  const original = findGdtfNode(source, clipboard.selectedId);
  const parent = findGdtfNode(document, parentId);
  if (!original || !parent || !allowedChildren(parent.tag).includes(original.tag)) {
    throw new Error('Choose a compatible destination for this object.');
  }
  const copies: Copies = new Map();
  const copy = copyNode(document, original, copies);
  let pasted = appendNodes(document, parentId, [copy]);
  // Compared by identity: the same fixture before an edit counts as another document too. Its
  // unchanged definitions are then found to be equal and aren't added twice.
  if (source !== document && dependentKinds.has(original.tag)) pasted = bringDefinitions(pasted, source, copies);
  // The names of channels are made of links: those to them are right the second time.
  const links = linksAmong(source, copies);
  // With Body copied as "Body 2", the first pass corrects the channel's Geometry but still builds
  // InitialFunction from the old channel name, "Body_Gobo1". The second pass reads the corrected
  // channel and writes "Body 2_Gobo1".
  pasted = writeLinks(writeLinks(pasted, links), links);
  return { document: copyAssets(pasted, source), id: copy.id };
}

/** A name that is taken gets a number, and not one that another copy brings along. */
function copyNode(document: GdtfDocument, original: GdtfNode, copies: Copies): GdtfNode {
  // Gathered before any copy is named, so that a number can be avoided even when its holder comes
  // later in the subtree.
  const originals = new Map<string, GdtfNode[]>();
  for (const node of collectSubtree(original)) {
    const name = attributeOf(node, 'Name');
    if (name) originals.set(name, [...(originals.get(name) ?? []), node]);
  }
  const freeName = (name: string, { tag }: GdtfNode) => {
    const counts = (node: GdtfNode) => isSameScope(node, tag);
    // A name that is free in the destination stays, whatever numbers the other copies get.
    if (!isNameTaken(document, name, counts)) return name;
    let number = 2;
    // When Beam is taken and the copied subtree also holds a "Beam 2", 2 is passed over and the
    // result is "Beam 3".
    while (isNameTaken(document, `${name} ${number}`, counts) || originals.get(`${name} ${number}`)?.some(counts)) {
      number += 1;
    }
    return `${name} ${number}`;
  };
  const copy = (node: GdtfNode): GdtfNode => {
    const id = newGdtfNodeId();
    // Every node is entered, named or not, because a node without a name can still hold links.
    copies.set(node.id, id);
    const name = attributeOf(node, 'Name');
    const named = name ? withAttribute(node, 'Name', freeName(name, node)) : node;
    return { ...named, id, children: node.children.map(copy) };
  };
  return copy(original);
}

function bringDefinitions(document: GdtfDocument, source: GdtfDocument, copies: Copies): GdtfDocument {
  let merged = document;
  for (const section of childrenOf(fixtureTypeNode(source))) {
    // Looked up again for each section, since every merge makes a new tree.
    const fixtureType = fixtureTypeNode(merged);
    if (!fixtureType || !definitions.has(section.tag)) continue;
    const own = firstChild(fixtureType, section.tag);
    // A section that the destination has is merged child by child; one that it lacks is copied
    // whole.
    merged = own
      ? mergeChildren(merged, own.id, section, copies)
      : addInOrder(merged, fixtureType, copyNode(merged, section, copies));
  }
  return merged;
}

function mergeChildren(document: GdtfDocument, parentId: string, source: GdtfNode, copies: Copies): GdtfDocument {
  let merged = document;
  for (const child of source.children.filter(isElement)) {
    const name = ownText(child, 'Name');
    const siblings = findGdtfNode(merged, parentId)?.children ?? [];
    // Tag and name must both match. An Axis called Body therefore doesn't match a Geometry called
    // Body, and is copied under a free name.
    const own = siblings.find((sibling) => sibling.tag === child.tag && ownText(sibling, 'Name') === name);
    if (!own) {
      merged = appendNodes(merged, parentId, [copyNode(merged, child, copies)]);
    } else if (!name) {
      // Containers without a name, such as Attributes, are the same thing in both documents, so
      // only what is in them is merged.
      merged = mergeChildren(merged, own.id, child, copies);
    } else if (!isSameContent(own, child)) {
      throw new Error(`The destination already has a different ${child.tag} named ${name}. Rename it before pasting.`);
    }
  }
  return merged;
}

/**
 * Versions of one fixture share their unchanged nodes, so the first test often spares the
 * comparison of whole subtrees.
 */
const isSameContent = (one: GdtfNode, other: GdtfNode) =>
  one === other || JSON.stringify(canonicalGdtfNode(one)) === JSON.stringify(canonicalGdtfNode(other));

/**
 * Both ids belong to copies, so a link can be written without the source.
 */
interface Link {
  id: string;
  attribute: string;
  targetId: string;
}

/** Links between originals, as links between their copies. All others keep their text. */
function linksAmong(source: GdtfDocument, copies: Copies): Link[] {
  return [...copies].flatMap(([originalId, id]) => {
    // Links are resolved in the source, where their texts still name the originals.
    const path = pathTo(source, originalId) ?? [];
    return Object.entries(path.at(-1)?.attrs ?? {}).flatMap(([attribute, value]) => {
      const targetId = copies.get(linkedNode(source, attribute, value, governingMode(path)) ?? '');
      // Drops attributes that are no links and links whose target wasn't copied.
      return targetId === undefined ? [] : [{ id, attribute, targetId }];
    });
  });
}

function writeLinks(document: GdtfDocument, links: readonly Link[]): GdtfDocument {
  /** What the targets of each list are called, by their ids. */
  const lists = new Map<readonly LinkTarget[], Map<string, string>>();
  const nameOf = ({ id, attribute, targetId }: Link) => {
    const owner = findGdtfNode(document, id);
    const targets = owner ? linkTargets(document, owner, attribute) : [];
    // Kept by the list itself, so a list that is handed out again for another link is indexed only
    // once.
    const names = lists.get(targets) ?? new Map(targets.map((target) => [target.id, target.value]));
    lists.set(targets, names);
    return names.get(targetId);
  };
  // One change per node is all that changeNodes takes, so the links of a node are written
  // together.
  const texts = groupBy(
    links.map((link) => ({ ...link, text: nameOf(link) })),
    ({ id }) => id,
  );
  const write = (own: readonly { attribute: string; text?: string }[]) => (node: GdtfNode) =>
    own.reduce((changed, { attribute, text }) => (text ? withAttribute(changed, attribute, text) : changed), node);
  return changeNodes(document, new Map([...texts].map(([id, own]) => [id, write(own)])));
}

function copyAssets(document: GdtfDocument, source: GdtfDocument): GdtfDocument {
  if (source.assets === document.assets) return document;
  let pasted = document;
  for (const [path, data] of Object.entries(source.assets)) {
    const own = ownValue(document.assets, path);
    // The same path with the same data is no conflict and is left alone.
    if (own !== undefined && own !== data) throw new Error(`Asset ${path} already exists with different content.`);
    if (own === undefined) pasted = setAsset(pasted, path, data);
  }
  return pasted;
}
