import type { ControlWindow } from '../../domain/records/layout';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import { useWorkspacePart } from './loading';

/** The keys that a workspace puts into the header of its panel. */
export function PanelActions({ panel }: { panel: ControlWindow }) {
  const app = useApp();
  const locked = useSlice(app.window, (state) => state.locked);
  const Actions = useWorkspacePart(panel.view, 'panelActions');
  if (locked || !Actions) return null;
  return (
    <div className="panel-actions">
      <Actions panel={panel} />
    </div>
  );
}
