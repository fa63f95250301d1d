import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../domain/core/maps';
import { applyShowUpdate, type ShowUpdate } from '../../domain/show/changes';
import { PieceReceiver } from '../../domain/show/show-pieces';
import { validateShow } from '../../domain/show/validation';
import type { AutosaveCandidate } from '../bridge/channels';
import { FileQueue, isMissing, removeLeftovers, replaceOperatorsFile, writeInPlace } from '../files';
import { Autosaves } from './autosaves';
import { SavedShowBaselines } from './baselines';
import { loadFixtureLibraryFile, saveFixtureLibraryFile } from './fixture-library';
import { basicShowValidation, parseJson, requireShow, textOf } from './show-record';
import { parseShowText, readShowText, type ShowText, showChecksum } from './show-text';
import { SpareMemory } from './spare-memory';
import { VersionNotes } from './version-notes';

/** So many milliseconds a show may take from its window to here. */
const LONGEST_WAY = 10_000;

/** A window's show at the moment of quitting. */
export interface InspectedSnapshot {
  name: string;
  /** The same bytes again: they were handed over. */
  json: Uint8Array;
  matchesSavedShow: boolean;
}

/** When a window handed a show over, also in relation to the autosaves. */
export interface ShowVersion {
  time: number;
  turn: number;
}

/**
 * All work on shows and libraries that grows with their size. It runs in a thread of its own (`document-thread.ts`), so
 * everything here takes and gives plain data; shows travel as the UTF-8 bytes of their JSON.
 */
export class DocumentStore {
  private readonly queue = new FileQueue();
  /** A window's writer names what has not changed since its last message. */
  private readonly pieces = new PieceReceiver();
  private readonly memory = new SpareMemory();
  /** When a window had the show that is in each file. */
  private readonly savedAt = new Map<string, number>();
  private readonly notes: VersionNotes;
  private readonly baselines: SavedShowBaselines;
  private readonly autosaves: Autosaves;
  private readonly library: string;

  constructor(userData: string) {
    this.notes = new VersionNotes(join(userData, 'autosaves', 'notes'));
    this.baselines = new SavedShowBaselines(join(userData, 'saved-show-baselines.json'), this.queue, this.notes);
    this.autosaves = new Autosaves(userData, this.baselines, this.queue, this.notes);
    this.library = join(userData, 'fixture-library.json');
    for (const folder of [userData, join(userData, 'autosaves')]) removeLeftovers(folder);
  }

  /** What a dialog needs to know before there is a file. Others may go on working while it is open. */
  async checkShow(written: Uint8Array): Promise<{ name: string; json: Uint8Array; version: ShowVersion }> {
    const version = this.nextVersion();
    const { json } = this.pieces.join(written);
    const { show } = readShowText(json);
    requireShow(show, 'Show validation failed');
    return { name: textOf(show.name), json, version };
  }

  saveShow(written: Uint8Array, path: string, version = this.nextVersion()): Promise<void> {
    return this.whileJoined(written, (json, time) => this.writeShow(json, time, path, version));
  }

  private async writeShow(json: Uint8Array, time: number, path: string, version: ShowVersion): Promise<void> {
    // The clock may be set meanwhile.
    const age = Math.min(Math.max(0, Date.now() - time), LONGEST_WAY);
    const takenAt = performance.now() - age;
    const text = readShowText(json);
    requireShow(text.show, 'Show validation failed');
    const isNewest = await this.queue.run(path, async () => {
      // The first save of a window brings the whole show, and the small next one of another window overtakes it.
      if (takenAt < (this.savedAt.get(path) ?? 0)) return false;
      await replaceOperatorsFile(path, json);
      this.savedAt.set(path, takenAt);
      return true;
    });
    if (!isNewest) return;
    await this.rememberSaved(version, text, path, 'Could not update the saved-show recovery baseline:');
  }

  async openShow(path: string): Promise<{ show: Uint8Array }> {
    const bytes = await readFile(path);
    const text = parseShowText(bytes);
    requireShow(text.show, 'Show validation failed');
    // What the window would refuse must not replace the autosave of the show that it keeps.
    const { valid, errors } = validateShow(text.show);
    if (!valid) throw new Error(`Show validation failed: ${errors.join(' ')}`);
    // An autosave of the show that was open until now may have come meanwhile.
    await this.rememberSaved(this.nextVersion(), text, path, 'Could not update the opened-show recovery baseline:');
    return { show: bytes };
  }

  saveAutosave(written: Uint8Array): Promise<string | undefined> {
    const turn = this.autosaves.takeTurn();
    return this.whileJoined(written, (json) => this.autosaves.save(turn, readShowText(json)));
  }

