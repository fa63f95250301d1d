/*
 * Brings audio files to the page, either whole as a base64 data URL or as an address that the
 * shell offers. An import asks for a file, copies it first if it is to be managed, and then goes
 * through `readAudioAsset` or `describe`. Loading and offering take a path that is already known
 * and share `answer` for checks and failures. Each way passes `audioMimeType` before the file is
 * copied, read or offered.
 */
import { createHash } from 'node:crypto';
import { copyFile, open, stat } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import type { AudioStorageMode, BridgeResult, HostAudioAsset, OfferedAudioAsset } from '../bridge/channels';
import { explain, makePrivateFolder } from '../files';
import { JsonBytes } from '../shell/json-bytes';
import type { Shell, ShellWindow } from '../shell/types';

/**
 * Keys are lower case with their dot, as `audioMimeType` looks them up. The import dialog offers
 * the same endings without the dot.
 */
const AUDIO_MIME_TYPES = new Map([
  ['.mp3', 'audio/mpeg'],
  ['.wav', 'audio/wav'],
  ['.m4a', 'audio/mp4'],
  ['.aac', 'audio/aac'],
  ['.ogg', 'audio/ogg'],
  ['.oga', 'audio/ogg'],
  ['.flac', 'audio/flac'],
]);

const STORAGE_MODES: AudioStorageMode[] = ['embedded', 'referenced', 'managed'];

/** A page can hold no longer text than 512 MB, and as text a file takes a third more. */
const MAX_AUDIO_BYTES = 380 * 1024 * 1024;

/** A multiple of 3 bytes, small enough that the light does not wait for it. */
const PIECE = 384 * 1024;

/** The asset with its `dataUrl` as the page will parse it. */
type AudioAsset = Omit<HostAudioAsset, 'dataUrl'> & { dataUrl: JsonBytes };

interface AudioServices {
  shell: Shell;
  /** Holds the copies that belong to this installation. */
  audioAssetDirectory: string;
  /**
   * Goes only into the name of a managed copy's folder; tests pass a counter.
   */
  now?: () => number;
}

export async function importAudioAsset(
  { shell, audioAssetDirectory, now = Date.now }: AudioServices,
  owner: ShellWindow | null,
  mode: unknown,
): Promise<BridgeResult<(AudioAsset | OfferedAudioAsset) & { storageMode: AudioStorageMode }>> {
  try {
    const chosen = await shell.showOpenDialog(owner, {
      title: 'Import Cue Stack Audio',
      filters: [{ name: 'Audio', extensions: [...AUDIO_MIME_TYPES.keys()].map((ending) => ending.slice(1)) }],
    });
    if (!chosen) return { ok: false, cancelled: true };
    // The mode comes unchecked from the window. Anything unknown becomes 'referenced', which
    // copies nothing.
    const storageMode = STORAGE_MODES.find((known) => known === mode) ?? 'referenced';
    let path = chosen;
    if (storageMode === 'managed') {
      // Called only for its throw: an unsupported file must fail before folders and a copy are
      // made.
      audioMimeType(chosen);
      // The time is hashed along with the path, so importing the same file again later gets a new
      // folder and does not overwrite the earlier copy.
      const prefix = createHash('sha256').update(`${chosen}${now()}`).digest('hex').slice(0, 16);
      // Each has a folder of its own, and so keeps its name.
      path = join(audioAssetDirectory, prefix, basename(chosen));
      makePrivateFolder(audioAssetDirectory);
      makePrivateFolder(dirname(path));
      await copyFile(chosen, path);
    }
    // For a managed file `path` is already the copy, so the page is given that one and not the
    // file that was chosen.
    const asset = await (storageMode === 'embedded' ? readAudioAsset(path) : describe(shell, path));
    return { ok: true, storageMode, ...asset };
  } catch (error) {
    return { ok: false, error: explain(error) };
  }
}

export const loadAudioAsset = (path: unknown) => answer(path, readAudioAsset);

/** As text a song of five minutes takes seconds to reach the page. */
export const offerAudioAsset = (shell: Shell, path: unknown) => answer(path, (known) => describe(shell, known));

/**
 * A path that is blank or no text is answered without `missing`. Every failure while reading sets
 * it, also an unsupported type or a file that is too large.
 */
async function answer<Asset extends object>(
  path: unknown,
  read: (path: string) => Promise<Asset>,
): Promise<BridgeResult<Asset> & { missing?: boolean }> {
  if (typeof path !== 'string' || !path.trim()) return { ok: false, error: 'Audio path is missing' };
  try {
    return { ok: true, ...(await read(path)) };
  } catch (error) {
    return { ok: false, missing: true, error: explain(error) };
  }
}

async function describe(shell: Shell, path: string): Promise<OfferedAudioAsset> {
  const mimeType = audioMimeType(path);
  const found = await stat(path);
  // A folder named like a song would pass the check of its ending, and `stat` succeeds on it too.
  if (!found.isFile()) throw new Error('The audio file is no file');
  return { name: basename(path), path, mimeType, size: found.size, address: shell.offerFile(path, mimeType) };
}

/**
 * Writes the data URL as a finished JSON string, quotes included, straight into one buffer. The
 * file is never held whole as text, and base64 has no characters that JSON would have to escape.
 */
async function readAudioAsset(path: string): Promise<AudioAsset> {
  const mimeType = audioMimeType(path);
  const file = await open(path);
  try {
    const { size } = await file.stat();
    if (size > MAX_AUDIO_BYTES) throw new Error('The audio file is too large to load');
    const start = `"data:${mimeType};base64,`;
    // Every 3 bytes, or a started group of them, become 4 characters: 5 bytes take 8. The 1 is for
    // the closing quote. The buffer starts with arbitrary content, so this length must match
    // exactly what is written below.
    const json = Buffer.allocUnsafe(start.length + Math.ceil(size / 3) * 4 + 1);
    let end = json.write(start, 'latin1');
    const piece = Buffer.allocUnsafe(PIECE);
    for (let position = 0; position < size; ) {
      const { bytesRead } = await file.read(piece, 0, Math.min(PIECE, size - position), position);
      // Only the last piece may end within a group of three bytes.
      const used = position + bytesRead === size ? bytesRead : bytesRead - (bytesRead % 3);
      // Nothing usable came although `size` promised more, so the file has shrunk. Without this
      // throw the loop would never end.
      if (used === 0) throw new Error('The audio file changed while it was read');
      end += json.write(piece.toString('base64', 0, used), end, 'latin1');
      position += used;
    }
    json.write('"', end, 'latin1');
    return { name: basename(path), path, mimeType, size, dataUrl: new JsonBytes(json) };
  } finally {
    await file.close();
  }
}

function audioMimeType(path: string): string {
  // Goes by the name alone and ignores case, so 'Song.MP3' is accepted; the content is not looked
  // at.
  const mimeType = AUDIO_MIME_TYPES.get(extname(path).toLowerCase());
  if (!mimeType) throw new Error('Unsupported audio file type');
  return mimeType;
}
