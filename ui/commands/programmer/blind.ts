import type { App } from '../../app/app';
import { updateProgrammer } from '../../app/programmer-changes';
import { noteBlindChoice } from '../../app/run-on';
import { isSomethingToClear } from './clear';

/** Blind work stays off the stage; only the visualisers show it. */
export function toggleBlind(app: App): void {
  const blind = !app.programmer.getState().live.blind;
  // With an empty hand it changes no light, and there is nothing to take back.
  const history = isSomethingToClear(app);
  updateProgrammer(
    app,
    (programmer) => Object.assign(programmer, { blind, isBlindBack: undefined }),
    'Toggle blind mode',
    {
      undo: false,
      history,
    },
  );
  if (!history) noteBlindChoice(app, blind);
}
