import { bytesToHex } from '../../../domain/core/bytes';
import type { AdminPinRecord } from '../../app/storage/admin-pin';

const ITERATIONS = 150_000;

/** Each PIN gets a salt of its own. The salt counts as the text that is stored, not as the bytes that it spells. */
export async function hashAdminPin(
  pin: string,
  salt = bytesToHex(crypto.getRandomValues(new Uint8Array(16))),
): Promise<AdminPinRecord> {
  const text = new TextEncoder();
  const key = await crypto.subtle.importKey('raw', text.encode(pin), 'PBKDF2', false, ['deriveBits']);
  const derivation = { name: 'PBKDF2', hash: 'SHA-256', salt: text.encode(salt), iterations: ITERATIONS };
  const bits = await crypto.subtle.deriveBits(derivation, key, 256);
  return { salt, hash: bytesToHex(new Uint8Array(bits)) };
}

export async function verifyAdminPin(pin: string, { salt, hash }: AdminPinRecord): Promise<boolean> {
  return (await hashAdminPin(pin, salt)).hash === hash;
}
