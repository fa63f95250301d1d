/*
 * Brings a palette into the show, either as values, effects and pixel map for the selected
 * fixtures, or as a reference on a colour master. The fixture path plans first and changes
 * afterwards: once timing and plan are known, undo is recorded, values fade in through the
 * programmer, and effects and pixel map go into the show. Each value and effect written carries
 * the palette's id, the mark by which isFollowed and a later release find them. The master path
 * leaves programmer values alone and sets the id and a timed transition on the master.
 */
import { counted } from '../../../../domain/core/text';
import { playbackPageHandles } from '../../../../domain/playback/handles';
import {
  type Fade,
  type FadeEntry,
  isPaletteIdle,
  paletteFollower,
  paletteLender,
  planRecall,
} from '../../../../domain/programmer/recall';
import { selectedFixturesInOrder, selectedTargetIds } from '../../../../domain/programmer/selection';
import { removeRivals } from '../../../../domain/programmer/values';
import type { EffectInstance } from '../../../../domain/records/effects';
import type { Palette } from '../../../../domain/records/palettes';
import type { Fixture } from '../../../../domain/records/patch';
import type { Master } from '../../../../domain/records/playback';
import type { Show } from '../../../../domain/records/show';
import { baseFixtureId, byId } from '../../../../domain/show/show-index';
import type { App } from '../../../app/app';
import { recordUndoHistory } from '../../../app/history';
import { latestOutput } from '../../../app/output/latest-output';
import { cancelPixelMapFade, cancelProgrammerFade, rememberValues } from '../../../app/programmer-changes';
import { updateShow } from '../../../app/show-changes';
import { recordMacroAction } from '../../actions/recording';
import { describeHeldLevels } from '../held-levels';
import { startEffect } from '../include';
import { fadeProgrammer } from './fade';
import { fadeInPixelMap } from './pixel-map';
import { paletteTiming } from './timing';

/** Brings a palette to the selected fixtures, or its colour to the colour master that is selected. */
export function recallPalette(app: App, palette: Palette): void {
  const master = selectedColourMaster(app, palette);
  if (master) recallIntoMaster(app, master, palette);
  else if (!recallOnFixtures(app, palette)) return;
  // Reached only when something was recalled, so a refused press leaves nothing in a macro. Spread
  // calls recallOnFixtures directly, which keeps its temporary palette out of macros too.
  const { id: paletteId, type, number } = palette;
  recordMacroAction(app, 'palette.recall', { paletteId, type, number });
}

/** False when there is nothing to recall, or nothing to recall it on. */
export function recallOnFixtures(app: App, palette: Palette): boolean {
  const { show } = app.show.getState();
  const fixtures = selectedFixturesInOrder(show);
  if (fixtures.length === 0) {
    app.status.say(`Select fixtures before recalling ${palette.name}`);
    return false;
  }
  if (isPaletteIdle(show, palette, fixtures)) {
    app.status.say(`${palette.name} has no values for the selected fixtures`);
    return false;
  }
  const timing = paletteTiming(app, palette, 'in');
  const { fade, overlap, direction } = timing;
  const plan = planRecall(show, palette, fixtures, timing, latestOutput(app, { preview: true }));
  const following = fixtures.filter(paletteFollower(show, palette));
  // Recorded before the first change. The updates for effects and pixel map pass history: false,
  // so that the whole recall is undone in one step.
  recordUndoHistory(app, `Recall ${palette.name}`);
  app.programmer.setState({ recalledPaletteId: palette.id });
  recallValues(app, show, palette, plan);
  if (palette.effects.length > 0) startEffects(app, palette, fade);
  if (palette.pixelMapper) {
    // A fade still running would go on writing masterOpacity against the new one.
    cancelPixelMapFade(app);
    fadeInPixelMap(app, palette.pixelMapper, fade);
  }
  const over = ` over ${fade.toFixed(1)}s with ${overlap.toFixed(1)}s ${direction} overlap`;
  // With 3 of 5 selected fixtures able to follow, the message says "on 3 of 5 fixtures"; with all
  // or none of them it leaves the count out.
  const some = following.length > 0 && following.length < fixtures.length;
  const on = some ? ` on ${following.length} of ${fixtures.length} fixtures` : '';
  const moved = palette.type === 'position' ? following : [];
  const held = palette.type === 'intensity' && fade === 0 ? describeHeldLevels(app, following) : undefined;
  const notes = `${lentPlaceNote(show, palette, moved)}${held ? `. ${held}` : ''}`;
  app.status.say(`Recalled ${palette.name}${on}${fade > 0 || overlap > 0 ? over : ''}${notes}`);
  return true;
}

