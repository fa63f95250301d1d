/*
 * Finds the scene description of an MVR file, either in the archive itself or in an .mvr file
 * inside a ZIP package. Embedded files are tried in ranked order, and the first with a description
 * wins. Failures on the way are noted, so the final error can say why each candidate was passed
 * over.
 */
import { baseName, normaliseArchivePath } from '../core/paths';
import { messageOf } from '../core/text';
import { readZipDirectory, readZipEntry, type ZipEntry } from '../core/zip';

/** Bytes; more is no scene file, or one that would fill the memory. */
const largestArchive = 300_000_000;

/**
 * Must have the form that normaliseArchivePath returns, as the two are compared exactly.
 */
const descriptionPath = 'generalscenedescription.xml';

/**
 * The entries and the description belong to these bytes, which for a package are those of the
 * embedded file, not of the package.
 */
export interface MvrArchive {
  bytes: Uint8Array;
  entries: ZipEntry[];
  description: ZipEntry;
  /** Names the file, and its place in the package that it came in. */
  sourceName: string;
  warnings: string[];
}

const findDescription = (entries: readonly ZipEntry[]) =>
  entries.find(({ name }) => normaliseArchivePath(name) === descriptionPath);

/** Opens a scene file, or the likeliest one of a ZIP package. */
export async function openMvrArchive(fileName: string, bytes: Uint8Array): Promise<MvrArchive> {
  if (bytes.length > largestArchive) throw new Error('The selected MVR archive is too large to import safely.');
  const entries = readZipDirectory(bytes, 'MVR ZIP');
  const description = findDescription(entries);
  if (description) return { bytes, entries, description, sourceName: fileName, warnings: [] };

  const candidates = rankEmbeddedMvrEntries(entries, fileName);
  const notes: string[] = [];
  for (const candidate of candidates) {
    const { name } = candidate;
    // Each candidate has its own try, so a damaged one does not keep the next from being opened.
    try {
      // The limit applies again, because a small package can unpack to something far larger.
      const inner = await readZipEntry(bytes, candidate, largestArchive);
      const innerEntries = readZipDirectory(inner, `embedded MVR ${name}`);
      const innerDescription = findDescription(innerEntries);
      if (!innerDescription) {
        notes.push(`${name} has no GeneralSceneDescription.xml`);
        continue;
      }
      const several = ` The package contains ${candidates.length} MVR files; Kestrane selected this one automatically.`;
      const notice = `Imported the embedded MVR ${name} from ${fileName}.${candidates.length > 1 ? several : ''}`;
      return {
        bytes: inner,
        entries: innerEntries,
        description: innerDescription,
        sourceName: `${fileName} › ${name}`,
        warnings: [notice],
      };
    } catch (error) {
      notes.push(`${name}: ${messageOf(error)}`);
    }
  }
  // With candidates, this point is reached only after each of them has failed and left a note.
  if (candidates.length > 0) {
    const why = notes.length > 0 ? ` ${notes.join('; ')}.` : '';
    throw new Error(`The ZIP package contains MVR files, but none has a readable GeneralSceneDescription.xml.${why}`);
  }
  throw new Error(
    /\.zip$/i.test(fileName)
      ? 'The ZIP package does not contain GeneralSceneDescription.xml or an embedded .mvr file.'
      : 'The MVR file does not contain GeneralSceneDescription.xml.',
  );
}

/** The one that is named like the package first, then those nearest to its root. */
function rankEmbeddedMvrEntries(entries: readonly ZipEntry[], fileName: string): ZipEntry[] {
  const wanted = fileName.replace(/\.(mvr|zip)$/i, '').toLowerCase();
  // Gives 0 for the namesake and 1 for others, so it sorts first: Tour.zip prefers tour.mvr.
  // Cutting four characters relies on the filter below, which keeps only names that end in .mvr.
  const isOther = ({ name }: ZipEntry) => Number(baseName(name).slice(0, -4).toLowerCase() !== wanted);
  // Among the rest the shorter full path goes first, b.mvr before old/a.mvr, and equal lengths go
  // by character order, so the order inside the ZIP does not matter. The filter makes a new list,
  // so sorting leaves the entries alone.
  return entries
    .filter(({ name }) => /\.mvr$/i.test(name))
    .sort(
      (a, b) =>
        isOther(a) - isOther(b) || a.name.length - b.name.length || (a.name < b.name ? -1 : Number(a.name > b.name)),
    );
}
