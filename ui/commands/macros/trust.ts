/*
 * Stores a mark in page storage under a key made of the show's id, the macro's id and the SHA-256
 * of its script, so a changed script gets a key of its own; other modes store nothing.
 */
import { bytesToHex } from '../../../domain/core/bytes';
import type { Macro } from '../../../domain/records/macros';
import type { App } from '../../app/app';
import { readText, writeText } from '../../app/storage/page-storage';

const trusted = 'trusted';

/** Remembers on this computer that exactly this script was run here. */
export async function markScriptTrusted(app: App, { id, mode, script }: Macro): Promise<void> {
  if (mode !== 'javascript') return;
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(script));
  const key = `kestrane.macroTrust.${app.show.getState().show.id}.${id}.${bytesToHex(new Uint8Array(hash))}`;
  if (readText(app.storage, key) !== trusted) writeText(app.storage, key, trusted);
}
