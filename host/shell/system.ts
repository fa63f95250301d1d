import { spawn } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';

/** Gives a link or a file to the program that the system has for it. */
export async function openExternal(target: string): Promise<void> {
  const [program, ...args] =
    process.platform === 'darwin'
      ? ['open', target]
      : process.platform === 'win32'
        ? ['rundll32', 'url.dll,FileProtocolHandler', target]
        : ['xdg-open', target];
  if (!program || target.startsWith('-')) throw new Error(`“${target}” is no link or file`);
  const opener = spawn(program, args, { stdio: 'ignore', detached: true });
  const ended = new Promise<number | null>((resolve, reject) => {
    opener.on('error', () => reject(new Error(`This computer has no "${program}" to open it with`)));
    opener.on('exit', resolve);
  });
  opener.unref();
  // Some openers stay as long as the program that they started.
  const code = await Promise.race([ended, pause(2000, 0, { ref: false })]);
  if (code !== 0) throw new Error(`The system found no program for “${target}”`);
}
