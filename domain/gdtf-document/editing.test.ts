import { expect, it } from 'vitest';
import { parseGdtfXml, serialiseGdtfXml } from './description';
import { addChildNode, deleteNode, moveNode, placeAmongElements, setNodeAttribute } from './editing';
import { linkTargets } from './links';
import { createNewFixtureDocument } from './new-fixture';
import type { GdtfDocument } from './records';
import { nodeOf } from './testing';
import { attributeOf, childrenOf, findGdtfNode, nodeAncestors } from './tree';

const fixture = createNewFixtureDocument();

const rename = (document: GdtfDocument, kind: string, name: string, value: string | undefined, attribute = 'Name') =>
  setNodeAttribute(document, nodeOf(document, kind, name).id, attribute, value);

const text = (document: GdtfDocument, kind: string, attribute: string) =>
  attributeOf(nodeOf(document, kind), attribute);

const twoModes = parseGdtfXml(`<GDTF><FixtureType>
  <AttributeDefinitions><FeatureGroups><FeatureGroup Name="Beam"><Feature Name="Strobe"/></FeatureGroup></FeatureGroups>
    <Attributes><Attribute Name="Shutter1" Feature="Beam.Strobe"><SubPhysicalUnit Type="Duration"/></Attribute>
      <Attribute Name="Dimmer" MainAttribute="Shutter1"/></Attributes></AttributeDefinitions>
  <Geometries><Axis Name="Head"/><Geometry Name="Body"><GeometryReference Name="R" Geometry="Head"/></Geometry></Geometries>
  <DMXModes>
    <DMXMode Name="A" Geometry="Head"><DMXChannels>
      <DMXChannel Geometry="Head" InitialFunction="Head_Shutter1.Shutter1.Open">
        <LogicalChannel Attribute="Shutter1"><ChannelFunction Name="Open"><SubChannelSet SubPhysicalUnit="Shutter1.Duration"/></ChannelFunction></LogicalChannel>
      </DMXChannel>
      <DMXChannel Geometry="Head"><LogicalChannel Attribute="Dimmer"><ChannelFunction Name="Open" ModeMaster="Head_Shutter1"/></LogicalChannel></DMXChannel>
    </DMXChannels><Relations><Relation Master="Head_Shutter1" Follower="Head_Dimmer.Dimmer.Open"/></Relations>
    <FTMacros><FTMacro ChannelFunction="Head_Shutter1.Shutter1.Open"/></FTMacros></DMXMode>
    <DMXMode Name="B" Geometry="Head"><DMXChannels>
      <DMXChannel Geometry="Head"><LogicalChannel Attribute="Shutter1"><ChannelFunction Name="Open" ModeMaster="Head_Shutter1.Shutter1.Open"/></LogicalChannel></DMXChannel>
    </DMXChannels></DMXMode>
  </DMXModes></FixtureType></GDTF>`);

