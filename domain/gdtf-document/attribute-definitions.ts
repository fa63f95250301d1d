import { ensureChildNode } from './editing';
import type { GdtfDocument } from './records';
import {
  appendNodes,
  attributeOf,
  childrenOf,
  createGdtfNode,
  findGdtfNode,
  firstChild,
  fixtureTypeNode,
} from './tree';

const groups: [names: RegExp, group: string][] = [
  [/^(Color|CTO|CTC)/, 'Color'],
  [/^(Pan|Tilt)/, 'Position'],
  [/^Dimmer$/, 'Dimmer'],
  [/^(Gobo|Prism|Zoom|Focus|Frost|Iris|Shutter|Strobe)/, 'Beam'],
];

function unitOf(name: string): string {
  if (/^(Pan|Tilt|Zoom)/.test(name)) return 'Angle';
  return /Strobe.*Frequency|Shutter\d+Strobe/.test(name) ? 'Frequency' : 'None';
}

/** A channel may be given an attribute that the fixture doesn't define yet: then it does, in the group that fits. */
export function ensureAttributeDefinition(document: GdtfDocument, name: string): GdtfDocument {
  const fixtureType = fixtureTypeNode(document);
  if (!fixtureType) return document;
  const definitions = ensureChildNode(document, fixtureType.id, 'AttributeDefinitions');
  const attributes = ensureChildNode(definitions.document, definitions.id, 'Attributes');
  const known = childrenOf(findGdtfNode(attributes.document, attributes.id), 'Attribute');
  if (known.some((attribute) => attributeOf(attribute, 'Name') === name)) return document;

  const group = groups.find(([names]) => names.test(name))?.[1] ?? 'Control';
  const featureGroups = ensureChildNode(attributes.document, definitions.id, 'FeatureGroups');
  let edited = featureGroups.document;
  let own = childrenOf(findGdtfNode(edited, featureGroups.id)).find((node) => attributeOf(node, 'Name') === group);
  if (!own) {
    own = createGdtfNode('FeatureGroup', { Name: group, Pretty: group }, [createGdtfNode('Feature', { Name: group })]);
    edited = appendNodes(edited, featureGroups.id, [own]);
  }
  const feature = `${group}.${attributeOf(firstChild(own, 'Feature'), 'Name') || group}`;
  const definition = { Name: name, Pretty: name, Feature: feature, PhysicalUnit: unitOf(name) };
  return appendNodes(edited, attributes.id, [createGdtfNode('Attribute', definition)]);
}
