import type { Dirent } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir, userInfo } from 'node:os';
import path from 'node:path';
import { ownFolders } from './own-folders';
import type { FileChoice, FileVerdict, FolderEntry, FolderListing } from './page-messages';

// What a file dialog in a page shows and asks of the disk.

const collator = new Intl.Collator(undefined, { numeric: true });

/** The first of these folders that can be read. */
export async function listFirst(folders: (string | undefined)[]): Promise<FolderListing> {
  for (const folder of folders) {
    const listing = folder && (await listFolder(folder).catch(() => null));
    if (listing) return listing;
  }
  return listFolder(path.parse(homedir()).root);
}

export async function listFolder(folder: string): Promise<FolderListing> {
  const found = await readdir(folder, { withFileTypes: true }).catch((error) => {
    throw new Error(explain(error, `“${path.basename(folder) || folder}” can't be opened`));
  });
  const visible = found.filter(({ name }) => !name.startsWith('.') && name !== 'desktop.ini');
  const entries: FolderEntry[] = [];
  // In small groups: file operations of the output must not queue up behind thousands of these.
  for (let start = 0; start < visible.length; start += 32) {
    const group = await Promise.all(visible.slice(start, start + 32).map((entry) => describe(folder, entry)));
    entries.push(...group.filter((entry) => entry !== null));
  }
  entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || collator.compare(a.name, b.name));
  return { path: folder, trail: trailTo(folder), places: await places(), entries };
}

async function describe(folder: string, { name }: Dirent): Promise<FolderEntry | null> {
  try {
    const found = await stat(path.join(folder, name));
    return { name, isFolder: found.isDirectory(), size: found.size, modified: found.mtimeMs };
  } catch {
    return null; // a link to nowhere
  }
}

function trailTo(folder: string): FolderListing['trail'] {
  const { root } = path.parse(folder);
  const names = folder.slice(root.length).split(path.sep).filter(Boolean);
  return [
    { name: root === '/' ? 'Computer' : root, path: root },
    ...names.map((name, index) => ({ name, path: path.join(root, ...names.slice(0, index + 1)) })),
  ];
}

async function places(): Promise<FolderListing['places']> {
  const own = Object.entries(await ownFolders()).map(([name, place]) => ({ name, path: place }));
  const candidates = [{ name: 'Home', path: homedir() }, ...own, ...(await drives())];
  const exist = await Promise.all(
    candidates.map(({ path: place }) =>
      stat(place).then(
        () => true,
        () => false,
      ),
    ),
  );
  return candidates.filter((_, index) => exist[index]);
}

/** Memory sticks and other disks. */
async function drives(): Promise<FolderListing['places']> {
  if (process.platform === 'win32') {
    return [...'CDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => ({ name: `${letter}:`, path: `${letter}:\\` }));
  }
  const { username } = userInfo();
  const parents = process.platform === 'darwin' ? ['/Volumes'] : [`/media/${username}`, `/run/media/${username}`];
  const lists = await Promise.all(
    parents.map(async (parent) =>
      (await readdir(parent).catch(() => [])).map((name) => ({ name, path: path.join(parent, name) })),
    ),
  );
  return [...lists.flat(), { name: 'Computer', path: '/' }];
}

export async function makeFolder(parent: string, name: string): Promise<string> {
  if (!name || name !== path.basename(name) || name === '.' || name === '..')
    throw new Error('Enter a name without slashes');
  const problem = problemOf(name);
  if (problem) throw new Error(problem);
  const folder = path.join(parent, name);
  await mkdir(folder).catch((error) => {
    throw new Error(explain(error, `“${name}” can't be created`));
  });
  return folder;
}

/** What keeps a name or a whole path from being one of a new file. Windows would write "A: B" into a file "A". */
export function problemOf(name: string, platform = process.platform): string | undefined {
  const isWrong = platform === 'win32' && /[<>:"|?*]/.test(name.replace(/^[a-z]:(?=[\\/])/i, ''));
  return isWrong ? 'A name on Windows has none of < > : " | ? *' : undefined;
}

/** A name may also be a whole path, or that of a folder, which is then opened. */
export async function judge(kind: 'open' | 'save', choice: FileChoice): Promise<FileVerdict> {
  const problem = choice.name ? kind === 'save' && problemOf(choice.name) : 'Enter a name';
  if (problem) return { problem };
  let file = path.resolve(choice.folder, choice.name.replace(/^~(?=$|[\\/])/, homedir()));
  let found = await stat(file).catch(() => null);
  if (found?.isDirectory()) return { openFolder: file };
  if (kind === 'open') return found ? { chosen: file } : { problem: `“${choice.name}” was not found` };

  const endings = choice.extensions.filter((ending) => ending !== '*');
  const endingOf = (name: string) => endings.find((ending) => name.toLowerCase().endsWith(`.${ending.toLowerCase()}`));
  const ending = endingOf(file);
  // A dialog begins with the name selected up to its ending, and whoever types all of it has two.
  const typed = ending && file.slice(0, -ending.length - 1);
  if (endings[0] && !ending) file += `.${endings[0]}`;
  else if (!found && typed && endingOf(typed)) file = typed;
  found = await stat(file).catch(() => null);
  if (found?.isDirectory()) return { problem: `“${path.basename(file)}” is a folder` };
  if (found && !choice.replace) return { exists: path.basename(file) };
  const parent = await stat(path.dirname(file)).catch(() => null);
  return parent?.isDirectory() ? { chosen: file } : { problem: `The folder “${path.dirname(file)}” does not exist` };
}

function explain(error: NodeJS.ErrnoException, sentence: string): string {
  const reasons: Record<string, string> = {
    EACCES: 'permission denied',
    EPERM: 'permission denied',
    EEXIST: 'it exists already',
    ENOENT: 'it does not exist',
    ENOSPC: 'the disk is full',
    EROFS: 'the disk is read-only',
  };
  return `${sentence}: ${reasons[error.code ?? ''] ?? error.message}`;
}
