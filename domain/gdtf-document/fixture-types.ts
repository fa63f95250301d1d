import { bytesToDataUrl, dataUrlToBytes } from '../core/bytes';
import { copyRecord } from '../core/maps';
import { keepEditorMark } from '../fixtures/editor-document';
import { readGdtfFile } from '../gdtf/archive';
import { writeGdtfArchive } from '../gdtf/archive-writer';
import { createPersonalitiesFromGdtf } from '../gdtf/fixture-types';
import type { Personality } from '../records/fixture-types';
import type { ParsedGdtfFixture } from '../records/gdtf';
import { readGdtfDocumentArchive, writeGdtfDocumentArchive } from './archive';
import { keepLibraryEdits } from './library-edits';
import { fixtureMacrosFromDocument } from './macros';
import type { GdtfDocument, GdtfNode } from './records';
import {
  appendNodes,
  attributeOf,
  changeNode,
  childrenOf,
  createGdtfNode,
  firstChild,
  fixtureTypeNode,
  ownText,
} from './tree';

// Between the library, which has a fixture type for each DMX mode, and the editor, which has the whole fixture.

/** Reads the written file as an import would. A page leaves it to a worker. */
type ReadFile = (name: string, archive: Uint8Array<ArrayBuffer>) => Promise<ParsedGdtfFixture>;

const readHere: ReadFile = (name, { buffer }) => readGdtfFile({ name, arrayBuffer: async () => buffer });

/** Often only the first mode has it. */
const keptArchive = (types: readonly Personality[]) =>
  types.map(({ metadata }) => metadata?.gdtfArchiveDataUrl).find((url) => typeof url === 'string');

/** Opens the fixture types of one fixture. Their own file tells most; the names are those of the library. */
export async function gdtfDocumentFromPersonalities(types: readonly Personality[]): Promise<GdtfDocument> {
  const archive = keptArchive(types);
  const [first] = types;
  if (archive === undefined || !first) return readGdtfDocumentArchive(await writeGdtfArchive(types));
  const document = await readGdtfDocumentArchive(dataUrlToBytes(archive), first.sourceFile || undefined);
  const names = {
    Name: first.model,
    Manufacturer: first.manufacturer,
    ShortName: first.shortName || first.model,
    LongName: first.longName || first.model,
  };
  const nameFixture = (node: GdtfNode) => ({ ...node, attrs: { ...node.attrs, ...names } });
  const root = changeChildren(document.root, 'FixtureType', (fixtureType) =>
    changeChildren(nameFixture(fixtureType), 'DMXModes', identifyModes(types)),
  );
  return { ...document, root };
}

function changeChildren(node: GdtfNode, tag: string, change: (child: GdtfNode) => GdtfNode): GdtfNode {
  return { ...node, children: node.children.map((child) => (child.tag === tag ? change(child) : child)) };
}

/** Gives the modes the ids that they had when the editor wrote them, so that they are known again under other names. */
function identifyModes(types: readonly Personality[]) {
  const ids = new Map<string, string>();
  for (const { mode, metadata } of types) {
    if (metadata?.gdtfEditorModeId && !ids.has(mode)) ids.set(mode, String(metadata.gdtfEditorModeId));
  }
  return (modes: GdtfNode) =>
    changeChildren(modes, 'DMXMode', (mode) => {
      const name = attributeOf(mode, 'Name');
      const id = ids.get(name) ?? mode.id;
      // Two modes of one name can't both be the one.
      ids.delete(name);
      return { ...mode, id };
    });
}

async function readModes(document: GdtfDocument, readFile: ReadFile) {
  const archive = writeGdtfDocumentArchive(document);
  const fixture = await readFile(document.fileName, archive);
  const types = createPersonalitiesFromGdtf(
    fixture,
    fixture.modes.map(({ name }) => name),
  );
  return { archive, fixture, types };
}

/** The modes as the library once got them. */
async function readKeptModes(types: readonly Personality[], readFile: ReadFile): Promise<Personality[]> {
  const archive = keptArchive(types);
  if (archive === undefined) return [];
  try {
    const fixture = await readFile(types[0]?.sourceFile || 'Fixture.gdtf', dataUrlToBytes(archive));
    return createPersonalitiesFromGdtf(
      fixture,
      types.map(({ mode }) => mode),
    );
  } catch {
    // Whoever couldn't open it has described the fixture from another file.
    return [];
  }
}

