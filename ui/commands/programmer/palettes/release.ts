/*
 * Takes back a recall by finding the palette's id on programmer values and effects. Held values
 * are rewritten without the id; leaving ones fade to a target and are then deleted. The target
 * comes from calculating the output again without the palette's values, effects and pixel map. The
 * order counts: the palette's own fade is cancelled before its values are split, and held values
 * are settled before the plan, so that the calculation includes them. Effects and pixel map fade
 * over the same time, each by its own route.
 */
import { computeFanTiming, orderByDirection } from '../../../../domain/core/order';
import { calculateDmxFrames } from '../../../../domain/engine/calculate';
import { slimShowForEngine } from '../../../../domain/engine/engine-show';
import { effectBlend } from '../../../../domain/engine/gather/effect-runs';
import { leaps } from '../../../../domain/fixtures/wheels';
import { attributeFamily, resolveAttributeDefinition } from '../../../../domain/programmer/attribute-banks';
import { readLiveAttributeValue } from '../../../../domain/programmer/live-values';
import type { Fade, FadeEntry, FadeTiming } from '../../../../domain/programmer/recall';
import { selectedFixturesInOrder } from '../../../../domain/programmer/selection';
import { ValueEdit } from '../../../../domain/programmer/values';
import type { Palette } from '../../../../domain/records/palettes';
import type { Programmer } from '../../../../domain/records/programmer';
import type { Show } from '../../../../domain/records/show';
import { fixturePersonality, targetFixture } from '../../../../domain/show/show-index';
import type { App } from '../../../app/app';
import { recordUndoHistory } from '../../../app/history';
import { latestOutput } from '../../../app/output/latest-output';
import {
  cancelPixelMapFade,
  cancelProgrammerFade,
  rememberValues,
  setProgrammer,
} from '../../../app/programmer-changes';
import { asPartOf, presentMoment } from '../../../app/run-on';
import { type ShowRecipe, updateShowRuntime } from '../../../app/show-changes';
import { fadeProgrammer } from './fade';
import { fadeOutPixelMap } from './pixel-map';
import { paletteTiming } from './timing';

/**
 * Takes a palette out of the programmer. Colours and positions stay as they are, now set by hand; everything else fades to
 * what the rest of the show gives.
 */
export function releasePalette(app: App, palette: Palette): void {
  const { id, name } = palette;
  const timing = paletteTiming(app, palette, 'out');
  recordUndoHistory(app, `Release ${name}`);
  const live = rememberValues(app, 50);
  // Only this palette's fades end here. Left running, they would write its id back onto values
  // that are being held or released.
  cancelProgrammerFade(app, ({ paletteId }) => paletteId === id);
  const { show } = app.show.getState();
  const { held, leaving } = splitValues(show, palette, live);
  if (held.length + leaving.length > 0) {
    // From here on held values are manual ones, both in the starting point of the fade and in the
    // calculation of its targets.
    const kept = holdValues(app, show, live, held);
    const from = { ...live, values: kept };
    const plan = planRelease(app, show, palette, { ...live, values: kept }, leaving, timing);
    // With nothing to fade, the detached values are set at once.
    if (leaving.length === 0) setProgrammer(app, from);
    else {
      fadeProgrammer(app, from, plan, () => (edit, { targetId, key }, value, fraction, now) => {
        // A value taken over during the fade, by hand or by another palette, no longer has this id
        // and is left alone.
        if (edit.values[targetId]?.[key]?.paletteId !== id) return;
        // At the end the value is removed rather than left at its target, so that later changes in
        // the rest of the show come through.
        if (fraction === 1) edit.remove(targetId, key);
        else edit.target(targetId)[key] = { value, source: 'palette', updatedAt: now, paletteId: id };
      });
    }
  }
  // Runs even when no values were found, since a palette may consist of effects or a pixel map
  // alone.
  releaseEffects(app, id, timing.fade);
  if (palette.pixelMapper) {
    cancelPixelMapFade(app);
    fadeOutPixelMap(app, timing.fade);
  }
  app.output.setState({ clockNow: app.clock.now() / 1000 });
  app.programmer.setState({ recalledPaletteId: null });
  app.status.say(
    held.length > 0
      ? `Released ${name}; held current look`
      : `Released ${name} from the programmer over ${timing.fade.toFixed(1)}s`,
  );
}

interface Place {
  targetId: string;
  key: string;
}

function splitValues(show: Show, { id, type }: Palette, { values }: Programmer): { held: Place[]; leaving: Place[] } {
  // Goes by the id on each value, not by the palette's stored values, so anything overwritten
  // since the recall is left out.
  const places = Object.entries(values).flatMap(([targetId, entries]) =>
    Object.keys(entries)
      .filter((key) => entries[key]?.paletteId === id)
      .map((key) => ({ targetId, key })),
  );
  const isHeld = ({ targetId, key }: Place) => {
    // Pan and tilt are held whatever the palette's type, and a colour palette holds all it has
    // set.
    if (key === 'pan' || key === 'tilt' || type === 'colour') return true;
    // Only an 'all' palette needs a look at each attribute: its colours are held, while its
    // intensity, for example, leaves. For the remaining types the fixture stays undefined and the
    // value leaves.
    const fixture = type === 'all' ? targetFixture(show, targetId) : undefined;
    const attribute = fixture && resolveAttributeDefinition(fixturePersonality(show, fixture), key);
    return attribute !== undefined && attributeFamily(attribute) === 'colour';
  };
  return { held: places.filter(isHeld), leaving: places.filter((place) => !isHeld(place)) };
}

