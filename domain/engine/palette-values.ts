import type { CueValue } from '../records/cues';
import type { Show } from '../records/show';
import { showIndex } from '../show/show-index';
import { cueValue } from './cue-columns';

/** A value that refers to a palette plays what the palette holds now. */
export function resolvePaletteValue(
  show: Show,
  targetId: string,
  key: string,
  value: Pick<CueValue, 'value' | 'paletteId'>,
): number {
  if (!value.paletteId) return value.value;
  const palette = showIndex(show).palettesById.get(value.paletteId);
  const held = palette && cueValue(palette.values, targetId, key)?.value;
  return Number.isFinite(held) ? (held as number) : value.value;
}
