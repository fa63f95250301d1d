import { expect, it } from 'vitest';
import { moveOver } from './files';

it.each([
  ['win32', 4, 'moved'],
  ['linux', 1, 'In use'],
] as const)('a file that a virus scanner reads for a moment, on %s, takes %i tries', async (system, tries, end) => {
  let tried = 0;
  const move = async () => {
    tried += 1;
    if (tried <= 3) throw Object.assign(new Error('In use'), { code: 'EPERM' });
  };
  const moved = moveOver('new', 'old', move, system).then(
    () => 'moved',
    (error: Error) => error.message,
  );
  expect([await moved, tried]).toEqual([end, tries]);
});
