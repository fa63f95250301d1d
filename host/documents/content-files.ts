import { webcrypto } from 'node:crypto';
import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissing, replaceFile } from '../files';

const NAME = /[0-9a-f]{64}\.[a-z0-9]{1,5}/g;

/** Beside everything else that this thread does: a fixture file can have many megabytes. */
export const hashOf = async (bytes: Uint8Array) =>
  Buffer.from(await webcrypto.subtle.digest('SHA-256', bytes)).toString('hex');

/**
 * Files that are written once and never changed. Their names say what is in them: so equal ones are one, and a damaged one
 * is noticed.
 */
export class ContentFiles {
  constructor(private readonly folder: string) {}

  /** Answers with the name. A damaged file is whole again then. */
  async write(bytes: Uint8Array, ending: string): Promise<string> {
    const name = (await hashOf(bytes)) + ending;
    if (!(await this.read(name))) await replaceFile(join(this.folder, name), bytes);
    return name;
  }

  /** Nothing when the file is gone or damaged. */
  async read(name: string): Promise<Uint8Array | undefined> {
    if (name.match(NAME)?.[0] !== name) return undefined;
    const bytes = await readFile(join(this.folder, name)).catch(() => undefined);
    return bytes && name.startsWith(await hashOf(bytes)) ? bytes : undefined;
  }

  /** Removes all that none of these texts names, and what a killed run has left half written. */
  async keepOnly(texts: readonly string[]): Promise<void> {
    const named = new Set(texts.flatMap((text) => text.match(NAME) ?? []));
    const names = await readdir(this.folder).catch((error) => {
      if (isMissing(error)) return [];
      throw error;
    });
    for (const name of names) if (!named.has(name)) await rm(join(this.folder, name), { force: true });
  }
}
