import { clampPercent } from '../../../domain/core/numbers';
import type { App } from '../../app/app';
import { forgetUndoHistory, recordUndoHistory } from '../../app/history';
import { asPartOf, presentMoment } from '../../app/run-on';
import { updateShowRuntime } from '../../app/show-changes';

// What all the light passes through is live: undo leaves it alone, and never darkens the stage. But whoever has switched
// the blackout or the freeze on gets the light back with one press, whatever was edited just before.

export function setGrandMaster(app: App, level: number): void {
  updateShowRuntime(app, (show) => {
    show.grandMaster = clampPercent(level);
  });
}

export function setBlackout(app: App, blackout: boolean): void {
  switchOutput(app, 'blackout', blackout, 'Set blackout');
}

export function setOutputFreeze(app: App, freezeOutput: boolean): void {
  switchOutput(app, 'freezeOutput', freezeOutput, 'Set output freeze');
}

function switchOutput(app: App, field: 'blackout' | 'freezeOutput', isOn: boolean, label: string): void {
  if (app.show.getState().show[field] === isOn) return;
  const change = () => updateShowRuntime(app, (show) => Object.assign(show, { [field]: isOn }));
  if (!isOn) {
    change();
    forgetUndoHistory(app, label);
    return;
  }
  recordUndoHistory(app, label, { always: true });
  // What is edited right after it is no part of this step.
  app.history.setState({ quietUntil: 0 });
  asPartOf(app, presentMoment(app), change);
}
