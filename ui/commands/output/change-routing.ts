import type { ShowEdit } from '../../../domain/show/show-edit';
import type { App } from '../../app/app';
import { carryOut } from '../carry-out';

/** For routes and devices, whose news also stands beside them. */
export function changeRouting(app: App, edit: ShowEdit): boolean {
  if (edit.status) app.output.setState({ discoveryStatus: edit.status });
  return carryOut(app, edit);
}
