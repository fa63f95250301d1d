/*
 * Feeds small GDTF texts through the parser and compares the findings as lines of text. The
 * helpers wrap a fragment in an otherwise faultless fixture, so that whatever is reported comes
 * from the fragment alone. Whole lists are compared, which also fixes the order of findings and
 * proves that nothing else is reported.
 */
import { expect, it } from 'vitest';
import { finish } from '../core/steps';
import { parseGdtfXml } from './description';
import { findGdtfFaults } from './findings';
import { createNewFixtureDocument } from './new-fixture';
import type { GdtfDocument } from './records';
import { findGdtfNode } from './tree';

const findingsOf = (document: GdtfDocument) => finish(findGdtfFaults(document));

/**
 * Gives lines such as “error Model Length: …”. A finding about a node as a whole has an empty
 * field, which leaves a blank before the colon, as in “warning Odd : …”.
 */
const find = (document: GdtfDocument) =>
  findingsOf(document).map(
    ({ nodeId, field, message, severity }) => `${severity} ${findGdtfNode(document, nodeId)?.tag} ${field}: ${message}`,
  );

/**
 * Has the three attributes that are required of a fixture type, the last in the form of a UUID.
 * Without them each case would list these faults too.
 */
const identity = 'Name="A" Manufacturer="M" FixtureTypeID="0123ABCD-0123-0123-0123-0123456789ab"';

const findIn = (inside: string, attributes = identity, version = '1.2') =>
  find(parseGdtfXml(`<GDTF DataVersion="${version}"><FixtureType ${attributes}>${inside}</FixtureType></GDTF>`));

/**
 * The attributes go to the channel, the functions into its only logical channel. None of the
 * wrapping elements has a name, so no duplicate names can arise from them.
 */
const channel = (attributes: string, functions = '') =>
  `<DMXModes><DMXMode><DMXChannels><DMXChannel ${attributes}><LogicalChannel>${functions}</LogicalChannel></DMXChannel></DMXChannels></DMXMode></DMXModes>`;

const offsets =
  'error DMXChannel Offset: Use one to four distinct offsets between 1 and 512, or None for a virtual channel.';
const dmxValue = 'needs a DMX value such as 128/1 or 32768/2s.';
const order = 'Functions in the same mode-master range must have increasing DMX start values.';
const circle = 'error GeometryReference Geometry: Geometry references form a cycle.';
const taken = (kind: string, name: string) =>
  `error ${kind} Name: The name “${name}” is already used in this collection.`;

it('has nothing to say about a new fixture', () => {
  expect(find(createNewFixtureDocument())).toEqual([]);
  // Without a fixture type the checker stops at once: the missing version and names are not
  // reported as well. This finding has no field, so it is compared as an object.
  const { root, ...rest } = createNewFixtureDocument();
  const empty = { ...rest, root: { ...root, attrs: {}, children: [] } };
  expect(findingsOf(empty)).toEqual([
    { nodeId: root.id, message: 'The document needs one fixture type.', severity: 'error' },
  ]);
});

