import { describe, expect, it } from 'vitest';
import { createRecord } from '../core/maps';
import { letOthersIn } from '../core/steps';
import type { Macro } from '../records/macros';
import { normaliseMacro } from './normalise';
import { type MacroRunContext, runMacro } from './runner';

/**
 * Each macro is called 'm' unless the fields say otherwise. The steps are spread last, so the
 * fields cannot replace them.
 */
const macroOf = (steps: object[], fields: object = {}) => normaliseMacro({ id: 'm', ...fields, steps }, 0);
const action = (input: object = {}) => ({ kind: 'action', actionId: 'test', input });
const set = (name: string, value: unknown) => ({ kind: 'variable', name, value });
/**
 * Adds to the value the variable has, so it needs a `set` before it; on an unset variable the run
 * fails.
 */
const add = (name: string) => set(name, { mode: 'relative', operation: 'add', value: 1 });
const loop = (count: unknown, ...steps: object[]) => ({ kind: 'loop', count, steps });
const call = (macroId: string, args = {}) => ({ kind: 'macro', macroId, arguments: args });

/** Waits pass at once; what was waited, dispatched and passed over can be read. */
function desk(macros: Macro[] = [], more: Partial<MacroRunContext> = {}) {
  const abort = new AbortController();
  // `desk` returns these same arrays, not copies, so a test sees what is recorded after the call.
  const seen = { waits: [] as number[], steps: [] as string[], warnings: [] as string[], actions: [] as unknown[] };
  const context: MacroRunContext = {
    signal: abort.signal,
    parameters: {},
    variables: createRecord(),
    state: () => ({ show: { blackout: false } }),
    // Being async, it turns the throw into a rejected promise, as a failing action would. What
    // fails is not recorded, so `actions` holds successes only.
    async dispatch(_, input, { loop, params, macro }) {
      if (input.fails) throw new Error('Group was not found');
      seen.actions.push({ loop, params, macro });
    },
    getMacro: (id) => macros.find((macro) => macro.id === id),
    // Counts as three actions, enough to break a budget of 2.
    runJavaScript: async () => 3,
    after(milliseconds, run) {
      seen.waits.push(milliseconds);
      // Called back in a later microtask, never before `after` has returned, as with a real timer.
      void Promise.resolve().then(run);
      return () => {};
    },
    onStep: ({ kind }, place) => void seen.steps.push(`${place} ${kind}`),
    onWarning: (message, _, place) => void seen.warnings.push(`${place} ${message}`),
    ...more,
  };
  return { abort, context, ...seen };
}

