import { useRef, useState } from 'react';
import { paletteTypes } from '../../domain/show/items';
import { CheckBox, Icon, Key, Popover } from '../shared';
import { paletteTypeIcons } from '../shared/tables/attributes';
import type { KindSettingsProps } from './KindSettings';
import { paletteTypeName } from './palette-types';

/** Which types of palettes the panel offers. They keep their order. */
export function PaletteSwitcherSettings({ panel, change }: KindSettingsProps) {
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const offered = new Set(panel.paletteSwitcherTypes ?? paletteTypes);
  const summary = { 0: 'None', [paletteTypes.length]: 'All' }[offered.size] ?? `${offered.size} selected`;
  return (
    <div className="field">
      <span>Palette buttons</span>
      <Key
        ref={trigger}
        aria-label={`Palette buttons: ${summary}`}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {summary}
      </Key>
      {open && (
        <Popover
          trigger={trigger}
          minWidth={200}
          className="menu palette-types"
          role="dialog"
          aria-label="Palette buttons"
          onClose={() => setOpen(false)}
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
        </Popover>
      )}
    </div>
  );
}
