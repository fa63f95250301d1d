/*
 * Pins the catalogue of fields and the child rules by their totals and a few samples, and then the
 * words shown for kinds and nodes. The label test takes one fixture through several edits. Each
 * edit returns a new document, so the variable is assigned anew and later lookups read the latest
 * tree.
 */
import { expect, it } from 'vitest';
import { allowedChildren, geometryKinds } from './child-rules';
import { addChildNode, setNodeAttribute } from './editing';
import { gdtfFieldCatalogue } from './fields';
import { gdtfKindLabel, gdtfNodeLabel, gdtfNodePathLabel, previewGeometryName } from './labels';
import { createNewFixtureDocument } from './new-fixture';
import { nodeOf } from './testing';

it('knows all attributes of the format', () => {
  const fields = [...gdtfFieldCatalogue.values()].flat();
  // Exact totals, so adding or dropping a kind or field anywhere in the tables has to change them
  // here. A kind present in two tables would count once, as the later entry replaces the earlier
  // in the map.
  expect([gdtfFieldCatalogue.size, fields.length]).toEqual([62, 276]);
  expect(geometryKinds).toHaveLength(18);
  expect(fields.filter(({ type }) => type === 'Enum').every(({ options }) => options?.length)).toBe(true);
  expect(['Beam', 'GeometryReference', 'Model'].map((kind) => allowedChildren(kind).includes('Break'))).toEqual([
    false,
    true,
    false,
  ]);
});

it('calls things by words', () => {
  const names = ['DMXModes', 'FTMacros', 'Facet', 'AdditionalColorSpaces', 'DMXFrom', 'CFC0', 'Art-Net'];
  expect(names.map(gdtfKindLabel)).toEqual([
    'DMX modes',
    'Fixture macros',
    'Prism facet',
    'Additional Color Spaces',
    'DMXFrom',
    'CFC0',
    'Art-Net',
  ]);
  let document = createNewFixtureDocument();
  const { id } = nodeOf(document, 'DMXChannel');
  // A closure over the variable, not over one document: after each reassignment the same call
  // labels the edited tree.
  const label = () => gdtfNodePathLabel(document, id);
  expect(label()).toBe('DMX modes / Standard / DMXChannels / Dimmer [1]');
  document = setNodeAttribute(document, id, 'Offset', 'None');
  document = addChildNode(document, id, 'LogicalChannel').document;
  document = setNodeAttribute(document, nodeOf(document, 'LogicalChannel').id, 'Attribute', 'Pan');
  expect(label()).toBe('DMX modes / Standard / DMXChannels / Pan [virtual]');
  expect(gdtfNodePathLabel(document, document.root.id)).toBe('GDTF');
  expect(gdtfNodePathLabel(document, 'gone')).toBe('Removed object');
  expect(gdtfNodeLabel({ id, tag: 'DMXChannel', attrs: {}, children: [] })).toBe('Unassigned channel');
  const marked = [nodeOf(document, 'Beam'), nodeOf(document, 'Model'), nodeOf(document, 'DMXMode')];
  expect(marked.map((node) => previewGeometryName(document, node))).toEqual(['Beam', 'model:BodyModel', '']);
});
