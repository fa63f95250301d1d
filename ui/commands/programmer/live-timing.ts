/*
 * Sets the timing that palettes come in with. The three setters hand their fields to one function,
 * with clampTenths given 60 for the fade time and 10 for the overlap.
 */
import { clampTenths } from '../../../domain/core/numbers';
import type { OverlapDirection } from '../../../domain/records/palettes';
import type { App } from '../../app/app';
import { recordUndoHistory } from '../../app/history';
import type { TimingState } from '../../app/stores/timing';
import { beginsMove } from '../level-moves';

// How palettes come in: shared by all windows.

export function setFadeTime(app: App, seconds: number): void {
  setTiming(app, 'Set fade time', { fadeTime: clampTenths(seconds, 60) });
}

export function setOverlap(app: App, seconds: number): void {
  setTiming(app, 'Set overlap', { fixtureOffset: clampTenths(seconds, 10) });
}

export function setOverlapDirection(app: App, overlapDirection: OverlapDirection): void {
  setTiming(app, 'Set overlap direction', { overlapDirection });
}

function setTiming(app: App, label: string, fields: Partial<TimingState>): void {
  // The history comes before the change, and only where beginsMove says so for this label.
  if (beginsMove(app, label)) recordUndoHistory(app, label);
  app.timing.setState(fields);
}
