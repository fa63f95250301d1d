import { join } from 'node:path';
import { asList } from '../../domain/core/read';
import { loadJsonConfig, savePrivateConfig } from '../settings/json-config';
import type { Shell, ShellWindow } from '../shell/types';

interface SongServersOptions {
  shell: Pick<Shell, 'showMessageBox'>;
  userData: string;
  owner(): ShellWindow | null;
  platform?: NodeJS.Platform;
}

const REFUSED = {
  ok: false as const,
  missing: true,
  error: 'Kestrane was not allowed to look for the song on its server',
};

/**
 * Windows shows the login of its user to each server on which somebody looks for a file, and a stranger's show can name
 * any. So the operator is asked about one from which this computer has loaded nothing yet.
 */
export class SongServers {
  private readonly file: string;
  private readonly known: Set<unknown>;
  /** One that was refused stays so until the next start. */
  private readonly asked = new Map<string, Promise<boolean>>();

  constructor(private readonly options: SongServersOptions) {
    this.file = join(options.userData, 'song-servers.json');
    this.known = new Set(asList(loadJsonConfig(this.file, { known: [] as unknown }).known));
  }

  /** The operator has chosen a song there. */
  async trust(path: string | undefined): Promise<void> {
    const server = this.serverOf(path);
    if (!server || this.known.has(server)) return;
    this.known.add(server);
    await savePrivateConfig(this.file, { known: [...this.known] }).catch((error) => {
      console.warn('Could not remember the server of a song:', error);
    });
  }

  async look<Answer>(path: unknown, read: () => Promise<Answer>): Promise<Answer | typeof REFUSED> {
    const server = this.serverOf(path);
    if (!server || this.known.has(server)) return read();
    const answer = this.asked.get(server) ?? this.ask(server, String(path));
    this.asked.set(server, answer);
    return (await answer) ? read() : REFUSED;
  }

  private async ask(server: string, path: string): Promise<boolean> {
    const pressed = await this.options.shell.showMessageBox(this.options.owner(), {
      type: 'question',
      message: `Look for a song on “${server}”?`,
      detail: `The show names ${path}. Your computer shows its login to a server that it looks on, and has loaded no song from this one yet.`,
      buttons: ['Look There', 'Leave It'],
      defaultId: 1,
      cancelId: 1,
    });
    if (pressed !== 0) return false;
    await this.trust(path);
    return true;
  }

  private serverOf(path: unknown): string | undefined {
    if (typeof path !== 'string' || (this.options.platform ?? process.platform) !== 'win32') return undefined;
    return /^[\\/]{2}(?:[?.][\\/]UNC[\\/])?([^\\/?.][^\\/]*)/i.exec(path.trim())?.[1]?.toLowerCase();
  }
}
