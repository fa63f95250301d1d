import { lazy } from 'react';
import type { WorkspaceParts } from '../workspace';
import { VisualiserActions } from './VisualiserActions';
import { VisualiserPanelSettings } from './VisualiserPanelSettings';

export const workspace: WorkspaceParts = {
  component: lazy(() => import('./VisualiserWorkspace')),
  panelActions: VisualiserActions,
  panelSettings: VisualiserPanelSettings,
};
