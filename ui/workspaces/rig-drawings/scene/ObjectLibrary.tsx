import { Plus } from 'lucide-react';
import { useMemo } from 'react';
import { entryType, findLibraryEntries, libraryEntries } from '../../../../domain/stage/object-library';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { sceneEditor } from '../../../commands/scene/editor';
import { addLibraryObject, importSceneModel } from '../../../commands/scene/library';
import { Dialog, Field, Key, Select } from '../../../shared';
import { ImportFileKey } from '../../patch/library/ImportFileKey';
import './library.css';

/** Everything a stage is built from. */
export function ObjectLibrary({ onClose }: { onClose(): void }) {
  const app = useApp();
  const templates = useSlice(app.show, ({ show }) => show.rigDrawings.customObjectTemplates);
  const scene = useSlice(app.show, ({ show }) => show.mvrScene);
  const editor = sceneEditor(app);
  const { layerId, classId, importing, search, type } = useSlice(editor, (state) => state);
  const entries = useMemo(() => libraryEntries(templates), [templates]);
  const types = useMemo(() => [...new Set(entries.map(entryType))].sort(), [entries]);
  const found = findLibraryEntries(entries, search, type);
  const layer = scene?.layers.find(({ id }) => id === layerId)?.name ?? 'Default layer';
  const className = scene?.classes.find(({ id }) => id === classId)?.name ?? 'No class';
  const closeWhen = async (done: Promise<boolean>) => {
    if (!(await done)) return;
    editor.setState({ search: '' });
    onClose();
  };
  return (
    <Dialog
      title="Add Object"
      subtitle={`Choose an object for ${layer} · ${className}.`}
      closeLabel="Close object library"
      className="scene-library"
      closesBeside
      onClose={onClose}
    >
      <div className="scene-library-tools">
        <Field label="Search">
          <input
            type="search"
            className="input"
            aria-label="Search object library"
            placeholder="Search objects…"
            autoFocus
            value={search}
            onChange={(event) => editor.setState({ search: event.currentTarget.value })}
          />
        </Field>
        <Field label="Type">
          <Select
            aria-label="Filter objects by type"
            value={type}
            options={[{ value: 'all', label: 'All types' }, ...types.map((value) => ({ value, label: value }))]}
            onChange={(value) => editor.setState({ type: value })}
          />
        </Field>
        <ImportFileKey
          label={importing ? 'Importing…' : 'Import File'}
          accept=".gdtf,.glb"
          disabled={importing}
          load={(_, file) => closeWhen(importSceneModel(app, file))}
        />
      </div>
      {importing && <p className="caption">Embedding model for the scene and MVR export…</p>}
      <div className="scene-library-grid goes-on">
        {found.map((entry) => (
          <Key
            key={`${entry.kind} ${entry.name} ${entry.model?.id}`}
            icon={Plus}
            disabled={importing}
            title={entry.model && `${entry.model.category} · ${entry.model.licence} · ${entry.model.author}`}
            onClick={() => closeWhen(addLibraryObject(app, entry))}
          >
            <span>
              <b>{entry.name}</b>
              <small>{entry.model ? `${entryType(entry)} · GLB` : entryType(entry)}</small>
            </span>
          </Key>
        ))}
        {found.length === 0 && <p className="caption">No objects match that search.</p>}
      </div>
    </Dialog>
  );
}
