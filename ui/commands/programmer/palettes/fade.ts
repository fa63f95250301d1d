import { clampNumber } from '../../../../domain/core/numbers';
import type { Fade, FadeEntry } from '../../../../domain/programmer/recall';
import type { Programmer } from '../../../../domain/programmer/records';
import { ValueEdit } from '../../../../domain/programmer/values';
import type { App } from '../../../app/app';
import { finishProgrammerFade, updateProgrammerLive } from '../../../app/programmer-changes';
import { runFrames } from './frames';

/** Puts one value of a fade into the programmer. `fraction` is how far it has come, 1 at its end. */
export type WriteValue = (edit: ValueEdit, entry: FadeEntry, value: number, fraction: number) => void;

/**
 * Moves values of the programmer from a given state on. The stage follows every step, the interface the end. Whatever
 * stops the fade leaves the values where they are.
 */
export function fadeProgrammer(app: App, from: Programmer, { entries, duration }: Fade, write: WriteValue): void {
  app.programmer.setState({ live: from, fadeActive: true });
  let waiting = entries;
  const step = (seconds: number) => {
    const { live } = app.programmer.getState();
    const edit = new ValueEdit(live.values);
    const started = waiting.filter((entry) => entry.delay <= seconds);
    for (const entry of started) {
      const fraction = duration > 0 ? clampNumber((seconds - entry.delay) / duration, 0, 1) : 1;
      write(edit, entry, entry.from + (entry.to - entry.from) * fraction, fraction);
    }
    waiting = waiting.filter((entry) => seconds < entry.delay + duration);
    const next = updateProgrammerLive(app, (programmer) => {
      programmer.values = edit.values;
    });
    if (waiting.length > 0) return false;
    finishProgrammerFade(app, next);
    return true;
  };
  const stop = runFrames(app.clock, step);
  if (waiting.length > 0) app.fades.programmer = stop;
}
