/*
 * Creates, deletes, renames and resizes pixel layouts and maps fixtures onto them. New cells and
 * sizes are worked out from the current records first, then written through a labelled show
 * update. Edits to one existing layout share a helper that finds it by id inside the update, so a
 * layout that has gone meanwhile is left out. Deleting also has to redirect stored looks, and it
 * checks its conditions both before and after the question to the user.
 */
import { createId } from '../../../domain/core/ids';
import { newName } from '../../../domain/core/text';
import { resizePixelLayout } from '../../../domain/pixel-mapper/arrange';
import { defaultPixelCanvas } from '../../../domain/pixel-mapper/layouts';
import { activePixelLayout, createPixelCellsForFixtures } from '../../../domain/pixel-mapper/mapping';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { PixelMapperLayout, PixelMapperSettings } from '../../../domain/records/pixel-mapper';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { ask } from '../../app/ask';
import { updateShow } from '../../app/show-changes';

/** What is switched or chosen for the live pixel mapper as a whole. */
export function setPixelMapper(
  app: App,
  fields: Partial<Pick<PixelMapperSettings, 'enabled' | 'layoutId' | 'previewMode'>>,
  label: string,
): void {
  updateShow(app, ({ pixelMapper }) => Object.assign(pixelMapper, fields), label);
}

/** A layout with the selected fixtures, or with all of them, where they stand on the stage. */
export function createPixelLayout(app: App): void {
  const { show } = app.show.getState();
  const selected = selectedFixturesInOrder(show);
  const { width, height } = defaultPixelCanvas;
  // Built completely before the update, so its generated id and name are the same in the record,
  // in the active choice and in the undo label.
  const layout: PixelMapperLayout = {
    id: createId('pixel-layout'),
    name: newName('Pixel Layout', show.pixelMapperLayouts),
    width,
    height,
    cells: createPixelCellsForFixtures(show, selected.length > 0 ? selected : show.fixtures, width, height),
  };
  // Adding the layout and making it the active one happen in one update, so a single undo takes
  // back both.
  updateShow(
    app,
    ({ pixelMapper, pixelMapperLayouts }) => {
      pixelMapperLayouts.push(layout);
      pixelMapper.layoutId = layout.id;
    },
    `Create ${layout.name}`,
  );
  app.status.say('Created pixel layout from the active visualiser layout');
}

export async function deletePixelLayout(app: App, layoutId: string): Promise<void> {
  const layout = deletableLayout(app, layoutId);
  if (!layout) return;
  const yes = await ask(app, { title: `Delete ${layout.name}?`, action: 'Delete', isDangerous: true });
  // Another window may have deleted layouts meanwhile.
  if (!yes || !deletableLayout(app, layoutId)) return;
  updateShow(app, (show) => removeLayout(show, layoutId), `Delete ${layout.name}`);
}

/**
 * Gives the layout if it may go. The last one left is refused with a message; an unknown id among
 * several gives undefined without one.
 */
function deletableLayout(app: App, layoutId: string): PixelMapperLayout | undefined {
  const layouts = app.show.getState().show.pixelMapperLayouts;
  if (layouts.length > 1) return layouts.find(({ id }) => id === layoutId);
  app.status.say('At least one pixel layout is required');
  return undefined;
}

/** Stored looks that were painted on it go to the first layout that is left: without a layout they would be dark. */
function removeLayout(show: Show, layoutId: string): void {
  // The layout must be gone before the next one is chosen. With A, B and C, deleting A makes B the
  // first; chosen earlier, it would still be A.
  show.pixelMapperLayouts = show.pixelMapperLayouts.filter(({ id }) => id !== layoutId);
  const next = show.pixelMapperLayouts[0]?.id ?? '';
  show.pixelMapper.layoutId = next;
  // Steps of cue lists carry cues of their own, so these are gathered beside the show's list of
  // cues.
  const steps = show.cueLists.flatMap((list) => list.steps.map(({ cue }) => cue));
  const looks = [...show.palettes, ...show.cues, ...steps].map(({ pixelMapper }) => pixelMapper);
  // Not every palette or cue has a pixel mapper part, hence the optional access. Looks on other
  // layouts keep their id.
  for (const look of [...show.pixelMapperPalettes, ...looks]) if (look?.layoutId === layoutId) look.layoutId = next;
}

/** The selected fixtures that the active layout doesn't have yet. */
export function mapSelectedFixtures(app: App): void {
  const { show } = app.show.getState();
  const layout = activePixelLayout(show);
  // Without an active layout this is an empty set, and the check below ends the call before any
  // cells are made.
  const mapped = new Set(layout?.cells.map(({ fixtureId }) => fixtureId));
  // Filtering the show's list gives the order of the patch, not the order in which fixtures were
  // selected.
  const fixtures = show.fixtures.filter(({ id, selected }) => selected && !mapped.has(id));
  if (!layout || fixtures.length === 0) {
    app.status.say('Select unmapped fixtures first');
    return;
  }
  const cells = createPixelCellsForFixtures(show, fixtures, layout.width, layout.height);
  changePixelLayout(app, layout.id, (draft) => draft.cells.push(...cells), 'Map selected fixtures');
  app.status.say(`Mapped ${fixtures.length} fixture(s)`);
}

export function renamePixelLayout(app: App, layoutId: string, name: string): void {
  const text = name.trim();
  // A name of nothing but spaces is ignored: the old one stays and no undo step is made.
  if (text) changePixelLayout(app, layoutId, (layout) => Object.assign(layout, { name: text }), 'Rename pixel layout');
}

export function resizeLayout(app: App, layout: PixelMapperLayout, width: number, height: number): void {
  // Calculated from the layout that was passed in; the result is then copied over the record with
  // the same id.
  const resized = resizePixelLayout(layout, width, height);
  changePixelLayout(app, layout.id, (draft) => Object.assign(draft, resized), 'Resize pixel layout');
}

/** One undo step. */
export function changePixelLayout(
  app: App,
  layoutId: string,
  change: (layout: PixelMapperLayout) => unknown,
  label: string,
): void {
  updateShow(
    app,
    ({ pixelMapperLayouts }) => {
      const layout = pixelMapperLayouts.find(({ id }) => id === layoutId);
      // The return value of the change is dropped, so callers may pass short functions that return
      // something, such as the new length from a push. They must change the given layout in place.
      if (layout) change(layout);
    },
    label,
  );
}
