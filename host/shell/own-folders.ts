import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';
import { type RunCommand, runCommand } from '../run-command';

interface OwnFolders {
  Desktop: string;
  Documents: string;
  Downloads: string;
}

const KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';

let found: Promise<OwnFolders> | undefined;

/** Where the operator's files lie. */
export function ownFolders(): Promise<OwnFolders> {
  found ??= findOwnFolders();
  return found;
}

/** Windows moves these folders when OneDrive keeps them, and its registry knows where they are. */
export async function findOwnFolders(
  platform = process.platform,
  environment = process.env,
  run: RunCommand = runCommand,
): Promise<OwnFolders> {
  const inHome = (name: string) => path.join(homedir(), name);
  const folders = { Desktop: inHome('Desktop'), Documents: inHome('Documents'), Downloads: inHome('Downloads') };
  if (platform !== 'win32') return folders;
  // Without "chcp" the names of people lose their accents.
  const { output } = await run('cmd', ['/d', '/c', 'chcp', '65001', '>nul', '&', 'reg', 'query', KEY]);
  const read = (value: string, otherwise: string) => {
    const [, written = ''] = new RegExp(`^\\s*${value}\\s+REG_\\w+\\s+(.*\\S)`, 'm').exec(output) ?? [];
    const folder = written.replace(/%([^%]+)%/g, (whole, name: string) => environment[name] ?? whole);
    return existsSync(folder) ? folder : otherwise;
  };
  return { ...folders, Desktop: read('Desktop', folders.Desktop), Documents: read('Personal', folders.Documents) };
}
