// What an operator waits for who changes 500 of 2,000 fixtures at once.

import { performance } from 'node:perf_hooks';
import type { Attribute, Personality } from '../domain/records/fixture-types';
import { undoShow } from '../ui/app/history';
import { createTestApp } from '../ui/app/testing';
import { cloneFixture, exchangeFixtures, updateFixtures } from '../ui/commands/patch/fixtures';
import { addPatchLocation, autoPositionLocations } from '../ui/commands/patch/locations';
import { openFixtureOptions, saveFixtureOptions } from '../ui/commands/patch/options';
import { createTouringShow } from './touring-show';

/**
 * An argument on the command line sets the number of cues, so that the same changes can be timed
 * on smaller and larger shows.
 */
const cues = Number(process.argv[2] ?? 40);
/**
 * An odd number has a true middle: of 7 sorted times, index 3 has three on either side.
 */
const turns = 7;

const app = createTestApp();
app.show.setState({ show: createTouringShow({ cues, mediaBytes: 1000 }), lastChange: 'opened' });
const { fixtures, personalities } = app.show.getState().show;
/**
 * Places 700 to 1199 give the 500 fixtures, provided that the show has at least 1,200.
 */
const ids = fixtures.slice(700, 1200).map(({ id }) => id);

/** The same head with other colours, as another maker builds it. */
const mixing = new Map([
  ['red', 'cyan'],
  ['green', 'magenta'],
  ['blue', 'yellow'],
]);
const renamed = (attribute: Attribute): Attribute => {
  // An attribute outside the map keeps its key, and its name becomes that key as well.
  const name = mixing.get(attribute.key) ?? attribute.key;
  return { ...attribute, key: name, name };
};
const [type] = personalities as [Personality];
const other: Personality = { ...type, id: 'type-other', model: 'Other', attributes: type.attributes.map(renamed) };
app.show.setState(({ fixtureLibrary }) => ({ fixtureLibrary: [...fixtureLibrary, ...personalities, other] }));

/** The median, each time on the same show; with it, that the change is one step to undo. */
function print(name: string, work: () => void): void {
  const times = Array.from({ length: turns }, () => {
    // The app's clock moves before the timer starts, so this costs the measurement nothing.
    app.clock.advance(1000);
    const steps = app.history.getState().undo.length;
    const start = performance.now();
    work();
    const time = performance.now() - start;
    // A change that was refused adds no step and one that was split adds several. Both end the run
    // with the text of the status.
    if (app.history.getState().undo.length !== steps + 1)
      throw new Error(`${name}: ${app.status.store.getState().text}`);
    // Undoing lies outside the timed part and gives the next turn the same start.
    undoShow(app);
    return time;
  });
  console.log(`${name} ${(times.sort((a, b) => a - b)[Math.floor(turns / 2)] ?? 0).toFixed(0)} ms`);
}

print('options', () => {
  const form = openFixtureOptions(app, ids);
  const overrides = { pan: { value: 50, invert: true }, dimmer: { value: 0, curve: 'ease-in' as const } };
  saveFixtureOptions(app, { ...form, overridden: ['pan', 'dimmer'], overrides, fixtureFrozen: true });
});
print('clone', () => cloneFixture(app, ids[0] ?? '', { count: 500, universe: 1, address: 1 }));
print('exchange', () => exchangeFixtures(app, ids, { personalityId: other.id, mode: 'temporary' }));

// These locations and the 125 fixtures on each are set up outside print, so they stay for every
// turn of the spread. The second location takes places 125 to 249 of ids.
for (let truss = 0; truss < 4; truss += 1) addPatchLocation(app);
const trusses = app.show.getState().show.patchLocations.slice(-4);
for (const [place, { id }] of trusses.entries()) {
  updateFixtures(app, ids.slice(place * 125, (place + 1) * 125), { locationId: id });
}
const trussIds = trusses.map(({ id }) => id);
print('spread', () => autoPositionLocations(app, trussIds, 'by-type'));
