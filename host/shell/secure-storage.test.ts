import { expect, test, vi } from 'vitest';
import { openSecureStorage } from './secure-storage';

test('a secret survives a restart through the key in the keyring, and nothing is written before there is one', async () => {
  let stored: string | null = null;
  const keyring = {
    read: async () => stored,
    write(key: string) {
      stored = key;
    },
  };

  const first = await openSecureStorage(keyring);
  expect(stored).toBeNull();
  const encrypted = first.encrypt('pässword');
  expect(Buffer.from(encrypted, 'base64').toString()).not.toContain('ssword');

  const second = await openSecureStorage(keyring);
  expect(second.decrypt(encrypted)).toBe('pässword');
  const tampered = Buffer.from(encrypted, 'base64');
  tampered.writeUInt8(tampered.readUInt8(30) ^ 1, 30);
  expect(() => second.decrypt(tampered.toString('base64'))).toThrow();
});

test('without a keyring nothing is encrypted', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const storage = await openSecureStorage({ read: () => Promise.reject(new Error('no service')), write: () => {} });
  expect(storage.available()).toBe(false);
  expect(() => storage.encrypt('x')).toThrow('Secure credential storage is unavailable on this computer');
});