// Findings come in the order of the elements, and for one element in the order of the checks. Both
// holders of a shared name are reported. Among the numbers “ 1e3 ” passes with its blanks, while
// “0x10” fails although JavaScript could read it as 16. In the case of disorder the starts are
// 0/1, 128/1 and 100/1: the third falls below the second, which gives one finding on the logical
// channel.
it.each<[what: string, inside: string, findings: string[]]>([
  [
    'unknown parts',
    '<Geometries><DMXMode/></Geometries><Odd><X/></Odd>',
    [
      'warning DMXMode : Additional DMXMode data is preserved under Geometries.',
      'warning Odd : Additional Odd data is preserved under FixtureType.',
    ],
  ],
  [
    'geometries of one name',
    '<Geometries><Axis Name="A"><Beam Name="B"/></Axis><Beam Name="B"/></Geometries>',
    [taken('Beam', 'B'), taken('Beam', 'B')],
  ],
  [
    'other parts of one name',
    '<Models><Model Name="A"/><Model Name="A"/></Models><Wheels><Wheel Name="A"><Slot Name="A"/><Slot Name="A"/></Wheel></Wheels>',
    [taken('Model', 'A'), taken('Model', 'A')],
  ],
  [
    'numbers',
    '<Models><Model Length="1,5" Width=" 1e3 " Height="0x10"/></Models><PhysicalDescriptions><Connectors><Connector DMXBreak="-1" Gender="-1" Length="Infinity"/></Connectors></PhysicalDescriptions>',
    [
      'error Model Length: Length needs a valid number.',
      'error Model Height: Height needs a valid number.',
      'error Connector DMXBreak: DMXBreak needs a valid integer.',
      'error Connector Length: Length needs a valid number.',
    ],
  ],
  [
    'matrices',
    `<Geometries><Beam Position="{1,0,0,0}{0,1,0,0}{0,0,1,0}{0,0,0,1e0}"/><Axis Position="1"/></Geometries><Wheels><Wheel><Slot><Facet Rotation="{1,0,0}{0,1,0}{0,0}"/></Slot></Wheel></Wheels>`,
    ['error Axis Position: Position needs a 4 × 4 matrix.', 'error Facet Rotation: Rotation needs a 3 × 3 matrix.'],
  ],
  [
    'DMX values',
    channel('Highlight="None" DMXBreak="Overwrite"', '<ChannelFunction Default="256/1" ModeFrom="32768/2s"/>'),
    [`error ChannelFunction Default: Default ${dmxValue}`],
  ],
  [
    'links',
    '<Geometries><Beam Name="B" Model="None"/><GeometryReference Geometry="B"/></Geometries>',
    ['warning Beam Model: Model points to missing “None”.'],
  ],
  [
    'functions out of order',
    channel('', '<ChannelFunction/><ChannelFunction DMXFrom="128/1"/><ChannelFunction DMXFrom="100/1" RealFade="-1"/>'),
    [`error LogicalChannel : ${order}`, 'error ChannelFunction RealFade: Real fade cannot be negative.'],
  ],
  [
    'functions under different masters',
    channel('', '<ChannelFunction DMXFrom="9/1"/><ChannelFunction ModeFrom="1/1"/>'),
    [],
  ],
  [
    'macros',
    '<DMXModes><DMXMode><FTMacros><FTMacro><MacroDMX><MacroDMXStep Duration="-1"/></MacroDMX></FTMacro></FTMacros></DMXMode></DMXModes>',
    ['error MacroDMXStep Duration: A macro step duration cannot be negative.'],
  ],
  [
    'circles',
    '<Geometries><Axis Name="A"><GeometryReference Geometry="A"/></Axis><Axis Name="B"><GeometryReference Geometry="C"/><GeometryReference Geometry="C"/></Axis><Beam Name="C"/><GeometryReference Geometry="A"/></Geometries>',
    [circle, circle],
  ],
])('finds %s', (_, inside, findings) => {
  expect(findIn(inside)).toEqual(findings);
});

// An empty offset counts as none given and passes like “None”.
it.each(['1,2,3,4', 'None', ''])('takes the offset "%s"', (offset) => {
  expect(findIn(channel(`Offset="${offset}"`))).toEqual([]);
});

// Each breaks one rule: too many, below 1, above 512, repeated, not whole, and an empty part
// between commas.
it.each(['1,2,3,4,5', '0', '513', '1,1', '1.5', '1,,2'])('refuses the offset "%s"', (offset) => {
  expect(findIn(channel(`Offset="${offset}"`))).toEqual([offsets]);
});

// A name of blanks counts as missing. The ID “1” is present, so it fails only by its form.
it('asks for what every fixture needs', () => {
  expect(findIn('', 'Name=" " Manufacturer="M" FixtureTypeID="1"', '1.1')).toEqual([
    "warning GDTF DataVersion: GDTF 1.1 is preserved. This editor's field catalogue targets 1.2.",
    'error FixtureType Name: Name is required.',
    'error FixtureType FixtureTypeID: FixtureTypeID needs a UUID.',
  ]);
});

it('follows references of any length', () => {
  // Far more nodes than are handled between two pauses, and a chain that a recursive search would
  // have to follow thousands of calls deep. The remainder sends the last reference back to the
  // start: (5999 + 1) % 6000 is 0.
  const count = 6000;
  const parts = Array.from(
    { length: count },
    (_, index) => `<Axis Name="${index}"><GeometryReference Geometry="${(index + 1) % count}"/></Axis>`,
  );
  const messages = (inside: string) => {
    const text = `<GDTF DataVersion="1.2"><FixtureType ${identity}><Geometries>${inside}</Geometries></FixtureType></GDTF>`;
    return findingsOf(parseGdtfXml(text)).map(({ message }) => message);
  };
  expect(messages(parts.join(''))).toEqual(parts.map(() => 'Geometry references form a cycle.'));
  // The last axis gives way to a beam of the same name, “5999”. The chain now ends there, and with
  // it all the axes before it, so no reference may be reported.
  expect(messages(`${parts.slice(0, -1).join('')}<Beam Name="${count - 1}"/>`)).toEqual([]);
});
