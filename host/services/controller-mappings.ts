/*
 * Saves controller mappings to a JSON file that the user chooses, and reads such a file back. A
 * cancelled dialog gives `ok: false` without an error, while a real failure is thrown with a
 * readable message.
 */
import { readFile } from 'node:fs/promises';
import type { BridgeResult } from '../bridge/channels';
import { explain, replaceOperatorsFile } from '../files';
import type { Shell, ShellWindow } from '../shell/types';

const FILTERS = [{ name: 'Kestrane Controller Mappings', extensions: ['kestrane-midi.json', 'json'] }];

/** These two let a failure reach the window that asked. */
export async function exportMidiMappings(
  shell: Shell,
  owner: ShellWindow | null,
  mappings: unknown,
): Promise<BridgeResult<{ path: string }>> {
  const path = await shell.showSaveDialog(owner, {
    title: 'Export Controller Mappings',
    defaultPath: 'Kestrane Controller Mappings.kestrane-midi.json',
    filters: FILTERS,
  });
  if (!path) return { ok: false };
  // Null or missing mappings are written as an empty list, so the field is always in the file.
  await replaceOperatorsFile(path, JSON.stringify({ version: 1, mappings: mappings ?? [] }, null, 2)).catch(rethrow);
  return { ok: true, path };
}

/** The window looks at every entry; the file is only read here. */
export async function importMidiMappings(
  shell: Shell,
  owner: ShellWindow | null,
): Promise<BridgeResult<{ path: string; data: unknown }>> {
  const path = await shell.showOpenDialog(owner, { title: 'Import Controller Mappings', filters: FILTERS });
  if (!path) return { ok: false };
  // One `catch` serves both steps, so an unreadable file and broken JSON are explained alike. The
  // parsed value goes on whole, with its version.
  const data: unknown = await readFile(path, 'utf8').then(JSON.parse).catch(rethrow);
  return { ok: true, path, data };
}

/**
 * Returning `never` lets the `catch` calls leave the type of their promise as it is. The first
 * error stays reachable as `cause`.
 */
function rethrow(error: unknown): never {
  throw new Error(explain(error), { cause: error });
}
