/*
 * Leads an update from the check to the restart and keeps one state, which goes to `tell` at every
 * change. `check` asks the service first, and the facility only if there is an update and the
 * build is packaged. `download` needs the answer that `check` left behind, and `install` needs the
 * flag that the `downloaded` event sets. The facility's events move the state while it works; the
 * methods add the steps around them. Failures of the service and the facility come back as answers
 * with `ok: false`, not as rejections.
 */
import type { BridgeResult, UpdateCheck, UpdaterState } from '../../bridge/channels';
import { explain } from '../../files';
import { type HttpClient, safeFetch } from '../safe-fetch';
import type { UpdateFacility, UpdateInfo } from './facility';
import { queryUpdateService, type ServiceAnswer } from './service';
import { progressFields, updateState } from './state';

export interface UpdateManagerOptions {
  version: string;
  /** Only a packaged build can replace itself. */
  isPackaged: boolean;
  serviceAddress: string;
  facility: UpdateFacility;
  fetch?: HttpClient;
  /** Hears of every change. */
  tell(state: UpdaterState): void;
  /** False when the operator wants to go on working; else everything that runs has been stopped. */
  prepareInstall(): Promise<boolean>;
  /** Ends the application, so that the installation can begin. */
  quit(): void;
  /** The installation failed, and nothing runs any more. */
  startAnew(reason: string): void;
}

type Answer<Fields = object> = BridgeResult<Fields & { updaterState: UpdaterState }>;

/** Asks the maker's service for a newer version, then lets the update facility fetch and install it. */
export class UpdateManager {
  private state = updateState('idle');
  /**
   * Has no `updateAvailable` at first, so a download before any check is refused.
   */
  private lastAnswer: ServiceAnswer = { ok: false };
  /**
   * Only the facility's `downloaded` event sets this. A new check, a new download, a cancellation
   * or a failure clears it.
   */
  private isDownloaded = false;
  private installing: Promise<Answer> | null = null;

  constructor(private readonly options: UpdateManagerOptions) {
    const { events } = options.facility;
    const forget = () => {
      this.isDownloaded = false;
    };
    events.on('checking', () => this.change('checking'));
    events.on('available', (info) => {
      forget();
      this.change('available', { message: `Version ${info.version} is available.`, ...about(info) });
    });
    events.on('not-available', (info) => {
      forget();
      this.change('not-available', about(info));
    });
    events.on('progress', (progress) => this.change('downloading', progressFields(progress)));
    events.on('downloaded', (info) => {
      this.isDownloaded = true;
      this.change('downloaded', { message: `Version ${info.version} is ready to install.`, ...about(info) });
    });
    events.on('cancelled', (info) => {
      forget();
      this.change('cancelled', about(info));
    });
    events.on('failed', (error) => {
      forget();
      this.fail(error);
    });
  }

  snapshot(): UpdaterState {
    // A copy, so that a receiver who changes a field doesn't change the manager's own state.
    return { ...this.state };
  }

  async check(): Promise<UpdateCheck> {
    const { version, isPackaged, serviceAddress, facility, fetch = safeFetch } = this.options;
    // A package fetched before this check no longer counts and has to be downloaded again before
    // an install.
    this.isDownloaded = false;
    this.change('checking');
    const answer = await queryUpdateService(serviceAddress, version, fetch);
    this.lastAnswer = answer;
    if (!answer.ok) {
      const error = this.fail(answer.error ?? 'Update check failed.');
      return { ...answer, error, updaterState: this.snapshot() };
    }
    if (!answer.updateAvailable) {
      this.change('not-available');
      return { ...answer, updaterState: this.snapshot() };
    }
    if (!isPackaged) {
      const message = 'An update is available. In-app installation is available in packaged builds.';
      // `canDownload: false` is needed here, because the `available` state allows the download by
      // default.
      this.change('available', { message, canDownload: false, version: answer.latest?.version });
      return { ...answer, canDownload: false, updaterState: this.snapshot() };
    }
    try {
      // No state is set here: the facility reports its result as an event, and the listeners above
      // have already acted on it.
      const updateInfo = { ...(await facility.check()) };
      return { ...answer, updateInfo, updaterState: this.snapshot() };
    } catch (failure) {
      // The `failed` event has already led to a plain error state. This second change adds that a
      // newer version exists, and which one.
      const error = this.fail(failure, { updateAvailable: true, version: answer.latest?.version });
      return { ...answer, error, updaterState: this.snapshot() };
    }
  }

  async download(): Promise<Answer<{ files?: string[] }>> {
    const { isPackaged, facility } = this.options;
    if (!isPackaged) return this.refuse(this.fail('In-app update downloads are only available in packaged builds.'));
    if (!this.lastAnswer.updateAvailable) return this.refuse('Check for updates before downloading.');
    this.isDownloaded = false;
    this.change('downloading');
    try {
      const files = await facility.download();
      return { ok: true, files, updaterState: this.snapshot() };
    } catch (error) {
      // The facility's own event said that nothing can be downloaded; the operator may well try again.
      if (this.state.state === 'cancelled') return this.refuse(explain(error));
      return this.refuse(this.fail(error, { updateAvailable: true, canDownload: true }));
    }
  }

  /** A second call joins the first. */
  install(): Promise<Answer> {
    // Cleared once it settles, so an install that was refused or failed can be tried again.
    this.installing ??= this.runInstall().finally(() => {
      this.installing = null;
    });
    return this.installing;
  }

  private async runInstall(): Promise<Answer> {
    // These functions are taken off the options and called on their own, so they can't rely on
    // `this`.
    const { facility, prepareInstall, quit, startAnew } = this.options;
    // Comes before `prepareInstall`, which stops everything that runs: a call without a package
    // must not cost the operator the running work.
    if (!this.isDownloaded) return this.refuse('Download the update before installing.');
    if (!(await prepareInstall())) return this.refuse('Update installation cancelled.');
    this.change('installing');
    try {
      await facility.install();
    } catch (failure) {
      const error = this.fail(failure);
      // By now `prepareInstall` has stopped everything, so reporting the error alone would leave
      // the application idle.
      startAnew(error);
      return this.refuse(error);
    }
    // Must follow `facility.install`: the installation waits for the application to end, so it has
    // to be under way first.
    quit();
    return { ok: true, updaterState: this.snapshot() };
  }

  private change(state: UpdaterState['state'], fields?: Partial<UpdaterState>): void {
    // Built afresh, not merged with the state before it: `progress`, for example, is gone once
    // `downloaded` follows `downloading`.
    this.state = updateState(state, fields);
    this.options.tell(this.snapshot());
  }

  private fail(failure: unknown, fields?: Partial<UpdaterState>): string {
    const error = explain(failure) || 'Update failed.';
    // `fields` comes last and can add to the error state, as `download` does with `canDownload:
    // true` to permit another try.
    this.change('error', { message: error, error, ...fields });
    return error;
  }

  /**
   * Leaves the state alone, so a call made too early doesn't wipe what the windows show, such as
   * an available version.
   */
  private refuse(error: string) {
    return { ok: false as const, error, updaterState: this.snapshot() };
  }
}

function about(info: UpdateInfo): Partial<UpdaterState> {
  return { version: info.version, updateInfo: { ...info } };
}
