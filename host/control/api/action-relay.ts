import { randomUUID } from 'node:crypto';
import { asObject, textOr } from '../../../domain/core/read';
import { type ControlApiActionRequest, events } from '../../bridge/channels';
import type { Clock } from '../../clock';
import type { ShellWindow } from '../../shell/types';

/** A macro may run for five minutes, and its answer comes when it has ended. */
const ANSWER_WITHIN = 310_000;

/**
 * Asks the primary window for an action, with the scopes that it may use. Answers with the action's result and rejects
 * with the reason of a refusal.
 */
export type SendAction = (request: ControlApiActionRequest) => Promise<unknown>;

export function createActionRelay(primary: () => ShellWindow | null, clock: Clock) {
  const pendingControlApiActions = new Map<string, (result: unknown) => void>();

  const sendControlApiAction: SendAction = (request) =>
    new Promise((resolve, reject) => {
      const window = primary();
      if (!window || window.closed) throw new Error("Kestrane's primary window is not available");
      // Two programs may count their requests in the same way: each must get its own answer.
      const isFree = request.requestId !== '' && !pendingControlApiActions.has(request.requestId);
      const requestId = isFree ? request.requestId : randomUUID();
      const stopWaiting = clock.after(ANSWER_WITHIN, () => {
        pendingControlApiActions.delete(requestId);
        reject(new Error('Kestrane action timed out'));
      });
      pendingControlApiActions.set(requestId, (result) => {
        stopWaiting();
        pendingControlApiActions.delete(requestId);
        const { ok, error } = asObject(result);
        if (ok === false) reject(new Error(textOr(error, 'Kestrane action failed')));
        else resolve(result);
      });
      window.send(events.onControlApiAction.channel, { ...request, requestId });
    });

  return {
    sendControlApiAction,
    /** False when nobody waits for this answer (any more). */
    completeControlApiAction(requestId: string, result: unknown): boolean {
      const complete = pendingControlApiActions.get(requestId);
      complete?.(result);
      return complete !== undefined;
    },
  };
}
