import { snapshot } from '../../../domain/core/snapshot';
import { isEffectOn } from '../../../domain/effects/run';
import { withoutEffectTargets } from '../../../domain/programmer/effect-targets';
import { isHandEmpty } from '../../../domain/programmer/empty';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { cancelPixelMapFade, cancelProgrammerFade, updateProgrammer } from '../../app/programmer-changes';
import { updateShow } from '../../app/show-changes';
import { recordMacroAction } from '../actions/recording';
import { describeLeftByHand } from '../playback/held-looks';
import { noteLeftValues } from '../playback/left-values';
import { FOLLOWS_MS, sayMore } from '../playback/say-more';
import { noteClearedLight } from '../remote/phone-light';
import { selectFixtures } from './selection';

const CLEAR = 'Clear programmer';

/** What the lamps will show of the last Clear, and until when that is still to be said. */
const followUp = perApp(() => ({ look: (): string | undefined => undefined, until: 0 }));

/** The Clear key: first the selection goes, with the next press the programmer. */
export function pressClear(app: App): void {
  const { show } = app.show.getState();
  if (selectedFixturesInOrder(show).length > 0) {
    selectFixtures(app, []);
    app.status.say('Fixture and group selection cleared; press Clear again to clear the programmer');
  } else if (isSomethingToClear(app)) {
    clearProgrammer(app);
  } else {
    app.status.say('Selection and programmer are already clear');
    // Many press it twice.
    const { look, until } = followUp(app);
    if (app.clock.monotonic() < until) sayMore(app, look);
  }
}

/** True while the programmer, its effects or its pixel map give anything. */
export function isSomethingToClear(app: App): boolean {
  return !isHandEmpty(app.show.getState().show, app.programmer.getState().live);
}

/** Takes values and effects off the stage: all of them, or those of the selected fixtures. `phone` is null for the desk. */
export function clearProgrammer(app: App, scope: 'all' | 'selected' = 'all', phone: string | null = null): void {
  const describeCleared = noteClearedLight(app, phone);
  cancelPixelMapFade(app);
  const selected = new Set(selectedFixturesInOrder(app.show.getState().show).map((fixture) => fixture.id));
  const goes = (targetId: string) => scope === 'all' || selected.has(baseFixtureId(targetId));
  const held = app.programmer.getState().live.values;
  noteLeftValues(app, held);
  updateProgrammer(
    app,
    ({ values }) => {
      for (const targetId of Object.keys(values)) if (goes(targetId)) delete values[targetId];
    },
    CLEAR,
  );
  cancelProgrammerFade(app, ({ targetId }) => goes(targetId));
  updateShow(
    app,
    (show) => {
      show.pixelMapper.enabled = false;
      show.pixelMapper.masterOpacity = 1;
      show.effects = snapshot(show.effects).flatMap((effect) =>
        isEffectOn(effect) ? withoutEffectTargets([effect], goes) : effect,
      );
    },
    CLEAR,
  );
  app.programmer.setState({ recalledPaletteId: null });
  recordMacroAction(app, 'programmer.clear', { scope });
  app.status.say(
    scope === 'all'
      ? 'Programmer values and effects cleared'
      : 'Selected fixtures cleared from programmer effects and values',
  );
  const look = () => {
    const more = [describeCleared(), describeLeftByHand(app, held)].filter((words) => words !== undefined);
    return more.length > 0 ? more.join('. ') : undefined;
  };
  sayMore(app, look);
  Object.assign(followUp(app), { look, until: app.clock.monotonic() + FOLLOWS_MS });
}
