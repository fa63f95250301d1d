import { isGeometryKind } from './child-rules';
import type { GdtfDocument, GdtfNode } from './records';
import { attributeOf, childrenOf, firstChild, nodeAncestors, ownText, pathTo } from './tree';

// What the editor calls the parts of a description.

const kindLabels = new Map([
  ['DMXMode', 'DMX Mode'],
  ['DMXModes', 'DMX modes'],
  ['DMXChannel', 'DMX channel'],
  ['MacroDMXValue', 'Macro DMX Value'],
  ['FTMacro', 'Fixture macro'],
  ['FTMacros', 'Fixture macros'],
  ['Slot', 'Wheel slot'],
  ['Facet', 'Prism facet'],
  ['DMXProfile', 'DMX profile'],
  ['CRIGroup', 'CRI group'],
]);

/** Of a kind of node or an attribute. */
export const gdtfKindLabel = (name: string) => kindLabels.get(name) ?? name.replace(/([a-z])([A-Z])/g, '$1 $2');

export function gdtfNodeLabel(node: GdtfNode): string {
  if (node.tag !== 'DMXChannel')
    return attributeOf(node, 'Name') || attributeOf(node, 'Attribute') || gdtfKindLabel(node.tag);
  const attributes = childrenOf(node, 'LogicalChannel').map(
    (logical) => attributeOf(logical, 'Attribute') || attributeOf(firstChild(logical, 'ChannelFunction'), 'Name'),
  );
  return [...new Set(attributes.filter(Boolean))].join(' / ') || attributeOf(node, 'Name') || 'Unassigned channel';
}

/** Where a node is, in one line. */
export function gdtfNodePathLabel(document: GdtfDocument, id: string): string {
  const path = pathTo(document, id);
  const node = path?.at(-1);
  if (!path || !node) return 'Removed object';
  const shown = path.filter(({ tag }) => tag !== 'GDTF' && tag !== 'FixtureType');
  return shown.map(pathPart).join(' / ') || gdtfNodeLabel(node);
}

function pathPart(node: GdtfNode): string {
  const label = gdtfNodeLabel(node);
  if (node.tag !== 'DMXChannel') return label;
  const offset = ownText(node, 'Offset');
  return `${label} [${offset === 'None' ? 'virtual' : offset || 'unpatched'}]`;
}

/** What the 3D preview marks for the node: a part of the body, or all that looks like a model. */
export function previewGeometryName(document: GdtfDocument, node: GdtfNode): string {
  const name = attributeOf(node, 'Name');
  if (node.tag === 'Model') return `model:${name}`;
  if (isGeometryKind(node.tag)) return name;
  return attributeOf(
    nodeAncestors(document, node.id).findLast(({ tag }) => isGeometryKind(tag)),
    'Name',
  );
}
