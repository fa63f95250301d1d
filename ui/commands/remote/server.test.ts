/*
 * Checks how the desk and a faked host agree on paired phones, their names and permissions, and
 * when pictures of the show are sent. startDesk builds an app on a bridge that answers from the
 * variables below. Tests change host, send events through tell, and read back configured, states
 * and the stores. tell holds the listener that registered last, so with two desks in one test the
 * events go to the one started later.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { MavrinDevice, MavrinStatus } from '../../../domain/remote/devices';
import type { WrittenRemoteState } from '../../../domain/remote/messages';
import type { MavrinConfig, MavrinEvent } from '../../../host/bridge/channels';
import { keepSettings } from '../../app/keep-settings';
import {
  createTestApp,
  createTestClock,
  createTestStorage,
  editShow,
  fakeBridge,
  pass,
  settle,
  type TestApp,
} from '../../app/testing';
import { loneWindow, setWindowContext } from '../../app/window-context';
import { endLostFlashes } from '../playback/flashes';
import { showOf } from '../programmer/test-desk';
import {
  onForgetMavrinDevice,
  onSetMavrinDevicePermission,
  remoteServer,
  renameMavrinDevice,
  renewOldPairing,
} from './server';
import { startRemote } from './start';

const phone: MavrinDevice = {
  id: 'p',
  name: 'Ladder',
  type: 'iPhone',
  permission: 'view-only',
  connected: false,
  approvedAt: '2026-01-01',
};

/**
 * What the faked host would report. Tests and configureMavrin change it while a desk is running.
 */
let host: Partial<MavrinStatus>;
let configured: MavrinConfig[];
let states: WrittenRemoteState[];
/**
 * While this is true updateMavrinState throws, and the state it was given does not get into
 * states.
 */
let hostFails: boolean;
let tell: (event: MavrinEvent) => void;

beforeEach(() => {
  host = { enabled: true, running: true, pairedDevices: [phone], pendingDevices: [], connectedCount: 0 };
  configured = [];
  states = [];
  hostFails = false;
});

/**
 * A deep copy, so that a status the app already holds stays as it was when host changes
 * afterwards.
 */
const status = () => structuredClone(host) as MavrinStatus;

function startDesk(storage = createTestStorage(), isPrimary = true): TestApp {
  const bridge = fakeBridge({
    async configureMavrin(config) {
      configured.push(config);
      // The faked host takes over fields only for ids it already lists, and a device it does not
      // know is not added. Without a list in the config the map is empty and its devices stay as
      // they are.
      const levels = new Map(config.pairedDevices?.map((device) => [device.id, device]));
      host.pairedDevices = host.pairedDevices?.map((device) => ({ ...device, ...levels.get(device.id) }));
      return { ok: true, status: status() };
    },
    async updateMavrinState(state) {
      if (hostFails) throw new Error('Interrupted');
      states.push(state);
      return { ok: true };
    },
    // No other answer of this bridge carries the code 'new', so finding it in the store proves
    // that the host was asked for its status.
    getMavrinStatus: async () => ({ ok: true, status: { ...status(), pairingCode: 'new' } }),
    // Refuses and sends no status, so this answer by itself leaves the desk's list alone.
    forgetMavrinDevice: async () => ({ ok: false, error: 'Too late' }),
    onMavrinEvent(listener) {
      tell = listener;
      return () => {};
    },
  });
  const app = createTestApp({ bridge, storage, clock: createTestClock() });
  // Stored settings come in before the remote starts, as the tests expect the very first
  // configuration to hold them.
  keepSettings(app);
  setWindowContext(app, { ...loneWindow('window-1'), isPrimary });
  startRemote(app);
  return app;
}

const said = (app: TestApp) => app.status.store.getState().text;

