import type { MavrinPendingDevice } from '../../../domain/remote/devices';
import { normalisePermission } from '../../../domain/remote/permissions';
import type { PhoneConnection } from './connection';
import type { PhoneDesk } from './desk';
import { newDevice, type PairedDevice } from './devices';
import { withShowState } from './show-state';
import { deviceSummary, tellStatus } from './status';

const WAITING = 'Waiting for approval in Kestrane.';

export function setDevices(desk: PhoneDesk, devices: readonly PairedDevice[]): void {
  desk.devices = devices;
  desk.storeDevices(devices);
}

export function noteSeen(desk: PhoneDesk, deviceId: string): void {
  const lastSeenAt = new Date().toISOString();
  setDevices(
    desk,
    desk.devices.map((device) => (device.id === deviceId ? { ...device, lastSeenAt } : device)),
  );
}

/** From now on the phone is this device. */
export function acceptClient(desk: PhoneDesk, phone: PhoneConnection, paired: PairedDevice): void {
  phone.device = paired;
  desk.strangers.accept(phone.socket);
  noteSeen(desk, paired.id);
  const device = { ...deviceSummary(desk, paired), lastSeenAt: new Date().toISOString() };
  const { authToken } = paired;
  phone.answer(withShowState(desk, { type: 'auth.accepted', device, authToken, heardUntil: hearFrom(desk, phone) }));
  desk.sendToRenderer({ type: 'device-connected', device });
  tellStatus(desk);
}

/** Until when the page was heard. It calls lost what it has sent since: that must not run from an earlier line. */
function hearFrom({ phones, heardUntil }: PhoneDesk, phone: PhoneConnection): number {
  for (const other of phones.values()) if (other !== phone && other.page === phone.page) other.close();
  const until = heardUntil.get(phone.page) ?? phone.phoneTime;
  heardUntil.set(phone.page, until);
  return until;
}

/** Its link or code was right: now the operator is asked, unless nobody has to be. */
export function requestPairing(desk: PhoneDesk, phone: PhoneConnection, name: unknown, type: unknown): void {
  const wait = ({ id, name }: MavrinPendingDevice) =>
    phone.send({ type: 'pair.pending', pendingDeviceId: id, deviceName: name, message: WAITING });
  // The operator has heard of it.
  const known = desk.pending.of(phone.id);
  if (known) {
    wait(known);
    return;
  }
  const device = desk.pending.add(phone.id, name, type, desk.devices);
  if (!desk.settings.requireApproval) {
    pairPending(desk, device.id, 'full-control');
    return;
  }
  desk.strangers.expect(phone.socket);
  wait(device);
  desk.sendToRenderer({ type: 'pair-request', device });
  tellStatus(desk);
}

export function pairPending(desk: PhoneDesk, pendingId: string, permission: unknown): PairedDevice | undefined {
  const found = desk.pending.take(pendingId);
  if (!found) return undefined;
  const { name, type, clientId } = found;
  const device = newDevice({ name, type, permission: normalisePermission(permission) });
  setDevices(desk, [...desk.devices, device]);
  // A link and a code let one phone in.
  desk.pairing.renew();
  const phone = desk.phones.get(clientId);
  if (phone) acceptClient(desk, phone, device);
  return device;
}