  async listAutosaves(currentShowPath: string | undefined): Promise<AutosaveCandidate[]> {
    await this.refreshBaseline(currentShowPath, 'Could not inspect the current saved show:');
    return this.autosaves.list();
  }

  /** Nothing when the file does not exist. */
  async loadAutosave(candidateId: string): Promise<{ show: Uint8Array; path?: string } | undefined> {
    try {
      const { bytes, showId } = await this.autosaves.read(candidateId);
      return { show: bytes, path: this.baselines.get(showId)?.path };
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  /** Nothing when the window sent no usable show. */
  async inspectSnapshot(json: Uint8Array, currentShowPath: string): Promise<InspectedSnapshot | undefined> {
    const { show, compact } = readShowText(json);
    if (basicShowValidation(show).length > 0 || !isRecord(show)) return undefined;
    await this.refreshBaseline(currentShowPath, 'Could not compare the show with its saved file:');
    const baseline = this.baselines.get(show.id);
    const matchesSavedShow =
      currentShowPath !== '' && baseline?.path === currentShowPath && baseline.checksum === showChecksum(compact);
    return { name: textOf(show.name), json, matchesSavedShow };
  }

  /** The discarded changes stay in the snapshots; the current autosave becomes the saved show again, or goes. */
  async discardUnsavedAutosave(currentShowPath: string): Promise<void> {
    const turn = this.autosaves.takeTurn();
    if (currentShowPath) {
      try {
        const text = parseShowText(await readFile(currentShowPath));
        if (basicShowValidation(text.show).length === 0) return await this.autosaves.writeCurrent(turn, text);
      } catch (error) {
        if (!isMissing(error)) console.warn('Could not restore the saved show after discarding changes:', error);
      }
    }
    await this.autosaves.removeCurrent(turn).catch((error) => {
      console.warn('Could not remove the discarded current autosave:', error);
    });
  }

  async loadFixtureLibrary(): Promise<{ personalities: Uint8Array; warning?: string }> {
    const { personalities, warning } = await this.queue.run(this.library, () => loadFixtureLibraryFile(this.library));
    return { personalities: new TextEncoder().encode(JSON.stringify(personalities)), warning };
  }

  async saveFixtureLibrary(json: Uint8Array): Promise<void> {
    const personalities = parseJson(json);
    if (!Array.isArray(personalities)) throw new Error('The fixture library must be a list of fixture types');
    await this.queue.run(this.library, () => saveFixtureLibraryFile(this.library, personalities));
  }

  async exportFile(path: string, data: string | Uint8Array, encoding: string | undefined): Promise<void> {
    const bytes = typeof data === 'string' ? Buffer.from(data, encoding === 'base64' ? 'base64' : 'utf8') : data;
    await this.queue.run(path, () => writeInPlace(path, bytes));
  }

  /** The show that the windows share, with what came after it laid over it. */
  async mergeSharedShow(json: Uint8Array, later: Record<string, Uint8Array>[]): Promise<{ show: Uint8Array }> {
    const parse = ([field, bytes]: [string, Uint8Array]) => [field, parseJson(bytes)];
    const updates: ShowUpdate[] = later.map((update) => Object.fromEntries(Object.entries(update).map(parse)));
    const show = updates.reduce(applyShowUpdate, parseJson(json) as object);
    return { show: new TextEncoder().encode(JSON.stringify(show)) };
  }

  /** The JSON of what a window's writer sent exists only until the work with it is done. */
  private async whileJoined<Result>(
    written: Uint8Array,
    work: (json: Uint8Array, time: number) => Promise<Result>,
  ): Promise<Result> {
    let taken: Uint8Array<ArrayBuffer> | undefined;
    const { json, time } = this.pieces.join(written, (size) => {
      taken = this.memory.take(size);
      return taken;
    });
    try {
      return await work(json, time);
    } finally {
      if (taken) this.memory.giveBack(taken);
    }
  }

  private nextVersion(): ShowVersion {
    return { time: Date.now(), turn: this.autosaves.takeTurn() };
  }

  private async rememberSaved(
    { time, turn }: ShowVersion,
    text: ShowText,
    path: string,
    warning: string,
  ): Promise<void> {
    const showId = isRecord(text.show) ? text.show.id : undefined;
    const steps = [
      this.notes.write(path, text),
      this.baselines.record(showId, path, time, showChecksum(text.compact)),
      this.autosaves.writeCurrent(turn, text),
    ];
    for (const step of await Promise.allSettled(steps)) {
      if (step.status === 'rejected') console.warn(warning, step.reason);
    }
  }

  private async refreshBaseline(path: string | undefined, warning: string): Promise<void> {
    await this.baselines.refresh(path).catch((error) => {
      if (!isMissing(error)) console.warn(warning, error);
    });
  }
}
