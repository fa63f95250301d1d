/*
 * Turns what the programmer holds of one kind into a palette. The values, running effects and
 * pixel map are gathered first; if none of them yields anything, the user is told so and the show
 * stays as it is. A free number is stored at once, while a taken one hands a callback to the
 * record conflict question, which later merges into or replaces the palette found by its id. Both
 * routes write through updateShow and build their message from the same notes.
 */
import { createId } from '../../../../domain/core/ids';
import { mergeValues } from '../../../../domain/cues/recording';
import { mergeEffects, snapshotRunningEffects } from '../../../../domain/effects/snapshots';
import { nextFreePaletteNumber } from '../../../../domain/palettes/names';
import { generatePaletteName, hasGeneratedName, paletteValuesToRecord } from '../../../../domain/palettes/recording';
import { updatePaletteReferences } from '../../../../domain/palettes/references';
import { selectedTargetIds } from '../../../../domain/programmer/selection';
import type { Palette, PaletteType } from '../../../../domain/records/palettes';
import type { Show } from '../../../../domain/records/show';
import type { App } from '../../../app/app';
import { updateShow } from '../../../app/show-changes';
import { endRecordMode } from '../../modes/global-modes';
import { askRecordOver } from '../../modes/record-conflict';
import { pulseRecordedSlot } from '../../modes/recorded-slot';
import { pixelMapperSnapshot, showsPixelMap, valuesToRecord } from './contents';
import { noteBlind, noteLampsLeftOut, noteRecordMode } from './notes';
import { notePaletteContents } from './palette-notes';

type Contents = Pick<Palette, 'values' | 'effects' | 'pixelMapper' | 'mode'>;

/** Stores what the programmer holds of one kind, under the given number or the lowest free one. */
export function recordPalette(app: App, type: PaletteType, number?: number): void {
  const { show } = app.show.getState();
  const contents = contentsOf(app, type);
  // Worked out before the check for empty contents, so that the refusal can also name the lamps
  // that were left out.
  const leftOut = noteLampsLeftOut(app, type, contents?.values ?? {});
  if (!contents) {
    app.status.say(`No matching values for ${app.modes.getState().recordMode} recording${leftOut}`);
    return;
  }
  const slot = number ?? nextFreePaletteNumber(show.palettes, type);
  // Numbers count within a type, so colour 1 and position 1 can exist side by side.
  const existing = show.palettes.find((palette) => palette.type === type && palette.number === slot);
  if (existing) {
    const { id, name } = existing;
    // The contents are fixed when the question is asked, but the palette is looked up again by id
    // on the answer, since the show can change in between.
    const resolve = (choice: 'merge' | 'replace') => recordOver(app, id, contents, choice);
    const note = () =>
      noteRecordMode(app) + leftOut + notePaletteContents(app, { type, values: contents.values }) + noteBlind(app);
    askRecordOver(app, { kind: 'palette', targetId: id, targetName: name, resolve, note });
    return;
  }
  const palette: Palette = {
    id: createId('palette'),
    number: slot,
    name: generatePaletteName(show, type, slot, contents.values),
    type,
    recallScope: 'global',
    effectAction: 'start-stop',
    ...contents,
    updatedAt: app.clock.date(),
  };
  updateShow(app, ({ palettes }) => palettes.push(palette), `Record ${palette.name}`);
  const notes =
    noteRecordMode(app) + leftOut + notePaletteContents(app, { type, values: contents.values }) + noteBlind(app);
  app.status.say(`Recorded ${type} palette ${slot}${notes}`);
  pulseRecordedSlot(app, `palette:${type}:${slot}`);
  endRecordMode(app);
}

/** Nothing when there is nothing of that kind. */
function contentsOf(app: App, type: PaletteType): Contents | undefined {
  const { show } = app.show.getState();
  const isSelected = show.fixtures.some((fixture) => fixture.selected);
  const values = paletteValuesToRecord(show, type, valuesToRecord(app));
  const takesEffects = type === 'effects' || type === 'all';
  // Without a selection no target set is passed, and the mode below becomes 'programmed' instead
  // of 'selected'.
  const targets = isSelected ? new Set(selectedTargetIds(show)) : undefined;
  const effects = takesEffects ? snapshotRunningEffects(show.effects, targets) : [];
  const takesPixels = type === 'pixel-map' || (type === 'all' && showsPixelMap(app));
  // A pixel map counts as content by itself, so such a palette can be stored with no values and no
  // effects.
  if (Object.keys(values).length === 0 && effects.length === 0 && !takesPixels) return undefined;
  return {
    mode: isSelected ? 'selected' : 'programmed',
    values,
    effects,
    ...(takesPixels && { pixelMapper: pixelMapperSnapshot(show) }),
  };
}

/** False when the palette is gone. */
function recordOver(app: App, id: string, contents: Contents, choice: 'merge' | 'replace'): boolean {
  const { show: before } = app.show.getState();
  const existing = before.palettes.find((palette) => palette.id === id);
  if (!existing) return false;
  const changed = choice === 'replace' ? replaced(before, existing, contents) : merged(before, existing, contents);
  const palette = { ...changed, mode: contents.mode, updatedAt: app.clock.date() };
  updateShow(
    app,
    (show) => {
      show.palettes = show.palettes.map((entry) => (entry.id === id ? palette : entry));
      // Has to follow the line above, so that the references are brought up to date from the new
      // palette and not from the old one.
      updatePaletteReferences(show, [id]);
    },
    `Record over ${existing.name}`,
  );
  return true;
}

/**
 * A generated name is made anew from the new values; a name that someone typed stays. The pixel
 * map is overwritten even when the new contents have none.
 */
function replaced(show: Show, palette: Palette, { values, effects, pixelMapper }: Contents): Palette {
  const { type, number } = palette;
  const name = hasGeneratedName(palette) ? generatePaletteName(show, type, number, values) : palette.name;
  return { ...palette, name, values, effects, pixelMapper };
}

/**
 * Keeps the name, and also the old pixel map unless the new contents bring one.
 */
function merged(show: Show, palette: Palette, { values, effects, pixelMapper }: Contents): Palette {
  return {
    ...palette,
    values: mergeValues(show, palette.values, values),
    effects: mergeEffects(palette.effects, effects),
    pixelMapper: pixelMapper ?? palette.pixelMapper,
  };
}
