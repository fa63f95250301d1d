import { useApp } from '../../../app/context';
import { gdtfImport, importGdtfModes } from '../../../commands/fixture-types/import-gdtf';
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
      onImport={() => importGdtfModes(app)}
    />
  );
}
