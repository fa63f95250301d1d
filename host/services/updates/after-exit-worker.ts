import { spawn } from 'node:child_process';
import { once } from 'node:events';

// A process of its own that outlives the application: see `runAfterExit`.

const commands: string[][] = JSON.parse(process.argv[2] ?? '[]');

console.log('ready');
await once(process.stdin.resume(), 'close');
for (const [index, [program = '', ...args]] of commands.entries()) {
  const isLast = index === commands.length - 1;
  const child = spawn(program, args, { stdio: 'ignore', detached: isLast });
  // Nobody is there to be told of a failure; the old version starts again.
  await once(child, isLast ? 'spawn' : 'exit').catch(() => {});
  child.unref();
}
