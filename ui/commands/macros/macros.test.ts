/*
 * Runs whole macros through the real runner and checks the outcome, the log of runs and what undo
 * takes back. Most tests use a clock that stands still until it is advanced, so a long wait stays
 * pending for as long as a test needs it. The last one uses real time, because it measures whether
 * a busy macro lets other work through.
 */
import { expect, test } from 'vitest';
import { letOthersIn } from '../../../domain/core/steps';
import { normaliseMacro } from '../../../domain/macros/normalise';
import { withStepIds } from '../../../domain/macros/steps';
import { pageClock } from '../../app/clock';
import { undoShow } from '../../app/history';
import { createTestApp, editShow, type TestApp } from '../../app/testing';
import { cancelMacroRun, runMacroById } from './run';
import { macroRuns } from './runs';

const rename = (name: string) => ({ kind: 'action', actionId: 'show.name.set', input: { name } });

function withMacros(app: TestApp, ...macros: { steps: object[]; [field: string]: unknown }[]): TestApp {
  editShow(app, (show) => {
    // The macros come without numbers and get theirs from their place, so the tests call them 1,
    // 2, 3 and so on.
    show.macros = macros.map((macro, index) => normaliseMacro({ ...macro, steps: withStepIds(macro.steps) }, index));
  });
  return app;
}

/** Runs the macro in time that flies, and says why it failed. */
async function failure(app: TestApp, number: number): Promise<string | undefined> {
  let message: string | undefined;
  // The error is caught at once, so the rejection is never left unhandled while the loop below
  // moves the clock.
  const run = runMacroById(app, number).catch((error: Error) => {
    message = error.message;
  });
  let isOver = false;
  void run.then(() => {
    isOver = true;
  });
  while (!isOver) {
    // The run needs real turns to reach its next wait before time moves on. A wait of 2000 ms then
    // takes about 200 rounds of 10 ms.
    await letOthersIn();
    app.clock.advance(10);
  }
  return message;
}

test('a run is logged, and one undo takes all of it back', async () => {
  // The last step fails on a group that does not exist, after the others have changed the show.
  const steps = [
    { kind: 'loop', count: 3, steps: [rename('$name')] },
    { kind: 'wait', durationMs: 2000 },
    { kind: 'action', actionId: 'output.blackout.set', input: { value: true } },
    { kind: 'action', actionId: 'group.select', input: { number: 99 } },
  ];
  const app = withMacros(createTestApp(), {
    name: 'Storm',
    steps: [{ kind: 'variable', name: 'name', value: 'Tour' }, ...steps],
  });
  const { name, blackout } = app.show.getState().show;
  expect(await failure(app, 1)).toBe('Group was not found');
  // What was done before the failure stays; the run does not roll itself back.
  expect(app.show.getState().show).toMatchObject({ name: 'Tour', blackout: true });
  expect(app.status.store.getState().text).toBe('Macro failed: Group was not found');

  const [{ state, error, actionCount, logs }] = macroRuns(app) as [ReturnType<typeof macroRuns>[number]];
  expect({ state, error, actionCount }).toEqual({ state: 'failed', error: 'Group was not found', actionCount: 0 });
  // The step number counts the variable in front as 1, and the loop as a single step, which makes
  // the group the fifth.
  expect(logs.slice(-2)).toMatchObject([
    { level: 'info', message: 'Executing action', step: '5 Select group' },
    { level: 'error', message: 'Group was not found', step: '5 Select group' },
  ]);
  editShow(app, (show) => Object.assign(show, { name: 'By hand' }));
  // The first undo takes back the edit by hand, the second the whole run, with its name and
  // blackout together.
  undoShow(app);
  undoShow(app);
  expect(app.show.getState().show).toMatchObject({ name, blackout });
});

