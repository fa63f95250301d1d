import { createPublicKey, verify } from 'node:crypto';
import { isRecord } from '../../../domain/core/maps';
import { hasText, textOr } from '../../../domain/core/read';
import type { HttpClient } from '../safe-fetch';
import type { UpdateInfo } from './facility';

// A feed is a folder on any web server, with a file such as "stable-linux-x64.json" for each platform:
//
//   { "version": "1.4.0", "releaseName": "…", "releaseDate": "…", "releaseNotes": "…",
//     "package": { "url": "Kestrane-1.4.0.deb", "size": 81234567, "sha512": "…", "signature": "…" } }
//
// The package's address may be relative to the file. The signature is the publisher's, made with an Ed25519 key over the
// text "1.4.0 <sha512>", so that an older package can't be passed off as a newer one. Both are written in base 64.

interface UpdatePackage {
  url: URL;
  size: number;
  sha512: string;
  signature: string;
}

export interface FeedEntry {
  info: UpdateInfo;
  package: UpdatePackage;
}

export async function readFeed(baseAddress: string, platform: string, fetch: HttpClient): Promise<FeedEntry> {
  const address = `${baseAddress.replace(/\/+$/, '')}/stable-${platform}.json`;
  const response = await fetch(address, { headers: { Accept: 'application/json' }, timeLimit: 30_000 });
  if (!response.ok) throw new Error(`The update feed answered with ${response.status}.`);
  const entry = parseEntry(await response.json().catch(() => null), response.url);
  if (!entry) throw new Error('The update feed is damaged.');
  return entry;
}

function parseEntry(feed: unknown, address: string): FeedEntry | null {
  if (!isRecord(feed) || !isRecord(feed.package)) return null;
  const { version } = feed;
  const { url, size, sha512, signature } = feed.package;
  if (!hasText(version) || !parseVersion(version) || !hasText(url) || !URL.canParse(url, address)) return null;
  if (!Number.isSafeInteger(size) || Number(size) <= 0 || !hasText(sha512)) return null;
  const place = new URL(url, address);
  const info: UpdateInfo = { version, files: [{ url: place.href, size: Number(size) }] };
  for (const field of ['releaseName', 'releaseDate', 'releaseNotes'] as const) {
    const value = feed[field];
    if (hasText(value)) info[field] = value;
  }
  return {
    info,
    package: { url: place, size: Number(size), sha512, signature: textOr(signature, '') },
  };
}

function parseVersion(version: string): { numbers: number[]; isPreRelease: boolean } | null {
  const [, major, minor, patch, rest] = /^(\d+)\.(\d+)\.(\d+)(-[\w.-]+)?$/.exec(version) ?? [];
  return major ? { numbers: [major, minor, patch].map(Number), isPreRelease: rest !== undefined } : null;
}

/** True for a finished version after the present one. */
export function isNewer(version: string, present: string): boolean {
  const offered = parseVersion(version);
  const installed = parseVersion(present);
  if (!offered || !installed || offered.isPreRelease) return false;
  for (const [index, number] of offered.numbers.entries()) {
    const difference = number - (installed.numbers[index] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return installed.isPreRelease;
}

/** The key as the base 64 of its SPKI form. */
export function isSignedBy(publicKey: string, { info, package: { sha512, signature } }: FeedEntry): boolean {
  const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' });
  return verify(null, Buffer.from(`${info.version} ${sha512}`), key, Buffer.from(signature, 'base64'));
}