describe('what each phone may do', () => {
  it('is still so at the next start, from the first day on', async () => {
    const storage = createTestStorage();
    host.pairedDevices = [];
    const first = startDesk(storage);
    await settle();
    // The desk has no entry for this phone yet, so mergeMavrinDevices keeps the permission the
    // host reports.
    tell({
      type: 'status-changed',
      status: { ...status(), pairedDevices: [{ ...phone, permission: 'full-control' }] },
    });
    host.pairedDevices = [{ ...phone, permission: 'full-control' }];
    onSetMavrinDevicePermission(first, 'p', 'view-only');
    expect(said(first)).toBe('Mavrin device set to View Only');
    await settle();
    expect(configured.at(-1)?.pairedDevices).toMatchObject([{ permission: 'view-only' }]);
    // The spaces at both ends must go, as the name expected below shows.
    renameMavrinDevice(first, 'p', ' Ladder left ');
    // The host may not have heard of it yet.
    tell({ type: 'status-changed', status: status() });
    await settle();
    expect(configured.at(-1)?.pairedDevices).toMatchObject([{ permission: 'view-only', name: 'Ladder left' }]);
    // Starts a second desk from a copy of what the first one stored. Both push to the same
    // configured list, whose last entry is now the new desk's.
    startDesk(createTestStorage(Object.fromEntries(storage.texts)));
    expect(configured.at(-1)?.pairedDevices).toMatchObject([{ id: 'p', permission: 'view-only' }]);
  });

  // The stored phone is view-only in both rows. Without the fullControlDefaulted entry it comes
  // out as full-control, and with it the stored permission stands. The empty object in the older
  // list has to be dropped, which the length of 1 checks.
  it.each([
    ['an older list, once', { 'kestrane.mavrinDevices': JSON.stringify([phone, {}]) }, 'full-control'],
    [
      'a newer list',
      { 'kestrane.mavrinDevices': JSON.stringify([phone]), 'kestrane.mavrin.fullControlDefaulted': 'true' },
      'view-only',
    ],
  ])('comes from %s', (_, stored, permission) => {
    startDesk(createTestStorage(stored));
    expect(configured[0]?.pairedDevices).toMatchObject([{ id: 'p', permission }]);
    expect(configured[0]?.pairedDevices).toHaveLength(1);
  });

  it("comes from the host when the desk's list is lost, and settles", async () => {
    // A lone brace is not valid JSON, so the desk has no list of its own and configureRemote
    // leaves pairedDevices out instead of sending an empty one.
    const app = startDesk(createTestStorage({ 'kestrane.mavrinDevices': '{' }));
    expect(configured[0]).not.toHaveProperty('pairedDevices');
    await settle();
    expect(app.services.getState().mavrinDevices).toEqual([phone]);
    // The merge must return the list already held when nothing differs. A new list with the same
    // content would count as a changed setting and configure the host once more.
    const count = configured.length;
    tell({ type: 'status-changed', status: status() });
    await settle();
    expect(configured).toHaveLength(count);
  });
});

it('forgets a phone also when the host fails, but not without being sure', async () => {
  const app = startDesk();
  await settle();
  const answer = async (yes: boolean) => {
    // Not awaited yet, because the promise waits for the answer given on the next line.
    const done = onForgetMavrinDevice(app, 'p');
    app.dialogs.getState().question?.answer(yes);
    await done;
  };
  await answer(false);
  expect(app.services.getState().mavrinDevices).toHaveLength(1);
  // A configuration that follows the removal answers with the host's devices. If the host still
  // listed the phone, the merge would bring it back.
  host.pairedDevices = [];
  await answer(true);
  expect(app.services.getState().mavrinDevices).toEqual([]);
  expect(said(app)).toBe('Too late');
});

it('leaves phones to the primary window, until it is that itself', async () => {
  const storage = createTestStorage({ 'kestrane.mavrin.enabled': 'true', 'kestrane.mavrin.port': '80' });
  const app = startDesk(storage, false);
  expect(configured).toEqual([]);
  // The port changes while the window is not primary. Finding 5000 below, and not the 80 from the
  // start, shows that the value stored at the takeover counts.
  storage.setItem('kestrane.mavrin.port', '5000');
  setWindowContext(app, loneWindow('window-1'));
  expect(configured[0]).toMatchObject({ enabled: true, port: 5000 });
});

