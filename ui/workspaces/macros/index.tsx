import { lazy } from 'react';
import { CheckBox } from '../../shared';
import { TileGridSettings } from '../tiles/TileGridSettings';
import type { PanelSettingsProps, WorkspaceParts, WorkspaceProps } from '../workspace';
import { MacroButtonGrid } from './MacroButtonGrid';
import './macros.css';

export const workspace: WorkspaceParts = { component: Macros, panelSettings: MacroPanelSettings };

const MacrosWorkspace = lazy(() => import('./MacrosWorkspace'));

function Macros({ panel }: WorkspaceProps) {
  return panel?.macroButtonsOnly ? <MacroButtonGrid panel={panel} /> : <MacrosWorkspace />;
}

function MacroPanelSettings({ panel, change }: PanelSettingsProps) {
  return (
    <>
      <CheckBox
        label="Execution buttons only"
        checked={panel.macroButtonsOnly === true}
        onChange={(macroButtonsOnly) => change({ macroButtonsOnly })}
      />
      {panel.macroButtonsOnly && <TileGridSettings panel={panel} change={change} />}
    </>
  );
}
