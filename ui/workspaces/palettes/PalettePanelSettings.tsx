import { Sparkles } from 'lucide-react';
import type { PaletteType } from '../../../domain/records/palettes';
import { paletteTypes } from '../../../domain/show/items';
import { CheckBox, Field, Select } from '../../shared';
import { TileGridSettings } from '../tiles/TileGridSettings';
import type { PanelSettingsProps } from '../workspace';
import { PalettePresetsKey } from './PalettePresetsKey';
import { PaletteSwitcherSettings } from './PaletteSwitcherSettings';

const paletteTypeOptions = paletteTypes.map((type) => ({ value: type, label: type }));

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
      <Field label="Palette type">
        <Select<PaletteType>
          value={type}
          options={paletteTypeOptions}
          onChange={(paletteType) => change({ paletteType })}
        />
      </Field>
      {isInGrid && <PalettePresetsKey type={type} icon={Sparkles} />}
    </>
  );
}
