import { clampPercent } from '../../../domain/core/numbers';
import type { App } from '../../app/app';
import { recordUndoHistory } from '../../app/history';
import { updateShow } from '../../app/show-changes';
import { moveLevel } from '../level-moves';

// What all the light passes through. Each change is a step of its own to undo: whatever was edited just before, the way
// back to the light is one press.

export function setGrandMaster(app: App, level: number): void {
  moveLevel(app, 'Set grand master', (show) => {
    show.grandMaster = clampPercent(level);
  });
}

export function setBlackout(app: App, blackout: boolean): void {
  switchOutput(app, { blackout }, 'Set blackout');
}

export function setOutputFreeze(app: App, freezeOutput: boolean): void {
  switchOutput(app, { freezeOutput }, 'Set output freeze');
}

function switchOutput(app: App, fields: { blackout: boolean } | { freezeOutput: boolean }, label: string): void {
  recordUndoHistory(app, label, { always: true });
  updateShow(app, (show) => Object.assign(show, fields), undefined, { history: false });
}
