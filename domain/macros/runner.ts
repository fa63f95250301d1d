import { createRecord } from '../core/maps';
import { clampNumber, isFiniteNumber } from '../core/numbers';
import { letOthersIn } from '../core/steps';
import { messageOf } from '../core/text';
import type { Macro, MacroStep } from '../records/macros';
import { evaluateMacroExpression, type MacroEnvironment, requireFiniteNumber } from './expressions';
import { resolveMacroValue, resolveMacroValueTree } from './values';

/** What a macro needs of the desk that runs it. */
export interface MacroRunContext {
  /** Set when the run is cancelled or has taken too long. */
  signal: AbortSignal;
  parameters: Record<string, unknown>;
  /** The same for the whole run, nested macros included. Without a prototype: the names come from show files. */
  variables: Record<string, unknown>;
  /** How things stand now. */
  state(): unknown;
  /** Carries out one action. */
  dispatch(actionId: string, input: Record<string, unknown>, environment: MacroEnvironment): Promise<unknown>;
  getMacro(id: string): Macro | undefined;
  /** Answers how many actions the script has asked for. */
  runJavaScript(macro: Macro, environment: MacroEnvironment, callStack: readonly string[]): Promise<number>;
  /** Calls back after so many milliseconds. Answers with the way to cancel it. */
  after(milliseconds: number, run: () => void): () => void;
  /** Told before each step. The place reads "3.1" for the first step inside the third. */
  onStep?(step: MacroStep, place: string): void;
  /** Told of each error that the macro passes over. */
  onWarning?(message: string, step: MacroStep, place: string): void;
  maxActions?: number;
}

const defaultMaxActions = 10_000;
const longestWaitMs = 300_000;
const mostIterations = 10_000;
const deepestCall = 10;
/** So long a macro works before everybody else gets a turn: the light, the operator, and whoever cancels it. */
const turnMs = 8;

const noLoop = {};

/** Runs the macro to its end. Whatever stops it is thrown. */
export function runMacro(
  macro: Macro,
  context: MacroRunContext,
  callStack: readonly string[] = [],
): Promise<{ actionCount: number }> {
  return run(macro, context, callStack, { turnBegan: performance.now() }, '');
}

/** What a whole run shares. */
interface Pace {
  turnBegan: number;
}

async function run(
  macro: Macro,
  context: MacroRunContext,
  callers: readonly string[],
  pace: Pace,
  /** Of the step that runs it. */
  within: string,
): Promise<{ actionCount: number }> {
  const callStack = [...callers, macro.id];
  if (callers.includes(macro.id)) throw new Error(`Recursive macro call detected: ${callStack.join(' -> ')}`);
  if (callers.length >= deepestCall) throw new Error(`Macro call depth exceeds ${deepestCall}`);
  const { signal } = context;
  const budget = clampNumber(context.maxActions ?? defaultMaxActions, 1, 100_000);
  let actionCount = 0;
  const count = (actions: number) => {
    actionCount += actions;
    if (actionCount > budget) throw new Error(`Macro exceeded ${budget} actions`);
  };
  const environment = (loop: object): MacroEnvironment => ({
    state: context.state(),
    params: context.parameters,
    vars: context.variables,
    loop,
    macro: { id: macro.id, callStack },
  });

  async function runSteps(steps: readonly MacroStep[], loop: object, before: string): Promise<void> {
    for (const [index, step] of steps.entries()) {
      if (performance.now() - pace.turnBegan >= turnMs) {
        await letOthersIn();
        pace.turnBegan = performance.now();
      }
      if (signal.aborted) throw cancellation();
      if (step.disabled) continue;
      const place = `${before}${index + 1}`;
      context.onStep?.(step, place);
      try {
        await runStep(step, loop, place);
      } catch (error) {
        if (signal.aborted || macro.errorPolicy === 'stop') throw error;
        context.onWarning?.(messageOf(error), step, place);
      }
    }
  }

  async function runStep(step: MacroStep, loop: object, place: string): Promise<void> {
    const known = environment(loop);
    switch (step.kind) {
      case 'action':
        count(1);
        await unlessCancelled(signal, context.dispatch(step.actionId, step.input, known));
        return;
      case 'wait': {
        const duration = resolveMacroValue(step.durationMs, 0, known);
        return macroWait(requireFiniteNumber(duration, 'wait duration'), context);
      }
      case 'variable':
        context.variables[step.name] = resolveMacroValue(step.value, context.variables[step.name], known);
        return;
      case 'if':
        return evaluateMacroExpression(step.condition, known)
          ? runSteps(step.then, loop, `${place}.`)
          : runSteps(step.else, loop, `${place} else `);
      case 'loop': {
        const wanted = requireFiniteNumber(resolveMacroValue(step.count, 0, known), 'loop count');
        const rounds = clampNumber(Math.floor(wanted), 0, mostIterations);
        for (let index = 0; index < rounds; index += 1) {
          const [first, last] = [index === 0, index === rounds - 1];
          await runSteps(step.steps, { index, iteration: index + 1, count: rounds, first, last }, `${place}.`);
        }
        return;
      }
      case 'macro': {
        const nested = context.getMacro(step.macroId);
        if (!nested) throw new Error(`Nested macro ${step.macroId} was not found`);
        const given = resolveMacroValueTree(step.arguments, undefined, known) as Record<string, unknown>;
        const result = await run(
          nested,
          { ...context, parameters: macroParameters(nested, given) },
          callStack,
          pace,
          `${place}.`,
        );
        count(result.actionCount);
      }
    }
  }

  if (macro.mode === 'steps') await runSteps(macro.steps, noLoop, within);
  else {
    const actions = await context.runJavaScript(macro, environment(noLoop), callStack);
    if (isFiniteNumber(actions)) count(actions);
  }
  return { actionCount };
}

/** What the macro declares, with what its caller gives. */
export function macroParameters(macro: Macro, given: Readonly<Record<string, unknown>>): Record<string, unknown> {
  const defaults = macro.parameters.map(({ name, defaultValue }) => [name, defaultValue] as const);
  return createRecord<unknown>([...defaults, ...Object.entries(given)]);
}

async function macroWait(
  milliseconds: number,
  { signal, after }: Pick<MacroRunContext, 'signal' | 'after'>,
): Promise<void> {
  if (milliseconds <= 0) return;
  let stop = () => {};
  const over = new Promise<void>((resolve) => {
    stop = after(Math.min(milliseconds, longestWaitMs), resolve);
  });
  await unlessCancelled(signal, over).finally(stop);
}

export function cancellation(): Error {
  return Object.assign(new Error('Macro cancelled'), { name: 'AbortError' });
}

/** An action may itself wait for long, as one that runs another macro does: who cancels this one need not. */
function unlessCancelled<Result>(signal: AbortSignal, work: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const cancel = () => reject(cancellation());
    if (signal.aborted) cancel();
    else signal.addEventListener('abort', cancel);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', cancel));
  });
}
