/*
 * Tests two parts of Settings: the window list, as a plain function of a host context, and the
 * update commands, run on a test app whose bridge is faked. The update tests read the outcome from
 * the `updates` slice of the services store, where the commands leave their message and the busy
 * flag.
 */
import { describe, expect, it } from 'vitest';
import type { KestraneBridge, UpdaterState, WindowContext } from '../../../host/bridge/channels';
import { createTestApp, fakeBridge } from '../../app/testing';
import { checkForUpdates, downloadUpdate, followUpdates, installUpdate } from '../../commands/updates';
import { listWindows } from './display-windows';

describe('the windows in Settings', () => {
  // The cast lets a display carry just the two fields that listWindows reads here.
  const display = (id: number) => ({ id, label: `Display ${id}` }) as WindowContext['displays'][number];
  // The primary window is deliberately not window-1, so a heading guessed from the id alone would
  // fail the tests.
  const context = { windowId: 'window-5', isPrimary: true, displayId: 1, displays: [display(1), display(2)] };

  it('are those that the host names', () => {
    const windows = [
      { windowId: 'window-5', isPrimary: true, displayId: 1, displayLabel: 'Display 1' },
      { windowId: 'window-7', isPrimary: false, displayId: 2, displayLabel: 'Display 2' },
    ];
    expect(listWindows({ ...context, windowCount: 2, windows }, true)).toEqual([
      { id: 'window-5', heading: 'Primary output window', display: 'Display 1' },
      { id: 'window-7', heading: 'Window 7', display: 'Display 2' },
    ]);
  });

  it('are counted when it names none', () => {
    // With an empty list, window-4 has neither a label nor a display of its own. It takes display
    // 2, the one left once this window's display 1 is set aside, and its heading comes from the
    // number in its id.
    expect(listWindows({ ...context, windowCount: 2, windows: [] }, true)).toEqual([
      { id: 'window-4', heading: 'Window 4', display: 'Display 2' },
      { id: 'window-5', heading: 'Primary output window', display: 'Display 1' },
    ]);
    // Without a context the defaults apply: the id is 'web', the window counts as primary, and the
    // label speaks of a window, since no display is known.
    expect(listWindows(null, false)).toEqual([
      { id: 'web', heading: 'Primary output window', display: 'Current window' },
    ]);
  });
});

describe('updates', () => {
  const updaterState = { state: 'idle', message: '' } as UpdaterState;
  const latest = { version: '2.0.0', channel: 'stable' };
  // `updates` is a function so that each call reads the store anew; a value taken once would show
  // the state before the command.
  const open = (methods: Partial<KestraneBridge>) => {
    const app = createTestApp({ bridge: fakeBridge(methods) });
    const updates = () => app.services.getState().updates;
    return { app, updates };
  };

  it('say what came of it, and leave the keys usable', async () => {
    // Each case gives the bridge method, the command that calls it and the message expected. The
    // last three cover a failure with its own text, a rejected promise whose error message is
    // shown, and an empty error text that gives way to the general sentence.
    const cases: [Partial<KestraneBridge>, typeof checkForUpdates, string][] = [
      [
        { checkForUpdates: async () => ({ ok: true, updateAvailable: true, latest, updaterState }) },
        checkForUpdates,
        'Update available: 2.0.0.',
      ],
      [{ checkForUpdates: async () => ({ ok: true, updaterState }) }, checkForUpdates, 'Kestrane is up to date.'],
      [{ checkForUpdates: async () => ({ ok: false, updaterState }) }, checkForUpdates, 'Update check failed.'],
      [{ downloadUpdate: async () => ({ ok: false, error: 'No room' }) }, downloadUpdate, 'No room'],
      [{ installUpdate: () => Promise.reject(new Error('Gone')) }, installUpdate, 'Gone'],
      [{ installUpdate: async () => ({ ok: false, error: '' }) }, installUpdate, 'Update installation failed.'],
    ];
    for (const [methods, command, message] of cases) {
      const { app, updates } = open(methods);
      // Not awaited yet, because busy has to be seen while the command is still under way. It must
      // therefore be set before the command first waits.
      const done = command(app);
      expect(updates().busy).toBe(true);
      await done;
      expect(updates()).toMatchObject({ message, busy: false });
    }
  });

  it('keep the keys busy while the application quits to install', async () => {
    const { app, updates } = open({ installUpdate: async () => ({ ok: true, updaterState }) });
    // Unlike the failures above, a successful install does not release the keys when the promise
    // settles.
    await installUpdate(app);
    expect(updates()).toMatchObject({ message: 'Preparing to install update...', busy: true });
  });

  it('follow what the host tells', () => {
    // Starts as a stand-by that does nothing; followUpdates subscribes through onUpdateEvent,
    // which puts the real listener here. Calling tell before that would reach nobody.
    let tell = (_: UpdaterState) => {};
    const { app, updates } = open({
      onUpdateEvent(listener) {
        tell = listener;
        return () => {};
      },
    });
    followUpdates(app);
    // 42.6 is chosen to show that the percentage is rounded, to 43, and not cut off at 42.
    const progress = { percent: 42.6, transferred: 0, total: 0, bytesPerSecond: 0 };
    tell({ ...updaterState, state: 'downloading', progress });
    expect(updates().message).toBe('Downloading update: 43%');
    tell({ ...updaterState, state: 'error', error: 'Refused' });
    expect(updates().message).toBe('Refused');
  });
});
