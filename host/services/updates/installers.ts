import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { extname } from 'node:path';

type Command = string[];

/** All of them ask for the rights that they need, and end when they are done. */
const INSTALLERS: Record<string, (file: string) => Command> = {
  '.exe': (file) => [file],
  '.msi': (file) => ['msiexec', '/i', file],
  '.pkg': (file) => ['open', '-W', file],
  '.deb': (file) => ['pkexec', 'apt-get', 'install', '--yes', file],
};

export function installerFor(file: string): Command {
  const installer = INSTALLERS[extname(file).toLowerCase()];
  if (!installer) throw new Error('The update has a form that Kestrane can not install.');
  return installer(file);
}

/** The command that started this application. */
const RESTART: Command = [process.execPath, ...process.execArgv, ...process.argv.slice(1)];

/**
 * Leaves a small program behind (`after-exit-worker.ts`) that waits for the end of this one, runs the commands one after
 * the other, whatever becomes of them, and starts the application again.
 */
export async function runAfterExit(program: string, commands: Command[], restart = RESTART): Promise<void> {
  const heir = spawn(process.execPath, [program, JSON.stringify([...commands, restart])], {
    detached: true,
    // It says when it is ready, and hears of our end by the end of its input.
    stdio: ['pipe', 'pipe', 'ignore'],
  });
  const isReady = await Promise.race([
    once(heir.stdout, 'data').then(() => true),
    once(heir, 'exit').then(() => false),
  ]);
  if (!isReady) throw new Error('The installation could not be started.');
  heir.unref();
}