it('puts out what a phone flashed when the window that knew of it is gone', () => {
  const storage = createTestStorage();
  // The command goes to the listener registered last, and app only supplies the id of its second
  // playback. flash(first) therefore has to come before the next desk starts.
  const flash = (app: TestApp, value: number, playbackId = showOf(app).playbacks[1]?.id) =>
    tell({ type: 'command', device: phone, message: { type: 'playback.flash', playbackId, value } });
  // A playback without a flashLevel counts as 0, which is not lit.
  const lit = (app: TestApp) => showOf(app).playbacks.filter(({ flashLevel = 0 }) => flashLevel > 0).length;
  const first = startDesk(storage);
  flash(first, 1);
  expect(lit(first)).toBe(1);

  // The next one gets the show as it was then, and no word of the finger that has left.
  const next = startDesk(storage);
  endLostFlashes(next);
  editShow(next, (show) => {
    show.playbacks = structuredClone(showOf(first).playbacks);
  });
  expect(lit(next)).toBe(1);
  // Lost flashes go out only when both flags are set. Until then the copied flash still counts as
  // lit.
  next.window.setState({ sharedStateReady: true, recoveryCheckDone: true });
  expect(lit(next)).toBe(0);
  flash(next, 1);
  // A later change of the window state must not clear again, so the flash that came after the
  // clearing stays lit.
  next.window.setState({ locked: true });
  expect(lit(next)).toBe(1);
});

// The second row makes no call to the host itself. The remote has to notice the changed network
// interfaces and ask on its own.
it.each([
  ['when somebody looks', renewOldPairing],
  ['in another network', async (app: TestApp) => app.output.setState({ networkInterfaces: [] })],
])('asks the host for a link and a code that still count %s', async (_, begin) => {
  const app = startDesk();
  await settle();
  await begin(app);
  await settle();
  expect(remoteServer(app).getState().status).toMatchObject({ pairingCode: 'new', pairedDevices: [phone] });
});

it('lists who asks to be let in once', async () => {
  const app = startDesk();
  await settle();
  const device = { id: 'n', name: 'New', type: 'iPad', requestedAt: '', permission: 'full-control' } as const;
  // Both events carry the same id, so the second must not add another entry.
  for (const _ of [1, 2]) tell({ type: 'pair-request', device });
  expect(remoteServer(app).getState().status?.pendingDevices).toEqual([device]);
  expect(said(app)).toBe('Mavrin pairing request from New');
});

describe('the picture of the show', () => {
  it('is made only for phones that look at it, and at most ten times a second', async () => {
    const app = startDesk();
    await pass(app.clock, 500);
    // With nobody connected the host gets one state that tells about the lock and has null for the
    // picture. The change of the lock below goes out without the clock moving.
    expect(states).toEqual([{ interfaceLocked: false, json: null }]);
    app.window.setState({ locked: true });
    expect(states.at(-1)).toEqual({ interfaceLocked: true, json: null });

    tell({ type: 'status-changed', status: { ...status(), connectedCount: 1 } });
    await pass(app.clock, 500);
    // The picture arrives as bytes. If the last state had none, the decoder would give an empty
    // text and JSON.parse would throw.
    const read = () => JSON.parse(new TextDecoder().decode(states.at(-1)?.json ?? undefined));
    expect(read()).toMatchObject({ interfaceLocked: true, desktopName: 'Kestrane' });
    const count = states.length;
    // Fifty changes 10 ms apart take 500 ms, and 100 ms more let the last one out. One picture per
    // 100 ms makes about six in those 600 ms, hence the limit below.
    for (let change = 0; change < 50; change++) {
      app.playback.setState({ activePageId: `page-${change}` });
      await pass(app.clock, 10);
    }
    await pass(app.clock, 100);
    expect(states.length - count).toBeLessThanOrEqual(6);
    expect(read().activePageId).toBe('page-49');

    // What the host did not get comes again, and whole.
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    hostFails = true;
    app.playback.setState({ activePageId: 'lost' });
    await pass(app.clock, 500);
    hostFails = false;
    // Long enough for the rest of 1000 ms that showStateToPhones takes after a failure.
    await pass(app.clock, 1500);
    // The show name did not change, so finding it here shows that the repeated picture is
    // complete.
    expect(read()).toMatchObject({ activePageId: 'lost', showName: app.show.getState().show.name });

    tell({ type: 'status-changed', status: { ...status(), connectedCount: 0 } });
    // When the last phone leaves, one state with null goes out, and changes after that send
    // nothing.
    expect(states.at(-1)?.json).toBeNull();
    const after = states.length;
    app.playback.setState({ activePageId: 'page-1' });
    await pass(app.clock, 500);
    expect(states).toHaveLength(after);
  });
});
