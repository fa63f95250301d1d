import { isSameData } from '../../../domain/core/identity';
import { labelFromId, messageOf } from '../../../domain/core/text';
import type { MavrinDevice, MavrinStatus } from '../../../domain/remote/devices';
import type { MavrinPermission } from '../../../domain/remote/permissions';
import type { App } from '../../app/app';
import { ask } from '../../app/ask';
import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';
import type { ServicesState } from '../../app/stores/services';

/** The server for phones as the host runs it. */
export const remoteServer = perApp(() => createStore<{ status: MavrinStatus | null }>(() => ({ status: null })));

const cycles = perApp(() => ({ latest: 0 }));

/** Whatever of these changes, the host has to know. */
export const remoteSettings = ({
  mavrinEnabled: enabled,
  mavrinPort: port,
  mavrinInterfaceId: interfaceId,
  mavrinAllowPairing: allowPairing,
  mavrinRequireApproval: requireApproval,
  mavrinDevices: pairedDevices,
}: ServicesState) => ({ enabled, port, interfaceId, allowPairing, requireApproval, pairedDevices });

/** Lets the host run the server as this computer's settings say. */
export async function configureRemote(app: App): Promise<void> {
  const cycle = ++cycles(app).latest;
  const { pairedDevices, ...settings } = remoteSettings(app.services.getState());
  // Without a list of its own the desk takes over the host's.
  const config = { ...settings, ...(pairedDevices && { pairedDevices }) };
  const answer = await call(app, (bridge) => bridge.configureMavrin(config));
  if (cycle !== cycles(app).latest) return;
  if (answer.status) takeStatus(app, answer.status);
  if (!answer.ok && answer.error) app.status.say(`Mavrin error: ${answer.error}`);
}

type Bridge = NonNullable<App['bridge']>;
type Answer = { ok: boolean; error?: string; status?: MavrinStatus };

async function call(app: App, request: (bridge: Bridge) => Promise<Answer>): Promise<Answer> {
  if (!app.bridge) return { ok: false };
  return request(app.bridge).catch((error) => ({ ok: false, error: messageOf(error) }));
}

/** The code that lets a phone in counts for some minutes only. The host makes a new one when somebody wants to see it. */
export async function renewOldPairing(app: App): Promise<void> {
  const { status } = await call(app, (bridge) => bridge.getMavrinStatus());
  if (status) takeStatus(app, status);
}

export function takeStatus(app: App, status: MavrinStatus): void {
  remoteServer(app).setState({ status });
  const { mavrinDevices } = app.services.getState();
  const merged = mergeMavrinDevices(mavrinDevices, status.pairedDevices);
  if (merged !== mavrinDevices) app.services.setState({ mavrinDevices: merged });
}

/** The host knows which devices there are, the desk what each is called and may do. The same list when nothing is new. */
function mergeMavrinDevices(
  known: readonly MavrinDevice[] | null,
  paired: readonly MavrinDevice[],
): readonly MavrinDevice[] {
  const own = new Map(known?.map(({ id, name, permission }) => [id, { name, permission }]));
  const merged = paired.map((device) => ({ ...device, ...own.get(device.id) }));
  return known && isSameData(known, merged) ? known : merged;
}

/** What the operator asks of the host, and what is said when it fails without a reason. */
async function carryOut(
  app: App,
  request: (bridge: Bridge) => Promise<Answer>,
  done: string,
  failed: string,
): Promise<void> {
  const { ok, error, status } = await call(app, request);
  if (status) takeStatus(app, status);
  app.status.say(ok ? done : error || failed);
}

export function approvePendingMavrinDevice(app: App, pendingId: string, permission: MavrinPermission): Promise<void> {
  return carryOut(
    app,
    (bridge) => bridge.approveMavrinDevice(pendingId, permission),
    'Mavrin device approved',
    'Mavrin approval failed',
  );
}

export function onSetMavrinDevicePermission(app: App, deviceId: string, permission: MavrinPermission): void {
  changeDevice(app, deviceId, { permission });
  app.status.say(`Mavrin device set to ${labelFromId(permission)}`);
}

/** Phones of one make call themselves alike, and the crew goes by people. */
export function renameMavrinDevice(app: App, deviceId: string, name: string): void {
  changeDevice(app, deviceId, { name: name.trim() });
  app.status.say(`Mavrin device renamed to ${name.trim()}`);
}

/** The host learns it with the list. */
function changeDevice(app: App, deviceId: string, fields: Partial<Pick<MavrinDevice, 'name' | 'permission'>>): void {
  const change = <Device extends MavrinDevice>(device: Device): Device =>
    device.id === deviceId ? { ...device, ...fields } : device;
  remoteServer(app).setState(({ status }) => ({
    status: status && { ...status, pairedDevices: status.pairedDevices.map(change) },
  }));
  app.services.setState(({ mavrinDevices }) => ({ mavrinDevices: mavrinDevices?.map(change) ?? null }));
}

export async function onForgetMavrinDevice(app: App, deviceId: string): Promise<void> {
  const isSure = await ask(app, {
    title: 'Forget this Mavrin device?',
    text: 'It will need to pair again.',
    action: 'Forget',
    isDangerous: true,
  });
  if (!isSure) return;
  const forgetting = carryOut(
    app,
    (bridge) => bridge.forgetMavrinDevice(deviceId),
    'Mavrin device forgotten',
    'Could not forget Mavrin device',
  );
  app.services.setState(({ mavrinDevices }) => ({
    mavrinDevices: mavrinDevices?.filter(({ id }) => id !== deviceId) ?? null,
  }));
  await forgetting;
}

export function onDisconnectMavrinDevice(app: App, deviceId: string): Promise<void> {
  return carryOut(
    app,
    (bridge) => bridge.disconnectMavrinDevice(deviceId),
    'Mavrin device disconnected',
    'Could not disconnect Mavrin device',
  );
}

export function onRefreshMavrinPairing(app: App): Promise<void> {
  return carryOut(
    app,
    (bridge) => bridge.refreshMavrinPairing(),
    'Mavrin pairing code refreshed',
    'Could not refresh Mavrin pairing',
  );
}
