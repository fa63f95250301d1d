import { counted, messageOf } from '../../../domain/core/text';
import type { GdtfShareRevision } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';
import { gdtfImport, importGdtfModes } from './import-gdtf';
import { retryMissingTypes } from './missing-types';
import { readShareRevision } from './share-file';

/** The browser of the online library, from the moment it is opened until it is closed. */
export interface ShareBrowser {
  isOpen: boolean;
  connected: boolean;
  username: string;
  busy: boolean;
  status: string;
  /** Stands in place of the status. */
  problem: string;
  search: string;
  revisions: readonly GdtfShareRevision[];
  selectedId: number | null;
}

const closed: ShareBrowser = {
  isOpen: false,
  connected: false,
  username: '',
  busy: false,
  status: 'Not connected',
  problem: '',
  search: '',
  revisions: [],
  selectedId: null,
};

export const shareBrowser = perApp(() => createStore(() => closed));

/** Those of before are gone, with all that they still wait for. */
const openings = perApp(() => ({ count: 0 }));

const desktopOnly = 'GDTF Share is only available in the desktop application.';

type Tell = (fields: Partial<ShareBrowser>) => void;

/** Speaks to the browser as it is open now. What comes after it was closed is dropped. */
function teller(app: App): { tell: Tell; isOpen(): boolean } {
  const opening = openings(app).count;
  const isOpen = () => openings(app).count === opening;
  return { isOpen, tell: (fields) => isOpen() && shareBrowser(app).setState(fields) };
}

/** Does one thing at a time, and says what went wrong with it. */
async function attempt(app: App, work: (tell: Tell) => Promise<void>): Promise<void> {
  const { tell } = teller(app);
  tell({ busy: true, problem: '' });
  await work(tell).catch((error) => tell({ problem: messageOf(error) }));
  tell({ busy: false });
}

/** A login that the host still has, or has saved, connects by itself. */
export async function openShareBrowser(app: App, problem = ''): Promise<void> {
  openings(app).count += 1;
  const { tell, isOpen } = teller(app);
  tell({ ...closed, isOpen: true, problem });
  const status = await app.bridge?.gdtfShareStatus?.().catch(() => undefined);
  if (!status?.ok || !isOpen()) return;
  const { loggedIn, username, error } = status;
  tell({ connected: loggedIn, username, ...(error && { problem: error }) });
  if (!loggedIn) return;
  tell({ status: `Connected as ${username || 'GDTF Share user'}; loading fixture list` });
  await refreshShareList(app);
}

export function closeShareBrowser(app: App): void {
  openings(app).count += 1;
  shareBrowser(app).setState(closed);
}

export const refreshShareList = (app: App) => attempt(app, (tell) => loadList(app, tell));

async function loadList(app: App, tell: Tell): Promise<void> {
  if (!app.bridge?.listGdtfShareFixtures) throw new Error(desktopOnly);
  const answer = await app.bridge.listGdtfShareFixtures();
  if (!answer.ok || !answer.list) throw new Error(answer.error || 'Could not load the GDTF Share fixture list.');
  const { list: revisions } = answer;
  const count = counted(revisions.length, 'GDTF Share revision');
  tell({ revisions, selectedId: revisions[0]?.rid ?? null, status: `Loaded ${count}` });
}

/** True when the service took the login: the password is then no longer needed. */
export async function loginToShare(app: App, username: string, password: string): Promise<boolean> {
  let connected = false;
  await attempt(app, async (tell) => {
    tell({ username });
    if (!app.bridge?.loginGdtfShare) throw new Error(desktopOnly);
    const answer = await app.bridge.loginGdtfShare({ username, password }).catch((error) => {
      tell({ connected: false });
      throw error;
    });
    tell({ connected: answer.ok });
    if (!answer.ok) throw new Error(answer.error || 'GDTF Share login failed.');
    connected = true;
    const name = answer.username || username;
    tell({ username: name, status: answer.notice || `Connected as ${name}` });
    retryMissingTypes(app);
    await loadList(app, tell);
  });
  return connected;
}

/** A login that could not be removed is used again at the next start: the operator has to know. */
export const logoutOfShare = (app: App) =>
  attempt(app, async (tell) => {
    const answer = await app.bridge?.logoutGdtfShare();
    tell({ connected: false, revisions: [], selectedId: null, status: 'Not connected' });
    if (answer && !answer.ok) throw new Error(answer.error || 'The saved GDTF Share login could not be removed.');
  });

/** Fetches the revision and shows its modes to choose from. The browser waits behind them as it is. */
export const importShareRevision = (app: App, revision: GdtfShareRevision) =>
  attempt(app, async () => {
    const { isOpen } = teller(app);
    const preview = await readShareRevision(app, revision, 'Could not download the selected GDTF revision.');
    if (!isOpen()) return;
    const selectedModes = preview.modes.map(({ id }) => id);
    gdtfImport(app).setState({ fileName: preview.fileName, preview, selectedModes, problem: '' });
  });

/** Takes the chosen modes of a file into the library, wherever it came from. */
export async function importChosenModes(app: App): Promise<void> {
  if (await importGdtfModes(app)) closeShareBrowser(app);
}
