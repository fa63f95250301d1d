import { Plus } from 'lucide-react';
import { useState } from 'react';
import { normaliseControlLayout } from '../../../domain/layout/control-layout';
import type { ControlLayoutItem, ControlWindow } from '../../../domain/records/layout';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { Key } from '../../shared';
import { changeLayout } from './change-layout';
import { findFreeSpot } from './free-spot';
import { ItemDialog } from './ItemDialog';
import { newItem } from './new-item';

/** Stands in the panel's header while Edit mode is on, so that the canvas keeps its place. */
export function AddControlKey({ panel }: { panel: ControlWindow }) {
  const app = useApp();
  const isEditing = useSlice(app.modes, ({ globalMode }) => globalMode === 'edit');
  return isEditing && <AddControl panel={panel} />;
}

/** Puts a new control into the first free place. */
function AddControl({ panel }: { panel: ControlWindow }) {
  const app = useApp();
  const [added, setAdded] = useState<ControlLayoutItem>();
  const layout = panel.controlLayout ?? normaliseControlLayout();
  const freeSpot = findFreeSpot(layout);
  return (
    <>
      <Key
        look="quiet"
        icon={Plus}
        className="add-control"
        aria-label="Add Control"
        disabled={!freeSpot}
        title={
          freeSpot
            ? 'Add a panel, playback, palette, executor, view or text control'
            : 'No empty grid cells; increase the layout rows or columns first'
        }
        onClick={() => freeSpot && setAdded(newItem(freeSpot))}
      >
        Add Control
      </Key>
      {added && (
        <ItemDialog
          item={added}
          isNew
          onSave={(item) => {
            changeLayout(app, panel, { items: [...layout.items, item] });
            setAdded(undefined);
          }}
          onDelete={() => setAdded(undefined)}
          onClose={() => setAdded(undefined)}
        />
      )}
    </>
  );
}
