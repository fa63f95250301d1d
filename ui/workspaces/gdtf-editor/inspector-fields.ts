/*
 * Decides which fields the inspector shows for a node, in which groups, and converts between
 * stored text and shown text. The catalogue and the node's own attributes give the fields, and a
 * table by tag sorts them into groups. Reading goes through shownValue and writing through
 * editField, which undo each other's conversion of the beam radius, so a change to one needs the
 * same change to the other. Edits return a document and the callers must go on with that one. For
 * several nodes, sharedFields finds what they have in common and editFields writes one text to
 * each of them.
 */
import { standardGdtfAttributeNames } from '../../../domain/gdtf/vocabulary';
import { ensureAttributeDefinition } from '../../../domain/gdtf-document/attribute-definitions';
import { type EditorSection, isGeometryKind } from '../../../domain/gdtf-document/child-rules';
import { setNodeAttribute } from '../../../domain/gdtf-document/editing';
import { gdtfFieldCatalogue } from '../../../domain/gdtf-document/fields';
import { linkTargets } from '../../../domain/gdtf-document/links';
import type { GdtfDocument, GdtfField, GdtfFieldType, GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, findGdtfNode, ownText } from '../../../domain/gdtf-document/tree';
import { derivedChannelFunctionEnd } from './channel-range';
import { channelOf } from './navigation';

// Which fields a node has, and how what is stored becomes what people read.

export interface FieldGroup {
  title: string;
  fields: readonly GdtfField[];
  /** The pictures of the fixture stand here instead of fields. */
  hasImages?: boolean;
}

/**
 * By tag, the groups in the order they appear, each with its title and the names of its fields.
 * The order of the names within a group has no effect, because inspectorFieldGroups filters the
 * node's field list and keeps the order of that.
 */
const groupTables: ReadonlyMap<string, readonly [title: string, ...names: string[]][]> = new Map([
  [
    'FixtureType',
    [
      ['Identity', 'Name', 'ShortName', 'LongName', 'Manufacturer', 'FixtureTypeID'],
      ['Description', 'Description'],
      ['Image'],
      ['Compatibility', 'RefFT', 'CanHaveChildren'],
    ],
  ],
  [
    'DMXChannel',
    [
      ['Address and geometry', 'Offset', 'DMXBreak', 'Geometry'],
      ['Startup behavior', 'InitialFunction', 'Highlight'],
    ],
  ],
  [
    'ChannelFunction',
    [
      ['DMX value range', 'DMXFrom', 'DMXTo', 'Default'],
      ['Physical range', 'PhysicalFrom', 'PhysicalTo'],
      [
        'Function behavior',
        'Attribute',
        'Name',
        'Wheel',
        'Emitter',
        'Filter',
        'DMXProfile',
        'RealFade',
        'BeamAngle',
        'BeamAngleIn',
      ],
    ],
  ],
  [
    'ChannelSet',
    [
      ['DMX range', 'DMXFrom'],
      ['Physical range', 'PhysicalFrom', 'PhysicalTo'],
      ['Wheel slot', 'WheelSlotIndex'],
    ],
  ],
  ['OperatingTemperature', [['Operating range', 'Low', 'High']]],
  ['Weight', [['Fixture weight', 'Value']]],
  ['LegHeight', [['Installation height', 'Value']]],
  ['PowerConsumption', [['Electrical load', 'Value']]],
]);

/** Edited together with the pictures. */
const imageFields = new Set(['Thumbnail', 'ThumbnailOffsetX', 'ThumbnailOffsetY']);

/** These have a card for the whole fixture in their section. */
const propertyKinds = new Set(['OperatingTemperature', 'Weight', 'LegHeight']);

/** What the format knows of the kind, then whatever else the node carries. */
export function nodeFields({ tag, attrs }: GdtfNode): GdtfField[] {
  // A kind that the catalogue doesn't know has only the attributes it carries as fields.
  const known = gdtfFieldCatalogue.get(tag) ?? [];
  const names = new Set(known.map(({ name }) => name));
  const others = Object.keys(attrs).filter((name) => !names.has(name));
  // Unknown attributes become plain text fields with an empty description, so they can still be
  // seen and edited.
  return [...known, ...others.map((name): GdtfField => ({ name, type: 'String', description: '' }))];
}