describe('a macro', () => {
  it('goes through its steps in order, each in its surroundings', async () => {
    // Parameter `b` keeps its default of 2 because the call gives only `a`.
    const inner = macroOf([action()], { id: 'inner', parameters: [{ name: 'a' }, { name: 'b', defaultValue: 2 }] });
    const { context, waits, steps, actions } = desk([inner]);
    // The count 2.9 is rounded down to two rounds, so `n` ends at 2. The first round takes the
    // `then` branch, the second calls the nested macro.
    const macro = macroOf([
      set('n', 0),
      loop(2.9, add('n'), {
        kind: 'if',
        condition: 'loop.first',
        // biome-ignore lint/suspicious/noThenProperty: the branch is called so in every stored macro
        then: [action()],
        else: [call('inner', { a: '$n' })],
      }),
      { ...action(), disabled: true },
      { kind: 'wait', durationMs: { mode: 'calculated', expression: '$n * 100' } },
      { kind: 'wait', durationMs: 900_000 },
      { kind: 'wait', durationMs: -5 },
      loop(-1, action()),
    ]);
    // One action ran directly and one in the nested macro, whose count is added to its caller's.
    expect(await runMacro(macro, context)).toEqual({ actionCount: 2 });
    // The disabled third step is not announced but keeps its number, so 4 follows 2. Steps of a
    // nested macro continue the place of the call: '2.2 else 1.1'.
    expect(steps).toEqual([
      '1 variable',
      '2 loop',
      ...['2.1 variable', '2.2 if', '2.2.1 action'],
      ...['2.1 variable', '2.2 if', '2.2 else 1 macro', '2.2 else 1.1 action'],
      ...['4 wait', '5 wait', '6 wait', '7 loop'],
    ]);
    // `$n * 100` gives 200, and 900,000 is cut to the longest wait. The negative wait sets no
    // timer at all.
    expect(waits).toEqual([200, 300_000]);
    // The nested macro starts outside any loop, so its `loop` is empty although it was called from
    // one.
    expect(actions).toEqual([
      {
        loop: { index: 0, iteration: 1, count: 2, first: true, last: false },
        params: {},
        macro: { id: 'm', callStack: ['m'] },
      },
      { loop: {}, params: { a: 2, b: 2 }, macro: { id: 'inner', callStack: ['m', 'inner'] } },
    ]);
  });

  // The budget is checked before an action is dispatched, so of six the sixth is never carried
  // out. A script is counted after it has answered.
  it.each<[string, object[], object?]>([
    ['Group was not found', [action({ fails: true }), action()]],
    ['Macro expression relative-value base is not a finite number', [add('unset')]],
    ['Macro expression loop count is not a finite number', [loop({ mode: 'absolute', value: 'many' })]],
    ['Nested macro nowhere was not found', [call('nowhere')]],
    ['Recursive macro call detected: m -> b -> m', [call('b')]],
    ['Macro call depth exceeds 10', [call('c1')]],
    ['Macro exceeded 5 actions', [loop(6, action())], { maxActions: 5 }],
    ['Macro exceeded 2 actions', [call('script')], { maxActions: 2 }],
  ])('ends with "%s"', async (message, steps, more) => {
    // Ten macros, each calling the next. With 'm' before them, c10 has ten callers and is refused
    // before it can look for c11.
    const chain = Array.from({ length: 10 }, (_, n) => macroOf([call(`c${n + 2}`)], { id: `c${n + 1}` }));
    const others = [
      macroOf(steps),
      macroOf([call('m')], { id: 'b' }),
      macroOf([], { id: 'script', mode: 'javascript' }),
      ...chain,
    ];
    await expect(runMacro(macroOf(steps), desk(others, more).context)).rejects.toThrow(message);
  });

  it('passes over errors where it says so, but not in a macro that does not', async () => {
    const strict = macroOf([action({ fails: true }), action()], { id: 'strict' });
    const { context, warnings, actions } = desk([strict], { maxActions: 3 });
    // Step 1 uses one of three actions. The call in step 2 fails before its count can be added, so
    // the loop has two left: rounds three and four each exceed the budget.
    const macro = macroOf([action({ fails: true }), call('strict'), loop(4, action())], { errorPolicy: 'continue' });
    await runMacro(macro, context);
    const spent = '3.1 Macro exceeded 3 actions';
    // 'strict' ends at its first error without a warning of its own. The caller passes over it, so
    // the place is the call, 2, and not 2.1.
    expect(warnings).toEqual(['1 Group was not found', '2 Group was not found', spent, spent]);
    expect(actions).toHaveLength(2);
  });

  it('stops wherever it is when it is cancelled, whatever it does with errors', async () => {
    const never = () => new Promise<never>(() => {});
    // Up to 100 million rounds that wait for nothing. Only the pause the runner makes between
    // steps lets the cancellation through.
    const endless = loop(10_000, loop(10_000, { ...action(), disabled: true }));
    for (const step of [{ kind: 'wait', durationMs: 1000 }, action(), endless]) {
      // Neither the action nor the timer ever finishes, so the run can end only through the
      // signal.
      const { abort, context } = desk([], { dispatch: never, after: () => () => {} });
      const run = runMacro(macroOf([step, step], { errorPolicy: 'continue' }), context);
      // Cancels once the run is under way, not before it starts.
      void letOthersIn().then(() => abort.abort());
      await expect(run).rejects.toMatchObject({ name: 'AbortError', message: 'Macro cancelled' });
    }
  });

  it('keeps its variables to itself, whatever they are called', async () => {
    const { context } = desk();
    // On an ordinary object, assigning to `__proto__` would replace its prototype and make
    // `hacked` readable. Here it has to be a plain key like the others.
    await runMacro(
      macroOf([set('__proto__', { mode: 'absolute', value: { hacked: 1 } }), set('constructor', 2)]),
      context,
    );
    expect(context.variables.hacked).toBeUndefined();
    // The prototype that all ordinary objects share must be untouched as well.
    expect(({} as Record<string, unknown>).hacked).toBeUndefined();
    expect(Object.keys(context.variables)).toEqual(['__proto__', 'constructor']);
  });
});