/**
 * Makes a fixture type of each mode, as an import of the exported file would. They take the places of those in the
 * library that they came from, with what was changed there.
 */
export async function personalitiesFromGdtfDocument(
  document: GdtfDocument,
  replaced: readonly Personality[] = [],
  readFile = readHere,
): Promise<Personality[]> {
  const { archive, fixture, types } = await readModes(document, readFile);
  const archiveUrl = fixture.archiveDataUrl ?? bytesToDataUrl(archive, 'application/zip');
  const former = new Map(replaced.map((type) => [String(type.metadata?.gdtfEditorModeId || type.mode), type]));
  const kept = await readKeptModes(replaced, readFile);
  const modes = childrenOf(firstChild(fixtureTypeNode(document), 'DMXModes'), 'DMXMode');
  return types.map((fresh) => {
    const mode = modes.find((node) => ownText(node, 'Name') === fresh.mode);
    const place = former.get(mode?.id ?? '') ?? former.get(fresh.mode);
    const read = kept.find((own) => own.mode === place?.mode);
    const type = place && read ? keepLibraryEdits(fresh, place, read) : fresh;
    const channels = fixture.modes.find(({ name }) => name === type.mode)?.channels;
    const footprints = countBreaks(type);
    const written: Personality = {
      ...type,
      footprint: Math.max(type.footprint, ...Object.values(footprints)),
      ...(place && { id: place.id, colour: place.colour }),
      metadata: {
        ...type.metadata,
        gdtfArchiveDataUrl: archiveUrl,
        gdtfEditorDocument: true,
        gdtfEditorModeId: mode?.id,
        gdtfBreakFootprints: footprints,
        fixtureMacros: mode ? fixtureMacrosFromDocument(document, mode.id, channels) : [],
      },
    };
    return keepEditorMark(written, { ...fresh, metadata: { ...fresh.metadata, gdtfArchiveDataUrl: archiveUrl } });
  });
}

/** The last channel of each DMX break, of which an edit in the library may have made more than the file has. */
function countBreaks({ attributes, segments = [], metadata }: Personality): Record<string, number> {
  const breaks = copyRecord(metadata?.gdtfBreakFootprints);
  for (const { channel, fineChannels = [], gdtf } of [attributes, ...segments.map((cell) => cell.attributes)].flat()) {
    const dmxBreak = gdtf?.dmxBreak ?? 1;
    breaks[dmxBreak] = Math.max(breaks[dmxBreak] ?? 0, channel, ...fineChannels);
  }
  return breaks;
}

/** One mode as a fixture type to look at, the first where none is asked for; also when there is none yet. */
export async function previewPersonalityFromDocument(
  document: GdtfDocument,
  modeId?: string,
  readFile = readHere,
): Promise<Personality[]> {
  const { types } = await readModes(withOneMode(document, modeId), readFile);
  return types.slice(0, 1).map((type) => {
    const { gdtfRootGeometry: _, ...metadata } = type.metadata ?? {};
    return { ...type, id: 'gdtf-editor-preview', metadata };
  });
}

function withOneMode(document: GdtfDocument, modeId: string | undefined): GdtfDocument {
  const fixtureType = fixtureTypeNode(document);
  const present = firstChild(fixtureType, 'DMXModes');
  const modes = childrenOf(present, 'DMXMode');
  const geometries = childrenOf(firstChild(fixtureType, 'Geometries'));
  const geometry = geometries.map((node) => attributeOf(node, 'Name')).find(Boolean) ?? '';
  const mode =
    modes.find(({ id }) => id === modeId) ??
    modes[0] ??
    createGdtfNode('DMXMode', { Name: 'Preview', Geometry: geometry }, [createGdtfNode('DMXChannels')]);
  if (present) return changeNode(document, present.id, (node) => ({ ...node, children: [mode] }));
  return appendNodes(document, fixtureType?.id ?? '', [createGdtfNode('DMXModes', {}, [mode])]);
}
