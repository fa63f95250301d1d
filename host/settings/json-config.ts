import { readFileSync } from 'node:fs';
import { chmod, mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { isRecord } from '../../domain/core/maps';
import { writeInPlace } from '../files';

/** The stored fields over the defaults; the defaults alone when the file is missing, damaged or holds something else. */
export function loadJsonConfig<Config extends object>(target: string, fallback: Config): Config {
  try {
    const stored: unknown = JSON.parse(readFileSync(target, 'utf8'));
    return isRecord(stored) ? { ...fallback, ...stored } : fallback;
  } catch {
    return fallback;
  }
}

/** For files with secrets in them: only their owner can read them. */
export async function savePrivateConfig(target: string, value: unknown): Promise<void> {
  await mkdir(dirname(target), { recursive: true, mode: 0o700 });
  await writeInPlace(target, JSON.stringify(value), 0o600);
  // The mode above counts only for a new file. Some file systems have no permissions.
  await chmod(target, 0o600).catch(() => {});
}
