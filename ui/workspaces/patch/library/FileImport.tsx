/*
 * Shows how far the import of one file has come, whatever the kind of file. The store picks the
 * view: nothing without a file name, a progress or error dialog while there is no preview, and the
 * given review once there is one. The ticked modes are written back to the store, which is why
 * onImport takes no arguments.
 */
import type { ComponentType } from 'react';
import { type Store, useSlice } from '../../../app/store';
import { closeTypeImport, type TypeImport } from '../../../commands/fixture-types/type-import';
import { Dialog, Key, Notice } from '../../../shared';
import type { ImportKeyProps } from './ImportFileKey';

export interface ReviewProps<Preview> {
  preview: Preview;
  selectedModeIds: readonly string[];
  /** Why the import was refused. */
  problem?: string;
  onSelectedModeIds(ids: string[]): void;
  onImport(): void;
  onClose(): void;
}

interface FileImportProps<Preview> {
  store: Store<TypeImport<Preview>>;
  title: string;
  /** While it is read. */
  progress: string;
  review: ComponentType<ReviewProps<Preview>>;
  importKey: ComponentType<ImportKeyProps>;
  onImport(): void;
}

/** What has come of the file that was chosen: its modes to choose from, or why it can't be read. */
export function FileImport<Preview>(props: FileImportProps<Preview>) {
  const { store, title, progress, review: Review, importKey: ImportKey, onImport } = props;
  const { fileName, preview, selectedModes, problem } = useSlice(store, (state) => state);
  const close = () => closeTypeImport(store);
  // Comes before the check of the file name, so a problem that arises once there is a preview is
  // shown inside the review instead of replacing it.
  if (preview) {
    return (
      <Review
        preview={preview}
        selectedModeIds={selectedModes}
        problem={problem}
        onSelectedModeIds={(ids) => store.setState({ selectedModes: ids, problem: '' })}
        onImport={onImport}
        onClose={close}
      />
    );
  }
  // No file name means that no import is under way.
  if (fileName === null) return null;
  return (
    <Dialog
      title={title}
      subtitle={fileName}
      onClose={close}
      actions={
        <>
          <Key onClick={close}>Cancel</Key>
          {problem && <ImportKey label="Choose Another File" />}
        </>
      }
    >
      {problem ? <Notice tone="error">{problem}</Notice> : <p role="status">{progress}</p>}
    </Dialog>
  );
}
