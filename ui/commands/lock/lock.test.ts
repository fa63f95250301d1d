/*
 * Opens several app instances over one shared storage and checks that a PIN stored in one window
 * locks the others. A fake page event carries each storage change to the other windows, as a
 * browser's storage event does. The first test is one long sequence: each step builds on the PIN
 * and locks left by the steps before it. The second pins the hash format that stored PINs depend
 * on.
 */
import { expect, it } from 'vitest';
import { askToLeaveShow } from '../../app/files/leave-show';
import { noDialogs } from '../../app/stores/dialogs';
import { createTestApp, createTestPage, createTestStorage, type TestApp } from '../../app/testing';
import { followInterfaceLock, lockInterface, removeAdminPin, saveAdminPin, unlockInterface } from './access';
import { hashAdminPin } from './pin-hash';

const storage = createTestStorage();

/** Windows of one computer: each hears what the others store. */
function openWindows(count: number): TestApp[] {
  const listeners: ((key: string) => void)[] = [];
  return Array.from({ length: count }, (_, own) => {
    // A window is not told of its own change. Places not yet filled are skipped by forEach, so a
    // window that does not listen yet is no problem.
    const tell = (key: string) => listeners.forEach((hear, other) => void (other !== own && hear(key)));
    const app = createTestApp({
      storage: {
        getItem: storage.getItem,
        // The array is evaluated from left to right: the text is stored before the others hear of
        // it, so they read the new value.
        setItem: (key, text) => [storage.setItem(key, text), tell(key)],
        removeItem: (key) => [storage.removeItem(key), tell(key)],
      },
      page: createTestPage({
        onStored(hear) {
          listeners[own] = hear;
          return () => {};
        },
      }),
    });
    followInterfaceLock(app);
    return app;
  });
}

it('locks and unlocks the windows of a computer', async () => {
  const [first, second] = openWindows(2) as [TestApp, TestApp];
  const locked = () => [first, second].map((app) => app.window.getState().locked);
  const save = async (next: string, current = '', confirmation = next) =>
    (await saveAdminPin(first, { current, next, confirmation })).message;

  // Without a PIN there is nothing to unlock with, so locking does nothing.
  lockInterface(first);
  expect(locked()).toEqual([false, false]);
  // Three digits, thirteen digits, a letter and nothing at all: each falls outside 4–12 digits.
  for (const pin of ['123', '1234567890123', '12a4', '']) expect(await save(pin)).toBe('Use 4–12 digits for the PIN.');
  expect(await save('0042', '', '0043')).toBe('The new PINs do not match.');
  expect(await save('0042')).toBe('PIN saved. Kestrane will launch in limited mode on this computer.');
  // The word boundaries let a longer run of hex digits contain 0042 by chance.
  expect([...storage.texts.values()].join()).not.toMatch(/\b0042\b/);
  expect(locked()).toEqual([false, true]);
  unlockInterface(second);

  second.modes.setState({ globalMode: 'edit' });
  second.layout.setState({ drawer: 'settings' });
  second.dialogs.setState({ recovery: { mode: 'manual', candidates: [] } });
  // Kept as a promise: it settles when the lock closes the question, so awaiting it here would
  // hang.
  const leaving = askToLeaveShow(second, { title: 'Create a new show?', refusal: '' });
  lockInterface(first);
  expect(locked()).toEqual([true, true]);
  expect([second.modes.getState().globalMode, second.layout.getState().drawer]).toEqual(['none', null]);
  expect(second.dialogs.getState()).toEqual(noDialogs);
  expect(await leaving).toBe(false);
  // Unlocking counts for one window; the other stays locked.
  unlockInterface(first);
  expect(locked()).toEqual([false, true]);

  // A window that opens now is locked before it is drawn.
  expect(openWindows(1)[0]?.window.getState().locked).toBe(true);
  expect(await save('7777', '1111')).toBe('Current PIN is incorrect.');
  expect((await removeAdminPin(first, '1111')).ok).toBe(false);
  expect((await removeAdminPin(first, '0042')).message).toBe('PIN removed.');
  expect(locked()).toEqual([false, false]);
});

it('hashes with the text of the salt, as all stored PINs are', async () => {
  const { hash } = await hashAdminPin('0042', '00112233445566778899aabbccddeeff');
  // Another iteration count, or a salt decoded from hex, would change this value, and PINs already
  // stored would no longer verify.
  expect(hash).toBe('dedcfdf046abc7e1b9ae65a2af8bbdf8321092f9b3402e58c51b7ef02ef0c09e');
});
