import type { ShowEdit } from '../../../domain/patch/show-edit';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';

/** Makes the change, if it is possible, and says what came of it. */
export function change(app: App, { status, undoLabel, apply }: ShowEdit): boolean {
  if (apply) updateShow(app, apply, undoLabel);
  if (status) app.status.say(status);
  return apply !== undefined;
}

/** The same for routes and devices, whose news also stands beside them. */
export function carryOut(app: App, edit: ShowEdit): boolean {
  if (edit.status) app.output.setState({ discoveryStatus: edit.status });
  return change(app, edit);
}
