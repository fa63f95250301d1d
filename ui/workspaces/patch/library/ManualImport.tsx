/*
 * Joins the manual's store, its review dialog and its file key in the shared import view, which
 * decides what is shown. Confirming the review imports the modes ticked in that store.
 */
import { useApp } from '../../../app/context';
import { importManualModes, manualImport } from '../../../commands/fixture-types/import-manual';
import { FileImport } from './FileImport';
import { ImportManualKey } from './ImportManualKey';
import { ManualImportDialog } from './ManualImportDialog';

export function ManualImport() {
  const app = useApp();
  return (
    <FileImport
      store={manualImport(app)}
      title="Import PDF Fixture Manual"
      progress="Reading the manual…"
      review={ManualImportDialog}
      importKey={ImportManualKey}
      onImport={() => importManualModes(app)}
    />
  );
}
