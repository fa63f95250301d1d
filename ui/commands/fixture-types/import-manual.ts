/*
 * Turns a PDF manual into fixture types in two steps, with the operator's choice of modes between
 * them. The load reads the text of the file and parses it into a preview; the import builds types
 * from that preview, checks that the show has room for them and saves them. The two steps meet
 * only in the dialog's store, so an import without a preview does nothing.
 */
import { keepPersonalityIds } from '../../../domain/fixtures/library';
import { type ManualImportResult, parseFixtureManual } from '../../../domain/fixtures/manuals/manual';
import { createPersonalitiesFromManual } from '../../../domain/fixtures/manuals/personalities';
import { whyNoRoomForSaved } from '../../../domain/patch/room-for-types';
import type { App } from '../../app/app';
import { readPdfManualText } from '../../app/files/pdf-manual';
import { savePersonalities } from './save';
import { closeTypeImport, loadTypes, typeImport } from './type-import';

/** The manual whose fixture the operator is about to import. */
export const manualImport = typeImport<ManualImportResult>();

export const loadPdfManual = (app: App, file: File) =>
  loadTypes(manualImport(app), file.name, async (signal) => {
    // Closing the dialog ends the reading through this signal.
    const { text, pages } = await readPdfManualText(app, file, signal);
    const manual = parseFixtureManual(file.name, text, pages);
    // A manual without modes counts as a failed load. The parser's first warning becomes the
    // message, and the fixed sentence serves when there is none.
    if (manual.modes.length > 0) return manual;
    throw new Error(manual.warnings[0] ?? 'No DMX modes were found in this PDF manual.');
  });

/** Takes the chosen modes into the library. What stands in the way is said in the dialog. */
export function importManualModes(app: App): boolean {
  const { preview, selectedModes } = manualImport(app).getState();
  if (!preview) return false;
  // A refusal sets the problem and nothing else, so the preview and the selection stay for another
  // try.
  const refuse = (problem: string) => {
    manualImport(app).setState({ problem });
    return false;
  };
  // The selection holds mode ids, so this relies on each type still having the id of its mode. Ids
  // are settled against the library only after this step.
  const chosen = createPersonalitiesFromManual(preview).filter(({ id }) => selectedModes.includes(id));
  if (chosen.length === 0) return refuse('Select at least one PDF manual DMX mode to import.');
  const { show, fixtureLibrary } = app.show.getState();
  const types = keepPersonalityIds(fixtureLibrary, chosen);
  const obstacle = whyNoRoomForSaved(show, types, 'The imported mode');
  if (obstacle) return refuse(obstacle);
  if (!savePersonalities(app, types)) {
    return refuse('The selected PDF modes do not contain any controllable DMX attributes.');
  }
  const count = chosen.length === 1 ? '1 PDF manual personality' : `${chosen.length} PDF manual personalities`;
  app.status.say(`Imported ${count} for ${preview.manufacturer} ${preview.model}`);
  closeTypeImport(manualImport(app));
  return true;
}
