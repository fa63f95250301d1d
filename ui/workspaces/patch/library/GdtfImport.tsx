/*
 * Joins the GDTF store, its review dialog and its file key in the shared import view. It can stay
 * mounted, since it shows nothing until the store has a file name or a preview.
 */
import { useApp } from '../../../app/context';
import { gdtfImport } from '../../../commands/fixture-types/import-gdtf';
import { importChosenModes } from '../../../commands/fixture-types/share-browser';
import { FileImport } from './FileImport';
import { GdtfImportDialog } from './GdtfImportDialog';
import { ImportGdtfKey } from './ImportGdtfKey';

export function GdtfImport() {
  const app = useApp();
  return (
    <FileImport
      store={gdtfImport(app)}
      title="Import GDTF Fixture"
      progress="Reading the fixture…"
      review={GdtfImportDialog}
      importKey={ImportGdtfKey}
      onImport={() => importChosenModes(app)}
    />
  );
}
