import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import { isMissing, textOr } from '../../../domain/core/read';
import { DEFAULT_DEVICE_NAME, DEFAULT_DEVICE_TYPE, type MavrinDevice } from '../../../domain/remote/devices';
import { normalisePermission } from '../../../domain/remote/permissions';

/** A paired device as the host knows it. */
export interface PairedDevice extends Omit<MavrinDevice, 'connected'> {
  /** With which it comes back. Empty when it was lost: then the device has to pair again. */
  authToken: string;
  /** The desk's own list has not had it yet, so that an older list must not take it away. */
  isNew?: boolean;
}

/** For links and tokens: each byte more makes it 256 times as hard to guess. */
export const randomToken = (bytes: number) => randomBytes(bytes).toString('base64url');

const now = () => new Date().toISOString();

/** The longest that a phone may say about itself. */
const described = (value: unknown, fallback: string) =>
  (isMissing(value) ? '' : String(value)).slice(0, 80) || fallback;

export const describeDevice = (name: unknown, type: unknown) => ({
  name: described(name, DEFAULT_DEVICE_NAME),
  type: described(type, DEFAULT_DEVICE_TYPE),
});

export const newDevice = (device: Pick<PairedDevice, 'name' | 'type' | 'permission'>): PairedDevice => ({
  ...device,
  id: randomToken(8),
  authToken: randomToken(24),
  approvedAt: now(),
  lastSeenAt: now(),
  isNew: true,
});

/** The devices of the desk's list, each with the token that it has here. */
export function adoptDevices(wanted: readonly Partial<PairedDevice>[], known: readonly PairedDevice[]): PairedDevice[] {
  const byId = new Map(known.map((device) => [device.id, device]));
  const listed = wanted.map((entry): PairedDevice => {
    const id = textOr(entry.id, randomToken(8));
    const old = byId.get(id);
    return {
      id,
      ...describeDevice(entry.name, entry.type),
      permission: normalisePermission(entry.permission),
      authToken: textOr(entry.authToken, old?.authToken ?? randomToken(24)),
      approvedAt: textOr(entry.approvedAt, now()),
      lastSeenAt: later(entry.lastSeenAt, old?.lastSeenAt),
    };
  });
  const ids = new Set(listed.map(({ id }) => id));
  return [...listed, ...known.filter(({ id, isNew }) => isNew && !ids.has(id))];
}

/** The desk's list may be a little behind. */
const later = (a: string | undefined, b: string | undefined) => (textOr(a, '') > textOr(b, '') ? a : b);

export function findByToken(devices: readonly PairedDevice[], token: unknown): PairedDevice | undefined {
  if (typeof token !== 'string' || token === '') return undefined;
  return devices.find(({ authToken }) => authToken !== '' && isSameSecret(authToken, token));
}

/** Takes as long for a text that is nearly right as for any other. */
export function isSameSecret(a: string, b: string): boolean {
  const hash = (text: string) => createHash('sha256').update(text).digest();
  return timingSafeEqual(hash(a), hash(b));
}
