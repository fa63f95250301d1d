import { asList, asObject, hasText, optionalText, textOr } from '../../../domain/core/read';
import { normalisePermission } from '../../../domain/remote/permissions';
import { explain, FileQueue } from '../../files';
import { loadJsonConfig, savePrivateConfig } from '../../settings/json-config';
import type { SecureStorage } from '../../shell/types';
import { describeDevice, type PairedDevice } from './devices';

/** Keeps the paired devices from one start to the next, their tokens encrypted. */
export class DeviceFile {
  private readonly queue = new FileQueue();
  /** By the id of the device. Where this computer can keep no secrets there are none. */
  private readonly encrypted = new Map<string, string>();

  /** Settles when the last list has reached its file. */
  written: Promise<void> = Promise.resolve();
  /** Waits for its turn. Phones come and go faster than a slow disk writes. */
  private newest: readonly PairedDevice[] | undefined;

  constructor(
    private readonly path: string,
    private readonly secureStorage: () => Promise<SecureStorage>,
  ) {}

  /** Without their tokens. */
  read(): PairedDevice[] {
    const stored = asList(loadJsonConfig<{ devices: unknown }>(this.path, { devices: [] }).devices);
    return stored.flatMap((entry) => {
      const { id, name, type, permission, approvedAt, lastSeenAt, isNew, encryptedToken } = asObject(entry);
      if (!hasText(id)) return [];
      if (hasText(encryptedToken)) this.encrypted.set(id, encryptedToken);
      return {
        id,
        ...describeDevice(name, type),
        permission: normalisePermission(permission),
        approvedAt: textOr(approvedAt, ''),
        lastSeenAt: optionalText(lastSeenAt),
        ...(isNew === true && { isNew }),
        authToken: '',
      };
    });
  }

  /** For this the system may ask the operator to unlock the keyring. What can't be read any more is left out. */
  async readTokens(): Promise<Map<string, string>> {
    const tokens = new Map<string, string>();
    if (this.encrypted.size === 0) return tokens;
    const storage = await this.secureStorage();
    for (const [id, encrypted] of this.encrypted) {
      try {
        tokens.set(id, storage.decrypt(encrypted));
      } catch {
        // This phone has to pair again.
      }
    }
    return tokens;
  }

  /** A list that can't be written costs the phones a new pairing, and nothing else. */
  write(devices: readonly PairedDevice[]): void {
    const isWaiting = this.newest !== undefined;
    this.newest = devices;
    if (isWaiting) return;
    this.written = this.queue
      .run(this.path, () => {
        const list = this.newest ?? devices;
        this.newest = undefined;
        return this.save(list);
      })
      .catch((error) => console.warn('The paired devices could not be stored:', explain(error)));
  }

  private async save(devices: readonly PairedDevice[]): Promise<void> {
    const storage = devices.some(({ authToken }) => authToken !== '') ? await this.secureStorage() : undefined;
    const stored = devices.map(({ authToken, ...device }) => {
      if (authToken && storage?.available()) this.encrypted.set(device.id, storage.encrypt(authToken));
      return { ...device, encryptedToken: this.encrypted.get(device.id) };
    });
    await savePrivateConfig(this.path, { devices: stored });
  }
}
