import { Copy, Eye, EyeOff, Lock, LockOpen, Replace, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import type { SceneObject, SceneObjectKind } from '../../../../domain/records/scene';
import { sceneObjectKindLabel, sceneObjectKinds } from '../../../../domain/stage/objects';
import { useApp } from '../../../app/context';
import { setSceneObjectsVisible } from '../../../app/show-changes';
import { useSlice } from '../../../app/store';
import {
  deleteSelectedSceneObjects,
  duplicateSelectedSceneObjects,
  editSelectedSceneObjects,
  setSceneObjectKind,
  toggleSelectedLocks,
} from '../../../commands/scene/edit';
import { primarySceneObject, sceneEditor, selectedSceneObjects } from '../../../commands/scene/editor';
import { replaceSceneModel } from '../../../commands/scene/library';
import { distributeLocationFixtures } from '../../../commands/visualiser/fixtures';
import { CommitCheckBox, CommitSelect, CommitTextArea, TextField } from '../../../fields';
import { Field, IconKey, Key } from '../../../shared';
import { ImportFileKey } from '../../patch/library/ImportFileKey';
import { ClassificationFields } from './ClassificationFields';
import { KindProperties } from './KindProperties';
import { ObjectShape } from './ObjectShape';
import './properties.css';

interface ObjectPropertiesProps {
  /** What stands here while no object is selected. */
  otherwise?: ReactNode;
  /** Where lamps are spread along a truss; the show's own when it is left out. */
  layoutId?: string | undefined;
}

/** What can be said of the selected objects. A value goes to all of them that aren't locked. */
export function ObjectProperties({ otherwise, layoutId }: ObjectPropertiesProps) {
  const app = useApp();
  const selectedIds = useSlice(app.programmer, (state) => state.selectedSceneObjectIds);
  const primary = useSlice(app.show, ({ show }) => primarySceneObject(show, selectedIds));
  if (primary) return <Properties {...{ primary, selectedIds, layoutId }} />;
  return (
    <section className="scene-pane" aria-label="Object Properties">
      {otherwise ?? <p className="scene-nothing caption">Select a scene object or fixture.</p>}
    </section>
  );
}

interface PropertiesProps extends Pick<ObjectPropertiesProps, 'layoutId'> {
  primary: SceneObject;
  selectedIds: readonly string[];
}

function Properties({ primary, selectedIds, layoutId }: PropertiesProps) {
  const app = useApp();
  const objects = useSlice(app.show, ({ show }) => show.sceneObjects);
  const importing = useSlice(sceneEditor(app), (state) => state.importing);
  const isDeleting = useSlice(app.modes, ({ globalMode }) => globalMode === 'delete');
  const selected = selectedSceneObjects({ sceneObjects: objects }, selectedIds);
  const several = selected.length > 1;
  const { locked: disabled, kind } = primary;
  const areLocked = selected.every(({ locked }) => locked);
  const isAnyHidden = selected.some(({ visible }) => visible === false);
  const set = (fields: Partial<SceneObject>, label?: string) =>
    editSelectedSceneObjects(app, (object) => Object.assign(object, fields), label);
  return (
    <section className="scene-pane" aria-label="Object Properties">
      <header>
        <h3>{several ? `${selected.length} Object Properties` : 'Object Properties'}</h3>
        {!several && (
          <ImportFileKey
            icon={Replace}
            look="quiet"
            className="brief"
            label="Replace"
            title="Replace model"
            accept=".gdtf,.glb"
            disabled={disabled || importing || isDeleting}
            load={(_, file) => void replaceSceneModel(app, file, primary.id)}
          />
        )}
        <IconKey look="quiet" icon={Copy} label="Duplicate" onClick={() => duplicateSelectedSceneObjects(app)} />
        <IconKey look="quiet" icon={Trash2} label="Delete" onClick={() => deleteSelectedSceneObjects(app)} />
      </header>
      <div className="scene-props goes-on" key={primary.id}>
        {!several && <Distribute object={primary} isDeleting={isDeleting} layoutId={layoutId} />}
        <section>
          <Field label="Name">
            <TextField
              required
              value={several ? 'Multiple objects' : primary.name}
              disabled={disabled || several}
              onCommit={(name) => set({ name })}
            />
          </Field>
          <Field label="Type">
            <CommitSelect<SceneObjectKind>
              value={kind}
              disabled={disabled}
              options={sceneObjectKinds.map((value) => ({ value, label: sceneObjectKindLabel(value) }))}
              onCommit={(value) => setSceneObjectKind(app, value)}
            />
          </Field>
          <Field label="Parent">
            <CommitSelect<string>
              value={primary.parentId ?? ''}
              disabled={disabled}
              isOneOfMany
              options={[
                { value: '', label: 'Scene root' },
                ...objects
                  .filter(({ id }) => !selectedIds.includes(id))
                  .map(({ id, name }) => ({ value: id, label: name })),
              ]}
              onCommit={(id) => set({ parentId: id || undefined }, 'Group scene object')}
            />
          </Field>
          <ClassificationFields
            label="Selected object layer and class"
            layerId={primary.layerId ?? ''}
            classId={primary.classId ?? ''}
            disabled={disabled}
            onLayer={(layerId) => set({ layerId: layerId || undefined }, 'Move scene object layer')}
            onClass={(classId) => set({ classId: classId || undefined }, 'Class scene object')}
          />
        </section>
        <ObjectShape object={primary} set={set} />
        <KindProperties object={primary} />
        <footer>
          <CommitCheckBox
            label="Wireframe"
            checked={primary.wireframe}
            disabled={disabled}
            onCommit={(wireframe) => set({ wireframe })}
          />
          <CommitCheckBox
            label="Show in drawings"
            checked={primary.drawingVisible !== false}
            disabled={disabled}
            onCommit={(drawingVisible) => set({ drawingVisible })}
          />
          <div className="scene-keys">
            <Key icon={areLocked ? LockOpen : Lock} onClick={() => toggleSelectedLocks(app)}>
              {areLocked ? 'Unlock' : 'Lock'}
            </Key>
            <Key
              icon={isAnyHidden ? Eye : EyeOff}
              onClick={() => setSceneObjectsVisible(app, selectedIds, isAnyHidden)}
            >
              {isAnyHidden ? 'Show' : 'Hide'}
            </Key>
          </div>
          <Field label="Notes">
            <CommitTextArea value={primary.notes ?? ''} disabled={disabled} onCommit={(notes) => set({ notes })} />
          </Field>
        </footer>
      </div>
    </section>
  );
}

/** For a truss on which a location's fixtures hang, or a piece of it. */
function Distribute({
  object,
  isDeleting,
  layoutId,
}: {
  object: SceneObject;
  isDeleting: boolean;
  layoutId: string | undefined;
}) {
  const app = useApp();
  const location = useSlice(app.show, ({ show }) =>
    show.patchLocations.find(({ id, sceneObjectId }) => sceneObjectId === object.id || id === object.locationId),
  );
  const isEmpty = useSlice(
    app.show,
    ({ show }) => !show.fixtures.some(({ locationId }) => location && locationId === location.id),
  );
  if (!location) return null;
  const spread = (mode: 'fixture-number' | 'by-type') => distributeLocationFixtures(app, location.id, mode, layoutId);
  return (
    <fieldset className="scene-distribute" aria-label={`Distribute lights at ${location.name}`}>
      <Key disabled={isDeleting || isEmpty} onClick={() => spread('fixture-number')}>
        Distribute All Lights
      </Key>
      <Key disabled={isDeleting || isEmpty} onClick={() => spread('by-type')}>
        Distribute Lights By Type
      </Key>
    </fieldset>
  );
}
