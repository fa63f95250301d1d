import { keepPersonalityIds } from '../../../domain/fixtures/library';
import { convertGdtfModes } from '../../../domain/gdtf/fixture-types';
import { whyNoRoomForSaved } from '../../../domain/patch/room-for-types';
import type { ParsedGdtfFixture } from '../../../domain/records/gdtf';
import type { App } from '../../app/app';
import { readGdtf } from '../../app/files/gdtf-reader';
import { savePersonalities } from './save';
import { closeTypeImport, loadTypes, typeImport } from './type-import';

/** The fixture file that the operator is about to import. */
export const gdtfImport = typeImport<ParsedGdtfFixture>();

export const loadGdtfFromDisk = (app: App, file: File) =>
  loadTypes(gdtfImport(app), file.name, () => readGdtf(app, file));

/** Takes the chosen modes into the library. What stands in the way is said in the dialog. */
export async function importGdtfModes(app: App): Promise<boolean> {
  const chosen = gdtfImport(app).getState();
  const { preview, selectedModes } = chosen;
  if (!preview) return false;
  const refuse = (problem: string) => {
    gdtfImport(app).setState({ problem });
    return false;
  };
  const names = preview.modes.filter(({ id }) => selectedModes.includes(id)).map(({ name }) => name);
  const converted = await app.clock.inSlices(convertGdtfModes(preview, names, app.clock.date()));
  // It was closed meanwhile, or Save was pressed twice.
  if (gdtfImport(app).getState() !== chosen) return false;
  if (converted.length === 0) return refuse('Select at least one DMX mode to import.');
  if (!preview.manufacturer.trim() || !preview.name.trim()) {
    return refuse('The GDTF file does not name its manufacturer and fixture.');
  }
  const { show, fixtureLibrary } = app.show.getState();
  const types = keepPersonalityIds(fixtureLibrary, converted);
  const obstacle = whyNoRoomForSaved(show, types, 'The imported mode');
  if (obstacle) return refuse(obstacle);
  if (!savePersonalities(app, types)) {
    return refuse('The selected GDTF modes do not contain any controllable DMX attributes.');
  }
  closeTypeImport(gdtfImport(app));
  return true;
}
