/*
 * Checks the inspector's logic on small documents that are parsed from XML text, without drawing
 * any interface. The helpers at the top wrap a piece of XML in a whole fixture, and each test then
 * picks its nodes by tag and name. Covered are the blocks of a channel's range, the reading and
 * writing of values, the fields of one or several nodes, and the search in the tree. Edits return
 * a new document, so the tests look for their effect there.
 */
import { expect, it } from 'vitest';
import { parseGdtfXml } from '../../../domain/gdtf-document/description';
import { setNodeAttribute } from '../../../domain/gdtf-document/editing';
import type { GdtfDocument } from '../../../domain/gdtf-document/records';
import { nodeOf } from '../../../domain/gdtf-document/testing';
import { attributeOf } from '../../../domain/gdtf-document/tree';
import { channelBytes, channelRange } from './channel-range';
import { displayValue, scaledDmxValue, steppedValue, typedDmxValue } from './field-values';
import { editField, impliedValue, inspectorFieldGroups, sharedFields, shownValue } from './inspector-fields';
import { gdtfNodeSection, treeRows } from './navigation';

const describe = (fixture: string) =>
  parseGdtfXml(`<GDTF DataVersion="1.2"><FixtureType Name="Lamp">${fixture}</FixtureType></GDTF>`);

/**
 * A mode with one channel, whose offset decides how many bytes it has: "1" is one, "1,2" is two.
 * The macro beside it gives the section and search tests a second branch.
 */
const mode = (offset: string, functions: string) =>
  describe(
    `<DMXModes><DMXMode Name="M"><DMXChannels><DMXChannel Offset="${offset}"><LogicalChannel Attribute="Shutter1">${functions}</LogicalChannel></DMXChannel></DMXChannels><FTMacros><FTMacro Name="Reset"/></FTMacros></DMXMode></DMXModes>`,
  );

/**
 * The function is named after its start, so the expected texts below show which block belongs to
 * which function.
 */
const fn = (from: string, more = '', sets = '') =>
  `<ChannelFunction Name="${from}" DMXFrom="${from}" ${more}>${sets}</ChannelFunction>`;
const set = (from: string) => `<ChannelSet DMXFrom="${from}"/>`;

// Each row has a title, the offset, the functions and the expected blocks as name, start and end,
// with "gap" for a stretch that no node covers. In two bytes 128/1 starts at 32896, which is 128 ×
// 256 + 128, because the byte is repeated and not filled up with zeros. A start of 300 is held at
// 255, the top of one byte.
it.each([
  ['two functions', '1', fn('0/1') + fn('128/1'), ['0/1 0-127', '128/1 128-255']],
  ['one that begins late', '1', fn('10/1'), ['gap 0-9', '10/1 10-255']],
  [
    'two under different masters',
    '1',
    fn('0/1', 'ModeFrom="0/1"') + fn('0/1', 'ModeFrom="9/1"'),
    ['0/1 0-255', '0/1 0-255'],
  ],
  ['sets', '1', fn('0/1', '', set('0/1') + set('20/1') + set('40/1')), ['Set 1 0-19', 'Set 2 20-39', 'Set 3 40-255']],
  ['two bytes', '1,2', fn('0/1') + fn('128/1'), ['0/1 0-32895', '128/1 32896-65535']],
  ['a start beyond the channel', '1', fn('300/1'), ['gap 0-254', '300/1 255-255']],
  ['a function that ends early', '1', fn('0/1', 'DMXTo="9/1"'), ['0/1 0-9', 'gap 10-255']],
])('shows the range of a channel with %s', (_, offset, functions, expected) => {
  const document = mode(offset, functions);
  const bytes = channelBytes(nodeOf(document, 'DMXChannel'));
  const blocks = channelRange(nodeOf(document, 'LogicalChannel'), [], bytes);
  // A block without a node is a gap; this is the only mark that tells the two apart.
  expect(blocks.map((block) => `${'node' in block ? block.name : 'gap'} ${block.start}-${block.end}`)).toEqual(
    expected,
  );
});

it('says where a function ends that does not say so itself', () => {
  const document = mode('1,2', fn('0/2') + fn('1000/2'));
  // The first function ends one below the start of the next, 1000 - 1, and the last one at the top
  // of two bytes.
  const ends = ['0/2', '1000/2'].map((name) =>
    impliedValue(document, nodeOf(document, 'ChannelFunction', name), 'DMXTo'),
  );
  expect(ends).toEqual(['999/2', '65535/2']);
});

