import { counted, messageOf } from '../../../domain/core/text';
import { keepEditorMark } from '../../../domain/fixtures/editor-document';
import type { Personality } from '../../../domain/records/fixture-types';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { writeGdtf } from '../../app/files/gdtf-writer';

const filters = [{ name: 'GDTF Fixture', extensions: ['gdtf'] }];

/**
 * Writes all modes of a fixture as one file, also with names and values that were typed and not saved. Answers with what
 * there is to say of it: nothing when the operator chose no place for the file.
 */
export async function exportGdtf(app: App, modes: readonly Personality[]): Promise<string> {
  try {
    const [first] = modes;
    if (first && !(first.manufacturer.trim() && first.model.trim())) {
      throw new Error('Enter a manufacturer and fixture name before exporting.');
    }
    const stored = byId(app.show.getState().fixtureLibrary);
    const data = await writeGdtf(
      app,
      modes.map((mode) => keepEditorMark(mode, stored.get(mode.id))),
    );
    const defaultName = gdtfFileName(first);
    if (app.bridge) {
      const answer = await app.bridge.exportFile({ title: 'Export GDTF', defaultName, filters, data });
      if (answer.cancelled) return '';
      if (!answer.ok) throw new Error(answer.error);
    } else {
      app.page.download(defaultName, data, 'application/zip');
    }
    return `Exported ${counted(modes.length, 'DMX mode')} to GDTF.`;
  } catch (error) {
    return messageOf(error) || 'Could not export the GDTF file.';
  }
}

const gdtfFileName = ({ manufacturer = '', model = '' }: Partial<Personality> = {}) =>
  `${`${manufacturer.trim()} ${model.trim()}`.replace(/[\\/:*?"<>|]/g, '-')}.gdtf`;
