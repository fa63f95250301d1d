/*
 * Adds a read-only choice below the usual tile grid settings. A panel that does not have the field
 * yet shows it unchecked.
 */
import { CheckBox } from '../../shared';
import { TileGridSettings } from '../tiles/TileGridSettings';
import type { PanelSettingsProps } from '../workspace';

export function ViewPanelSettings({ panel, change }: PanelSettingsProps) {
  return (
    <>
      <TileGridSettings panel={panel} change={change} />
      <CheckBox label="Read only" checked={panel.readOnly === true} onChange={(readOnly) => change({ readOnly })} />
    </>
  );
}
