/*
 * Turns the modes of one fixture into a GDTF archive, either by changing the archive they were
 * imported from or by filling a blank description. One XML tree and one map of files pass through
 * the steps for identity, models, optics and modes, which edit them in place, and the result is
 * zipped at the end. Details of the whole fixture come from the first mode, while each mode writes
 * its own channels. If the editor's flag is set on all modes, the retained archive is returned as
 * it is.
 */
import { dataUrlToBytes } from '../core/bytes';
import { isFiniteNumber } from '../core/numbers';
import { hasText } from '../core/read';
import { childElements, descendantElements, parseXml, writeXml, type XmlDocument, type XmlElement } from '../core/xml';
import { readZipDirectory, readZipEntry, readZipEntryText, writeZipArchive } from '../core/zip';
import type { Personality } from '../records/fixture-types';
import { findDescription } from './archive';
import { findGeometries } from './body';
import { readFormerModes } from './former-modes';
import { geometryList } from './geometries';
import { inlineGeometryReferences, writeGeometryNode } from './geometry-writer';
import { writeMode } from './mode-writer';
import { writeEmitters, writeWheels } from './optics-writer';
import { fixtureTypeSections } from './vocabulary';
import { addElement, ensureChild, removeChildren, setAttributes } from './xml-editing';
import { firstDescendant, optionalAttribute, readText } from './xml-values';

/** By their names in the archive. */
type Files = Map<string, Uint8Array>;

/**
 * Goes through the same steps as an imported description, so a new type needs no separate path.
 */
const blankDescription = '<GDTF DataVersion="1.2"><FixtureType/></GDTF>';
const descriptionName = 'description.xml';

/**
 * Writes the modes of one fixture as a file for other programs. What was imported is changed where the fixture types
 * say so and keeps the rest; other types are written from nothing. The first mode speaks for the whole fixture.
 */
export async function writeGdtfArchive(personalities: readonly Personality[]): Promise<Uint8Array<ArrayBuffer>> {
  const [first] = personalities;
  if (!first) throw new Error('There are no fixture modes to export.');
  // Takes the first archive found in any of the modes, so a mode that lacks one can still come
  // first. Archives of later modes are ignored.
  const archiveUrl = personalities.map(({ metadata }) => metadata?.gdtfArchiveDataUrl).find(hasText);
  const archive = archiveUrl === undefined ? undefined : dataUrlToBytes(archiveUrl);
  // Whatever is edited elsewhere takes the flag away.
  if (archive && personalities.every(({ metadata }) => metadata?.gdtfEditorDocument)) return archive;

  const { text, files } = archive ? await openArchive(archive) : { text: blankDescription, files: new Map() };
  const { document, fixtureType } = parseDescription(text);
  // Later steps win where two files share a name, so a model's asset would replace a picture added
  // here.
  writeIdentity(fixtureType, first, files);
  writeModels(fixtureType, first, files);
  writeOptics(fixtureType, first, files);
  writeModes(fixtureType, personalities, archive !== undefined);
  // Only the root element is written out, so the declaration has to be put in front by hand.
  const description = `<?xml version="1.0" encoding="UTF-8"?>\n${writeXml(document.documentElement as XmlElement)}`;
  return writeZipArchive([
    { name: descriptionName, data: description },
    ...[...files].map(([name, data]) => ({ name, data })),
  ]);
}

/** More than any fixture file has. A small one could unpack to any amount. */
const mostCarried = 500_000_000;

async function openArchive(archive: Uint8Array): Promise<{ text: string; files: Files }> {
  const entries = readZipDirectory(archive, 'GDTF ZIP');
  const description = findDescription(entries);
  if (!description) throw new Error('The retained GDTF archive has no description.xml.');
  const files: Files = new Map();
  // The limit per file is 50 MB or what is left of the total, whichever is less: after 480 MB the
  // next file may have 20 MB.
  let left = mostCarried;
  for (const entry of entries) {
    // A second description would stand beside the new one.
    if (entry === description || entry.name.toLowerCase() === descriptionName) continue;
    const data = await readZipEntry(archive, entry, Math.min(left, 50_000_000));
    left -= data.length;
    addFile(files, entry.name, data);
  }
  return { text: await readZipEntryText(archive, description), files };
}

