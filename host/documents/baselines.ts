import { readFileSync } from 'node:fs';
import { isRecord } from '../../domain/core/maps';
import { textOr } from '../../domain/core/read';
import { type FileQueue, replaceFile } from '../files';
import type { VersionNotes } from './version-notes';

/** Where and when a show was last saved or opened, and what it held then. */
interface SavedShowBaseline {
  showId: string;
  path: string;
  /** When the window handed it over. */
  savedAt: number;
  checksum: string;
  /** Somebody else has written the file since. */
  changedElsewhere?: boolean;
}

const MAX_BASELINES = 100;
/** The time of a file can lie some milliseconds before the moment it was written. */
const FILE_CLOCK_LAG = 10;

/** Tells whether a show in memory or in an autosave differs from its file. */
export class SavedShowBaselines {
  private shows: Map<string, SavedShowBaseline>;

  constructor(
    private readonly file: string,
    private readonly queue: FileQueue,
    private readonly notes: VersionNotes,
  ) {
    this.shows = loadSavedShowBaselines(file);
  }

  get(showId: unknown): SavedShowBaseline | undefined {
    return this.shows.get(textOr(showId, ''));
  }

  async record(showId: unknown, path: string, savedAt: number, checksum: string): Promise<void> {
    const id = textOr(showId, '');
    if (!id) return;
    this.shows.set(id, { showId: id, path, savedAt, checksum });
    const newest = [...this.shows.values()].sort((a, b) => time(b) - time(a)).slice(0, MAX_BASELINES);
    this.shows = new Map(newest.map((baseline) => [baseline.showId, baseline]));
    await this.queue.run(this.file, () =>
      replaceFile(this.file, JSON.stringify({ version: 1, shows: Object.fromEntries(this.shows) })),
    );
  }

  /** The file may have been changed outside the application. */
  async refresh(path: unknown): Promise<void> {
    if (!textOr(path, '').trim()) return;
    const file = textOr(path, '');
    const { showId, checksum, errors, savedAt: changedAt } = await this.notes.of(file);
    if (errors.length > 0) return;
    const known = this.shows.get(showId);
    // Its own time would be the end of the save: changes autosaved while it ran would pass for older ones.
    if (known?.checksum === checksum) this.shows.set(showId, { ...known, path: file });
    else this.shows.set(showId, { showId, path: file, savedAt: changedAt, checksum, changedElsewhere: true });
  }

  /**
   * The current autosave follows whatever this application has saved or opened. So when it is different it is newer, even
   * if the clock was set back meanwhile; for all others only the times tell.
   */
  compareAutosave(showId: unknown, checksum: string, savedAt: number, isCurrent: boolean) {
    const baseline = this.get(showId);
    const matchesLastSave = baseline?.checksum === checksum;
    const isNewer = !baseline || (isCurrent && !baseline.changedElsewhere) || savedAt + FILE_CLOCK_LAG > time(baseline);
    return { matchesLastSave, requiresRecovery: !matchesLastSave && isNewer };
  }
}

function loadSavedShowBaselines(file: string): Map<string, SavedShowBaseline> {
  try {
    const stored: unknown = JSON.parse(readFileSync(file, 'utf8'));
    const shows = isRecord(stored) && isRecord(stored.shows) ? stored.shows : {};
    return new Map(Object.entries(shows).filter((entry): entry is [string, SavedShowBaseline] => isRecord(entry[1])));
  } catch {
    return new Map();
  }
}

function time(baseline: SavedShowBaseline): number {
  return Number(baseline.savedAt) || 0;
}
