/*
 * Offers the panel types as keys, in a dialog for an area that was drawn on the grid. The keys
 * only report the kind; whoever shows them closes its own frame and adds the panel, here with the
 * area.
 */
import type { GridRectangle } from '../../../domain/layout/grid-placement';
import type { PanelKind } from '../../../domain/records/layout';
import { useApp } from '../../app/context';
import { addPanel } from '../../commands/layout/panels';
import { Dialog, Key } from '../../shared';
import { panelViewTypes } from '../workspaces';
import './views.css';

/** What shall stand in the area that was drawn? */
export function AddPanelDialog({ area, onClose }: { area: GridRectangle; onClose(): void }) {
  const app = useApp();
  return (
    <Dialog
      title="Add Panel"
      subtitle={`Choose the panel for this ${area.w} x ${area.h} grid area.`}
      closeLabel="Cancel adding panel"
      onClose={onClose}
    >
      <PanelTypeKeys
        onChoose={(view) => {
          onClose();
          addPanel(app, view, area);
        }}
      />
    </Dialog>
  );
}

/**
 * The keys follow panelViewTypes in content and order, so a type added there can be chosen here
 * without a change.
 */
export function PanelTypeKeys({ onChoose }: { onChoose(view: PanelKind): void }) {
  return (
    <div className="panel-types">
      {panelViewTypes.map(({ id, label, icon }) => (
        <Key key={id} icon={icon} onClick={() => onChoose(id)}>
          {label}
        </Key>
      ))}
    </div>
  );
}
