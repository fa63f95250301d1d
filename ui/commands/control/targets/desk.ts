/*
 * Connects mapped controls to the desk-wide keys and fields: modes, clear, locate, timing, output
 * safety and workspaces. Presses and moves go to the command modules, and the state functions read
 * the result back from the stores, so a control shows what the desk did and not what was sent.
 * Output and workspace changes are dispatched as actions with the origin "midi", while the other
 * rows call their commands directly. Confirm and cancel take their state from the control on the
 * screen.
 */
import { resolveMappedOptionIndex } from '../../../../domain/control/messages';
import { clampPercent, mapRange } from '../../../../domain/core/numbers';
import { overlapDirections } from '../../../../domain/core/order';
import type { ActionId } from '../../../../domain/macros/catalogue';
import { selectedFixturesInOrder } from '../../../../domain/programmer/selection';
import type { App } from '../../../app/app';
import { dispatchAction } from '../../actions/dispatch';
import {
  cancelGlobalMode,
  confirmGlobalMode,
  toggleDeleteMode,
  toggleGlobalMode,
  toggleModeLatch,
} from '../../modes/global-modes';
import { isSomethingToClear, pressClear } from '../../programmer/clear';
import { setFadeTime, setOverlap, setOverlapDirection } from '../../programmer/live-timing';
import { locateFixtures } from '../../programmer/locate';
import { controlState } from '../element';
import type { TargetRows } from './row';

const modes = (app: App) => app.modes.getState();
const showOf = (app: App) => app.show.getState().show;

/** What is refused, as by a locked desk, changes nothing and says nothing. */
function dispatch(app: App, actionId: ActionId, input: Record<string, unknown>): void {
  // Nobody waits for the result. Without the catch, a refused action would end as an unhandled
  // promise rejection.
  dispatchAction(app, actionId, input, { origin: 'midi' }).catch(() => {});
}

/** The keys and fields around the workspaces. */
export const deskRows: TargetRows<
  | 'global:<mode>'
  | 'global:latch'
  | 'global:confirm'
  | 'global:cancel'
  | 'global:clear'
  | 'global:locate'
  | 'global:fade-time'
  | 'global:fixture-offset'
  | 'global:overlap-direction'
  | 'safety:blackout'
  | 'safety:freeze'
  | 'safety:grand-master'
  | 'workspace:<id>'
> = {
  'global:<mode>': {
    // Delete has a toggle of its own; all other modes share one that is told which mode is meant.
    press: (app, { mode }) => (mode === 'delete' ? toggleDeleteMode(app) : toggleGlobalMode(app, mode)),
    state: (app, { mode }) => modes(app).globalMode === mode,
  },
  'global:latch': { press: toggleModeLatch, state: (app) => modes(app).latch },
  'global:confirm': { press: confirmGlobalMode, state: controlState },
  'global:cancel': { press: cancelGlobalMode, state: controlState },
  'global:clear': {
    press: pressClear,
    // Lit by a selection alone too, even when the programmer has nothing else to clear.
    state: (app) => selectedFixturesInOrder(showOf(app)).length > 0 || isSomethingToClear(app),
  },
  'global:locate': {
    press: (app) => locateFixtures(app),
    state: (app) => selectedFixturesInOrder(showOf(app)).length > 0,
  },

  'global:fade-time': {
    follow: (app, _, { value }) => setFadeTime(app, value),
    state: (app) => app.timing.getState().fadeTime,
  },
  'global:fixture-offset': {
    follow: (app, _, { value }) => setOverlap(app, value),
    state: (app) => app.timing.getState().fixtureOffset,
  },
  'global:overlap-direction': {
    follow(app, _, { mapping, value, pressEdge }) {
      const current = overlapDirections.indexOf(app.timing.getState().overlapDirection);
      // The control may pick a direction by its position or step on from the current one, so both
      // the value and the current index are handed over. No index becomes -1, which finds no
      // direction, and the setting stays as it is; an index of 0 is valid and is kept.
      const index = resolveMappedOptionIndex(mapping, value, current, overlapDirections.length, pressEdge);
      const direction = overlapDirections[index ?? -1];
      if (direction) setOverlapDirection(app, direction);
    },
    state(app, _, { mapping: { controlMin, controlMax } }) {
      const current = overlapDirections.indexOf(app.timing.getState().overlapDirection);
      // Spreads the positions in the list evenly over the range of the control. With four
      // directions and a range of 0 to 99, index 1 would be shown at 33 and index 3 at 99.
      return mapRange(current, 0, overlapDirections.length - 1, controlMin, controlMax);
    },
  },

  'safety:blackout': {
    // Sends "toggle" and not the opposite of a state read here, so the action itself decides from
    // what it finds when it runs.
    press: (app) => dispatch(app, 'output.blackout.set', { value: 'toggle' }),
    state: (app) => showOf(app).blackout,
  },
  'safety:freeze': {
    press: (app) => dispatch(app, 'output.freeze.set', { value: 'toggle' }),
    state: (app) => showOf(app).freezeOutput,
  },
  'safety:grand-master': {
    // The value is held to a percentage before it is sent, so a mapping with a wider range cannot
    // ask for more than full.
    follow: (app, _, { value }) => dispatch(app, 'output.grandMaster.set', { value: clampPercent(value) }),
    state: (app) => showOf(app).grandMaster,
  },
  'workspace:<id>': {
    press: (app, { id }) => dispatch(app, 'workspace.open', { workspace: id }),
    state: (app, { id }) => app.layout.getState().drawer === id,
  },
};
