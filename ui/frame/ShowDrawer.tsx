import { ArchiveRestore, FilePlus2, FolderOpen, Package, Save } from 'lucide-react';
import { useRef } from 'react';
import { allStoredCues } from '../../domain/patch/transfer-values';
import { showFileName } from '../../domain/show-file/file-name';
import type { App } from '../app/app';
import { useApp } from '../app/context';
import { packageCurrentShow } from '../app/files/package-show';
import { openRecoveryVersions } from '../app/files/recovery';
import { askForNewShow, openShowFromFile, openShowFromHost, saveCurrentShow } from '../app/files/show-commands';
import { useSlice } from '../app/store';
import { renameShow } from '../commands/rename-show';
import { TextField } from '../fields';
import { Field, Key } from '../shared';
import './dialogs/files.css';

/** What the show is called, what it holds, which file it is, and everything that is done with it as a whole. */
export function ShowDrawer() {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  const path = useSlice(app.show, (state) => state.path);
  const recoveryBusy = useSlice(app.dialogs, (state) => state.recoveryBusy);
  const chooser = useRef<HTMLInputElement>(null);
  // A cue of a list can stand among the single ones as well.
  const cues = new Set(Array.from(allStoredCues(show), ({ id }) => id));

  return (
    <div className="show-drawer">
      <section aria-label="Show details">
        <Field label="Show name">
          <TextField required value={show.name} onCommit={(name) => renameShow(app, name)} />
        </Field>
        <dl className="show-times">
          <dt>Created</dt>
          <dd>{localTime(show.createdAt)}</dd>
          <dt>Updated</dt>
          <dd>{localTime(show.updatedAt)}</dd>
        </dl>
        <p className="show-summary">
          <b>{show.fixtures.length}</b> fixtures / <b>{cues.size}</b> cues / <b>{show.palettes.length}</b> palettes
        </p>
        <p className="caption show-file">{fileLine(app, show.name, path)}</p>
      </section>
      <div className="show-keys">
        <Key icon={FilePlus2} onClick={() => askForNewShow(app)}>
          New Show
        </Key>
        <Key icon={FolderOpen} onClick={() => (app.bridge ? openShowFromHost(app) : chooser.current?.click())}>
          Open Show
        </Key>
        <Key look="primary" icon={Save} onClick={() => saveCurrentShow(app)}>
          Save Show
        </Key>
        <Key icon={Package} onClick={() => packageCurrentShow(app)}>
          Package Show
        </Key>
        <Key icon={ArchiveRestore} disabled={recoveryBusy} onClick={() => openRecoveryVersions(app)}>
          Recovery
        </Key>
      </div>
      <input
        ref={chooser}
        type="file"
        hidden
        accept=".json,.kestrane.json"
        onChange={({ currentTarget }) => {
          const [file] = currentTarget.files ?? [];
          // So that the same file can be chosen again.
          currentTarget.value = '';
          if (file) openShowFromFile(app, file);
        }}
      />
    </div>
  );
}

const localTime = (time: string) => new Date(time).toLocaleString();

function fileLine(app: App, name: string, path: string): string {
  if (!app.page.isTablet) return path || 'Unsaved show file';
  if (!path) return 'Not yet saved to Files';
  return `On My iPad › Kestrane › Shows › ${showFileName(path) || `${name}.kestrane.json`}`;
}
