/*
 * Hosts one script macro: it starts a worker, hands it the script, the parameters and a first
 * state, and serves its requests until it reports `done` or `error`. Messages queue up and are
 * taken in order, in slices of the app's clock; a request for state or an action gets a response
 * under the id it came with. Timeout, cancellation and worker errors reject the same promise, and
 * each ending passes through one cleanup.
 */
import { isRecord } from '../../../domain/core/maps';
import { toNumber } from '../../../domain/core/numbers';
import { asObject } from '../../../domain/core/read';
import { messageOf } from '../../../domain/core/text';
import { cancellation } from '../../../domain/macros/runner';
import { noScriptsHere } from '../../../domain/macros/script-messages';
import type { Macro } from '../../../domain/records/macros';
import type { App } from '../../app/app';

interface ScriptOptions {
  signal: AbortSignal;
  parameters: Record<string, unknown>;
  /** How things stand now. */
  state(): unknown;
  dispatch(actionId: string, input: Record<string, unknown>): Promise<unknown>;
  log?(line: string): void;
}

/** Runs the macro's script in a thread of its own, which ends with it. */
export async function runJavaScriptMacro(app: App, macro: Macro, options: ScriptOptions): Promise<void> {
  const { signal, parameters, state, dispatch, log } = options;
  // A signal that is already aborted fires no `abort` event, so the listener below would miss it.
  if (signal.aborted) throw cancellation();
  const worker = app.startWorker?.('macro-script');
  if (!worker) throw new Error(noScriptsHere);

  async function answer({ type, id, actionId, input }: Record<string, unknown>) {
    // A message whose id does not come out as a finite number gets no response, not even an error.
    const number = toNumber(id ?? Number.NaN);
    if (!Number.isFinite(number)) return;
    try {
      let result: unknown;
      if (type === 'state') result = state();
      else if (type === 'action' && typeof actionId === 'string') {
        result = await dispatch(actionId, isRecord(input) ? input : {});
      } else throw new Error(`Unsupported JavaScript macro request ${type}`);
      worker?.postMessage({ type: 'response', id: number, ok: true, result });
    } catch (error) {
      // A failed action goes back as data, so it does not end the run by itself.
      worker?.postMessage({ type: 'response', id: number, ok: false, error: messageOf(error) });
    }
  }

  const heard: unknown[] = [];
  let isOver = false;
  /** In the order in which they came. A script can send thousands at once, and the desk goes on meanwhile. */
  function* takeMessages(take: (message: Record<string, unknown>) => void) {
    for (const data of heard) {
      if (isOver || signal.aborted) break;
      const message = asObject(data);
      isOver = message.type === 'done' || message.type === 'error';
      take(message);
      yield;
    }
    heard.length = 0;
  }

  let stop = () => {};
  let cancel = () => {};
  const ended = new Promise<void>((resolve, reject) => {
    const { timeoutMs, script } = macro;
    const fail = (message: string) => reject(new Error(message));
    stop = app.clock.after(timeoutMs, () => fail(`JavaScript macro timed out after ${timeoutMs}ms`));
    cancel = () => reject(cancellation());
    signal.addEventListener('abort', cancel);
    worker.addEventListener('error', ({ message }) => fail(message || 'JavaScript macro worker failed'));
    const take = (message: Record<string, unknown>) => {
      if (message.type === 'done') resolve();
      else if (message.type === 'error') fail(String(message.error || 'JavaScript macro failed'));
      else if (message.type === 'log') log?.(String(message.message));
      else void answer(message);
    };
    worker.addEventListener('message', ({ data }) => {
      // Only the push that makes the length 1 starts a drain. A message that comes during it makes
      // 2 or more, and the loop over `heard` still reaches it, because array iteration sees later
      // pushes.
      if (heard.push(data) === 1) void app.clock.inSlices(takeMessages(take));
    });
    worker.postMessage({ type: 'run', script, parameters, state: state() });
  });
  try {
    await ended;
  } finally {
    // Ends a drain that still has messages: after a timeout in here the signal need not be
    // aborted.
    isOver = true;
    stop();
    signal.removeEventListener('abort', cancel);
    worker.terminate();
  }
}