/**
 * Sorts the fields into the groups of the table and collects what no group names under "Other
 * fields". A field is left out only where something else edits it: the position of a geometry, the
 * pictures of a fixture type, and the kinds that have a card.
 */
export function inspectorFieldGroups(node: GdtfNode, section: EditorSection): FieldGroup[] {
  if (section === 'Physical descriptions' && propertyKinds.has(node.tag)) return [];
  // The position has an editor of its own.
  const fields = nodeFields(node).filter(({ name }) => name !== 'Position' || !isGeometryKind(node.tag));
  const table = groupTables.get(node.tag);
  // Without a table there is a single group, or none at all when the node has no fields.
  if (!table) return fields.length > 0 ? [{ title: 'Object fields', fields }] : [];
  const grouped = new Set<string>(table.flatMap(([, ...names]) => names));
  const groups = table.map(([title, ...names]) => ({
    title,
    fields: fields.filter(({ name }) => names.includes(name)),
    ...(title === 'Image' && { hasImages: true }),
  }));
  // The picture fields are held back for FixtureType alone; on another kind a field called
  // Thumbnail is listed like the rest.
  const others = fields.filter(
    ({ name }) => !grouped.has(name) && !(node.tag === 'FixtureType' && imageFields.has(name)),
  );
  // Empty groups go, but the image group has no field names and would go too, so it is kept by the
  // presence of hasImages. The spread above adds that key to no other group.
  return [...groups, { title: 'Other fields', fields: others }].filter(
    (group) => group.fields.length > 0 || 'hasImages' in group,
  );
}

const beamUnits: Readonly<Record<string, string>> = {
  PowerConsumption: 'W',
  LuminousFlux: 'lm',
  ColorTemperature: 'K',
  BeamAngle: '°',
  FieldAngle: '°',
  BeamRadius: 'mm',
};

/**
 * The one field whose shown number differs from the stored one. Value, label, unit and help all
 * ask here, so that they agree.
 */
const isDiameter = (kind: string, name: string) => kind === 'Beam' && name === 'BeamRadius';

/**
 * Twelve significant digits cut off the tail of binary fractions: 0.30000000000000004 becomes 0.3.
 */
const rounded = (value: number) => String(Number(value.toPrecision(12)));

/**
 * Blank text is caught first, because Number('') is 0 and an empty field would then read as a
 * zero.
 */
const readFinite = (text: string) => {
  const value = text.trim() === '' ? Number.NaN : Number(text);
  return Number.isFinite(value) ? value : undefined;
};

/** People measure the diameter of a beam in millimetres; the format wants the radius in metres. */
export function shownValue(node: GdtfNode, name: string): string | undefined {
  const value = ownText(node, name);
  // A radius of 0.0125 is shown as 25. A radius that is no number is shown as it is stored.
  const radius = isDiameter(node.tag, name) ? readFinite(value ?? '') : undefined;
  return radius === undefined ? value : rounded(radius * 2000);
}

/**
 * The way back: 30 typed becomes 0.015. Text that is no number, and undefined for a cleared field,
 * pass through unchanged.
 */
function storedValue(kind: string, name: string, text: string | undefined): string | undefined {
  const diameter = isDiameter(kind, name) ? readFinite(text ?? '') : undefined;
  return diameter === undefined ? text : rounded(diameter / 2000);
}

/** Where a function ends is to be seen also when it isn't stored. */
export function impliedValue(document: GdtfDocument, node: GdtfNode, name: string): string | undefined {
  if (node.tag !== 'ChannelFunction' || name !== 'DMXTo') return undefined;
  // The channel's Offset lists one entry per byte, so "1,2" means two bytes. A channel without an
  // offset counts as one byte.
  const bytes = (attributeOf(channelOf(document, node.id), 'Offset') || '1').split(',').length;
  return `${derivedChannelFunctionEnd(document, node) ?? 255}/${bytes}`;
}

export const fieldLabel = (kind: string, name: string) => (isDiameter(kind, name) ? 'Beam Diameter' : undefined);

