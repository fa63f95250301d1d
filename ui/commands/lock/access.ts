import { messageOf } from '../../../domain/core/text';
import type { App } from '../../app/app';
import { type AdminPinRecord, adminPin, LOCK_REQUEST_KEY } from '../../app/storage/admin-pin';
import { writeText } from '../../app/storage/page-storage';
import { watch } from '../../app/store';
import { storeActiveView } from '../../app/views';
import { stopMidiLearn } from '../control/learn';
import { putAwayWork } from '../modes/put-away';
import { hashAdminPin, verifyAdminPin } from './pin-hash';

// With a PIN on this computer every window opens locked: shows can be played, and nothing can be changed. Each window is
// unlocked by itself; locking one locks them all.

/** Locks all windows of this computer. Without a PIN nobody could unlock them, so nothing happens. */
export function lockInterface(app: App): void {
  if (!app.window.getState().adminPin) return;
  storeActiveView(app);
  writeText(app.storage, LOCK_REQUEST_KEY, crypto.randomUUID());
  app.window.setState({ locked: true });
}

export function unlockInterface(app: App): void {
  app.window.setState({ locked: false });
}

function setAdminPin(app: App, record: AdminPinRecord | null): void {
  const problem = writeText(app.storage, adminPin.key, adminPin.write(record));
  if (problem) throw new Error(`The PIN could not be stored: ${messageOf(problem)}`);
  app.window.setState({ adminPin: record, ...(!record && { locked: false }) });
}

interface PinEntries {
  current: string;
  next: string;
  confirmation: string;
}

/** Answers with what there is to say about it. */
export async function saveAdminPin(app: App, { current, next, confirmation }: PinEntries): Promise<Outcome> {
  return attempt(async () => {
    await checkCurrentPin(app, current);
    if (!/^[0-9]{4,12}$/.test(next)) throw new Error('Use 4–12 digits for the PIN.');
    if (next !== confirmation) throw new Error('The new PINs do not match.');
    setAdminPin(app, await hashAdminPin(next));
    return 'PIN saved. Kestrane will launch in limited mode on this computer.';
  });
}

export async function removeAdminPin(app: App, current: string): Promise<Outcome> {
  return attempt(async () => {
    await checkCurrentPin(app, current);
    setAdminPin(app, null);
    return 'PIN removed.';
  });
}

export interface Outcome {
  ok: boolean;
  message: string;
}

async function attempt(work: () => Promise<string>): Promise<Outcome> {
  try {
    return { ok: true, message: await work() };
  } catch (error) {
    return { ok: false, message: messageOf(error) };
  }
}

async function checkCurrentPin(app: App, pin: string): Promise<void> {
  const record = app.window.getState().adminPin;
  if (record && !(await verifyAdminPin(pin, record))) throw new Error('Current PIN is incorrect.');
}

/** Hears of other windows that lock or change the PIN, and puts away what a locked window must not leave open. */
export function followInterfaceLock(app: App): () => void {
  const stops = [
    app.page.onStored((key) => {
      if (key === LOCK_REQUEST_KEY && adminPin.read(app.storage)) app.window.setState({ locked: true });
      if (key !== adminPin.key) return;
      const record = adminPin.read(app.storage);
      app.window.setState({ adminPin: record, locked: record !== null });
    }),
    watch(
      app.window,
      ({ locked }) => locked,
      (locked) => locked && putAway(app),
    ),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

function putAway(app: App): void {
  putAwayWork(app);
  stopMidiLearn(app);
  app.layout.setState({ drawer: null });
  app.history.setState({ listOpen: false });
}
