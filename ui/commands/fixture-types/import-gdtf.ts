import { messageOf } from '../../../domain/core/text';
import { keepPersonalityIds } from '../../../domain/fixtures/library';
import { createPersonalitiesFromGdtf } from '../../../domain/gdtf/fixture-types';
import type { ParsedGdtfFixture } from '../../../domain/gdtf/records';
import type { App } from '../../app/app';
import { readGdtf } from '../../app/files/gdtf-reader';
import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';
import { savePersonalities } from './save';

interface GdtfImport {
  /** The file that is being read, or was. Nothing is imported without one. */
  fileName: string | null;
  /** What it holds, once it is read. */
  preview: ParsedGdtfFixture | null;
  /** The ids of the modes to be imported. */
  selectedModes: readonly string[];
  problem: string;
}

const nothing: GdtfImport = { fileName: null, preview: null, selectedModes: [], problem: '' };

/** The fixture file that the operator is about to import. */
export const gdtfImport = perApp(() => createStore<GdtfImport>(() => nothing));

/** Reads a file, for the operator to choose from its modes. */
export async function loadGdtfFromDisk(app: App, file: File): Promise<void> {
  const store = gdtfImport(app);
  store.setState({ ...nothing, fileName: file.name });
  const reading = store.getState();
  const result = await readGdtf(app, file).then(
    (preview) => ({ preview, selectedModes: preview.modes.map(({ id }) => id) }),
    (error) => ({ problem: messageOf(error) }),
  );
  // Unless it was closed meanwhile, or another file was chosen.
  if (store.getState() === reading) store.setState(result);
}

export function closeGdtfImport(app: App): void {
  gdtfImport(app).setState(nothing);
}

/** Takes the chosen modes into the library. What stands in the way is said in the dialog. */
export function importGdtfModes(app: App): boolean {
  const { preview, selectedModes } = gdtfImport(app).getState();
  if (!preview) return false;
  const refuse = (problem: string) => {
    gdtfImport(app).setState({ problem });
    return false;
  };
  const names = preview.modes.filter(({ id }) => selectedModes.includes(id)).map(({ name }) => name);
  const converted = createPersonalitiesFromGdtf(preview, names, app.clock.date());
  if (converted.length === 0) return refuse('Select at least one DMX mode to import.');
  if (!preview.manufacturer.trim() || !preview.name.trim()) {
    return refuse('The GDTF file does not name its manufacturer and fixture.');
  }
  if (!savePersonalities(app, keepPersonalityIds(app.show.getState().fixtureLibrary, converted))) {
    return refuse('The selected GDTF modes do not contain any controllable DMX attributes.');
  }
  closeGdtfImport(app);
  return true;
}
