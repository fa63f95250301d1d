/*
 * Shows the fixture's maker and name and offers the commands that concern the document as a whole.
 * The commands take the session and do their work in other modules, while this header reads from
 * the store just what it needs to name the fixture and to enable its keys. Commands for files, the
 * library and closing go through `run`; undo and redo are called directly.
 */
import { Box, Check, Download, FilePlus2, FolderOpen, Redo2, Save, Trash2, Undo2, Upload, X } from 'lucide-react';
import { attributeOf, fixtureTypeNode } from '../../../domain/gdtf-document/tree';
import { Icon, IconKey, Key } from '../../shared';
import { useEditor, useEditorSlice, useRun } from './context';
import { beginEmpty, exportFixture, openFile, prepareUpload, saveDraftFile } from './editor-files';
import { applyToLibrary, closeEditor, deleteFromLibrary } from './editor-library';
import { FileKey } from './FileKey';
import { redo, undo } from './session';

/** Which fixture this is, and what can be done with all of it. */
export function EditorHeader() {
  const session = useEditor();
  const run = useRun();
  // The maker and the name are taken from the document being edited, so they follow each edit,
  // also an undone one. Either may be empty: the maker is then left out, and the note on unsaved
  // changes loses its leading dot when there is no name.
  const manufacturer = useEditorSlice(({ document }) => attributeOf(fixtureTypeNode(document), 'Manufacturer'));
  const name = useEditorSlice(({ document }) => attributeOf(fixtureTypeNode(document), 'Name'));
  const isDirty = useEditorSlice((state) => state.isDirty);
  // Uploading and applying wait for this, whereas exporting and saving a draft can be done before.
  const isReady = useEditorSlice((state) => state.isReady);
  // Blocks opening, exporting, uploading, applying and deleting while such work is under way. A
  // new fixture, undo, redo, the draft and closing stay available, so their commands have to cope
  // with being called during that time.
  const isBusy = useEditorSlice((state) => state.isBusy);
  // Selects a boolean and not the list, so the header depends on whether there is a step to undo
  // and not on which steps there are. The same holds for redo.
  const canUndo = useEditorSlice((state) => state.undo.length > 0);
  const canRedo = useEditorSlice((state) => state.redo.length > 0);
  // A fixture counts as one of the library when its origin lists at least one mode. The delete key
  // needs this and also a host that passed `onDeleteLibrary`; if either is missing, the key isn't
  // drawn at all, not merely disabled.
  const isOfLibrary = useEditorSlice(({ origin }) => origin.modes.length > 0);
  return (
    <header className="editor-header">
      <Icon of={Box} />
      <div className="editor-title">
        <h2>GDTF Fixture Editor</h2>
        <p>
          {manufacturer && <span className="maker">{`${manufacturer} ·`}</span>}
          <b>{name}</b>
          {isDirty && <span>{name ? '· Unsaved changes' : 'Unsaved changes'}</span>}
        </p>
      </div>
      <div className="editor-commands">
        <div>
          <Key stacked icon={FilePlus2} title="New empty fixture" onClick={() => run(() => beginEmpty(session))}>
            New empty fixture
          </Key>
          <FileKey
            stacked
            icon={FolderOpen}
            title="Open local file"
            accept=".gdtf,.xml,.json"
            disabled={isBusy}
            onFile={(file) => run(() => openFile(session, file))}
          >
            Open local file
          </FileKey>
        </div>
        <div>
          <IconKey icon={Undo2} label="Undo" disabled={!canUndo} onClick={() => undo(session)} />
          <IconKey icon={Redo2} label="Redo" disabled={!canRedo} onClick={() => redo(session)} />
        </div>
        <div>
          <Key stacked icon={Save} title="Save draft" onClick={() => run(() => saveDraftFile(session))}>
            Save draft
          </Key>
          <Key
            stacked
            icon={Download}
            title="Export GDTF"
            disabled={isBusy}
            onClick={() => run(() => exportFixture(session))}
          >
            Export GDTF
          </Key>
          <Key
            stacked
            icon={Upload}
            title="Prepare GDTF Share upload"
            disabled={isBusy || !isReady}
            onClick={() => run(() => prepareUpload(session))}
          >
            Prepare GDTF Share upload
          </Key>
        </div>
        <div className="outcome">
          <Key
            look="primary"
            icon={Check}
            className="apply"
            disabled={isBusy || !isReady}
            onClick={() => run(() => applyToLibrary(session))}
          >
            {isBusy ? 'Working…' : 'Apply to library'}
          </Key>
          {isOfLibrary && session.inputs.onDeleteLibrary && (
            <Key
              stacked
              look="danger"
              icon={Trash2}
              title="Delete from library"
              disabled={isBusy}
              onClick={() => run(() => deleteFromLibrary(session))}
            >
              Delete from library
            </Key>
          )}
        </div>
      </div>
      <IconKey look="quiet" icon={X} label="Close fixture editor" onClick={() => run(() => closeEditor(session))} />
    </header>
  );
}
