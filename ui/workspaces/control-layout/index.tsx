import type { WorkspaceParts } from '../workspace';
import { ControlLayoutEditor } from './ControlLayoutEditor';
import { LayoutPanelSettings } from './LayoutPanelSettings';

export const workspace: WorkspaceParts = { component: ControlLayoutEditor, panelSettings: LayoutPanelSettings };
