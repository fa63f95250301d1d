import { afterEach, expect, test, vi } from 'vitest';
import { DrawingTurn } from './drawing-turn';

afterEach(() => vi.unstubAllGlobals());

/** Gives a lock as browsers do: to one after the other. */
function createLocks() {
  let last: Promise<unknown> = Promise.resolve();
  return {
    request(_name: string, { signal }: { signal: AbortSignal }, run: () => Promise<void> | undefined) {
      const given = last.then(() => (signal.aborted ? undefined : run()));
      last = given;
      return given;
    },
  };
}

const moment = () => new Promise((resolve) => setTimeout(resolve));

test('views draw in turns, and none waits for one that has closed', async () => {
  vi.stubGlobal('navigator', { locks: createLocks() });
  const drawn: string[] = [];
  const [a, b, c] = ['a', 'b', 'c'].map((name) => {
    const turn = new DrawingTurn(() => {
      if (turn.take()) drawn.push(name);
    });
    return turn;
  }) as [DrawingTurn, DrawingTurn, DrawingTurn];
  /** Each wants to draw again and again, the first one most of all. */
  const draw = async (...turns: DrawingTurn[]) => {
    drawn.length = 0;
    for (let round = 0; round < 6; round++) {
      for (const turn of [a, ...turns]) turn.take();
      await moment();
    }
    return drawn.join('');
  };
  expect(await draw(a, b, c)).toBe('abcabc');
  // Its turn had come, or was about to.
  b.end();
  expect(await draw(a, c)).toMatch(/^(ac){3}$|^(ca){3}$/);
});