it('shows what is stored as people write it, and stores it as the format does', () => {
  // The DMX value loses everything from the slash on. The decimals lose their closing zeros, and
  // the point too when nothing is left behind it.
  expect([
    displayValue('32768/2s', 'DMXValue'),
    displayValue('0.500', 'Float'),
    displayValue('2.000', 'Float'),
  ]).toEqual(['32768', '0.5', '2']);
  // Zeros are cut only behind a decimal point; without that condition 100 would turn into 1.
  expect(displayValue('100', 'Float')).toBe('100');
  // The ending "s" of the stored value is carried over to the typed one. An empty field gives
  // undefined, so that no empty text is stored.
  expect([typedDmxValue('128', 1), typedDmxValue('256', 2, '0/2s'), typedDmxValue('', 1)]).toEqual([
    '128/1',
    '256/2s',
    undefined,
  ]);
  // Full stays full: the top of one byte becomes the top of two.
  expect([scaledDmxValue('255', 1, 2), scaledDmxValue('full', 1, 2)]).toEqual(['65535/2', undefined]);
  // The plain sum of 0.2 and 0.1 is 0.30000000000000004, so this checks the rounding. A blank must
  // not count as 0 and step to 0.1.
  expect([steppedValue('0.2', 0.1), steppedValue(' ', 0.1)]).toEqual(['0.3', undefined]);
});

it('measures beams across, also of several at once', () => {
  const document = describe(
    '<Geometries><Beam Name="A" BeamRadius="0.0125"/><Beam Name="B" BeamRadius="0.1"/></Geometries>',
  );
  // The cast to never lets both nodes be passed on without a check for undefined.
  const [one, other] = ['A', 'B'].map((name) => nodeOf(document, 'Beam', name)) as [never, never];
  // 0.0125 m of radius is 25 mm across, and 30 mm typed goes back to 0.015 m.
  expect(shownValue(one, 'BeamRadius')).toBe('25');
  expect(attributeOf(nodeOf(editField(document, one, 'BeamRadius', '30'), 'Beam', 'A'), 'BeamRadius')).toBe('0.015');
  expect(sharedFields([one, other]).find(({ field }) => field.name === 'BeamRadius')).toMatchObject({
    value: undefined,
    mixed: '25 – 200',
  });
});

it('defines an attribute with its first use, and loses no field that it does not know', () => {
  const document = mode('1', fn('0/1', 'Odd="1"'));
  const own = nodeOf(document, 'ChannelFunction');
  const groups = inspectorFieldGroups(own, 'DMX');
  expect(groups.map(({ title }) => title).slice(0, 3)).toEqual([
    'DMX value range',
    'Physical range',
    'Function behavior',
  ]);
  // An attribute that the format doesn't know has to turn up in the last group, or people could
  // not see that it is there.
  expect(groups.at(-1)?.fields.map(({ name }) => name)).toContain('Odd');
  const edited = editField(document, own, 'Attribute', 'Zoom');
  // The parsed text has no attribute definitions, so the node found here can only come from the
  // edit.
  expect(attributeOf(nodeOf(edited, 'Attribute', 'Zoom'), 'PhysicalUnit')).toBe('Angle');
});

it('finds the section of a node, and every branch that says a word', () => {
  const document = mode('1', fn('0/1'));
  expect(gdtfNodeSection(document, nodeOf(document, 'ChannelFunction').id)).toBe('DMX');
  expect(gdtfNodeSection(document, nodeOf(document, 'FTMacro').id)).toBe('Macros');
  // Nothing is expanded and nothing is selected, so the rows come from the search alone: the match
  // and the nodes above it, without the channel branch beside it.
  const rows = treeRows({ document, selectedId: '', isAllExpanded: false, expanded: new Set(), search: 'reset' });
  expect(rows.map(({ node }) => node.tag)).toEqual([
    'GDTF',
    'FixtureType',
    'DMXModes',
    'DMXMode',
    'FTMacros',
    'FTMacro',
  ]);
});

it('looks for a text again in what was edited, also in a large branch', () => {
  // Two thousand sets make the branch large, and none of them contains the word searched for.
  const sets = Array.from({ length: 2000 }, (_, place) => `<ChannelSet Name="Slot ${place}"/>`).join('');
  const document = mode('1', fn('0/1', '', sets));
  const found = (from: GdtfDocument) =>
    treeRows({ document: from, selectedId: '', isAllExpanded: false, expanded: new Set(), search: 'stars' })
      .map(({ node, level }) => `${level} ${attributeOf(node, 'Name')}`)
      .slice(-1);
  expect(found(document)).toEqual([]);
  const named = setNodeAttribute(document, nodeOf(document, 'ChannelSet').id, 'Name', 'Stars');
  // Levels count from 0 at GDTF, which puts a ChannelSet at 8.
  expect(found(named)).toEqual(['8 Stars']);
  // The first document is searched once more after the edit: it must be unchanged, and must not
  // get the result of the edited one.
  expect(found(document)).toEqual([]);
});
