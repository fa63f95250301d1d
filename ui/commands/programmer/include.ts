/*
 * Brings stored looks back into the programmer: those of a playback handle or of a palette. Both
 * entry points gather values, effects and a pixel map and pass them to one loader. Values join the
 * live programmer, while effects and the pixel map go into the show, and a single undo entry
 * covers both.
 */
import { createId } from '../../../domain/core/ids';
import { snapshotEffect } from '../../../domain/effects/snapshots';
import { includeValues } from '../../../domain/programmer/values';
import type { CueValues } from '../../../domain/records/cues';
import type { EffectInstance } from '../../../domain/records/effects';
import type { PixelMapperSnapshot } from '../../../domain/records/pixel-mapper';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { recordUndoHistory } from '../../app/history';
import { rememberValues, setProgrammer } from '../../app/programmer-changes';
import { updateShow } from '../../app/show-changes';

interface Contents {
  values: CueValues;
  effects?: readonly EffectInstance[];
  pixelMapper?: PixelMapperSnapshot;
}

/** Loads what is stored into the programmer, to work on it there. */
function includeIntoProgrammer(app: App, name: string, { values, effects = [], pixelMapper }: Contents): void {
  const hasValues = Object.keys(values).length > 0;
  // Returns before the undo entry is made, so an empty look leaves no step behind.
  if (!hasValues && effects.length === 0 && !pixelMapper) {
    app.status.say(`${name} has no stored values to include`);
    return;
  }
  // Must come before the first change. The show update below switches its own history off, or one
  // include would take two steps to undo.
  recordUndoHistory(app, `Include ${name}`);
  const now = app.clock.now();
  if (hasValues) {
    const { live } = app.programmer.getState();
    const included = includeValues(app.show.getState().show, live.values, values, now);
    setProgrammer(app, { ...rememberValues(app, 50), values: included });
  }
  if (effects.length > 0 || pixelMapper) {
    // The clock gives milliseconds, effects count in seconds: 5000 becomes 5.
    const startedAt = now / 1000;
    updateShow(
      app,
      (show) => {
        // Appended, so effects that already run go on beside the new ones.
        show.effects.push(...effects.map((effect) => startEffect(effect, startedAt)));
        if (pixelMapper) showPixelMap(show, pixelMapper, 1);
      },
      undefined,
      { history: false },
    );
    // The output clock takes the very second at which the effects start.
    app.output.setState({ clockNow: startedAt });
  }
  app.status.say(`Included ${name} into programmer`);
}

/** A stored effect as it begins to run. A finite one goes when it is over. */
export function startEffect(effect: EffectInstance, startedAt: number): EffectInstance {
  // The new id comes after the spread and replaces the stored one, so including the same cue twice
  // gives two separate effects. The start time is replaced in the same way.
  return {
    ...snapshotEffect(effect),
    id: createId('effect'),
    startedAt,
    ...(effect.runMode !== 'infinite' && { releaseOnComplete: true }),
  };
}

/** Switches the pixel mapper to a stored look. Changes the show. */
export function showPixelMap(show: Show, { layoutId, bpm, layers }: PixelMapperSnapshot, masterOpacity: number): void {
  // Replaces only the named fields; whatever else the pixel mapper holds stays.
  Object.assign(show.pixelMapper, { enabled: true, layoutId, bpm, layers, masterOpacity });
}

/** What a handle plays: its cue, or the step on which its cue list stands. */
export function includePlayback(app: App, id: string): void {
  const { playbacks, cues, cueLists, pixelMapperPalettes } = app.show.getState().show;
  const playback = playbacks.find((entry) => entry.id === id);
  if (!playback) return;
  const { assignedType, assignedId, pixelMapperPaletteId, label } = playback;
  const cueList = assignedType === 'cue-list' ? cueLists.find((list) => list.id === assignedId) : undefined;
  // A list that has no current step yet gives its first one. If the assigned list no longer
  // exists, the search among the cues finds nothing either, because it asks for the type "cue".
  const cue = cueList
    ? cueList.steps[cueList.currentStepIndex ?? 0]?.cue
    : cues.find((entry) => assignedType === 'cue' && entry.id === assignedId);
  // The handle's own pixel map palette; it serves only when the cue brings no pixel map.
  const look = pixelMapperPalettes.find((entry) => entry.id === pixelMapperPaletteId);
  includeIntoProgrammer(app, label, {
    values: cue?.values ?? {},
    effects: cue?.effects,
    pixelMapper: cue?.pixelMapper ?? look,
  });
}

export function includePalette(app: App, id: string): void {
  const palette = app.show.getState().show.palettes.find((entry) => entry.id === id);
  // An unknown id does nothing and says nothing.
  if (palette) includeIntoProgrammer(app, palette.name, palette);
}
