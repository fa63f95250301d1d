/*
 * Chooses, copies, edits and deletes the visualiser's layouts. The layouts belong to the show,
 * while a panel can hold the id of the one it prefers. Turning to another layout stays out of the
 * undo history; adding, editing and deleting are labelled steps in it.
 */
import type { ControlWindow } from '../../../domain/records/layout';
import type { Show } from '../../../domain/records/show';
import { copyLayout, type LayoutChoice, removeLayout } from '../../../domain/stage/layouts';
import { mirrorActiveLayout } from '../../../domain/stage/location-objects';
import { shownLayout } from '../../../domain/stage/shown-layout';
import type { App } from '../../app/app';
import { ask } from '../../app/ask';
import { updateShow } from '../../app/show-changes';
import { updatePanel } from '../layout/panels';

/** A panel shows the layout that it likes; without one the whole show turns to it. */
export function showLayout(app: App, layoutId: string, panel?: ControlWindow): void {
  if (panel) {
    updatePanel(app, panel.id, { visualiserLayoutId: layoutId }, { history: false });
    return;
  }
  const { show } = app.show.getState();
  // Does nothing if the layout is already active or not in the show, so the active id cannot come
  // to point at nothing.
  if (layoutId === show.activeVisualiserLayoutId || !show.visualiserLayouts.some(({ id }) => id === layoutId)) return;
  // The id is set first, because the mirroring goes by the layout that is active in the draft.
  const activate = (draft: Show) => {
    draft.activeVisualiserLayoutId = layoutId;
    mirrorActiveLayout(draft);
  };
  updateShow(app, activate, undefined, { history: false });
}

/** A copy of the layout, which the panel then shows. */
export function addVisualiserLayout(app: App, layoutId: string | undefined, panelId: string): void {
  const { show } = app.show.getState();
  const source = shownLayout(show, layoutId);
  if (!source) return;
  const layout = copyLayout(source, show.visualiserLayouts);
  updateShow(app, ({ visualiserLayouts }) => visualiserLayouts.push(layout), 'Add visualiser layout');
  // The panel turns to the copy outside the history, so the labelled step holds just the new
  // layout.
  updatePanel(app, panelId, { visualiserLayoutId: layout.id }, { history: false });
  app.status.say('Added visualiser layout');
}

/** Says what is wrong, if anything. */
export function saveVisualiserLayout(
  app: App,
  layoutId: string,
  { name, ...choice }: LayoutChoice & { name: string },
): string | undefined {
  // A name of nothing but spaces is refused before anything is written; "  Front " is saved as
  // "Front".
  if (!name.trim()) return 'Give the layout a name';
  const save = ({ visualiserLayouts }: Show) => {
    const layout = visualiserLayouts.find(({ id }) => id === layoutId);
    // Standing after the choice, the undefined clears any list of fixture ids, including one that
    // came with the choice.
    if (layout) Object.assign(layout, { ...choice, name: name.trim(), fixtureIds: undefined });
  };
  updateShow(app, save, 'Edit visualiser layout');
  app.status.say(`Updated layout ${name.trim()}`);
  return undefined;
}

/** Answers whether it is gone. */
export async function deleteVisualiserLayout(app: App, layoutId: string): Promise<boolean> {
  const { visualiserLayouts } = app.show.getState().show;
  const layout = visualiserLayouts.find(({ id }) => id === layoutId);
  // The last layout cannot be deleted: with fewer than two the answer is false, and nobody is
  // asked.
  if (!layout || visualiserLayouts.length < 2) return false;
  if (!(await ask(app, { title: `Delete ${layout.name}?`, action: 'Delete', isDangerous: true }))) return false;
  updateShow(app, (show) => removeLayout(show, layoutId), `Delete ${layout.name}`);
  app.status.say(`Deleted ${layout.name}`);
  // Looked up afresh, since the show may have changed while the question stood open.
  return !app.show.getState().show.visualiserLayouts.some(({ id }) => id === layoutId);
}
