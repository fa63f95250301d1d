/*
 * Checks a feed for a newer version, downloads its package and hands the install command to a
 * process that acts after the application has ended. The calls build on each other: `check` keeps
 * the entry in `found`, `download` works from it and sets `installer` once the package has passed
 * its checks, and `install` refuses without that command. A failed check or download emits
 * `failed` before its promise rejects, while a cancelled download emits `cancelled`.
 */
import { createHash } from 'node:crypto';
import { mkdir, open, rm } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { explain } from '../../files';
import { Events } from '../../shell/events';
import type { HttpClient } from '../safe-fetch';
import type { UpdateEvents, UpdateFacility, UpdateInfo } from './facility';
import { type FeedEntry, isNewer, isSignedBy, readFeed } from './feed';
import { installerFor } from './installers';

export interface FeedUpdatesOptions {
  feedAddress: string;
  platform: string;
  version: string;
  /** The publisher's. Without one the package is only compared with what the feed says of it. */
  publicKey: string;
  /** A folder for nothing but the downloaded package. */
  folder: string;
  fetch: HttpClient;
  /** Runs these commands one after the other once the application has ended, then starts it again. */
  runAfterExit(...commands: string[][]): Promise<void>;
}

const DAY = 24 * 3600 * 1000;
const SILENCE_LIMIT = 60_000;
/**
 * Least number of milliseconds between two progress events, the last one excepted.
 */
const REPORT_EVERY = 200;

/** Updates from a feed: nothing is downloaded or installed without being asked for. */
export class FeedUpdates implements UpdateFacility {
  readonly events = new Events<UpdateEvents>();
  private found: FeedEntry | null = null;
  /**
   * Cleared as a download begins and set when it succeeds, so a failed second try leaves no
   * command for a deleted file.
   */
  private installer: string[] | null = null;
  private running: { files: Promise<string[]>; abort: AbortController } | null = null;

  constructor(private readonly options: FeedUpdatesOptions) {}

  async check(): Promise<UpdateInfo> {
    const { feedAddress, platform, version, fetch } = this.options;
    this.events.emit('checking');
    try {
      if (!feedAddress) throw new Error('This build of Kestrane has no update feed.');
      const entry = await readFeed(feedAddress, platform, fetch);
      // An entry that isn't newer is not kept, so a later `download` fails, yet its info still
      // goes to the caller and the listeners.
      this.found = isNewer(entry.info.version, version) ? entry : null;
      log(`The feed offers ${entry.info.version}, installed is ${version}`);
      this.events.emit(this.found ? 'available' : 'not-available', entry.info);
      return entry.info;
    } catch (error) {
      throw this.failed(error);
    }
  }

  /** A second call joins the first. */
  download(): Promise<string[]> {
    if (!this.running) {
      const abort = new AbortController();
      // The `finally` callback can't run before `running` is assigned below, because promise
      // callbacks wait for the present code to end. Otherwise a finished download would stay there
      // and be joined for good.
      const files = this.fetchPackage(abort).finally(() => {
        this.running = null;
      });
      this.running = { files, abort };
    }
    return this.running.files;
  }

  /** Resolves when nothing is left of the download. */
  async cancel(): Promise<void> {
    // The class of this reason is what `fetchPackage` goes by to tell a cancelled download from a
    // failed one.
    this.running?.abort.abort(new Cancelled('The download was cancelled.'));
    // `files` settles only after the folder has been removed. The rejection itself is for the
    // caller of `download`, so it is swallowed here.
    await this.running?.files.catch(() => {});
  }

  async install(): Promise<void> {
    if (!this.installer) throw new Error('Download the update before installing.');
    log(`Installing with "${this.installer.join(' ')}"`);
    await this.options.runAfterExit(this.installer);
  }

  private async fetchPackage(abort: AbortController): Promise<string[]> {
    const { folder, publicKey } = this.options;
    // Held in a local, since a check during the download may replace `found`.
    const entry = this.found;
    this.installer = null;
    try {
      if (!entry) throw new Error('The update feed offers no newer version.');
      // The signature covers the version and the hash, not the bytes, so it can be tested before
      // anything is fetched. `fetchFile` then holds the bytes to that hash.
      if (publicKey && !isSignedBy(publicKey, entry)) {
        throw new Error('The update is not signed by the maker of Kestrane and was refused.');
      }
      const file = join(folder, `Kestrane-${entry.info.version}${extname(entry.package.url.pathname)}`);
      // Looked up before the download, so that a package of an unknown form fails without being
      // fetched.
      const installer = installerFor(file);
      await rm(folder, { recursive: true, force: true });
      await mkdir(folder, { recursive: true, mode: 0o700 });
      log(`Downloading ${entry.package.url}`);
      await this.fetchFile(file, entry, abort);
      this.installer = installer;
      this.events.emit('downloaded', entry.info);
      return [file];
    } catch (error) {
      await rm(folder, { recursive: true, force: true }).catch(() => {});
      if (!(error instanceof Cancelled) || !entry) throw this.failed(error);
      log('The download was cancelled');
      this.events.emit('cancelled', entry.info);
      throw error;
    }
  }

  /** Resolves only when the file is what the feed announced. */
  private async fetchFile(path: string, { package: { url, size, sha512 } }: FeedEntry, abort: AbortController) {
    const hash = createHash('sha512');
    // `wx` fails if the file exists already, which is why the folder is emptied first.
    const file = await open(path, 'wx', 0o600);
    const start = performance.now();
    let transferred = 0;
    let reported = 0;
    // Each piece restarts this timer: it limits the gap between two pieces, not the length of the
    // download.
    const silence = setTimeout(() => abort.abort(new Error('The update server stopped sending.')), SILENCE_LIMIT);
    try {
      const response = await this.options.fetch(url.href, {
        signal: abort.signal,
        timeLimit: DAY,
        sizeLimit: size,
        receive: async (piece) => {
          silence.refresh();
          hash.update(piece);
          await file.appendFile(piece);
          transferred += piece.length;
          const now = performance.now();
          // The piece that completes the size is reported even within the interval, so progress
          // ends at 100 percent. With 50 of 200 bytes after 500 ms, an event says 25 percent and
          // 100 bytes per second.
          if (transferred < size && now - reported < REPORT_EVERY) return;
          reported = now;
          this.events.emit('progress', {
            percent: (transferred / size) * 100,
            transferred,
            total: size,
            bytesPerSecond: (transferred * 1000) / Math.max(1, now - start),
          });
        },
      });
      if (!response.ok) throw new Error(`The update server answered with ${response.status}.`);
    } finally {
      clearTimeout(silence);
      await file.close();
    }
    // A short file is refused by its size alone. The hash is compared as base 64 text, the form
    // that the feed uses.
    if (transferred !== size || hash.digest('base64') !== sha512) {
      throw new Error('The downloaded update is damaged and was deleted.');
    }
  }

  /**
   * Returns the error instead of throwing it, so that callers write `throw` themselves. The
   * original stays reachable as `cause`.
   */
  private failed(error: unknown): Error {
    const failure = new Error(explain(error), { cause: error });
    log(failure.message);
    this.events.emit('failed', failure);
    return failure;
  }
}

class Cancelled extends Error {}

function log(line: string): void {
  console.log('[updates]', line);
}
