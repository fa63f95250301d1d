/*
 * These tests take a fixture through the round trip between the editor's document and the
 * library's fixture types, one for each DMX mode. A document becomes personalities, the test
 * changes them as a library would, and the changed ones go back in, either to open a document or
 * as the entries to be replaced. What is checked is which side wins: ids, colours and edits of the
 * library have to survive, while changes in the document have to arrive. Two documents are built
 * once and shared between tests, so a test goes on with the document that an edit returns and
 * leaves the shared one as it is.
 */
import { expect, it } from 'vitest';
import type { Attribute, Personality } from '../records/fixture-types';
import { parseGdtfXml } from './description';
import { deleteNode, setNodeAttribute } from './editing';
import {
  gdtfDocumentFromPersonalities,
  personalitiesFromGdtfDocument,
  previewPersonalityFromDocument,
} from './fixture-types';
import { fixtureMacrosFromDocument } from './macros';
import { createNewFixtureDocument } from './new-fixture';
import { pasteNode } from './pasting';
import type { GdtfDocument } from './records';
import { nodeOf } from './testing';
import { childrenOf } from './tree';

/**
 * Starts with a single mode, Standard, that has one attribute; the expected names and counts below
 * rest on that.
 */
const fixture = createNewFixtureDocument();

/**
 * Pastes the fixture's own mode beside itself. The copy gets an id of its own and the name
 * Standard 2, so the two can be told apart by either.
 */
const twoModes = () => {
  const mode = nodeOf(fixture, 'DMXMode').id;
  return pasteNode(fixture, nodeOf(fixture, 'DMXModes').id, { document: fixture, selectedId: mode }).document;
};

/**
 * In document order, so index 0 is the original mode and index 1 the pasted one.
 */
const modeIds = (document: GdtfDocument) => childrenOf(nodeOf(document, 'DMXModes')).map(({ id }) => id);

it('takes a fixture to the library and back, and knows its modes again', async () => {
  const document = twoModes();
  const types = await personalitiesFromGdtfDocument(document);
  // Each type carries the id of the mode node that it was made from. That id is what finds the
  // mode again after a new name.
  expect(types.map(({ mode, metadata }) => [mode, metadata?.gdtfEditorModeId])).toEqual([
    ['Standard', modeIds(document)[0]],
    ['Standard 2', modeIds(document)[1]],
  ]);
  // The archive is written once for the whole fixture, so both types hold the same data URL and
  // either of them can open all modes.
  expect(types[0]?.metadata?.gdtfArchiveDataUrl).toMatch(/^data:application\/zip;base64,/);
  expect(types[1]?.metadata?.gdtfArchiveDataUrl).toBe(types[0]?.metadata?.gdtfArchiveDataUrl);

  // Stands in for the library, which gives its own ids and colours and here a new model name as
  // well.
  const inLibrary = types.map(
    (type, index): Personality => ({ ...type, id: `own-${index}`, colour: '#123456', model: 'Spot 2' }),
  );
  // The ids match because opening puts the stored mode ids back on the modes, paired by name. Name
  // follows the changed model, while ShortName keeps its own value, as the model only steps in
  // where the short name is empty.
  const opened = await gdtfDocumentFromPersonalities(inLibrary);
  expect(modeIds(opened)).toEqual(modeIds(document));
  expect(nodeOf(opened, 'FixtureType').attrs).toMatchObject({ Name: 'Spot 2', ShortName: 'New Fixture' });
  // No library entry is called Extended, so only the mode id can lead back to own-1.
  const renamed = setNodeAttribute(opened, modeIds(opened)[1] ?? '', 'Name', 'Extended');
  const again = await personalitiesFromGdtfDocument(renamed, inLibrary);
  // Id and colour come from the library, the mode name from the document.
  expect(again.map(({ id, colour, mode }) => [id, colour, mode])).toEqual([
    ['own-0', '#123456', 'Standard'],
    ['own-1', '#123456', 'Extended'],
  ]);
});

