import { paletteTypes } from '../../../domain/show/items';
import { CheckBox, Icon, Key, PopoverKey } from '../../shared';
import { paletteTypeIcons } from '../../shared/tables/attributes';
import type { PanelSettingsProps } from '../workspace';
import { paletteTypeName } from './palette-types';

/** Which types of palettes the panel offers. They keep their order. */
export function PaletteSwitcherSettings({ panel, change }: PanelSettingsProps) {
  const offered = new Set(panel.paletteSwitcherTypes ?? paletteTypes);
  const summary = { 0: 'None', [paletteTypes.length]: 'All' }[offered.size] ?? `${offered.size} selected`;
  return (
    <div className="field">
      <span>Palette buttons</span>
      <PopoverKey
        label="Palette buttons"
        minWidth={200}
        className="palette-types"
        trigger={(key) => (
          <Key {...key} aria-label={`Palette buttons: ${summary}`}>
            {summary}
          </Key>
        )}
      >
        {paletteTypes.map((type) => (
          // biome-ignore lint/a11y/noLabelWithoutControl: the box is the control
          <label key={type} className="check">
            <CheckBox
              checked={offered.has(type)}
              onChange={(checked) =>
                change({
                  paletteSwitcherTypes: paletteTypes.filter((one) => (one === type ? checked : offered.has(one))),
                })
              }
            />
            <Icon of={paletteTypeIcons[type]} small />
            {paletteTypeName(type)}
          </label>
        ))}
      </PopoverKey>
    </div>
  );
}
