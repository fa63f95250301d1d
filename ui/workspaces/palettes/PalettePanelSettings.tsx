import { Sparkles } from 'lucide-react';
import { CheckBox } from '../../shared';
import { TileGridSettings } from '../tiles/TileGridSettings';
import type { PanelSettingsProps } from '../workspace';
import { PalettePresetsKey } from './PalettePresetsKey';
import { PaletteSwitcherSettings } from './PaletteSwitcherSettings';
import { PaletteTypeField } from './PaletteTypeField';

export function PalettePanelSettings(props: PanelSettingsProps) {
  const { panel, change, isInGrid } = props;
  const type = panel.paletteType ?? 'colour';
  return (
    <>
      <TileGridSettings {...props} />
      <CheckBox
        label="Show Palette Switcher"
        checked={panel.showPaletteSwitcher === true}
        onChange={(showPaletteSwitcher) => change({ showPaletteSwitcher })}
      />
      {panel.showPaletteSwitcher && <PaletteSwitcherSettings panel={panel} change={change} />}
      <PaletteTypeField value={type} onChange={(paletteType) => change({ paletteType })} />
      {isInGrid && <PalettePresetsKey type={type} icon={Sparkles} />}
    </>
  );
}