// Both sides change here after the first reading. The merge compares three states: the library's
// entry, the mode as its kept archive still describes it, and the mode as the document has it now.
it('leaves to a fixture what was changed in the library', async () => {
  // Makes a channel of one byte whose default is 0. The markup has no white space between its
  // tags, which lets the test take a first child by index further down.
  const channel = (attribute: string, offset: number) =>
    `<DMXChannel Offset="${offset}" Geometry="Body"><LogicalChannel Attribute="${attribute}"><ChannelFunction Name="${attribute}" Attribute="${attribute}" Default="0/1"/></LogicalChannel></DMXChannel>`;
  // The offsets follow the order of the list: Pan 1, Tilt 2, Zoom 3, Focus1 4.
  const document = parseGdtfXml(
    `<GDTF DataVersion="1.2"><FixtureType Name="Head" Manufacturer="M"><Geometries><Geometry Name="Body"/></Geometries><DMXModes><DMXMode Name="One" Geometry="Body"><DMXChannels>${['Pan', 'Tilt', 'Zoom', 'Focus1'].map((name, place) => channel(name, place + 1)).join('')}</DMXChannels></DMXMode></DMXModes></FixtureType></GDTF>`,
  );
  const [type] = (await personalitiesFromGdtfDocument(document)) as [Personality];
  // Focus1 is the fourth attribute and isn't picked up, so the edited type lacks it, as if it had
  // been deleted in the library.
  const [pan, tilt, zoom] = type.attributes as [Attribute, Attribute, Attribute];
  // Spreading the old metadata matters: it keeps the archive and the mode id, without which there
  // would be nothing to compare with and only the name to match by.
  const edited: Personality = {
    ...type,
    attributes: [
      { ...pan, homeValue: 50, defaultValue: 20 },
      { ...tilt, channel: 7 },
      { ...zoom, key: 'iris', name: 'Iris' },
    ],
    metadata: { ...type.metadata, physicalWeightKg: 12, gdtfEditorDocument: false },
  };
  const channels = childrenOf(nodeOf(document, 'DMXChannels')).map(({ id }) => id);
  // Only the document moves Pan, from 1 to 5, so the library's unchanged 1 must not win.
  const moved = setNodeAttribute(document, channels[0] ?? '', 'Offset', '5');
  // Goes down from the first DMXChannel through its LogicalChannel to the ChannelFunction, the
  // node that holds Default.
  const defaults = childrenOf(childrenOf(nodeOf(moved, 'DMXChannels'))[0])[0]?.children[0]?.id ?? '';
  // Now both sides have changed the default of Pan: 20 in the library, 255/1 in the document,
  // which is the full byte and so 100 percent.
  const described = setNodeAttribute(moved, defaults, 'Default', '255/1');
  // The mode gets a new name too, so the entry has to be found by its id.
  const [applied] = await personalitiesFromGdtfDocument(
    setNodeAttribute(described, nodeOf(described, 'DMXMode').id, 'Name', 'Basic'),
    [edited],
  );
  // The footprint is 7 because the library moved Tilt there. The document alone would reach only
  // channel 5, with Pan.
  expect(applied).toMatchObject({ id: type.id, mode: 'Basic', footprint: 7, metadata: { physicalWeightKg: 12 } });
  // The file that is exported next has to say it as well.
  expect(applied?.metadata?.gdtfEditorDocument).toBe(false);
  // Pan takes channel 5 and default 100 from the document but keeps the library's home value of
  // 50. Tilt keeps its channel 7 and Zoom its new key. Focus1 stays deleted, although the document
  // still has it.
  expect(
    applied?.attributes.map(({ key, channel, defaultValue, homeValue }) => [key, channel, defaultValue, homeValue]),
  ).toEqual([
    [pan.key, 5, 100, 50],
    [tilt.key, 7, 0, 0],
    ['iris', 3, 0, 0],
  ]);
});

it('opens what has no file, and puts it in its place by the name of its mode', async () => {
  const [type] = (await personalitiesFromGdtfDocument(fixture)) as [Personality];
  // Empty metadata takes away both the archive and the mode id, so opening has to write an archive
  // from the type itself.
  const plain = { ...type, id: 'own', metadata: {} };
  const document = await gdtfDocumentFromPersonalities([plain]);
  expect(nodeOf(document, 'FixtureType').attrs.Name).toBe('New Fixture');
  // With no stored id, the entry is filed under its mode name, and that name finds it. There is no
  // earlier file to compare with either, so the fresh type is used and only takes over the id and
  // colour.
  expect((await personalitiesFromGdtfDocument(document, [plain])).map(({ id }) => id)).toEqual(['own']);
});

/**
 * Dimmer sits on channel 5 of break 1, Pan on channels 1 and 2 of break 2. The macro writes to Pan
 * in three notations and once to a channel that doesn't exist; its second step has neither a
 * duration nor values.
 */
