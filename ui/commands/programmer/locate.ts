import { locateValues, passLocate, replacedByLocate } from '../../../domain/programmer/locate';
import { selectedFixturesInOrder, selectFixtures } from '../../../domain/programmer/selection';
import type { App } from '../../app/app';
import { isHistoryOn, recordUndoHistory } from '../../app/history';
import { updateProgrammer } from '../../app/programmer-changes';
import { recordMacroAction } from '../actions/recording';
import { noteLeftValues } from '../playback/left-values';

/** Makes the selected fixtures, or these, easy to find: light on, white, straight ahead. */
export function locateFixtures(app: App, fixtureIds?: readonly string[]): void {
  locate(app, fixtureIds);
  // Also when nothing was selected: a macro does it to what is selected then.
  recordMacroAction(app, 'fixture.locate', {});
}

function locate(app: App, fixtureIds: readonly string[] | undefined): void {
  const { show: current } = app.show.getState();
  const show = fixtureIds ? { ...current, ...selectFixtures(current, fixtureIds) } : current;
  const selected = selectedFixturesInOrder(show);
  if (selected.length === 0) {
    app.status.say('Select fixtures before Locate');
    return;
  }
  const { values } = app.programmer.getState().live;
  const located = locateValues(show, values, app.clock.now());
  const replaced = replacedByLocate(show, values);
  recordUndoHistory(app, 'Locate', { always: replaced.length > 0 });
  updateProgrammer(
    app,
    (programmer) => {
      programmer.values = located;
    },
    'Locate',
    { history: false },
  );
  const parts = new Intl.ListFormat('en-GB').format(replaced);
  const wayBack = isHistoryOn(app) ? '. Undo brings that back' : '';
  app.status.say(`Located ${selected.length} fixture(s)${parts && `, replacing ${parts}${wayBack}`}`);
}

/** Takes Locate from these fixtures to the selected ones. What a hand has set stays, here and there. */
export function moveLocate(app: App, fixtureIds: readonly string[]): void {
  const { values } = app.programmer.getState().live;
  const next = passLocate(app.show.getState().show, values, fixtureIds, app.clock.now());
  if (next === values) return;
  noteLeftValues(app, values);
  updateProgrammer(
    app,
    (programmer) => {
      programmer.values = next;
    },
    'Locate',
  );
}
