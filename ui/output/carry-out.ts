import type { ShowEdit } from '../../domain/patch/show-edit';
import type { App } from '../app/app';
import { updateShow } from '../app/show-changes';

/** Makes the change, if it is possible, and says what came of it. */
export function carryOut(app: App, { status, undoLabel, apply }: ShowEdit): boolean {
  if (apply) updateShow(app, apply, undoLabel);
  if (status) tell(app, status);
  return apply !== undefined;
}

/** In the line that stands beside the devices, and in the one where the console always answers. */
export function tell(app: App, text: string): void {
  app.output.setState({ discoveryStatus: text });
  app.status.say(text);
}