const withBreaks = parseGdtfXml(`<GDTF DataVersion="1.2"><FixtureType Name="A" Manufacturer="M">
  <Geometries><Geometry Name="Body"/></Geometries>
  <DMXModes><DMXMode Name="One" Geometry="Body"><DMXChannels>
    <DMXChannel DMXBreak="1" Offset="5" Geometry="Body"><LogicalChannel Attribute="Dimmer"><ChannelFunction Attribute="Dimmer"/></LogicalChannel></DMXChannel>
    <DMXChannel DMXBreak="2" Offset="1,2" Geometry="Body"><LogicalChannel Attribute="Pan"><ChannelFunction Attribute="Pan"/></LogicalChannel></DMXChannel>
  </DMXChannels><FTMacros><FTMacro Name="Reset"><MacroDMX><MacroDMXStep Duration="0.5">
    <MacroDMXValue DMXChannel="Body_Pan" Value="128/1"/><MacroDMXValue DMXChannel="Body_Pan" Value="128/1s"/>
    <MacroDMXValue DMXChannel="Body_Pan" Value="x"/><MacroDMXValue DMXChannel="Gone" Value="7/1"/>
  </MacroDMXStep><MacroDMXStep/></MacroDMX></FTMacro></FTMacros></DMXMode></DMXModes></FixtureType></GDTF>`);

it('counts the channels of each break, and reads the macros', async () => {
  const [type] = await personalitiesFromGdtfDocument(withBreaks);
  // A footprint is the last channel used, not the number of channels: break 1 counts 5 for its
  // lone Dimmer.
  expect({ ...type?.metadata?.gdtfBreakFootprints }).toEqual({ 1: 5, 2: 2 });
  const pan = { offsets: [1, 2], break: 2, bytes: 2 };
  // Pan has two bytes, so 128/1 is repeated into both: 128 × 257 = 32896. With the s it is only
  // shifted: 128 × 256 = 32768. An unreadable value becomes 0. The unknown channel keeps its 7 but
  // has no offsets, and a step without a duration lasts 1 second.
  const macros = [
    {
      id: nodeOf(withBreaks, 'FTMacro').id,
      name: 'Reset',
      steps: [
        {
          duration: 0.5,
          values: [
            { ...pan, value: 32896 },
            { ...pan, value: 32768 },
            { ...pan, value: 0 },
            { offsets: [], break: 1, value: 7, bytes: 1 },
          ],
        },
        { duration: 1, values: [] },
      ],
    },
  ];
  expect(type?.metadata?.fixtureMacros).toEqual(macros);
  const mode = nodeOf(withBreaks, 'DMXMode').id;
  expect(fixtureMacrosFromDocument(withBreaks, mode)).toEqual(macros);
  // Three places for one channel name, two of them the same.
  const places = [1, 1, 3].map((dmxBreak) => ({ sourceChannel: 'Gone', dmxBreak, offsets: [4] }));
  const [macro] = fixtureMacrosFromDocument(withBreaks, mode, places);
  // The first three values belong to Pan. The one for Gone now becomes a value for each different
  // place, so break 1 appears once.
  expect(macro?.steps[0]?.values.slice(3).map((value) => value.break)).toEqual([1, 3]);
  expect(fixtureMacrosFromDocument(withBreaks, 'gone')).toEqual([]);
});

it('shows one mode, also of a fixture that has none', async () => {
  const document = twoModes();
  // Cuts a preview down to its id, its mode and the number of its attributes.
  const preview = async (from: GdtfDocument, modeId?: string) =>
    (await previewPersonalityFromDocument(from, modeId)).map(({ id, mode, attributes }) => [
      id,
      mode,
      attributes.length,
    ]);
  expect(await preview(document, modeIds(document)[1])).toEqual([['gdtf-editor-preview', 'Standard 2', 1]]);
  // An id that no mode has falls back to the first mode.
  expect(await preview(document, 'gone')).toEqual([['gdtf-editor-preview', 'Standard', 1]]);
  // Without DMXModes the preview adds that node itself, with an empty mode called Preview, hence
  // no attributes.
  const bare = deleteNode(fixture, nodeOf(fixture, 'DMXModes').id);
  expect(await preview(bare)).toEqual([['gdtf-editor-preview', 'Preview', 0]]);
});
