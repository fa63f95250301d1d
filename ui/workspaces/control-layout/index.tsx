import type { WorkspaceParts } from '../workspace';
import { AddControlKey } from './AddControlKey';
import { ControlLayoutEditor } from './ControlLayoutEditor';
import { LayoutPanelSettings } from './LayoutPanelSettings';

export const workspace: WorkspaceParts = {
  component: ControlLayoutEditor,
  panelActions: AddControlKey,
  panelSettings: LayoutPanelSettings,
};
