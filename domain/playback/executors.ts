import { createId } from '../core/ids';
import type { Executor } from '../records/playback';
import type { Show } from '../records/show';

/** Changes the executor with this number, or makes it. */
export function upsertExecutor(
  { executors }: Pick<Show, 'executors'>,
  number: number,
  fields: Partial<Executor> = {},
  now = Date.now(),
): Executor {
  const existing = executors.find((executor) => executor.number === number);
  if (existing) return Object.assign(existing, fields, { updatedAt: now });
  const executor: Executor = {
    id: createId('executor'),
    number,
    name: `Executor ${number}`,
    playbackId: '',
    action: 'toggle',
    fadeIn: 0,
    fadeOut: 0,
    timedDuration: 0.6,
    updatedAt: now,
    ...fields,
  };
  executors.push(executor);
  return executor;
}