/** The last one of a name counts. */
function addFile(files: Files, name: string, data: Uint8Array): void {
  // Both kinds of slash count as the same path. Deleting first moves a replaced file to the end,
  // since a map would otherwise keep its old place.
  const path = name.replaceAll('\\', '/');
  files.delete(path);
  files.set(path, data);
}

function parseDescription(text: string): { document: XmlDocument; fixtureType: XmlElement } {
  let document: XmlDocument | undefined;
  try {
    document = parseXml(text);
  } catch {
    // Said below.
  }
  const root = document?.documentElement;
  // Accepts a fixture type as the root itself, or the first one found below another root.
  const fixtureType = root?.localName === 'FixtureType' ? root : root && firstDescendant(root, 'FixtureType');
  if (!document || !root || !fixtureType) throw new Error('The retained GDTF description.xml is invalid.');
  // A document can have one root only, so the new element takes the place of the old one before
  // that is hung below it. Keeping the namespace lets both belong to the same vocabulary.
  if (root === fixtureType) {
    const outer = document.createElementNS(root.namespaceURI, 'GDTF');
    document.replaceChild(outer, root);
    outer.appendChild(root);
  }
  document.documentElement?.setAttribute('DataVersion', '1.2');
  return { document, fixtureType };
}

/**
 * Finds a section or adds it before the first existing one that belongs after it: with Revisions
 * and DMXModes present, Geometries goes ahead of both. If nothing later exists, there is no
 * element to stand before and null is passed.
 */
function ensureSection(fixtureType: XmlElement, name: string): XmlElement {
  const children = childElements(fixtureType);
  const later = new Set(fixtureTypeSections.slice(fixtureTypeSections.indexOf(name) + 1));
  return (
    children.find(({ localName }) => localName === name) ??
    addElement(fixtureType, name, {}, children.find(({ localName }) => later.has(localName ?? '')) ?? null)
  );
}

function writeIdentity(fixtureType: XmlElement, type: Personality, files: Files): void {
  // An ID in the file wins over the record's, so other programs still recognise the fixture. With
  // neither, the ID is random and differs from one export to the next. Empty short and long names
  // fall back to the model.
  setAttributes(fixtureType, {
    Name: type.model,
    ShortName: type.shortName || type.model,
    LongName: type.longName || type.model,
    Manufacturer: type.manufacturer,
    Description: readText(fixtureType, 'Description'),
    FixtureTypeID: optionalAttribute(fixtureType, 'FixtureTypeID') ?? (type.sourceUuid || crypto.randomUUID()),
    CanHaveChildren: optionalAttribute(fixtureType, 'CanHaveChildren') ?? 'Yes',
    Thumbnail: addPicture(files, type.thumbnailUrl, type.thumbnailFileName),
    ThumbnailSVG: addPicture(files, type.symbolUrl, type.symbolFileName),
  });
  // Without a usable weight nothing is touched, so a weight already in the file stays.
  const weight = type.metadata?.physicalWeightKg;
  if (!isFiniteNumber(weight)) return;
  const properties = ensureChild(ensureSection(fixtureType, 'PhysicalDescriptions'), 'Properties');
  ensureChild(properties, 'Weight').setAttribute('Value', String(weight));
}

/** Gives the name by which the description refers to the picture. */
function addPicture(files: Files, url: string | undefined, fileName: string | undefined): string | undefined {
  if (!url || !fileName) return undefined;
  // An archive takes no name with two full stops in a row.
  const name = fileName.replace(/^.*[/\\]/s, '').replace(/\.{2,}/g, '.');
  // Only a data URL brings content. For other URLs the name is still returned, so the picture must
  // already be among the carried files.
  if (url.startsWith('data:')) addFile(files, name, dataUrlToBytes(url));
  // The reference goes without its extension: C:\front..png is stored as front.png and referred to
  // as front.
  return name.replace(/\.[^.]*$/, '');
}

