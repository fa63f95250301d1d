/*
 * Lets mapped controls choose fixtures and groups, recall palettes, start and steer effects, run
 * macros and set the tempo of the pixel mapper. Numbers and ids in a target are looked up in the
 * current show at each press, so a mapping may outlive the item it names: the press then does
 * nothing in the rows that look their item up first. Their state functions repeat the lookup to
 * light the key.
 */
import { clampNumber } from '../../../../domain/core/numbers';
import { messageOf } from '../../../../domain/core/text';
import { isEffectRunComplete } from '../../../../domain/effects/run';
import { isGroupFullySelected } from '../../../../domain/programmer/selection';
import type { App } from '../../../app/app';
import { dispatchAction } from '../../actions/dispatch';
import { namedFixtures } from '../../actions/programmer-values';
import { openEffectsWorkspace } from '../../effects/open-workspace';
import { findEffect, pauseEffect, playEffect, removeEffect, restartEffect } from '../../effects/run';
import { startEffect } from '../../effects/start';
import { tapGlobalEffectTempo } from '../../effects/tempo';
import { beginsMove } from '../../level-moves';
import { setPixelMapperTempo } from '../../pixel-mapper/layers';
import { pressPalette } from '../../programmer/palettes/press';
import { pressFixture, pressGroup } from '../../programmer/press';
import { driveControl } from '../element';
import { isOff, type TargetRow, type TargetRows } from './row';

const showOf = (app: App) => app.show.getState().show;
const fixtureOf = (app: App, number: number) => namedFixtures(showOf(app), [], [number])[0];
const groupOf = (app: App, number: number) => showOf(app).groups.find((group) => group.number === number);

/**
 * Palettes are numbered per type, so the number alone does not settle which one is meant; both
 * have to match.
 */
function paletteOf(app: App, { type, number }: { type: string; number: number }) {
  return showOf(app).palettes.find((palette) => palette.number === number && palette.type === type);
}

/**
 * Builds the row of a key that acts on an effect and is never lit. Its state is undefined when the
 * effect does not exist and false when it does, so a missing effect can be told from an unlit key.
 */
const effectKey = (press: (app: App, effectId: string) => void): TargetRow<'effect:<id>:restart'> => ({
  press: (app, { id }) => findEffect(app, id) && press(app, id),
  state: (app, { id }) => findEffect(app, id) && false,
});

/** What is chosen, recalled and started. */
export const itemRows: TargetRows<
  | 'fixture:<number>:select'
  | 'group:<number>:select'
  | 'palette:<type>:<number>:recall'
  | 'effects:new'
  | 'effects:global-tap'
  | 'effect-definition:<id>:start'
  | 'effect:<id>:play-pause'
  | 'effect:<id>:restart'
  | 'effect:<id>:remove'
  | 'macro:<id>:run'
  | 'pixel-mapper:bpm'
  | 'pixel-mapper:global-tap'
> = {
  'fixture:<number>:select': {
    press(app, { number }) {
      const fixture = fixtureOf(app, number);
      if (fixture) pressFixture(app, fixture.id);
    },
    state: (app, { number }) => fixtureOf(app, number)?.selected === true,
  },
  'group:<number>:select': {
    press(app, { number }) {
      const group = groupOf(app, number);
      if (group) pressGroup(app, group);
    },
    state(app, { number }) {
      const group = groupOf(app, number);
      return group !== undefined && isGroupFullySelected(showOf(app), group);
    },
  },
  'palette:<type>:<number>:recall': {
    press(app, parameters) {
      const palette = paletteOf(app, parameters);
      if (palette) pressPalette(app, palette);
    },
    state(app, parameters) {
      const palette = paletteOf(app, parameters);
      // A palette without effects is lit while it is the one last recalled. An unknown palette
      // also comes this way with an undefined id; the fallback string keeps that from being equal
      // to a recall that is not there.
      if (!palette?.effects.length) return palette?.id === (app.programmer.getState().recalledPaletteId ?? '');
      // The clock is divided by 1000 before the runs are tested against it, so a reading of 12500
      // is passed on as 12.5.
      const now = app.clock.now() / 1000;
      // One running effect is enough. An effect can still be enabled after its run is complete, so
      // both are tested; otherwise the key would stay lit after the last effect had ended.
      return showOf(app).effects.some(
        (effect) => effect.paletteId === palette.id && effect.enabled && !isEffectRunComplete(effect, now),
      );
    },
  },

  'effects:new': { press: openEffectsWorkspace, state: isOff },
  'effects:global-tap': { press: tapGlobalEffectTempo, state: isOff },
  'effect-definition:<id>:start': { press: (app, { id }) => void startEffect(app, id), state: isOff },
  'effect:<id>:play-pause': {
    press(app, { id }) {
      const effect = findEffect(app, id);
      // The choice is made from the effect as it is at the press, so the key stays right when the
      // effect was paused or started elsewhere.
      if (effect) (effect.enabled ? pauseEffect : playEffect)(app, id);
    },
    state: (app, { id }) => findEffect(app, id)?.enabled,
  },
  'effect:<id>:restart': effectKey(restartEffect),
  'effect:<id>:remove': effectKey(removeEffect),
  'macro:<id>:run': {
    press(app, { id }) {
      // A failed macro is reported in the status line, because nothing waits for the promise and
      // the key itself has no state that could show it.
      dispatchAction(app, 'macro.run', { macroId: id }, { origin: 'midi' }).catch((error) =>
        app.status.say(`Macro failed: ${messageOf(error)}`),
      );
    },
    state: isOff,
  },

  'pixel-mapper:bpm': {
    follow(app, _, { value }) {
      // The tempo is held between 20 and 300, so a fader sent to 0 stops at 20. History is
      // recorded when a move begins and not for each step of it.
      setPixelMapperTempo(app, clampNumber(value, 20, 300), { history: beginsMove(app, 'Set pixel mapper BPM') });
    },
    state: (app) => showOf(app).pixelMapper.bpm,
  },
  // The key on the screen counts the taps.
  'pixel-mapper:global-tap': { press: driveControl, state: isOff },
};
