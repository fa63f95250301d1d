import { upsertButtonDrawing } from '../../../domain/button-drawings/drawings';
import type { ButtonDrawing } from '../../../domain/records/button-drawings';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';

/** Stores what the editor of a control on a layout has drawn. The layout itself may stand in a view. */
export function addButtonDrawings(app: App, drawings: readonly ButtonDrawing[]): void {
  if (drawings.length === 0) return;
  const add = (show: Show) => {
    for (const drawing of drawings) upsertButtonDrawing(show, drawing);
  };
  updateShow(app, add, 'Update Control Layout button artwork');
}

/** Stores a drawing at once: every key that shows it changes, whatever becomes of the editor it was opened from. */
export function saveButtonDrawing(app: App, drawing: ButtonDrawing): void {
  updateShow(app, (show) => upsertButtonDrawing(show, drawing), `Edit drawing ${drawing.name}`);
  app.status.say(`Updated drawing ${drawing.name}`);
}
