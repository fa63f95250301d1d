import { CheckBox } from '../../shared';
import { TileGridSettings } from '../tiles/TileGridSettings';
import type { PanelSettingsProps, WorkspaceParts } from '../workspace';

export const workspace: WorkspaceParts = { panelSettings: MacroPanelSettings };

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
