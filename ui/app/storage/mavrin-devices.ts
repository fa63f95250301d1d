import { isRecord } from '../../../domain/core/maps';
import { hasText, optionalText, textOr } from '../../../domain/core/read';
import { parseStoredJson } from '../../../domain/layout/grids';
import { DEFAULT_DEVICE_NAME, DEFAULT_DEVICE_TYPE, type MavrinDevice } from '../../../domain/remote/devices';
import { normalisePermission } from '../../../domain/remote/permissions';
import type { Setting } from './formats';
import { readText, writeText } from './page-storage';

/** Levels were once not kept: whoever has a list from then gets full control for all its devices, one time. */
const DEFAULTED = 'kestrane.mavrin.fullControlDefaulted';

const KEY = 'kestrane.mavrinDevices';

/** The phones that this desk knows, and what each may do. */
export const mavrinDeviceList: Setting<readonly MavrinDevice[] | null> = {
  key: KEY,
  read(storage) {
    const stored = parseStoredJson(readText(storage, KEY));
    const isDefaulted = readText(storage, DEFAULTED) === 'true';
    if (!isDefaulted) writeText(storage, DEFAULTED, 'true');
    if (!Array.isArray(stored)) return null;
    const devices = stored.flatMap(readDevice);
    if (isDefaulted) return devices;
    const raised = devices.map((device) => ({ ...device, permission: 'full-control' as const }));
    writeText(storage, KEY, JSON.stringify(raised));
    return raised;
  },
  write: (devices) => devices && JSON.stringify(devices),
};

function readDevice(stored: unknown): MavrinDevice[] {
  if (!isRecord(stored) || !(hasText(stored.id) || typeof stored.id === 'number')) return [];
  const { id, name, type, permission, approvedAt, lastSeenAt } = stored;
  return [
    {
      id: String(id),
      name: textOr(name, DEFAULT_DEVICE_NAME),
      type: textOr(type, DEFAULT_DEVICE_TYPE),
      permission: normalisePermission(permission),
      connected: false,
      approvedAt: textOr(approvedAt, ''),
      lastSeenAt: optionalText(lastSeenAt),
    },
  ];
}