/** Lamps that were never focused for a palette turn like the one that lends them its place, and light something else. */
function lentPlaceNote(show: Show, palette: Palette, fixtures: readonly Fixture[]): string {
  const lenderOf = paletteLender(palette);
  // Fixtures that need no lender drop out here, so the list holds one entry for each lamp that
  // borrows.
  const lenders = fixtures.flatMap((fixture) => lenderOf(fixture) ?? []);
  const [lender] = lenders;
  if (lender === undefined) return '';
  // Only the first lender is named, even when there are several. It may be a cell, hence the step
  // to its fixture; one that is no longer patched reads as "another".
  const { fixtureNumber = 'another' } = byId(show.fixtures).get(baseFixtureId(lender)) ?? {};
  const [their, take] = lenders.length === 1 ? ['its', 'takes'] : ['their', 'take'];
  return `. ${counted(lenders.length, 'lamp')} without a place of ${their} own ${take} that of ${fixtureNumber}`;
}

/** Whether the selected fixtures that can follow the palette hold all of it, with nothing set otherwise since. */
export function isFollowed(app: App, palette: Palette): boolean {
  const { show } = app.show.getState();
  const { values } = app.programmer.getState().live;
  const following = selectedFixturesInOrder(show).filter(paletteFollower(show, palette));
  // The plan serves only as a list of the places the palette would fill; its timing and levels
  // don't matter here.
  const { entries } = planRecall(show, palette, following, paletteTiming(app, palette, 'in'), latestOutput(app));
  // The length check is needed because every() is true for an empty list. A value set by hand
  // since then carries no palette id or another one, so a single such value makes the answer
  // false.
  return entries.length > 0 && entries.every(({ targetId, key }) => values[targetId]?.[key]?.paletteId === palette.id);
}

function recallValues(app: App, show: Show, palette: Palette, plan: Fade): void {
  if (plan.entries.length === 0) return;
  // The planned keys for each target, used below to find both equal keys and rivals on the same
  // channels.
  const incoming = new Map<string, Record<string, true>>();
  for (const { targetId, key } of plan.entries) {
    incoming.set(targetId, Object.assign(incoming.get(targetId) ?? Object.create(null), { [key]: true }));
  }
  const from = rememberValues(app, 50);
  // What another palette still brings goes on beside this one, except on the same channels.
  cancelProgrammerFade(app, ({ targetId, key }) => {
    const own = incoming.get(targetId) ?? {};
    // A throwaway record with just this key. If removeRivals takes the key out, the running fade
    // competes with something incoming and is cancelled, as it is when the key itself is incoming.
    // Fades for other keys and targets go on.
    const left = { [key]: true };
    removeRivals(show, targetId, left, own);
    return Object.hasOwn(own, key) || !left[key];
  });
  // The mark that separates older values from newer ones. With a start at 1200, a value stamped
  // 1000 is overwritten, while one stamped 1500 from another source stays and this entry writes
  // nothing.
  const startedAt = app.clock.now();
  fadeProgrammer(app, from, plan, () => {
    const begun = new Set<FadeEntry>();
    return (edit, entry, value, _fraction, now) => {
      const { targetId, key } = entry;
      const target = edit.target(targetId);
      const held = target[key];
      // Set by hand since the fade began: the hand wins.
      if (held && held.paletteId !== palette.id && held.updatedAt > startedAt) return;
      // Done only at an entry's first write. Repeated in each frame, it would also sweep away a
      // rival that was set by hand during the fade.
      if (!begun.has(entry)) removeRivals(show, targetId, target, incoming.get(targetId) ?? {});
      begun.add(entry);
      target[key] = { value, source: 'palette', updatedAt: now, paletteId: palette.id };
    };
  });
}

