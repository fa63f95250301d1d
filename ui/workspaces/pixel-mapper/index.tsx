/*
 * Describes the workspace: a component whose code is loaded when it is first rendered, and one
 * setting, which counts as off until it is exactly true.
 */
import { lazy } from 'react';
import { CheckBox } from '../../shared';
import type { PanelSettingsProps, WorkspaceParts } from '../workspace';

export const workspace: WorkspaceParts = {
  component: lazy(() => import('./PixelMapperWorkspace')),
  panelSettings: PixelMapperPanelSettings,
};

function PixelMapperPanelSettings({ panel, change }: PanelSettingsProps) {
  return (
    <CheckBox
      label="Hide settings"
      checked={panel.hideSettings === true}
      onChange={(hideSettings) => change({ hideSettings })}
    />
  );
}
