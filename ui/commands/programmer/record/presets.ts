/*
 * Builds ready-made palettes from the controls of the selected fixtures, or of the whole patch
 * when none are selected. Palettes without values are dropped, the rest are counted against the
 * show as it is, and a single show change then merges them and refreshes the references to those
 * that existed before.
 */
import {
  countPaletteImport,
  mergeGeneratedPalette,
  palettePresetsByFamily,
} from '../../../../domain/palettes/generated-palettes';
import { paletteKey } from '../../../../domain/palettes/names';
import type { PresetFamily } from '../../../../domain/palettes/presets';
import { updatePaletteReferences } from '../../../../domain/palettes/references';
import { selectedFixturesInOrder } from '../../../../domain/programmer/selection';
import type { PaletteType } from '../../../../domain/records/palettes';
import type { App } from '../../../app/app';
import { updateShow } from '../../../app/show-changes';

/**
 * Backs the type guard below, so a type added here must also be a PresetFamily.
 */
const families = new Set<PaletteType>(['colour', 'beam', 'gobo', 'intensity']);

/** The types of palettes that fixtures bring along. */
export const hasPresets = (type: PaletteType): type is PresetFamily => families.has(type);

/** Makes palettes of what the fixtures can do by themselves, or brings those up to date that are there. */
export function createDefaultPalettePresets(app: App, type: PaletteType): void {
  if (!hasPresets(type)) return;
  const { show } = app.show.getState();
  // Colour ignores the selection and so covers the whole patch.
  const selected = type === 'colour' ? [] : selectedFixturesInOrder(show);
  const wording = selected.length > 0 ? 'selected fixture(s)' : 'patched fixture(s)';
  const palettes = palettePresetsByFamily(show, type, selected.length > 0 ? selected : show.fixtures).filter(
    (palette) => Object.keys(palette.values).length > 0,
  );
  if (palettes.length === 0) {
    app.status.say(`No ${type} controls found for ${wording}`);
    return;
  }
  const { created, updated } = countPaletteImport(show, palettes);
  const keys = new Set(palettes.map((palette) => paletteKey(type, palette.name)));
  // Read before the merge, so it holds just the palettes that something may already refer to.
  const known = show.palettes.filter((palette) => keys.has(paletteKey(palette.type, palette.name)));
  updateShow(
    app,
    (draft) => {
      for (const palette of palettes) mergeGeneratedPalette(draft, palette);
      updatePaletteReferences(
        draft,
        known.map(({ id }) => id),
      );
    },
    `Create ${type} palette presets`,
  );
  // A count of zero becomes false and is filtered out: 3 and 0 give "3 created".
  const counts = [created > 0 && `${created} created`, updated > 0 && `${updated} updated`].filter(Boolean).join(', ');
  app.status.say(`Default ${type} palettes: ${counts} for ${wording}`);
}
