import { homedir } from 'node:os';
import { join } from 'node:path';
import { APPLICATION_NAME } from './build';

/** The folder of the user's settings, autosaves and fixture library, where the system keeps such things. */
export function defaultUserData(): string {
  return join(applicationData(), APPLICATION_NAME);
}

function applicationData(): string {
  switch (process.platform) {
    case 'darwin':
      return join(homedir(), 'Library', 'Application Support');
    case 'win32':
      return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming');
    default:
      return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
  }
}
