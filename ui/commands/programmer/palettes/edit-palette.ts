/*
 * Checks the draft of a palette against those of the show, then writes it and updates what refers
 * to the palette in one change. With a problem the show stays untouched and the caller gets its
 * text; undefined means stored.
 */
import { applyPaletteDraft, findPaletteDraftProblem, type PaletteDraft } from '../../../../domain/palettes/editing';
import { updatePaletteReferences } from '../../../../domain/palettes/references';
import type { Palette } from '../../../../domain/records/palettes';
import type { App } from '../../../app/app';
import { updateShow } from '../../../app/show-changes';

/** Stores what the editor of a palette has made of it, or says what is wrong. */
export function savePalette(app: App, palette: Palette, draft: PaletteDraft): string | undefined {
  const problem = findPaletteDraftProblem(app.show.getState().show.palettes, palette, draft);
  if (problem) return problem;
  const name = `${palette.type} palette ${draft.number}`;
  updateShow(
    app,
    (show) => {
      applyPaletteDraft(show, palette.id, draft, app.clock.date());
      // After the draft, so that the references meet the palette as edited.
      updatePaletteReferences(show, [palette.id]);
    },
    `Edit ${name}`,
  );
  app.status.say(`Updated ${name}`);
  return undefined;
}
