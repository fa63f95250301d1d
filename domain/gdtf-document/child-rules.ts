import { fixtureTypeSections } from '../gdtf/vocabulary';

// What may stand inside what. Files may hold anything else as well: it is kept, and only told.

/** The parts of a fixture's body. */
export const geometryKinds: readonly string[] = [
  'Geometry',
  'Axis',
  'FilterBeam',
  'FilterColor',
  'FilterGobo',
  'FilterShaper',
  'Beam',
  'MediaServerLayer',
  'MediaServerCamera',
  'MediaServerMaster',
  'Display',
  'GeometryReference',
  'Laser',
  'WiringObject',
  'Inventory',
  'Structure',
  'Support',
  'Magnet',
];

const geometries = new Set(geometryKinds);

export const isGeometryKind = (kind: string) => geometries.has(kind);

const extraChildren: Readonly<Record<string, readonly string[]>> = {
  GeometryReference: ['Break'],
  WiringObject: ['PinPatch'],
  Laser: ['Protocol'],
};

const children: [parent: string, ...kinds: string[]][] = [
  ['GDTF', 'FixtureType'],
  ['FixtureType', ...fixtureTypeSections],
  ['AttributeDefinitions', 'ActivationGroups', 'FeatureGroups', 'Attributes'],
  ['ActivationGroups', 'ActivationGroup'],
  ['FeatureGroups', 'FeatureGroup'],
  ['FeatureGroup', 'Feature'],
  ['Attributes', 'Attribute'],
  ['Attribute', 'SubPhysicalUnit'],
  ['Wheels', 'Wheel'],
  ['Wheel', 'Slot'],
  ['Slot', 'Facet', 'AnimationSystem'],
  [
    'PhysicalDescriptions',
    'Emitters',
    'Filters',
    'ColorSpace',
    'AdditionalColorSpaces',
    'Gamuts',
    'DMXProfiles',
    'CRIs',
    'Connectors',
    'Properties',
  ],
  ['ColorSpace'],
  ['Emitters', 'Emitter'],
  ['Emitter', 'Measurement'],
  ['Filters', 'Filter'],
  ['Filter', 'Measurement'],
  ['Measurement', 'MeasurementPoint'],
  ['AdditionalColorSpaces', 'ColorSpace'],
  ['Gamuts', 'Gamut'],
  ['DMXProfiles', 'DMXProfile'],
  ['DMXProfile', 'Point'],
  ['CRIs', 'CRIGroup'],
  ['CRIGroup', 'CRI'],
  ['Connectors', 'Connector'],
  ['Properties', 'OperatingTemperature', 'Weight', 'PowerConsumption', 'LegHeight'],
  ['Models', 'Model'],
  ['Geometries', ...geometryKinds],
  ['DMXModes', 'DMXMode'],
  ['DMXMode', 'DMXChannels', 'Relations', 'FTMacros'],
  ['DMXChannels', 'DMXChannel'],
  ['DMXChannel', 'LogicalChannel'],
  ['LogicalChannel', 'ChannelFunction'],
  ['ChannelFunction', 'ChannelSet', 'SubChannelSet'],
  ['Relations', 'Relation'],
  ['FTMacros', 'FTMacro'],
  ['FTMacro', 'MacroDMX'],
  ['MacroDMX', 'MacroDMXStep'],
  ['MacroDMXStep', 'MacroDMXValue'],
  ['Revisions', 'Revision'],
  ['Protocols', 'RDM', 'Art-Net', 'sACN', 'PosiStageNet', 'OpenSoundControl', 'CITP'],
  ['RDM', 'SoftwareVersionID'],
  ['SoftwareVersionID', 'DMXPersonality'],
  ['Art-Net', 'Map'],
  ['sACN', 'Map'],
  ['FTPresets', 'FTPreset'],
  ...geometryKinds.map((kind): [string, ...string[]] => [kind, ...geometryKinds, ...(extraChildren[kind] ?? [])]),
];

const rules = new Map(children.map(([parent, ...kinds]) => [parent, kinds]));

/** In the order in which they are offered; none for a kind without a rule. */
export const allowedChildren = (parent: string): readonly string[] => rules.get(parent) ?? [];

export const hasChildRule = (parent: string) => rules.has(parent);

export type EditorSection = 'Fixture' | 'Geometry' | 'Physical descriptions' | 'Wheels' | 'DMX' | 'Macros' | 'Summary';

/** The parts of the fixture type that each section of the editor shows. */
export const editorSections: Readonly<Record<EditorSection, readonly string[]>> = {
  Fixture: ['FixtureType', 'AttributeDefinitions', 'Protocols'],
  Geometry: ['Geometries', 'Models'],
  'Physical descriptions': ['PhysicalDescriptions'],
  Wheels: ['Wheels'],
  DMX: ['DMXModes'],
  Macros: ['DMXModes'],
  Summary: ['Revisions', 'FTPresets'],
};
