/*
 * Reads the palettes of a file and the looks of the pixel mapper into one list. The pixel-mapper
 * palettes are read first, and their finished records are then recast as palettes of type
 * pixel-map and joined to the stored ones. Both paths send a snapshot through the same normaliser,
 * which needs the finished pixel layouts and the id of the live one.
 */
import { isRecord } from '../core/maps';
import { asList, type Fields, finiteOr, idOr, roundOr, textOr } from '../core/read';
import { normaliseCueValues } from '../cues/normalise';
import { normaliseEffects } from '../effects/instance';
import { normaliseIntensityName } from '../palettes/names';
import { normalisePixelMapperSnapshot } from '../pixel-mapper/layouts';
import type { Palette } from '../records/palettes';
import type { PixelMapperLayout, PixelMapperPalette } from '../records/pixel-mapper';
import { normalisePalette, uniquePaletteNumbers } from '../show/items';

interface PixelLayouts {
  layouts: readonly PixelMapperLayout[];
  liveLayoutId: string;
}

export function normalisePixelMapperPalettes(
  stored: unknown,
  { layouts, liveLayoutId }: PixelLayouts,
): PixelMapperPalette[] {
  // A missing number is the place in the list, so the third palette gets 3, and a stored 0 or -4
  // becomes 1.
  return asList(stored)
    .filter(isRecord)
    .map((palette, index) => ({
      ...palette,
      ...normalisePixelMapperSnapshot(palette, layouts, liveLayoutId),
      id: idOr(palette.id, 'palette'),
      number: Math.max(1, roundOr(palette.number, index + 1)),
      name: textOr(palette.name, `Pixel Map ${index + 1}`),
    }));
}

/** The show's palettes, with every pixel-mapper palette among them so that one grid shows them all. */
export function normalisePalettes(
  stored: readonly Fields[],
  pixelMapperPalettes: readonly PixelMapperPalette[],
  pixelLayouts: PixelLayouts,
): Palette[] {
  const pixelPalettes = pixelMapperPalettes.map(({ id, number, name, layoutId, bpm, layers }) => ({
    id,
    number,
    name,
    type: 'pixel-map',
    mode: 'programmed',
    pixelMapper: { layoutId, bpm, layers },
  }));
  const palettes = new Map<string, Palette>();
  for (const entry of [...stored, ...pixelPalettes] as Fields[]) {
    const id = idOr(entry.id, 'palette');
    // Stored palettes come first, so one that was already recast in an earlier save wins over its
    // pixel-mapper twin and does not appear twice.
    if (!palettes.has(id)) palettes.set(id, readPalette(entry, id, pixelLayouts));
  }
  // Numbers are made unique within a type: two beam palettes with 3 end up as 3 and 4.
  return uniquePaletteNumbers([...palettes.values()]);
}

function readPalette(stored: Fields, id: string, { layouts, liveLayoutId }: PixelLayouts): Palette {
  // The raw snapshot is held back so that it cannot slip in with the other fields. It returns
  // below, normalised, if it is a record.
  const { pixelMapper, ...fields } = stored;
  const { mode, type } = fields;
  const name = textOr(fields.name, 'Palette');
  const palette = normalisePalette({
    ...fields,
    id,
    name: type === 'intensity' ? normaliseIntensityName(name) : name,
    mode: mode === 'selected' || mode === 'individual' ? mode : 'programmed',
    values: normaliseCueValues(fields.values),
    effects: normaliseEffects(fields.effects),
    updatedAt: finiteOr(fields.updatedAt, Date.now()),
  });
  if (isRecord(pixelMapper)) palette.pixelMapper = normalisePixelMapperSnapshot(pixelMapper, layouts, liveLayoutId);
  return palette;
}
