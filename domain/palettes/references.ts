import { createRecord, ownValue } from '../core/maps';
import { snapshot } from '../core/snapshot';
import { allStoredCues } from '../patch/transfer-values';
import type { CueValue, CueValues } from '../records/cues';
import type { Show } from '../records/show';

/**
 * Cues play the values of the palettes that they refer to, and keep a number of their own beside the reference. It counts
 * when the palette is gone. To be called in the change in which palettes got other values; changes the show.
 */
export function updatePaletteReferences(show: Show, paletteIds: readonly string[]): void {
  const changed = new Set(paletteIds);
  const palettes = new Map(
    snapshot(show.palettes)
      .filter(({ id }) => changed.has(id))
      .map((palette) => [palette.id, palette.values]),
  );
  const known = new Map<CueValues, CueValues>();
  for (const cue of allStoredCues(show)) {
    const values = snapshot(cue.values);
    const next = known.get(values) ?? withPaletteValues(values, palettes);
    known.set(values, next);
    if (next !== values) cue.values = next;
  }
}

function withPaletteValues(values: CueValues, palettes: ReadonlyMap<string, CueValues>): CueValues {
  let next = values;
  for (const [targetId, entries] of Object.entries(values)) {
    const changes = Object.entries(entries).flatMap(([key, entry]): [string, CueValue][] => {
      const palette = entry.paletteId === undefined ? undefined : palettes.get(entry.paletteId);
      const value = ownValue(ownValue(palette, targetId), key)?.value;
      return value === undefined || value === entry.value ? [] : [[key, { ...entry, value }]];
    });
    if (changes.length === 0) continue;
    if (next === values) next = createRecord(Object.entries(values));
    next[targetId] = createRecord([...Object.entries(entries), ...changes]);
  }
  return next;
}