test('runs end by themselves, by hand or when their time is over', async () => {
  const wait = { kind: 'wait', durationMs: 60_000 };
  const app = withMacros(
    createTestApp(),
    { name: 'Slow', timeoutMs: 1000, steps: [wait] },
    { name: 'Caller', steps: [{ kind: 'action', actionId: 'macro.run', input: { number: 1 } }] },
    { name: 'Itself', steps: [{ kind: 'action', actionId: 'macro.run', input: { number: 3 } }] },
    { name: 'Wrong', steps: [{ kind: 'if', condition: 'a = 1' }] },
  );
  expect(await failure(app, 1)).toBe('Slow timed out after 1000ms');

  // Who stops the caller does not stop what it has called.
  const cancelled = runMacroById(app, 2);
  // Three runs: Slow from before, Caller, and the Slow that Caller started. Nobody advances the
  // clock from here, so the last cannot time out.
  await expect.poll(() => macroRuns(app)).toHaveLength(3);
  const caller = macroRuns(app).find(({ macroName }) => macroName === 'Caller');
  expect(cancelMacroRun(app, caller?.id ?? '')).toBe(true);
  // A cancelled run resolves with ok false, whereas a failed one rejects.
  expect(await cancelled).toEqual({ ok: false, runId: caller?.id, error: 'Macro cancelled' });
  expect(app.status.store.getState().text).toBe('Cancelled Caller');
  expect(macroRuns(app).map(({ state }) => state)).toEqual(['failed', 'cancelled', 'running']);

  // The next show is none of its business.
  editShow(app, (show) => Object.assign(show, { id: 'another' }));
  await expect.poll(() => macroRuns(app).map(({ state }) => state)).toEqual(['failed', 'cancelled', 'cancelled']);

  const [, , itself] = app.show.getState().show.macros;
  await expect(runMacroById(app, 3)).rejects.toThrow(`Recursive macro call detected: ${itself?.id} -> ${itself?.id}`);
  await expect(runMacroById(app, 4)).rejects.toThrow("Macro step 1 condition: Unsupported token '='");
  await expect(runMacroById(app, 'm')).rejects.toThrow('Macro m was not found');
  // Of the three refused calls above, just one has left a run in the log.
  expect(macroRuns(app)).toHaveLength(4);
});

test('the log keeps the last 30 runs and 200 lines, and whatever can still be stopped', async () => {
  const app = withMacros(
    createTestApp(),
    { steps: [{ kind: 'loop', count: 250, steps: [{ kind: 'wait' }] }] },
    { steps: [{ kind: 'wait', durationMs: 60_000 }] },
  );
  // Not awaited, as it would never end: its 60 seconds do not pass on a clock that stands still.
  void runMacroById(app, 2);
  for (let run = 0; run < 31; run += 1) await runMacroById(app, 1);
  // 32 runs were started and 30 are kept. The oldest is still running and stays, so the two oldest
  // finished ones went instead.
  const [first, ...others] = macroRuns(app);
  expect(first?.state).toBe('running');
  expect(others).toHaveLength(29);
  // The set collapses to one value if every log was cut to the same length; 250 rounds would have
  // written more than 200 lines.
  expect(new Set(others.map(({ logs }) => logs.length))).toEqual(new Set([200]));
});

test('an endless macro leaves everybody else their turns', async () => {
  const count = { kind: 'variable', name: 'n', value: 1 };
  const loop = (step: object) => ({ kind: 'loop', count: 10_000, steps: [step] });
  // Two nested loops of 10,000 make 100 million rounds, far more than fit into the timeout of one
  // second.
  const app = withMacros(createTestApp({ clock: pageClock }) as TestApp, {
    timeoutMs: 1000,
    steps: [loop(loop(count))],
  });
  let ticks = 0;
  // About 40 ticks fit into that second. More than 10 must get through, which a loop that never
  // yields would prevent.
  const stop = app.clock.every(25, () => {
    ticks += 1;
  });
  const began = performance.now();
  await expect(runMacroById(app, 1)).rejects.toThrow('timed out after 1000ms');
  stop();
  // The timeout must also take effect close to its time, with some slack for a slow computer.
  expect(performance.now() - began).toBeLessThan(3000);
  expect(ticks).toBeGreaterThan(10);
});
