import type { LucideIcon } from 'lucide-react';
import type { PresetFamily } from '../../../domain/palettes/presets';
import type { PaletteType } from '../../../domain/records/palettes';
import { useApp } from '../../app/context';
import { createDefaultPalettePresets, hasPresets } from '../../commands/programmer/record/presets';
import { Key } from '../../shared';

const words: Record<PresetFamily, string> = {
  colour: 'Add Default Colours',
  beam: 'Create Beam Presets',
  gobo: 'Create Gobo Presets',
  intensity: 'Create Intensity Presets',
};

/** Makes the palettes that need no programmer. Types without such palettes have no key. */
export function PalettePresetsKey({ type, icon }: { type: PaletteType; icon?: LucideIcon }) {
  const app = useApp();
  if (!hasPresets(type)) return null;
  return (
    <Key icon={icon} onClick={() => createDefaultPalettePresets(app, type)}>
      {words[type]}
    </Key>
  );
}
