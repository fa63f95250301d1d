import { isRecord } from '../../../domain/core/maps';
import { parseStoredJson } from '../../../domain/layout/grids';
import { json } from './formats';

/** What remains of the PIN that unlocks the console: enough to check one, not enough to read it. */
export interface AdminPinRecord {
  /** Hexadecimal, like the hash. */
  salt: string;
  hash: string;
}

/** None when there is no PIN, or none that can be checked. */
export const adminPin = {
  ...json('kestrane.adminPin.v1', (stored): AdminPinRecord | null => {
    const record = parseStoredJson(stored);
    if (!isRecord(record) || !record.salt || !record.hash) return null;
    return typeof record.salt === 'string' && typeof record.hash === 'string'
      ? { salt: record.salt, hash: record.hash }
      : null;
  }),
  write: (record: AdminPinRecord | null) => record && JSON.stringify(record),
};

/** Written with a new text each time that a window locks: all others see it change and lock too. */
export const LOCK_REQUEST_KEY = 'kestrane.interfaceLockRequest';
