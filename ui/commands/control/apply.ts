import { readTarget, targetForms } from '../../../domain/control/target-forms';
import { isFiniteNumber } from '../../../domain/core/numbers';
import type { MidiMapping } from '../../../domain/records/control';
import type { App } from '../../app/app';
import { controllerTraffic } from './controllers';
import { sendTargetFeedback } from './feedback';
import { driveTarget } from './targets/table';

/** An id that no form knows names something on the screen. What a locked desk shows there, any hand may work. */
function isHeard(app: App, targetId: string): boolean {
  if (!app.window.getState().locked) return true;
  const target = readTarget(targetId);
  return target === undefined || targetForms[target.form].whileLocked === true;
}

/** Gives a mapping's target what its controller says. */
function applyMappingValue(app: App, mapping: MidiMapping, value: number, pressed: boolean, wasPressed: boolean): void {
  const { targetId, controlMax } = mapping;
  if (!isFiniteNumber(value) || !isHeard(app, targetId)) return;
  const pressEdge = pressed && !wasPressed;
  const { selectedPlaybackId } = app.playback.getState();
  driveTarget(app, { mapping, value, pressed, pressEdge });
  // Nothing has changed then, but the key may have switched its own lamp.
  const target = pressEdge ? readTarget(targetId) : undefined;
  if (target?.form === 'playback:<id>:select' && target.parameters.id === selectedPlaybackId) {
    sendTargetFeedback(app, targetId, controlMax, true);
  }
}

/** The same for the next message of a controller, which may hold a key. */
export function driveMapping(app: App, mapping: MidiMapping, value: number, pressed: boolean): void {
  const { lastPressed } = controllerTraffic(app);
  const wasPressed = lastPressed.get(mapping.id) ?? false;
  // Before the target acts: what fails must not be pressed for good.
  lastPressed.set(mapping.id, pressed);
  applyMappingValue(app, mapping, value, pressed, wasPressed);
}
