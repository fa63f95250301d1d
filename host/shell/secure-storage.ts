import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { SecureStorage } from './types';

// Secrets stand encrypted in the settings files. Their one key is kept by the system's keyring, and nowhere else: where
// there is none, secrets are not stored.

export interface KeyStore {
  read(): Promise<string | null>;
  write(key: string): void;
}

const UNAVAILABLE = 'Secure credential storage is unavailable on this computer';

function systemKeyring(): KeyStore {
  // The other store that Linux offers forgets everything at a restart.
  const place = ['Kestrane', 'settings', { linux: { store: 'secret-service' } }] as const;
  // Loaded when it is needed: a system that it does not fit has no keyring, and light all the same.
  let library: typeof import('@napi-rs/keyring');
  return {
    async read() {
      library = await import('@napi-rs/keyring');
      return new library.AsyncEntry(...place).getPassword();
    },
    write: (key) => new library.Entry(...place).setPassword(key),
  };
}

/** The system may first ask the operator to unlock the keyring: no window should wait for this. */
export async function openSecureStorage(store: KeyStore = systemKeyring()): Promise<SecureStorage> {
  let key: Buffer | null = null;
  let isStored = false;
  try {
    const stored = await store.read();
    isStored = stored !== null;
    key = stored === null ? randomBytes(32) : Buffer.from(stored, 'base64');
  } catch (error) {
    console.warn('The system has no keyring:', error instanceof Error ? error.message : error);
  }

  return {
    available: () => key !== null,
    encrypt(text) {
      if (!key) throw new Error(UNAVAILABLE);
      if (!isStored) store.write(key.toString('base64'));
      isStored = true;
      const start = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', key, start);
      const secret = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([start, cipher.getAuthTag(), secret]).toString('base64');
    },
    decrypt(encrypted) {
      if (!key) throw new Error(UNAVAILABLE);
      const bytes = Buffer.from(encrypted, 'base64');
      const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, 12), { authTagLength: 16 });
      decipher.setAuthTag(bytes.subarray(12, 28));
      return Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString('utf8');
    },
  };
}
