import { useState } from 'react';
import type { Classification } from '../../../../domain/stage/classes';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { CommitSelect } from '../../../fields';
import { Field, Key } from '../../../shared';
import { ClassificationDialog } from './ClassificationDialog';
import { SceneClassPicker, severalClasses } from './SceneClassPicker';
import './classes.css';

/** Stands for several things on different layers. */
const severalLayers = '__multiple__';

interface ClassificationFieldsProps {
  /** Accessible name of the two together. */
  label: string;
  /** Empty for none; nothing when there are several. */
  layerId: string | undefined;
  classId: string | undefined;
  disabled?: boolean;
  onLayer(layerId: string): void;
  onClass(classId: string): void;
}

/** The layer and the class of what is selected, and the way to change what there is to choose from. */
export function ClassificationFields({ label, disabled, ...own }: ClassificationFieldsProps) {
  const app = useApp();
  const { layers = [], classes = [] } = useSlice(app.show, ({ show }) => show.mvrScene) ?? {};
  const [edited, edit] = useState<Classification | null>(null);
  const layerId = own.layerId ?? severalLayers;
  const isKnown = layerId === severalLayers || layers.some(({ id }) => id === layerId);
  return (
    <fieldset className="scene-classification-fields" aria-label={label}>
      <div>
        <Field label="Layer">
          <CommitSelect<string>
            value={isKnown ? layerId : ''}
            disabled={disabled}
            options={[
              ...(own.layerId === undefined
                ? [{ value: severalLayers, label: 'Multiple layers', disabled: true }]
                : []),
              { value: '', label: 'Default layer' },
              ...layers.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            onCommit={(id) => id !== severalLayers && own.onLayer(id)}
          />
        </Field>
        <Key look="quiet" title="Edit Layers" onClick={() => edit('layers')}>
          Edit
        </Key>
      </div>
      <div>
        <div className="field">
          <span>Class</span>
          <SceneClassPicker
            value={own.classId ?? severalClasses}
            classes={classes}
            disabled={disabled}
            onCommit={own.onClass}
          />
        </div>
        <Key look="quiet" title="Edit Classes" onClick={() => edit('classes')}>
          Edit
        </Key>
      </div>
      {edited && <ClassificationDialog kind={edited} onClose={() => edit(null)} />}
    </fieldset>
  );
}
