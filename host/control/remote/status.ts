import type { NetworkInterface } from '../../../domain/records/output';
import type { MavrinDevice, MavrinRemoteStatus, MavrinStatus } from '../../../domain/remote/devices';
import { MAVRIN_PATH } from '../../../domain/remote/messages';
import type { PhoneDesk } from './desk';
import type { PairedDevice } from './devices';

export const phonesOf = ({ phones }: PhoneDesk, device: string) =>
  [...phones.values()].filter(({ deviceId }) => deviceId === device);

/** A device without its token. */
export const deviceSummary = (
  desk: PhoneDesk,
  { id, name, type, permission, lastSeenAt, approvedAt, authToken }: PairedDevice,
): MavrinDevice => ({
  id,
  name,
  type,
  permission,
  connected: phonesOf(desk, id).length > 0,
  // Tokens are read when the server first starts.
  ...(desk.running && authToken === '' && { mustPair: true }),
  lastSeenAt,
  approvedAt,
});

export function remoteStatus(desk: PhoneDesk): MavrinRemoteStatus {
  const { settings, running, pairing, devices, pending, phones, error } = desk;
  return {
    ...settings,
    running,
    address: advertisedAddress(desk.listNetworkInterfaces(), settings.interfaceId),
    tokenExpiresAt: pairing.expiresAt,
    pairedDevices: devices.map((device) => deviceSummary(desk, device)),
    pendingDevices: pending.summaries(),
    connectedCount: [...phones.values()].filter(({ deviceId }) => deviceId !== null).length,
    error,
  };
}

export function publicStatus(desk: PhoneDesk): MavrinStatus {
  const status = remoteStatus(desk);
  const base = `http://${status.address}:${status.port}`;
  const query = `pair=${encodeURIComponent(desk.pairing.token)}`;
  return {
    ...status,
    url: `${base}${MAVRIN_PATH}?${query}`,
    shortUrl: `${base}/p?${query}`,
    pairingCode: desk.pairing.code,
  };
}

export const tellStatus = (desk: PhoneDesk) =>
  desk.sendToRenderer({ type: 'status-changed', status: publicStatus(desk) });

/** The address in the links: the chosen interface's, else one that phones can most likely reach. */
function advertisedAddress(interfaces: readonly NetworkInterface[], interfaceId: string): string {
  const chosen =
    interfaces.find(({ id, active, loopback }) => id === interfaceId && active && !loopback) ??
    interfaces.find(({ active, loopback, virtual }) => active && !loopback && !virtual) ??
    interfaces.find(({ active, loopback }) => active && !loopback) ??
    interfaces.find(({ address }) => address !== '');
  return chosen?.address ?? '127.0.0.1';
}
