/*
 * Asks the update service whether a newer version exists and reduces its reply to known fields of
 * known types. Failures to connect and refusals by the server become answers with `ok: false`, so
 * the caller needs no `catch`.
 */
import { isRecord } from '../../../domain/core/maps';
import { explain } from '../../files';
import type { HttpClient } from '../safe-fetch';

/** What the maker's update service says about newer versions. */
export interface ServiceAnswer {
  ok: boolean;
  updateAvailable?: boolean;
  currentVersion?: string;
  latest?: { version: string; channel: string };
  error?: string;
}

/**
 * Only Linux names the processor, and only for two of them: x64 gives `linux-x64`, any other than
 * arm64 plain `linux`.
 */
export function updatePlatform(): string {
  const { platform, arch } = process;
  if (platform === 'darwin') return 'mac';
  if (platform === 'win32') return 'win';
  return platform === 'linux' && ['x64', 'arm64'].includes(arch) ? `linux-${arch}` : 'linux';
}

export async function queryUpdateService(
  baseAddress: string,
  currentVersion: string,
  fetch: HttpClient,
): Promise<ServiceAnswer> {
  if (!baseAddress) return { ok: false, error: 'This build of Kestrane has no update service.' };
  const query = new URLSearchParams({ platform: updatePlatform(), currentVersion, channel: 'stable' });
  try {
    const response = await fetch(`${baseAddress.replace(/\/+$/, '')}/updates?${query}`, {
      headers: { Accept: 'application/json' },
      timeLimit: 30_000,
    });
    // A body that isn't JSON becomes null and then an answer with `ok: false` and no error text,
    // so a failed request falls back to its status.
    const answer = readAnswer(await response.json().catch(() => null));
    if (response.ok) return answer;
    return { ok: false, error: answer.error ?? `Request failed with ${response.status}` };
  } catch (error) {
    return { ok: false, error: `Could not reach the update service at ${baseAddress}: ${explain(error)}` };
  }
}

function readAnswer(value: unknown): ServiceAnswer {
  const answer = isRecord(value) ? value : {};
  // Empty text counts as absent, so that the `??` fallbacks here and in the callers take effect.
  const text = (field: unknown) => (typeof field === 'string' && field !== '' ? field : undefined);
  const latest = isRecord(answer.latest) ? answer.latest : {};
  const version = text(latest.version);
  return {
    ok: Boolean(answer.ok),
    updateAvailable: Boolean(answer.updateAvailable),
    currentVersion: text(answer.currentVersion),
    latest: version ? { version, channel: text(latest.channel) ?? 'stable' } : undefined,
    error: text(answer.error),
  };
}
