/*
 * Keeps the update state in the services store in step with the host, and asks the host to check
 * for, download and install an update. News arrives in two ways, as events that the host sends and
 * as replies to requests, and both are merged into the same record. The requests share one wrapper
 * that marks the state busy, shows a first message, then the outcome, and turns an exception into
 * a message.
 */
import { messageOf } from '../../domain/core/text';
import type { UpdaterState } from '../../host/bridge/channels';
import type { App } from '../app/app';
import type { UpdatesState } from '../app/stores/services';

const READY = 'Update downloaded and ready to install.';

/** The host tells every window how far an update is. */
export function followUpdates(app: App): (() => void) | undefined {
  // Returns what the bridge gives for the subscription, or undefined where there is no bridge.
  return app.bridge?.onUpdateEvent((updater) => show(app, { updater, ...messageOfEvent(updater) }));
}

function messageOfEvent({ state, message, error, progress }: UpdaterState): Partial<UpdatesState> {
  if (state === 'downloading') {
    // Without progress the message is absent from the change, so the merge keeps the one on show.
    // A percentage of 41.6 reads as 42%.
    return progress ? { message: `Downloading update: ${Math.round(progress.percent)}%` } : {};
  }
  if (state === 'downloaded') return { message: message || READY };
  if (state === 'installing') return { message: message || 'Restarting to install the update.' };
  if (state === 'error') return { message: error || message || 'Update failed.' };
  return {};
}

export async function checkForUpdates(app: App): Promise<void> {
  await run(app, 'Checking for updates...', async () => {
    const check = await app.bridge?.checkForUpdates();
    if (!check) return 'Update check failed.';
    // Stored before the reply is judged, so a failed check also brings the updater's state up to
    // date.
    show(app, { check, updater: check.updaterState });
    if (!check.ok) return check.error || 'Update check failed.';
    return check.updateAvailable ? `Update available: ${check.latest?.version ?? ''}.` : 'Kestrane is up to date.';
  });
}

export async function downloadUpdate(app: App): Promise<void> {
  await run(app, 'Downloading update...', async () => {
    const reply = await app.bridge?.downloadUpdate();
    if (reply?.updaterState) show(app, { updater: reply.updaterState });
    return reply?.ok ? READY : reply?.error || 'Update download failed.';
  });
}

/** The application quits when this succeeds, so the keys stay busy. */
export async function installUpdate(app: App): Promise<void> {
  let installs = false;
  await run(app, 'Preparing to install update...', async () => {
    const reply = await app.bridge?.installUpdate();
    if (reply?.updaterState) show(app, { updater: reply.updaterState });
    installs = reply?.ok === true;
    return installs ? undefined : reply?.error || 'Update installation failed.';
  });
  // The wrapper has just cleared the busy mark, so it is set again here; doing it inside the work
  // would be undone.
  if (installs) show(app, { busy: true });
}

/**
 * Work that returns undefined leaves the message as it stands. Errors are caught here, so busy is
 * cleared after a failure too.
 */
async function run(app: App, first: string, work: () => Promise<string | undefined>): Promise<void> {
  show(app, { busy: true, message: first });
  try {
    const message = await work();
    if (message !== undefined) show(app, { message });
  } catch (error) {
    show(app, { message: messageOf(error) });
  }
  show(app, { busy: false });
}

function show(app: App, change: Partial<UpdatesState>): void {
  app.services.setState(({ updates }) => ({ updates: { ...updates, ...change } }));
}