it.each<[what: string, edit: (document: GdtfDocument) => GdtfDocument, changes: [from: string | RegExp, to: string][]]>(
  [
    ['a geometry', (document) => rename(document, 'Axis', 'Head', 'Top'), [[/"Head/g, '"Top']]],
    ['an attribute', (document) => rename(document, 'Attribute', 'Shutter1', 'Strobe1'), [[/Shutter1/g, 'Strobe1']]],
    ['a feature group', (document) => rename(document, 'FeatureGroup', 'Beam', 'Light'), [[/"Beam/g, '"Light']]],
    [
      'a further unit',
      (document) => rename(document, 'SubPhysicalUnit', '', 'DutyCycle', 'Type'),
      [[/Duration"/g, 'DutyCycle"']],
    ],
    [
      'what a channel of one mode controls',
      (document) => setNodeAttribute(document, nodeOf(document, 'LogicalChannel').id, 'Attribute', 'Tilt'),
      [
        ['<LogicalChannel Attribute="Shutter1"', '<LogicalChannel Attribute="Tilt"'],
        ['InitialFunction="Head_Shutter1.Shutter1.Open"', 'InitialFunction="Head_Tilt.Tilt.Open"'],
        ['ModeMaster="Head_Shutter1"', 'ModeMaster="Head_Tilt"'],
        ['Master="Head_Shutter1" F', 'Master="Head_Tilt" F'],
        ['ChannelFunction="Head_Shutter1.Shutter1.Open"', 'ChannelFunction="Head_Tilt.Tilt.Open"'],
      ],
    ],
    [
      'a function, which only its own mode names',
      (document) => setNodeAttribute(document, nodeOf(document, 'ChannelFunction').id, 'Name', 'Shut'),
      [
        ['<ChannelFunction Name="Open"', '<ChannelFunction Name="Shut"'],
        ['InitialFunction="Head_Shutter1.Shutter1.Open"', 'InitialFunction="Head_Shutter1.Shutter1.Shut"'],
        ['ChannelFunction="Head_Shutter1.Shutter1.Open"', 'ChannelFunction="Head_Shutter1.Shutter1.Shut"'],
      ],
    ],
  ],
)('links follow another name of %s', (_, edit, changes) => {
  const before = serialiseGdtfXml(twoModes);
  const expected = changes.reduce((written, [from, to]) => written.replace(from, to), before);
  expect(serialiseGdtfXml(edit(twoModes))).toBe(expected);
  expect(serialiseGdtfXml(twoModes)).toBe(before);
});

it('makes new only what is on the way to an edit', () => {
  const edited = rename(fixture, 'Model', 'BodyModel', 'Housing');
  expect(text(edited, 'Geometry', 'Model')).toBe('Housing');
  expect(text(edited, 'Beam', 'Model')).toBe('BeamModel');
  for (const kind of ['DMXModes', 'AttributeDefinitions', 'Beam']) {
    expect(nodeOf(edited, kind)).toBe(nodeOf(fixture, kind));
  }
  expect(rename(edited, 'Model', 'Housing', 'Housing')).toBe(edited);
});

it('never takes an empty text for a link', () => {
  const { document, id } = addChildNode(fixture, nodeOf(fixture, 'Models').id, 'Model', false);
  const cleared = rename(document, 'Beam', 'Beam', '', 'Model');
  expect(text(setNodeAttribute(cleared, id, 'Name', 'New'), 'Beam', 'Model')).toBe('');
  // The old name can still be given back.
  const nameless = rename(fixture, 'Model', 'BodyModel', undefined);
  expect(text(nameless, 'Geometry', 'Model')).toBe('BodyModel');
  expect(() => setNodeAttribute(fixture, 'gone', 'Name', '')).toThrow('This object no longer exists.');
});

it('lists what an attribute may name', () => {
  const [one] = childrenOf(nodeOf(twoModes, 'DMXModes'));
  const relation = nodeOf(twoModes, 'Relation');
  const values = (attribute: string, owner = relation) =>
    linkTargets(twoModes, owner, attribute).map(({ value }) => value);
  const [shutter, dimmer] = ['Head_Shutter1', 'Head_Dimmer'];
  expect(values('Master')).toEqual([shutter, dimmer]);
  expect(values('Follower')).toEqual([`${shutter}.Shutter1.Open`, `${dimmer}.Dimmer.Open`]);
  expect(values('ModeMaster', one)).toEqual([shutter, `${shutter}.Shutter1.Open`, dimmer, `${dimmer}.Dimmer.Open`]);
  expect(values('Feature')).toEqual(['Beam.Strobe']);
  expect(values('LinkedGeometry')).toEqual(['Head', 'Body', 'R']);
  expect(values('InitialFunction', nodeOf(twoModes, 'Axis'))).toEqual([]);
  expect(values('Pretty')).toEqual([]);
  // What has no name has the one that the format gives it.
  const nameless = setNodeAttribute(twoModes, nodeOf(twoModes, 'ChannelFunction').id, 'Name', undefined);
  expect(linkTargets(nameless, nodeOf(nameless, 'Relation'), 'Follower')[0]?.value).toBe(
    `${shutter}.Shutter1.NoFeature 1`,
  );
});

it('adds nodes with free names, where they may stand', () => {
  let document = addChildNode(fixture, nodeOf(fixture, 'FixtureType').id, 'Wheels').document;
  const parts = childrenOf(nodeOf(document, 'FixtureType')).map(({ tag }) => tag);
  expect(parts).toEqual(['AttributeDefinitions', 'Wheels', 'Models', 'Geometries', 'DMXModes']);
  const wheels = nodeOf(document, 'Wheels').id;
  document = rename(document, 'Model', 'BodyModel', 'Wheel 2');
  for (let count = 0; count < 2; count += 1) document = addChildNode(document, wheels, 'Wheel').document;
  expect(childrenOf(findGdtfNode(document, wheels)).map(({ attrs }) => attrs)).toEqual([
    { Name: 'Wheel 1' },
    { Name: 'Wheel 3' },
  ]);
  const models = nodeOf(fixture, 'Models').id;
  expect(() => addChildNode(fixture, models, 'Beam')).toThrow('Beam cannot be added inside Models.');
  expect(() => addChildNode(fixture, models, '1Beam')).toThrow('Choose a valid object type.');
  expect(() => addChildNode(fixture, 'gone', 'Beam')).toThrow('Choose a parent object.');
});

it('moves nodes, counted among elements or among all', () => {
  const document = parseGdtfXml(
    '<GDTF><FixtureType><Wheels><Wheel Name="W">\n<Slot Name="1"/>\n<Slot Name="2"/>\n<Slot Name="3"/>\n</Wheel></Wheels></FixtureType></GDTF>',
  );
  const wheel = nodeOf(document, 'Wheel');
  const order = (name: string, place: number) => {
    const { id } = nodeOf(document, 'Slot', name);
    const moved = moveNode(document, id, wheel.id, placeAmongElements(wheel, id, place));
    return childrenOf(nodeOf(moved, 'Wheel'))
      .map((slot) => slot.attrs.Name)
      .join('');
  };
  expect([order('1', 2), order('1', 1), order('3', 0), order('2', 1), order('2', 9)]).toEqual([
    '231',
    '213',
    '312',
    '123',
    '132',
  ]);
});

it('finds nodes wherever they were moved, also after undo', () => {
  const geometries = nodeOf(twoModes, 'Geometries').id;
  const [head, body] = [nodeOf(twoModes, 'Axis').id, nodeOf(twoModes, 'Geometry').id];
  const inBody = moveNode(twoModes, head, body);
  const inHead = moveNode(twoModes, body, head);
  const parent = (document: GdtfDocument, id: string) => nodeAncestors(document, id).at(-1)?.id;
  expect([parent(inBody, head), parent(inHead, head), parent(twoModes, head)]).toEqual([body, geometries, geometries]);
  expect([parent(inBody, body), parent(inHead, body)]).toEqual([geometries, head]);
  expect(() => moveNode(inBody, body, head)).toThrow('An object cannot be moved inside itself.');
  expect(() => moveNode(twoModes, twoModes.root.id, head)).toThrow('An object cannot be moved inside itself.');
  const mode = nodeOf(twoModes, 'DMXMode').id;
  expect(() => moveNode(twoModes, head, mode)).toThrow('That parent cannot contain this object.');
});

it('deletes only what nothing else names', () => {
  const remove = (document: GdtfDocument, kind: string, name?: string) =>
    deleteNode(document, nodeOf(document, kind, name).id);
  expect(() => remove(fixture, 'Geometry')).toThrow(
    'Standard still uses this object (Geometry). Update that link before deleting.',
  );
  expect(() => remove(fixture, 'Beam')).toThrow('DMXChannel still uses this object (Geometry)');
  expect(() => remove(twoModes, 'ChannelFunction')).toThrow('DMXChannel still uses this object (InitialFunction)');
  expect(() => remove(fixture, 'FixtureType')).toThrow('The fixture root cannot be deleted.');
  const unused = rename(fixture, 'Beam', 'Beam', undefined, 'Model');
  const document = remove(unused, 'Model', 'BeamModel');
  expect(childrenOf(nodeOf(document, 'Models'))).toHaveLength(1);
  // Whatever names something inside goes with it.
  expect(childrenOf(nodeOf(remove(twoModes, 'DMXMode', 'A'), 'DMXModes'))).toHaveLength(1);
});