export const fieldUnit = (kind: string, name: string) => (kind === 'Beam' ? beamUnits[name] : undefined);

const typeHelp: Partial<Record<GdtfFieldType, string>> = {
  DMXValue: 'Enter the DMX value and choose its bit resolution. GDTF byte notation is retained in the exported file.',
  Matrix: 'GDTF position matrix. X points right, Y depth, Z up; translations are in metres.',
  Node: 'Choose the linked GDTF object. The list shows valid objects of the required type.',
};

/**
 * The diameter has its own text before the description is asked, since the field shows a converted
 * number. An empty description falls through to the help for the type, and a type without any
 * gives undefined.
 */
export function fieldHelp(kind: string, { name, type, description }: GdtfField): string | undefined {
  if (isDiameter(kind, name)) return 'Diameter of the beam where it leaves the fixture, in millimetres.';
  return description || typeHelp[type];
}

/** What can be chosen or is worth proposing. */
export function fieldOptions(document: GdtfDocument, node: GdtfNode, { name, options = [] }: GdtfField): string[] {
  const names = name === 'Attribute' ? standardGdtfAttributeNames(attributeOf(node, name)) : [];
  const targets = linkTargets(document, node, name).map(({ value }) => value);
  // The Set drops repeated values and keeps the first place of each, so the field's own options
  // come first, then attribute names, then link targets.
  return [...new Set([...options, ...names, ...targets])].filter(Boolean);
}

/** Sets what was typed into a field; an attribute that the fixture doesn't define yet is defined. */
export function editField(
  document: GdtfDocument,
  { id, tag }: Pick<GdtfNode, 'id' | 'tag'>,
  name: string,
  text: string | undefined,
): GdtfDocument {
  // The caller passes the text as shown; the conversion to the stored form happens here and must
  // not be done before.
  const value = storedValue(tag, name, text);
  const edited = setNodeAttribute(document, id, name, value);
  // Only these two kinds use an attribute by name. Clearing the field defines nothing. The
  // definition is added to the edited document, so the result holds both changes.
  const isUsed = name === 'Attribute' && (tag === 'LogicalChannel' || tag === 'ChannelFunction');
  return isUsed && value ? ensureAttributeDefinition(edited, value) : edited;
}

/**
 * One field of a selection of nodes. When mixed is set, value is undefined; when both are missing,
 * none of the nodes has the value.
 */
interface SharedField {
  field: GdtfField;
  /** What all have in common. */
  value: string | undefined;
  /** What they have instead. */
  mixed?: string;
}

/** The fields that all of the nodes have. */
export function sharedFields(nodes: readonly GdtfNode[]): SharedField[] {
  const [first, ...others] = nodes;
  if (!first) return [];
  // The type has to match as well as the name, since one editor will write the same text to all of
  // the nodes. A single node shares all its fields with itself.
  const known = others.map((node) => new Map(nodeFields(node).map(({ name, type }) => [name, type])));
  return nodeFields(first)
    .filter(({ name, type }) => known.every((fields) => fields.get(name) === type))
    .map((field) => {
      // Values are compared as shown, so the radii 0.0125 and 0.01250 both read 25 and count as
      // equal.
      const values = nodes.map((node) => shownValue(node, field.name));
      if (new Set(values).size === 1) return { field, value: values[0] };
      const numbers = values.map((value) => readFinite(value ?? ''));
      const isRange = numbers.every((number) => number !== undefined);
      // Numbers give their range, as in "25 – 200" for two beams. One missing or unreadable value
      // is enough to fall back to the general words.
      const mixed = isRange ? `${Math.min(...numbers)} – ${Math.max(...numbers)}` : 'Multiple values';
      return { field, value: undefined, mixed };
    });
}

export function editFields(
  document: GdtfDocument,
  ids: readonly string[],
  name: string,
  text: string | undefined,
): GdtfDocument {
  // Each step edits the document that the step before returned, otherwise only the last edit would
  // remain. The node is looked up again in it, and an id that is no longer there is skipped.
  return ids.reduce((edited, id) => {
    const node = findGdtfNode(edited, id);
    return node ? editField(edited, node, name, text) : edited;
  }, document);
}
