/*
 * Takes a picture out of a data URL, writes it to a private folder and opens it with the system's
 * viewer. Type, data and size are checked before anything touches the disk. Any failure, also one
 * of the viewer, comes back as `ok: false` with its reason.
 */
import { createHash } from 'node:crypto';
import { join, parse } from 'node:path';
import { isRecord } from '../../domain/core/maps';
import type { BridgeResult } from '../bridge/channels';
import { explain, makePrivateFolderAmongOthers, replaceFile } from '../files';

/**
 * The ending comes from this list and never from the file name in the request, so only these four
 * kinds of file are handed to the system.
 */
const MEDIA_EXTENSIONS = new Map([
  ['image/png', '.png'],
  ['image/jpeg', '.jpg'],
  ['image/webp', '.webp'],
  ['image/svg+xml', '.svg'],
]);

const MAX_MEDIA_BYTES = 30 * 1024 * 1024;

interface MediaServices {
  /** Pictures stay here: their viewer may read them again. */
  folder: string;
  /** Opens a file with the program that the system has for it. */
  openFile(path: string): Promise<void>;
}

/** Shows a picture of a fixture type in the system's own viewer. */
export async function openEmbeddedMedia(
  { folder, openFile }: MediaServices,
  request: unknown,
): Promise<BridgeResult<{ path: string }>> {
  try {
    const { dataUrl, fileName } = isRecord(request) ? request : {};
    const { bytes, extension } = decodeEmbeddedMedia(dataUrl);
    // The folder that comes back need not be the one asked for, as when another user owns that
    // one. The path must be built from `own`.
    const own = makePrivateFolderAmongOthers(folder);
    const path = join(own, temporaryMediaName(fileName, extension, bytes));
    await replaceFile(path, bytes);
    await openFile(path);
    return { ok: true, path };
  } catch (error) {
    return { ok: false, error: explain(error) };
  }
}

function decodeEmbeddedMedia(dataUrl: unknown): { bytes: Uint8Array; extension: string } {
  const text = typeof dataUrl === 'string' ? dataUrl : '';
  const comma = text.indexOf(',');
  // Without a comma the slice is empty and nothing matches. Other parameters are refused as well:
  // `data:image/png;charset=x,` does not fit the pattern.
  const [, type, isBase64] = /^data:([^;,]+)(;base64)?$/i.exec(text.slice(0, Math.max(0, comma))) ?? [];
  if (!type) throw new Error('The fixture image is not embedded correctly');
  const extension = MEDIA_EXTENSIONS.get(type.toLowerCase());
  if (!extension) throw new Error('Unsupported fixture image type');
  const data = text.slice(comma + 1);
  // `Buffer.from` skips characters that are not base64 and does not throw, so data of nothing else
  // ends as an empty picture below.
  const bytes = isBase64 ? Buffer.from(data, 'base64') : percentDecoded(data);
  if (bytes.length === 0) throw new Error('The fixture image is empty');
  if (bytes.length > MAX_MEDIA_BYTES) throw new Error('The fixture image is too large to open');
  return { bytes, extension };
}

function percentDecoded(data: string): Uint8Array {
  try {
    // Throws on a broken escape such as a lone '%'.
    return Buffer.from(decodeURIComponent(data));
  } catch {
    throw new Error('The fixture image is not embedded correctly');
  }
}

/** The same picture always gets the same name, and the name stays inside its folder. */
function temporaryMediaName(fileName: unknown, extension: string, bytes: Uint8Array): string {
  const name = typeof fileName === 'string' ? parse(fileName).name : '';
  // '../My Fixture!.png' has become 'My Fixture!' by now, turns into 'My-Fixture-' and ends as
  // 'My-Fixture'. Dots at the ends go too, so '..' leaves nothing and gets the fallback.
  const stem = name.replace(/[^A-Za-z0-9._-]+/g, '-').replace(/^[.-]+|[.-]+$/g, '') || 'fixture-image';
  // The hash of the content keeps different pictures apart that share a file name.
  return `${stem}-${createHash('sha256').update(bytes).digest('hex').slice(0, 12)}${extension}`;
}
