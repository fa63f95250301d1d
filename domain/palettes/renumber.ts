import { writeTarget } from '../control/target-forms';
import type { Palette, PaletteType } from '../records/palettes';
import type { Show } from '../records/show';

type Numbered = Pick<Palette, 'type' | 'number'>;

/** What a controller is mapped to when it recalls the palette of that type and number. */
const paletteRecallTarget = (palette: Numbered) => writeTarget('palette:<type>:<number>:recall', palette);

export const paletteRecallLabel = ({ type, number, name }: Palette) => `${type} palette ${number} ${name}`;

/**
 * Closes the gaps that deleted palettes leave in the numbers of their types. Controllers go on recalling the palettes that
 * they recalled; mappings to deleted ones go. Changes the show.
 */
export function renumberPalettes(show: Pick<Show, 'palettes' | 'midiMappings'>, deleted: readonly Numbered[]): void {
  const gone = new Set(deleted.map(paletteRecallTarget));
  const moved = new Map<string, { targetId: string; label: string }>();
  for (const type of new Set(deleted.map((palette): PaletteType => palette.type))) {
    const palettes = show.palettes.filter((palette) => palette.type === type).sort((a, b) => a.number - b.number);
    for (const [index, palette] of palettes.entries()) {
      const before = paletteRecallTarget(palette);
      palette.number = index + 1;
      const targetId = paletteRecallTarget(palette);
      if (targetId !== before) moved.set(before, { targetId, label: paletteRecallLabel(palette) });
    }
  }
  show.midiMappings = show.midiMappings.filter((mapping) => !gone.has(mapping.targetId));
  for (const mapping of show.midiMappings) {
    const next = moved.get(mapping.targetId);
    if (!next) continue;
    const isGenerated = !mapping.name || mapping.name === mapping.targetId || mapping.name === mapping.targetLabel;
    Object.assign(mapping, {
      targetId: next.targetId,
      targetLabel: next.label,
      ...(isGenerated && { name: next.label }),
    });
  }
}
