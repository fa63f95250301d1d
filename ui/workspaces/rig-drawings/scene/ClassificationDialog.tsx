import { Plus, X } from 'lucide-react';
import { useState } from 'react';
import { createId } from '../../../../domain/core/ids';
import { newName } from '../../../../domain/core/text';
import type { Classification, ClassificationItem } from '../../../../domain/stage/classes';
import { useApp } from '../../../app/context';
import { saveClassification } from '../../../commands/scene/classes';
import { Dialog, IconKey, Key } from '../../../shared';

const words = {
  layers: { one: 'Layer', several: 'Layers', none: 'Default layer' },
  classes: { one: 'Class', several: 'Classes', none: 'No class' },
};

interface ClassificationDialogProps {
  kind: Classification;
  onClose(): void;
}

/** Adds, renames and removes layers or classes. Nothing is changed before it is saved. */
export function ClassificationDialog({ kind, onClose }: ClassificationDialogProps) {
  const app = useApp();
  const { one, several, none } = words[kind];
  const [taken] = useState<readonly ClassificationItem[]>(
    () => app.show.getState().show.mvrScene?.[kind].map(({ id, name }) => ({ id, name })) ?? [],
  );
  const [items, setItems] = useState(taken);
  const [added, setAdded] = useState('');
  const rename = (id: string, name: string) => setItems(items.map((item) => (item.id === id ? { id, name } : item)));
  const add = () => {
    const id = createId(kind === 'layers' ? 'mvr-layer' : 'mvr-class');
    setItems([...items, { id, name: newName(one, items) }]);
    setAdded(id);
  };
  const save = () => {
    saveClassification(app, kind, taken, items);
    onClose();
  };
  return (
    <Dialog
      title={`Edit ${several}`}
      subtitle={`Add, rename, or remove scene ${kind}. Removed assignments return to ${none}.`}
      closeLabel={`Close Edit ${several}`}
      closesBeside
      onClose={onClose}
      actions={
        <>
          <Key onClick={onClose}>Cancel</Key>
          <Key look="primary" onClick={save}>{`Save ${several}`}</Key>
        </>
      }
    >
      <div className="scene-classification">
        {items.length === 0 && <p className="caption">{`No custom ${kind}. Objects use ${none}.`}</p>}
        {items.map(({ id, name }) => (
          <div key={id}>
            <input
              className="input"
              aria-label={`${one} name`}
              autoFocus={id === added}
              onFocus={(event) => event.currentTarget.select()}
              value={name}
              onChange={(event) => rename(id, event.currentTarget.value)}
            />
            <IconKey
              icon={X}
              look="quiet"
              label={`Remove ${name || one}`}
              onClick={() => setItems(items.filter((item) => item.id !== id))}
            />
          </div>
        ))}
        <Key icon={Plus} onClick={add}>{`Add ${one}`}</Key>
      </div>
    </Dialog>
  );
}
