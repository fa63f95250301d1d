/*
 * Builds the complete updater state that the windows receive, from defaults, a table entry for the
 * state and the caller's own fields. `progressFields` prepares such fields from a download's
 * figures.
 */
import type { UpdaterState } from '../../bridge/channels';
import type { DownloadProgress } from './facility';

/** What each state means for the controls of the windows. */
const STATES: Record<UpdaterState['state'], Partial<UpdaterState>> = {
  idle: { message: 'Updater is ready.' },
  checking: { message: 'Checking for updates.' },
  available: { updateAvailable: true, canDownload: true },
  'not-available': { message: 'Kestrane is up to date.' },
  downloading: { message: 'Downloading update.', updateAvailable: true },
  downloaded: { updateAvailable: true, canInstall: true, downloaded: true },
  cancelled: { message: 'Update download was cancelled.', updateAvailable: true, canDownload: true },
  error: { message: 'Update failed.' },
  installing: { message: 'Restarting to install the update.', updateAvailable: true },
};

/**
 * Later spreads win: `available` allows a download by its table entry, but `canDownload: false` in
 * `fields` takes that back. `checkedAt` stands last, so it is the time of this change whatever
 * `fields` holds.
 */
export function updateState(state: UpdaterState['state'], fields: Partial<UpdaterState> = {}): UpdaterState {
  return {
    state,
    message: '',
    updateAvailable: false,
    canDownload: false,
    canInstall: false,
    downloaded: false,
    ...STATES[state],
    ...fields,
    checkedAt: new Date().toISOString(),
  };
}

export function progressFields({ percent, transferred, total, bytesPerSecond }: DownloadProgress) {
  // Missing, NaN and infinite values become 0. The message omits such a percentage instead: 41.6
  // reads "(42%)", undefined gives no number.
  const finite = (value: number | undefined) => (Number.isFinite(value) ? Number(value) : 0);
  return {
    message: Number.isFinite(percent) ? `Downloading update (${Math.round(Number(percent))}%).` : 'Downloading update.',
    progress: {
      percent: finite(percent),
      transferred: finite(transferred),
      total: finite(total),
      bytesPerSecond: finite(bytesPerSecond),
    },
  };
}