function startEffects(app: App, palette: Palette, fade: number): void {
  const now = app.clock.now() / 1000;
  const selected = selectedTargetIds(app.show.getState().show);
  updateShow(
    app,
    (show) => {
      // Otherwise the old run is replaced. With 'retrigger' it stays and the new one is added
      // beside it, so two recalls of a palette with one effect leave two instances with its id.
      if (palette.effectAction !== 'retrigger')
        show.effects = show.effects.filter((own) => own.paletteId !== palette.id);
      for (const effect of palette.effects) {
        const fixtureIds = effectTargets(selected, palette, effect);
        // An effect that would reach none of the selected targets isn't started at all.
        if (fixtureIds.length === 0) continue;
        const running = { ...startEffect(effect, now), fixtureIds, paletteId: palette.id };
        // All effects of one recall share the same start, so they come in together over the
        // palette's fade.
        show.effects.push({ ...running, fadeInStartedAt: now, fadeInDuration: fade });
      }
    },
    undefined,
    { history: false },
  );
  app.output.setState({ clockNow: now });
}

/** The selection; of a palette for certain fixtures only these, with cells counting for their fixture and it for them. */
function effectTargets(selected: string[], { recallScope }: Palette, { fixtureIds }: EffectInstance): string[] {
  // Other palettes put their effects on whatever is selected, and the fixtures stored with the
  // effect play no part.
  if (recallScope !== 'fixture') return selected;
  // If the effect names one cell, that cell matches through own, and its whole fixture through
  // named, but a sibling cell doesn't. If it names the whole fixture, each selected cell of it
  // matches through wholes.
  const own = new Set(fixtureIds);
  const wholes = new Set(fixtureIds.filter((id) => id === baseFixtureId(id)));
  const named = new Set(fixtureIds.map(baseFixtureId));
  return selected.filter(
    (id) => own.has(id) || wholes.has(baseFixtureId(id)) || (id === baseFixtureId(id) && named.has(id)),
  );
}

/**
 * The colour master on the selected handle, for a palette that has a colour. One that the open page doesn't show is out of
 * mind: the palette is meant for the lamps.
 */
export function selectedColourMaster(app: App, { type }: Pick<Palette, 'type'>): Master | undefined {
  // An 'all' palette qualifies by its type alone; whether it holds colour values isn't looked at.
  if (type !== 'colour' && type !== 'all') return undefined;
  const { playbacks, masters } = app.show.getState().show;
  const { selectedPlaybackId, activePageId } = app.playback.getState();
  // Searching only the handles of the active page is what leaves out a selection made on another
  // page.
  const handle = playbackPageHandles(playbacks, activePageId).find(({ id }) => id === selectedPlaybackId);
  if (handle?.assignedType !== 'master') return undefined;
  return masters.find(({ id, type: kind }) => id === handle.assignedId && kind === 'colour');
}

/** The master takes the colour, or gives it back when it has it already. */
function recallIntoMaster(app: App, { id, name, colourPaletteId }: Master, palette: Palette): void {
  // A master on palette A is cleared by pressing A and changed over by pressing B. Undefined
  // stands for no colour, also as the goal of the transition.
  const next = colourPaletteId === palette.id ? undefined : palette.id;
  const duration = app.timing.getState().fadeTime;
  const now = app.clock.now();
  // The transition counts in seconds, like effects, while updatedAt below stays in milliseconds.
  const transition = { fromPaletteId: colourPaletteId, toPaletteId: next, startedAt: now / 1000, duration };
  updateShow(
    app,
    ({ masters }) => {
      // Looked up again by id, since the change has to be made on the masters handed to this
      // function. If the master is gone, nothing is changed.
      const master = masters.find((entry) => entry.id === id);
      if (!master) return;
      master.colourPaletteId = next;
      // Without a duration an earlier transition is removed as well, so that it can't go on
      // towards the old goal.
      master.colourTransition = duration > 0 ? transition : undefined;
      master.updatedAt = now;
    },
    next ? `Set ${name} colour` : `Clear ${name} colour`,
  );
  app.programmer.setState({ recalledPaletteId: next ?? null });
  const over = duration > 0 ? ` over ${duration.toFixed(1)}s` : '';
  app.status.say(next ? `Applied ${palette.name} to ${name}${over}` : `Cleared ${name} colour${over}`);
}