function writeModels(fixtureType: XmlElement, { metadata }: Personality, files: Files): void {
  const models = metadata?.gdtfModels ?? [];
  if (models.length === 0) return;
  const list = ensureSection(fixtureType, 'Models');
  // Models already in the file keep their values. The set also catches repeats within the record,
  // so of several unnamed models only the first is written.
  const names = new Set(childElements(list, 'Model').map((model) => readText(model, 'Name')));
  for (const { name = 'Model', width, depth, height, primitiveType, file, assetDataUrl, assetFileName } of models) {
    if (!names.has(name)) {
      names.add(name);
      // The record's width is the format's Length, and its depth is the format's Width.
      addElement(list, 'Model', {
        Name: name,
        Length: width,
        Width: depth,
        Height: height,
        PrimitiveType: primitiveType || 'Undefined',
        File: file,
      });
    }
    // Runs for known models too, so a new asset replaces the carried file of the same name.
    if (assetDataUrl && assetFileName) addFile(files, assetFileName, dataUrlToBytes(assetDataUrl));
  }
}

function writeOptics(fixtureType: XmlElement, { metadata = {} }: Personality, files: Files): void {
  const { wheels = [], gdtfEmitters = [] } = metadata;
  // Wheels and emitters from the record are used only if the description has none at all; a single
  // existing one keeps the whole set.
  if (wheels.length > 0 && !firstDescendant(fixtureType, 'Wheel')) {
    writeWheels(ensureSection(fixtureType, 'Wheels'), wheels, (name, data) => addFile(files, name, data));
  }
  if (gdtfEmitters.length > 0 && !firstDescendant(fixtureType, 'Emitter')) {
    writeEmitters(ensureChild(ensureSection(fixtureType, 'PhysicalDescriptions'), 'Emitters'), gdtfEmitters);
  }
}

function writeModes(fixtureType: XmlElement, personalities: readonly Personality[], isPatched: boolean): void {
  const [first] = personalities;
  // Has to come before the old modes are removed and the geometry references replaced, as it reads
  // from the same tree.
  const formerModes = readFormerModes(fixtureType);
  const geometries = findGeometries(fixtureType) ?? ensureSection(fixtureType, 'Geometries');
  // The record's geometries serve only an empty section, so an imported tree isn't doubled.
  if (childElements(geometries).length === 0) {
    for (const geometry of geometryList(first?.metadata?.gdtfGeometries)) writeGeometryNode(geometries, geometry);
  }
  const newNames = inlineGeometryReferences(geometries);
  // Built after the references were replaced, so the copies are found under their new names. If a
  // name occurs twice, the later element counts.
  const parts = new Map([...descendantElements(geometries)].map((element) => [readText(element, 'Name'), element]));
  const definitions = ensureSection(fixtureType, 'AttributeDefinitions');
  ensureChild(definitions, 'Attributes');
  ensureChild(definitions, 'FeatureGroups');
  const modes = firstDescendant(fixtureType, 'DMXModes') ?? ensureSection(fixtureType, 'DMXModes');
  // Modes are also removed directly below the fixture type, or old ones outside DMXModes would
  // remain beside the new.
  removeChildren(fixtureType, 'DMXMode');
  removeChildren(modes, 'DMXMode');
  for (const personality of personalities) {
    // The modes share one set of definitions and geometries, so what one adds is there for the
    // next. Power is taken from the first mode in each round.
    writeMode(personality, {
      ...{ modes, definitions, geometries, parts, newNames, formerModes, isPatched },
      power: first?.metadata?.gdtfPower,
    });
  }
}
