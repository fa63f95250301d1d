import { readFileSync } from 'node:fs';
import { readFile, stat, writeFile } from 'node:fs/promises';
import { isRecord } from '../../domain/core/maps';
import { textOr } from '../../domain/core/read';
import { basicShowValidation } from './show-record';
import { parseShowText, type ShowText, showChecksum } from './show-text';

interface VersionNote {
  /** When the file was changed last. */
  savedAt: number;
  size: number;
  name: string;
  showId: string;
  version: number;
  errors: string[];
  checksum: string;
}

const MAX_NOTES = 200;

/**
 * What the host must know of a show in a file. To find it out takes a second for a large show, and every start asks for
 * the saved one and a dozen autosaves, so it is written down.
 */
export class VersionNotes {
  private readonly notes: Map<string, VersionNote>;
  private changed = false;

  constructor(private readonly file: string) {
    this.notes = readNotes(file);
  }

  async of(path: string): Promise<VersionNote> {
    const { mtimeMs, size } = await stat(path);
    const known = this.notes.get(path);
    if (known?.savedAt === mtimeMs && known.size === size) return known;
    return this.add(path, parseShowText(await readFile(path)), { mtimeMs, size });
  }

  /** True when these bytes are the very ones that were written, so that nobody needs to look through them again. */
  vouchFor(path: string, bytes: Uint8Array): boolean {
    const known = this.notes.get(path);
    return known?.errors.length === 0 && known.checksum === showChecksum(bytes);
  }

  /** For a file that was written just now. */
  async write(path: string, text: ShowText): Promise<void> {
    this.add(path, text, await stat(path));
    await this.save();
  }

  forget(path: string): void {
    this.changed = this.notes.delete(path) || this.changed;
  }

  async save(): Promise<void> {
    if (!this.changed) return;
    this.changed = false;
    // When it is lost, the files are read again.
    await writeFile(this.file, JSON.stringify([...this.notes].slice(-MAX_NOTES))).catch(() => {});
  }

  private add(path: string, { show, compact }: ShowText, file: { mtimeMs: number; size: number }): VersionNote {
    const fields = isRecord(show) ? show : {};
    const note = {
      savedAt: file.mtimeMs,
      size: file.size,
      name: textOr(fields.name, ''),
      showId: textOr(fields.id, ''),
      version: Number(fields.version),
      errors: basicShowValidation(show),
      checksum: showChecksum(compact),
    };
    this.notes.delete(path);
    this.notes.set(path, note);
    this.changed = true;
    return note;
  }
}

function readNotes(file: string): Map<string, VersionNote> {
  try {
    return new Map(JSON.parse(readFileSync(file, 'utf8')));
  } catch {
    return new Map();
  }
}
