/*
 * Tests the page's bridge, the handler that answers its requests, and the check that tells the
 * application's own addresses from others. The bridge runs on a fake transport: what it notifies
 * lands in a list, and a map of listeners by channel lets the tests play the host. List and map
 * are shared by the bridge tests and never cleared, so an extra notice from an earlier test would
 * break the exact list expected later.
 */
import { describe, expect, it, vi } from 'vitest';
import type { PageTransport, ShellWindow } from '../shell/types';
import { isApplicationAddress } from '../windows/content';
import { createBridge } from './create-bridge';
import { createRequestHandler, type NoticeHandlers } from './requests';

describe('the object of a page', () => {
  const told: unknown[] = [];
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const transport: PageTransport = {
    windowId: 'window-1',
    invoke: async () => undefined,
    notify: (channel, args) => void told.push([channel, ...args]),
    on: (channel, listener) => {
      // A set keeps one entry per function, so the same listener given twice needs a wrapper each
      // time, or ending one subscription would end both.
      const own = (payload: unknown) => listener(payload);
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(own));
      return () => void listeners.get(channel)?.delete(own);
    },
    json: (value) => value,
    openPort: () => new MessageChannel().port1,
  };
  const bridge = createBridge(transport);
  const emit = (channel: string, payload: unknown) =>
    listeners.get(channel)?.forEach((listener) => void listener(payload));

  it('removes exactly the subscription that is ended', () => {
    const listener = vi.fn();
    const end = bridge.onAppCommand(listener);
    bridge.onAppCommand(listener);
    end();
    // Ending twice must not take the second subscription with it: one call with "save" has to
    // remain.
    end();
    emit('app:command', 'save');
    expect(listener.mock.calls).toEqual([['save']]);
  });

  it('answers the host before it quits, also when the page fails', async () => {
    const answers = [{ show: { id: 's' }, currentShowPath: '/a', showName: 'A' }, new Error('No show')];
    const end = bridge.onPrepareToClose(async () => {
      // The first request gets the snapshot and the second throws the error.
      const next = answers.shift();
      if (!next || next instanceof Error) throw next;
      return next;
    });
    // Both requests go out before either answer has settled, which is why the two "preparing"
    // notices come first in the list.
    for (const id of ['close-1', 'close-2']) emit('app:prepare-close', id);
    end();
    emit('app:prepare-close', 'close-3');
    await vi.waitFor(() => expect(told).toHaveLength(4));
    expect(told).toEqual([
      ['app:close-snapshot', { requestId: 'close-1', ok: true, preparing: true }],
      ['app:close-snapshot', { requestId: 'close-2', ok: true, preparing: true }],
      [
        'app:close-snapshot',
        { requestId: 'close-1', ok: true, snapshot: { show: { id: 's' }, currentShowPath: '/a', showName: 'A' } },
      ],
      ['app:close-snapshot', { requestId: 'close-2', ok: false, error: 'No show' }],
    ]);
  });
});

describe('requests', () => {
  const window = {} as ShellWindow;
  const sendRoutedDmx = { serve: vi.fn(), refused: (message = '') => ({ sent: 0, errors: [{ message }] }) };
  const rules = { passes: (_: unknown, check: string) => check !== 'primary', isShuttingDown: () => false };
  const handler = (shuttingDown: boolean) =>
    createRequestHandler(
      {
        sendRoutedDmx,
        listUsbDmxDevices: { serve: vi.fn(), refused: () => ({ devices: [] }) },
        // A default replaces undefined but not null, so "current" in the answer to [null] shows
        // that the null was dropped on the way.
        loadAutosaveShow: async (_, id = 'current') => ({ ok: false, error: id }),
      },
      {} as NoticeHandlers,
      {
        ...rules,
        // Stands after the spread, so that it wins over the fixed false in the rules.
        isShuttingDown: () => shuttingDown,
      },
    );

  it.each([
    [false, 'dmx:send-routed', { error: 'DMX output is managed by the primary window', sent: 0 }],
    [
      true,
      'dmx:send-routed',
      { error: 'Kestrane is shutting down', errors: [{ message: 'Kestrane is shutting down' }] },
    ],
    [true, 'output:list-usb-dmx', { error: 'Kestrane is shutting down', devices: [] }],
    [false, 'show:load-autosave', { error: 'current' }],
  ])('are refused with the reason (%s, %s)', async (shuttingDown, channel, answer) => {
    expect(await handler(shuttingDown)(window, channel, [null])).toMatchObject({ ok: false, ...answer });
    expect(sendRoutedDmx.serve).not.toHaveBeenCalled();
  });

  it('are refused when nobody knows them', async () => {
    // Plain objects inherit "constructor", so a bare lookup by name would find something.
    await expect(handler(false)(window, 'constructor', [])).rejects.toThrow('Kestrane has no request "constructor"');
  });
});

it.each([
  ['http://localhost:31880/?kestraneWindow=window-1', true],
  ['http://127.0.0.1:5173/', true],
  ['file:///opt/kestrane/index.html', true],
  ['http://localhost:x@other.example/', false],
  ['http://localhost:1@127.0.0.1:5173/', false],
  ['http://localhost.other.example:80/', false],
  ['https://localhost:443/', false],
  ['about:blank', false],
  ['', false],
])('tells the application by its address: %s', (address, ours) => {
  expect(isApplicationAddress(address)).toBe(ours);
});