function holdValues(app: App, show: Show, { values }: Programmer, held: readonly Place[]): Programmer['values'] {
  const output = latestOutput(app, { preview: true });
  const edit = new ValueEdit(values);
  for (const { targetId, key } of held) {
    const fixture = key === 'pan' || key === 'tilt' ? targetFixture(show, targetId) : undefined;
    const target = edit.target(targetId);
    // Pan and tilt are read from the output, so a head caught in mid-move stops where it is
    // instead of jumping to the programmer's value. Other held attributes keep the value they have
    // there.
    const value = fixture ? readLiveAttributeValue(show, fixture, targetId, key, output) : (target[key]?.value ?? 0);
    // Written without a paletteId, which is what puts the value out of this palette's reach from
    // now on.
    target[key] = { value, source: 'manual', updatedAt: app.clock.now() };
  }
  return edit.values;
}

/** Each value goes to what comes to light when it is gone. */
function planRelease(
  app: App,
  show: Show,
  palette: Palette,
  programmer: Programmer,
  leaving: readonly Place[],
  { fade, overlap, direction }: FadeTiming,
): Fade {
  // Returns early to spare a full calculation of the output that nobody would use.
  if (leaving.length === 0) return { entries: [], duration: 0 };
  const below = outputWithout(app, show, palette, programmer, leaving);
  const fixtures = leaving.map(({ targetId }) => targetFixture(show, targetId));
  const present = new Set(fixtures);
  const selected = selectedFixturesInOrder(show).filter((fixture) => present.has(fixture));
  // A fixture appears once however many of its values leave, so they share one delay. Selected
  // fixtures come first, in selection order, then the others as found: values on 3, 3, 1 and 2
  // with 2 and 1 selected give the order 2, 1, 3.
  const order = [...new Set([...selected, ...fixtures])];
  const timing = computeFanTiming(orderByDirection(order.length, direction), fade, overlap);
  const delays = new Map(order.map((fixture, index) => [fixture, timing.delaySeconds[index] ?? 0]));
  const entries = leaving.map(({ targetId, key }, index): FadeEntry => {
    const fixture = fixtures[index];
    const attribute = fixture && resolveAttributeDefinition(fixturePersonality(show, fixture), key);
    const whole = fixture && below.storableValue(fixture.id, key);
    // A cell without a value of its own takes that of its fixture, then the attribute's home
    // value, then 0. A level of 0 found on the way counts as an answer.
    const to = below.storableValue(targetId, key) ?? whole ?? attribute?.homeValue ?? 0;
    // If no value is found, the fade starts at its own goal and doesn't move.
    const from = programmer.values[targetId]?.[key]?.value ?? to;
    return {
      paletteId: palette.id,
      targetId,
      key,
      from,
      to,
      waits: attribute !== undefined && leaps(attribute, from, to),
      delay: delays.get(fixture) ?? 0,
    };
  });
  return { entries, duration: timing.fixtureFadeSeconds };
}

function outputWithout(app: App, show: Show, palette: Palette, programmer: Programmer, leaving: readonly Place[]) {
  // Only the leaving places are taken out. The held ones are manual by now and still shape the
  // result.
  const edit = new ValueEdit(programmer.values);
  for (const { targetId, key } of leaving) edit.remove(targetId, key);
  const { levels, effectPhaseOffsets, layerPhaseOffsets } = app.playback.getState();
  const rest: Show = {
    ...slimShowForEngine(show),
    effects: show.effects.filter((effect) => effect.paletteId !== palette.id),
    pixelMapper: palette.pixelMapper ? { ...show.pixelMapper, enabled: false } : show.pixelMapper,
  };
  return calculateDmxFrames(rest, { ...programmer, values: edit.values }, levels, app.clock.now() / 1000, {
    previewBlind: programmer.blind,
    effectSpeedPhaseOffsets: effectPhaseOffsets,
    pixelMapperLayerPhaseOffsets: layerPhaseOffsets,
  });
}

function releaseEffects(app: App, paletteId: string, fade: number): void {
  const now = app.clock.now() / 1000;
  const isRunning = app.show.getState().show.effects.some((effect) => effect.paletteId === paletteId);
  if (!isRunning) return;
  // Taken once and handed to each change below, so that the removal after the fade still counts
  // from the moment of the release.
  const begunAt = presentMoment(app);
  const change = (recipe: ShowRecipe) => asPartOf(app, begunAt, () => updateShowRuntime(app, recipe));
  if (fade <= 0) {
    change((show) => {
      show.effects = show.effects.filter((effect) => effect.paletteId !== paletteId);
    });
    return;
  }
  change(({ effects }) => {
    for (const effect of effects) {
      if (effect.paletteId !== paletteId) continue;
      // It may be on its way in, or out already.
      effect.fadeOutFromLevel = effectBlend(effect, now);
      // These times also serve as a mark: the removal below recognises this release by them.
      effect.fadeOutStartedAt = now;
      effect.fadeOutDuration = fade;
    }
  });
  // With a fade of 2 seconds the effects are removed after 2050 ms, just after they have faded
  // out.
  app.clock.after(fade * 1000 + 50, () =>
    change((show) => {
      // The start time is compared because the palette may have been recalled or released again
      // meanwhile. Released at 10 s and again at 11 s with a fade of 2 s, the effects survive the
      // first timer at 12.05 s, which finds 11 instead of 10, and go with the second at 13.05 s.
      show.effects = show.effects.filter((effect) => effect.paletteId !== paletteId || effect.fadeOutStartedAt !== now);
    }),
  );
}
