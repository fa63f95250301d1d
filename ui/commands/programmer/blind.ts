import type { App } from '../../app/app';
import { updateProgrammer } from '../../app/programmer-changes';

/** Blind work stays off the stage; only the visualisers show it. */
export function toggleBlind(app: App): void {
  updateProgrammer(
    app,
    (programmer) => {
      programmer.blind = !programmer.blind;
    },
    'Toggle blind mode',
    { undo: false },
  );
}
