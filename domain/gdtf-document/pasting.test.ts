/*
 * Checks pasting with the small fixture from createNewFixtureDocument as destination, first within
 * that fixture and then from others. The cases cover free names, links that follow their copies,
 * definitions and assets that come along, and the two kinds of refusal.
 */
import { expect, it } from 'vitest';
import { setAsset } from './archive';
import { parseGdtfXml } from './description';
import { setNodeAttribute } from './editing';
import { createNewFixtureDocument } from './new-fixture';
import { pasteNode } from './pasting';
import type { GdtfDocument } from './records';
import { nodeOf } from './testing';
import { childrenOf, collectSubtree, findGdtfNode, fixtureTypeNode, nodeAncestors } from './tree';

/**
 * Pasting returns a new document and leaves this one as it is, so all tests can share it.
 */
const fixture = createNewFixtureDocument();

/**
 * Pastes a node beside itself. Clipboard and destination are the same document, so no definitions
 * are merged.
 */
function duplicate(document: GdtfDocument, kind: string, name?: string) {
  const { id } = nodeOf(document, kind, name);
  const parent = nodeAncestors(document, id).at(-1)?.id ?? '';
  const pasted = pasteNode(document, parent, { document, selectedId: id });
  return { ...pasted, copy: findGdtfNode(pasted.document, pasted.id) };
}

it('gives copies free names, and links among themselves', () => {
  const once = duplicate(fixture, 'Beam');
  // Copies the first Beam again, now that "Beam 2" exists too, so the next free number is 3.
  const twice = duplicate(once.document, 'Beam', 'Beam');
  expect([once, twice].map(({ copy }) => copy?.attrs.Name)).toEqual(['Beam 2', 'Beam 3']);
  // The model wasn't copied, so the link to it keeps its text.
  expect(once.copy?.attrs.Model).toBe('BeamModel');

  const { document, copy } = duplicate(fixture, 'DMXMode');
  expect(copy?.attrs).toEqual({ Name: 'Standard 2', Geometry: 'Body' });
  // The subtree lists the mode, its DMXChannels, the channel, the logical channel and the
  // function. Without the first two, the channel comes first and the function third.
  const [channel, , own] = copy ? collectSubtree(copy).slice(2) : [];
  // Only the last part changes, because the function was copied along and renamed, while the
  // geometry Beam was not.
  expect(channel?.attrs.InitialFunction).toBe('Beam_Dimmer.Dimmer.Dimmer 2');
  expect(own?.attrs.Name).toBe('Dimmer 2');
  const ids = collectSubtree(document.root).map(({ id }) => id);
  expect(new Set(ids).size).toBe(ids.length);
});

it('never gives a copy the name that another one brings along', () => {
  const source = parseGdtfXml(
    '<GDTF><FixtureType><Geometries><Geometry Name="Bar"><Beam Name="Beam"/><Beam Name="Beam 2"/></Geometry></Geometries></FixtureType></GDTF>',
  );
  const selectedId = nodeOf(source, 'Geometry').id;
  const { document, id } = pasteNode(fixture, nodeOf(fixture, 'Geometries').id, { document: source, selectedId });
  // Beam is taken in the fixture and would become "Beam 2", but its sibling brings that name along
  // and may keep it, so it moves on to 3.
  expect(childrenOf(findGdtfNode(document, id)).map(({ attrs }) => attrs.Name)).toEqual(['Beam 3', 'Beam 2']);
});

const channelOf = (document: GdtfDocument) => ({ document, selectedId: nodeOf(document, 'DMXChannel').id });
const channels = nodeOf(fixture, 'DMXChannels').id;
/**
 * Leaves out the modes, since the pasted channel itself lands there.
 */
const definitions = (document: GdtfDocument) =>
  childrenOf(fixtureTypeNode(document))
    .filter(({ tag }) => tag !== 'DMXModes')
    .flatMap((section) => collectSubtree(section).map(({ tag, attrs }) => `${tag} ${attrs.Name}`));

it('brings what a channel of another fixture depends on', () => {
  // A fresh document has other ids but equal definitions, so the merge runs and must add nothing.
  const alike = pasteNode(fixture, channels, channelOf(createNewFixtureDocument()));
  expect(definitions(alike.document)).toEqual(definitions(fixture));

  const other = parseGdtfXml(`<GDTF><FixtureType>
    <AttributeDefinitions><Attributes><Attribute Name="Gobo1"/></Attributes></AttributeDefinitions>
    <Wheels><Wheel Name="Gobos"/></Wheels>
    <Geometries><Axis Name="Body"/></Geometries>
    <DMXModes><DMXMode><DMXChannels><DMXChannel Geometry="Body" InitialFunction="Body_Gobo1.Gobo1.Go">
      <LogicalChannel Attribute="Gobo1"><ChannelFunction Name="Go" Wheel="Gobos"/></LogicalChannel>
    </DMXChannel></DMXChannels></DMXMode></DMXModes></FixtureType></GDTF>`);
  const { document, id } = pasteNode(fixture, channels, channelOf(setAsset(other, 'wheels/a.png', 'AAAA')));
  expect(nodeOf(document, 'Wheel').attrs).toEqual({ Name: 'Gobos' });
  expect(nodeOf(document, 'Attribute', 'Gobo1')).toBeDefined();
  // The fixture's own Body is a Geometry and this one an Axis, so they don't match as the same
  // definition. The Axis is copied in under a free name.
  expect(nodeOf(document, 'Axis').attrs).toEqual({ Name: 'Body 2' });
  // Both attributes must follow the renamed Axis, also where its name is only the first part of a
  // longer text.
  expect(findGdtfNode(document, id)?.attrs).toEqual({
    Geometry: 'Body 2',
    InitialFunction: 'Body 2_Gobo1.Gobo1.Go',
  });
  expect(document.assets).toEqual({ 'wheels/a.png': 'AAAA' });
  // The definitions that both documents share are equal, so the merge passes and the asset is what
  // stops the paste.
  expect(() => pasteNode(setAsset(fixture, 'wheels/a.png', 'BBBB'), channels, channelOf(document))).toThrow(
    'Asset wheels/a.png already exists with different content.',
  );
});

it('refuses what would mean something else here', () => {
  // Body keeps its name but now holds a Beam called Lens, and definitions are compared with all
  // that is in them.
  const renamed = setNodeAttribute(fixture, nodeOf(fixture, 'Beam').id, 'Name', 'Lens');
  expect(() => pasteNode(renamed, channels, channelOf(fixture))).toThrow(
    'The destination already has a different Geometry named Body. Rename it before pasting.',
  );
  expect(() => pasteNode(fixture, nodeOf(fixture, 'Models').id, channelOf(fixture))).toThrow(
    'Choose a compatible destination for this object.',
  );
});
