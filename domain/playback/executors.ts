import { createId } from '../core/ids';
import type { Executor, Playback } from '../records/playback';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { playbackAssignmentLabel } from './contents';

/** The executor of a new show, and the one cue that it then plays. */
export const demoExecutor = { id: 'executor-demo', name: 'Demo Look' };
export const demoCueId = 'cue-open-white';

/**
 * The executor of a new show is called after the demo look until its playback holds something else: whoever has recorded a
 * show there would take it for a look.
 */
export function executorName(show: Show, { id, name, playbackId }: Executor): string {
  const playback = id === demoExecutor.id && name === demoExecutor.name && byId(show.playbacks).get(playbackId);
  if (!playback || playback.assignedType === 'empty') return name;
  const { assignedType, assignedId = '' } = playback;
  const steps = assignedType === 'cue-list' && byId(show.cueLists).get(assignedId)?.steps;
  const cueIds = steps ? steps.map(({ cue }) => cue.id) : [assignedId];
  return cueIds.every((cueId) => cueId === demoCueId) ? name : playbackAssignmentLabel(show, playback);
}

/** What it plays. A handle that is empty leaves its slot free. */
export function executorPlayback(
  { playbacks }: Pick<Show, 'playbacks'>,
  executor: Executor | undefined,
): Playback | undefined {
  const playback = byId(playbacks).get(executor?.playbackId ?? '');
  return playback?.assignedType === 'empty' ? undefined : playback;
}

/** With its slot, as a question calls it. */
export function executorTitle(show: Show, executor: Executor): string {
  const [slot, name] = [`Executor ${executor.number}`, executorName(show, executor)];
  return name === slot ? slot : `${slot} ${name}`;
}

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
