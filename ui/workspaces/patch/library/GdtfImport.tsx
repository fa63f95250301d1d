import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { closeGdtfImport, gdtfImport, importGdtfModes } from '../../../commands/fixture-types/import-gdtf';
import { Dialog, Key, Notice } from '../../../shared';
import { GdtfImportDialog } from './GdtfImportDialog';
import { ImportGdtfKey } from './ImportGdtfKey';

/** What has come of the fixture file that was chosen: its modes to choose from, or why it can't be read. */
export function GdtfImport() {
  const app = useApp();
  const { fileName, preview, selectedModes, problem } = useSlice(gdtfImport(app), (state) => state);
  const close = () => closeGdtfImport(app);
  if (preview) {
    return (
      <GdtfImportDialog
        preview={preview}
        selectedModeIds={selectedModes}
        problem={problem}
        onSelectedModeIds={(ids) => gdtfImport(app).setState({ selectedModes: ids, problem: '' })}
        onImport={() => importGdtfModes(app)}
        onClose={close}
      />
    );
  }
  if (fileName === null) return null;
  return (
    <Dialog
      title="Import GDTF Fixture"
      subtitle={fileName}
      onClose={close}
      actions={
        <>
          <Key onClick={close}>Cancel</Key>
          {problem && <ImportGdtfKey label="Choose Another File" />}
        </>
      }
    >
      {problem ? <Notice tone="error">{problem}</Notice> : <p role="status">Reading the fixture…</p>}
    </Dialog>
  );
}
