import type { Events } from '../../shell/events';

// What finds, fetches and installs new versions. The manager sees only this, so another way of updating can take the
// place of `feed-updates.ts`.

/** What the windows may know about a version. */
export interface UpdateInfo {
  version: string;
  releaseName?: string;
  releaseDate?: string;
  releaseNotes?: string;
  files?: { url: string; size: number }[];
}

export interface DownloadProgress {
  percent?: number;
  transferred: number;
  total: number;
  bytesPerSecond: number;
}

export interface UpdateEvents {
  checking: undefined;
  available: UpdateInfo;
  'not-available': UpdateInfo;
  progress: DownloadProgress;
  downloaded: UpdateInfo;
  cancelled: UpdateInfo;
  failed: Error;
}

/** What goes wrong is told as an event first, and then rejects the call. */
export interface UpdateFacility {
  readonly events: Events<UpdateEvents>;
  check(): Promise<UpdateInfo>;
  /** Answers the files that it fetched. */
  download(): Promise<string[]>;
  /** Resolves when everything is under way; the installation itself waits for the end of the application. */
  install(): Promise<void>;
}
