/*
 * Decides what a press on a palette does, in a fixed order: a mode may take the press, then
 * Spread, then a selected colour master, and only then does the palette's own state choose between
 * recall and release. Spread keeps its two steps in the programmer, as spreadActive and
 * spreadStartPaletteId: the first press stores a start, the same palette again clears it, and a
 * different one builds a temporary palette that goes through the ordinary recall on fixtures.
 */
import { createId } from '../../../../domain/core/ids';
import { isEffectRunComplete } from '../../../../domain/effects/run';
import { selectedFixturesInOrder } from '../../../../domain/programmer/selection';
import { spreadPaletteEffects, spreadPaletteValues } from '../../../../domain/programmer/spread';
import type { EffectInstance } from '../../../../domain/records/effects';
import type { Palette } from '../../../../domain/records/palettes';
import type { App } from '../../../app/app';
import { resetGlobalMode } from '../../modes/global-modes';
import { pressItem } from '../../modes/items';
import { recordPalette } from '../record/palette';
import { isFollowed, recallOnFixtures, recallPalette, selectedColourMaster } from './recall';
import { releasePalette } from './release';

/** A press on a palette's tile: what the mode says, else spread, recall or release. */
export function pressPalette(app: App, palette: Palette): void {
  const { id, name, type, number } = palette;
  const record = () => recordPalette(app, type, number);
  if (pressItem(app, { kind: 'palette', id, label: name, slot: number, record })) return;
  if (app.programmer.getState().spreadActive) pressWhileSpreading(app, palette);
  else if (selectedColourMaster(app, palette)) recallPalette(app, palette);
  else if (palette.effects.length > 0) {
    // A palette with effects is judged by whether they still run, not by the selection, so it can
    // be released with no fixture selected. With 'retrigger' a press while they run starts them
    // once more. The clock counts milliseconds, the effects seconds.
    const runs = runningEffectPaletteIds(app.show.getState().show.effects, app.clock.now() / 1000).has(id);
    if (runs && palette.effectAction !== 'retrigger') releasePalette(app, palette);
    else recallPalette(app, palette);
  } else if (selectedFixturesInOrder(app.show.getState().show).length === 0) {
    app.status.say(`Select fixtures before recalling ${name}`);
  } else if (isRecalledHere(app, palette)) releasePalette(app, palette);
  else recallPalette(app, palette);
}

/** The palettes whose effects are still to be seen. */
export function runningEffectPaletteIds(effects: readonly EffectInstance[], time: number): Set<string | undefined> {
  const running = effects.filter((effect) => effect.enabled && !isEffectRunComplete(effect, time));
  // Effects that belong to no palette add undefined to the set, which matches no palette's id.
  return new Set(running.map((effect) => effect.paletteId));
}

/** True for the palette recalled last, unless some of the selected fixtures, or a colour master, are to get it too. */
function isRecalledHere(app: App, palette: Palette): boolean {
  if (app.programmer.getState().recalledPaletteId !== palette.id) return false;
  // Without values there is nothing to compare with the programmer, so having been recalled last
  // is enough.
  return Object.keys(palette.values).length === 0 || isFollowed(app, palette);
}

/** The Spread key. */
export function toggleSpread(app: App): void {
  // Worked out before resetGlobalMode, so that nothing the reset does to the programmer can turn
  // the toggle round.
  const spreadActive = !app.programmer.getState().spreadActive;
  resetGlobalMode(app);
  app.programmer.setState({ spreadActive, spreadStartPaletteId: null });
  app.status.say(spreadActive ? 'Spread enabled. Select the start palette.' : 'Spread cancelled');
}

function pressWhileSpreading(app: App, palette: Palette): void {
  const { show } = app.show.getState();
  const { spreadStartPaletteId } = app.programmer.getState();
  // A start that has been deleted in the meantime isn't found either, and this press then chooses
  // a new one.
  const start = show.palettes.find((entry) => entry.id === spreadStartPaletteId);
  if (!start) {
    if (selectedFixturesInOrder(show).length < 2) {
      app.status.say('Select at least two fixtures before spreading palettes');
      return;
    }
    app.programmer.setState({ spreadStartPaletteId: palette.id });
    app.status.say(`Spread start: ${palette.name}. Select the end palette.`);
  } else if (start.id === palette.id) {
    app.programmer.setState({ spreadStartPaletteId: null });
    app.status.say('Spread start cleared');
  } else {
    // The mode ends after the second palette, also when spread finds nothing to spread.
    spread(app, start, palette);
    app.programmer.setState({ spreadActive: false, spreadStartPaletteId: null });
  }
}

function spread(app: App, start: Palette, end: Palette): void {
  const { show } = app.show.getState();
  const direction = app.timing.getState().overlapDirection;
  const { values, fixtureCount, attributeCount, fixtureProgress } = spreadPaletteValues(show, start, end, direction);
  const effects = spreadPaletteEffects(show, start, end, fixtureProgress);
  if (attributeCount === 0 && effects.length === 0) {
    app.status.say('The selected palettes do not contain compatible fixture values to spread');
    return;
  }
  // This palette exists for one recall and isn't added to the show. Its new id marks the values
  // and effects as belonging to neither source. Two colour palettes give type 'colour', a colour
  // and a position give 'all', and the fade and overlap times are those of the end palette.
  recallOnFixtures(app, {
    id: createId('palette-spread'),
    number: 0,
    name: `${start.name} to ${end.name}`,
    type: start.type === end.type ? start.type : 'all',
    mode: 'individual',
    recallScope: 'fixture',
    fadeInTime: end.fadeInTime,
    overlapTime: end.overlapTime,
    overlapDirection: direction,
    values,
    effects,
    updatedAt: app.clock.now(),
  });
  // The recall has just stored the temporary id here, which belongs to no tile.
  app.programmer.setState({ recalledPaletteId: null });
  const done = `Spread ${start.name} to ${end.name} across ${fixtureCount} fixtures in ${direction} direction`;
  // Whoever presses the key to end it would begin the next one.
  app.status.say(`${done}. Spread is off again`);
}
