import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isSameData } from '../../domain/core/identity';
import { groupBy, isRecord } from '../../domain/core/maps';
import { counted } from '../../domain/core/text';
import { libraryEntryKey } from '../../domain/fixtures/identity';
import { isLampEntry, type LampEntry } from '../../domain/fixtures/lamp-entry';
import { hydratePersonalityMedia } from '../../domain/fixtures/media';
import { repairPersonality } from '../../domain/fixtures/repair';
import { readLampFile } from '../../domain/fixtures/stored-library';
import type { Personality } from '../../domain/records/fixture-types';
import type { ContentFiles } from './content-files';
import { keepLamps, readLampAgain } from './library-lamps';
import { loadFixtureLibraryFile, readLibraryTexts, writeLibraryList } from './library-list';
import { libraryFiles } from './library-media';

/** Entries of the library's list, and the files of the lamps among them. */
interface LibraryFiles {
  list: unknown[];
  lamps: Record<string, Uint8Array>;
}

const isType = (entry: unknown): entry is Personality => isRecord(entry) && Array.isArray(entry.attributes);

const keyOf = (entry: object) => libraryEntryKey(entry as Personality);

/** Writes the list of a library, once all that is long in it lies beside it. Answers with the list as it was written. */
export async function saveFixtureLibraryFile(
  path: string,
  types: readonly unknown[],
  files = libraryFiles(dirname(path)),
): Promise<unknown[]> {
  const list = await keepLamps(files, types);
  await writeLibraryList(path, list);
  return list;
}

/**
 * The fixture library on the disk: a list of all types, and beside it the files of the lamps. These are there before the
 * list names them, and stay until no list does: whatever happens meanwhile leaves the old library.
 */
export class LibraryStore {
  readonly path: string;
  /** Older versions have everything in this list, and would drop what lies beside it. So it stays theirs. */
  private readonly formerPath: string;
  private readonly files: ContentFiles;
  private isTidy = false;
  /** Types that no window has seen, because their files can't be read. They may be there again tomorrow. */
  private unread: LampEntry[] = [];

  constructor(userData: string) {
    this.path = join(userData, 'fixture-types.json');
    this.formerPath = join(userData, 'fixture-library.json');
    this.files = libraryFiles(userData);
  }

  async load(): Promise<LibraryFiles & { warning?: string }> {
    const loaded = await loadFixtureLibraryFile(this.path);
    const warnings = loaded.warning ? [loaded.warning] : [];
    let list = await this.withFormerTypes(loaded.personalities);
    await this.tidy();
    let lamps = await this.readLamps(list);
    const isUnread = (entry: unknown): entry is LampEntry => isLampEntry(entry) && !lamps[entry.lampFile];
    if (list.some(isUnread)) {
      const again = await this.readAgain(list.filter(isUnread));
      if (again.size > 0) {
        const types = counted(again.size, 'damaged fixture type');
        warnings.push(`Read ${types} again from GDTF files, without what was changed in the library.`);
        list = await this.write(list.map((entry) => (isUnread(entry) ? (again.get(entry.id) ?? entry) : entry)));
        lamps = await this.readLamps(list);
      }
    }
    this.unread = list.filter(isUnread);
    if (this.unread.length > 0) {
      const types = counted(this.unread.length, 'fixture type');
      warnings.push(`${types} of the library can't be read. Import these lamps again.`);
    }
    return { list, lamps, ...(warnings.length > 0 && { warning: warnings.join(' ') }) };
  }

  /** Takes the whole library, and answers with what was new of it, as it lies on the disk now. */
  async save(types: readonly unknown[]): Promise<LibraryFiles> {
    // Whatever keeps the old list from being read keeps the new one from being written, or does not matter.
    const former: unknown[] = await loadFixtureLibraryFile(this.path).then(
      ({ personalities }) => personalities,
      () => [],
    );
    const stored = new Map(former.filter(isRecord).map((entry) => [entry.id, entry]));
    const list = await this.write(await this.withStoredMedia(types, stored));
    const isNew = (entry: unknown, index: number) =>
      isRecord(entry) && (entry !== types[index] || !isSameData(entry, stored.get(entry.id)));
    const written = list.filter(isNew);
    return { list: written, lamps: await this.readLamps(written) };
  }

  private async write(types: readonly unknown[]): Promise<unknown[]> {
    const known = new Set(types.filter(isRecord).map(keyOf));
    const unread = this.unread.filter((entry) => !known.has(keyOf(entry)));
    const list = await saveFixtureLibraryFile(this.path, [...types, ...unread], this.files);
    return list.slice(0, types.length);
  }

  /** A window may have types without their pictures and models: they get them back. */
  private async withStoredMedia(types: readonly unknown[], stored: Map<unknown, unknown>): Promise<unknown[]> {
    const formerOf = (type: unknown) => (isType(type) ? stored.get(type.id) : undefined);
    const lamps = await this.readLamps(types.map(formerOf));
    const modes = new Map(
      Object.values(lamps)
        .flatMap(readLampFile)
        .map((mode) => [mode.id, mode]),
    );
    return types.map((type) => {
      const former = formerOf(type);
      const fuller = isLampEntry(former) ? modes.get(former.id) : former;
      return isType(type) && isType(fuller) ? hydratePersonalityMedia(type, repairPersonality(fuller)) : type;
    });
  }

  private async readLamps(entries: readonly unknown[]): Promise<Record<string, Uint8Array>> {
    const names = new Set(entries.filter(isLampEntry).map(({ lampFile }) => lampFile));
    const read = async (name: string) => [name, await this.files.read(name)] as const;
    const found = await Promise.all([...names].map(read));
    return Object.fromEntries(found.filter((file): file is [string, Uint8Array] => file[1] !== undefined));
  }

  private async readAgain(unread: readonly LampEntry[]): Promise<Map<string, Personality>> {
    const types: Personality[] = [];
    for (const entries of groupBy(unread, ({ lampFile }) => lampFile).values()) {
      types.push(...(await readLampAgain(this.files, entries).catch(() => [])));
    }
    return new Map(types.map((type) => [type.id, type]));
  }

  /** With what an older version has added or changed since this one wrote its list. */
  private async withFormerTypes(list: unknown[]): Promise<unknown[]> {
    if ((await changedAt(this.formerPath)) <= (await changedAt(this.path))) return list;
    const own = new Map(list.filter(isRecord).map((type) => [type.id, type]));
    const changed = (type?: Record<string, unknown>) => String(type?.updatedAt ?? '');
    try {
      const { personalities: former } = await loadFixtureLibraryFile(this.formerPath);
      const newer = former
        .filter(isRecord)
        .filter((type) => !own.has(type.id) || changed(type) > changed(own.get(type.id)));
      if (newer.length === 0) return list;
      const ids = new Set(newer.map(({ id }) => id));
      return await this.write([...list.filter((type) => !isRecord(type) || !ids.has(type.id)), ...newer]);
    } catch (error) {
      if (list.length === 0) throw error;
      console.warn('Could not read the fixture library of an older version:', error);
      return list;
    }
  }

  /** Only at the start: later, a window or a step to undo may have what no list names any more. */
  private async tidy(): Promise<void> {
    if (this.isTidy) return;
    this.isTidy = true;
    try {
      const texts = await readLibraryTexts(this.path);
      if (texts.length > 0) await this.files.keepOnly(texts);
    } catch (error) {
      console.warn('Could not tidy up the fixture library:', error);
    }
  }
}

const changedAt = (path: string) =>
  stat(path).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  );
