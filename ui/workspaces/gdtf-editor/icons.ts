/*
 * Picks the Lucide icon for an editor section or for a node of the document. A section is a direct
 * lookup in a record that must have an entry for each EditorSection. A node passes through
 * nodeIcon, which settles geometry kinds first, then tries the beginning of the node's label, then
 * its tag in the table, and ends with a text page. The tag map and the sorted word list are built
 * once, when the module loads, and are only read afterwards.
 */
import {
  Aperture,
  Box,
  Cable,
  Circle,
  CircleDashed,
  CircleDot,
  ClipboardCheck,
  Crop,
  Disc3,
  Droplet,
  Expand,
  Fan,
  FileText,
  Image,
  Layers,
  Lightbulb,
  ListTree,
  type LucideIcon,
  Move3d,
  MoveHorizontal,
  MoveVertical,
  Network,
  Palette,
  Plug,
  Scale,
  ScanBox,
  Settings,
  SlidersHorizontal,
  SlidersVertical,
  Snowflake,
  Sparkles,
  Timer,
  Waves,
} from 'lucide-react';
import { type EditorSection, isGeometryKind } from '../../../domain/gdtf-document/child-rules';
import { gdtfNodeLabel } from '../../../domain/gdtf-document/labels';
import type { GdtfNode } from '../../../domain/gdtf-document/records';

export const gdtfSectionIcons: Readonly<Record<EditorSection, LucideIcon>> = {
  Fixture: Box,
  Geometry: ScanBox,
  'Physical descriptions': Scale,
  Wheels: Fan,
  DMX: SlidersVertical,
  Macros: Sparkles,
  Summary: ClipboardCheck,
};

/**
 * Each row is one icon and then the tags that share it. A tag belongs in one row only: the rows
 * end up in a Map, where a later entry replaces an earlier one with the same key.
 */
const nodeIconTable: readonly (readonly [LucideIcon, ...string[]])[] = [
  [Box, 'GDTF', 'FixtureType', 'Model'],
  [Layers, 'Models', 'Structure', 'Support', 'MediaServerLayer', 'FeatureGroups', 'FeatureGroup'],
  [ScanBox, 'Geometries', 'Geometry'],
  [Move3d, 'Axis'],
  [Lightbulb, 'Beam', 'Emitters', 'Emitter'],
  [Plug, 'WiringObject'],
  [Cable, 'Connector', 'Connectors'],
  [ListTree, 'Inventory', 'DMXChannels', 'ChannelSet', 'SubChannelSet', 'AttributeDefinitions'],
  [Circle, 'Magnet', 'Slot', 'Feature'],
  [Network, 'GeometryReference', 'Relations', 'Relation'],
  [
    SlidersHorizontal,
    'FilterBeam',
    'MediaServerMaster',
    'LogicalChannel',
    'ChannelFunction',
    'Filters',
    'Filter',
    'Attribute',
  ],
  [Palette, 'FilterColor'],
  [Disc3, 'FilterGobo', 'Wheel'],
  [Aperture, 'FilterShaper', 'Facet'],
  [Image, 'Display', 'MediaServerCamera'],
  [Fan, 'Wheels'],
  [Sparkles, 'AnimationSystem', 'FTMacros', 'FTMacro'],
  [Scale, 'PhysicalDescriptions'],
  [FileText, 'Properties'],
  [SlidersVertical, 'Laser', 'DMXModes', 'DMXMode', 'DMXChannel', 'MacroDMX', 'MacroDMXStep', 'MacroDMXValue'],
];

const gdtfNodeIcons: ReadonlyMap<string, LucideIcon> = new Map(
  nodeIconTable.flatMap(([icon, ...kinds]) => kinds.map((kind) => [kind, icon] as const)),
);

/** Of attributes by how their names begin. */
const gdtfAttributeWordIcons: Readonly<Record<string, LucideIcon>> = {
  pan: MoveHorizontal,
  tilt: MoveVertical,
  speed: Timer,
  shutter: Aperture,
  shaperrot: Settings,
  control: Settings,
  dimmer: CircleDashed,
  gobo: CircleDashed,
  zoom: Expand,
  focus: Droplet,
  color: Palette,
  colour: Palette,
  animationwheel: Waves,
  prism: Waves,
  iris: CircleDot,
  frost: Snowflake,
  blade: Crop,
};

/**
 * Longer words are tried first, so a word that is the beginning of another one can be added to the
 * table without hiding the longer one.
 */
const longestFirst = Object.keys(gdtfAttributeWordIcons).sort((one, other) => other.length - one.length);

/**
 * Digits, spaces and signs are dropped before the comparison, so "Shaper Rot 1" becomes
 * "shaperrot" and gets the icon of that word. Only the beginning counts: "Fine Pan" becomes
 * "finepan" and finds nothing.
 */
function attributeWordIcon(label: string): LucideIcon | undefined {
  const text = label.toLowerCase().replace(/[^a-z]/g, '');
  const word = longestFirst.find((own) => text.startsWith(own));
  return word === undefined ? undefined : gdtfAttributeWordIcons[word];
}

/**
 * The labels of these kinds are searched for an attribute word even outside lists.
 */
const namedByAttribute = new Set(['DMXChannel', 'LogicalChannel', 'ChannelFunction', 'Attribute']);

/** In lists of what is inside a node every kind may show what its name speaks of. */
export function nodeIcon(node: GdtfNode, isInList = false): LucideIcon {
  // This comes first, so that neither the label nor the table can give a geometry another icon.
  if (isGeometryKind(node.tag)) return ScanBox;
  const word = isInList || namedByAttribute.has(node.tag) ? attributeWordIcon(gdtfNodeLabel(node)) : undefined;
  return word ?? gdtfNodeIcons.get(node.tag) ?? FileText;
}
