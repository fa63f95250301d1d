/*
 * Runs the power commands against a desk with lamps but no power sources, then reads back the
 * show, the selected source and the status line. The tests build on the same facts: a custom
 * source stands alone, while a Socapex brings a trunk followed by its circuits. They cover
 * numbering and names, the automatic patch with undo and redo, and an edit that meets changes from
 * elsewhere.
 */
import { expect, it } from 'vitest';
import { testFixture } from '../../../domain/patch/test-records';
import { redoShow, undoShow } from '../../app/history';
import { editShow } from '../../app/testing';
import { createDesk, saidBy, showOf } from '../programmer/test-desk';
import { powerDesk } from './desk';
import { addPowerSources, assignFixturePower, autoPatchPower, savePowerSources } from './power';

/**
 * Lamp ids count from 0 and fixture numbers from 1, so "f1" is fixture 2 and sits at index 1.
 */
const rig = (fixtures = 8) =>
  createDesk((show) => {
    show.patchLocations = show.patchLocations.slice(0, 1);
    const locationId = show.patchLocations[0]?.id;
    const lamp = (_: unknown, place: number) => testFixture(`f${place}`, { fixtureNumber: place + 1, locationId });
    show.fixtures = Array.from({ length: fixtures }, lamp);
    show.powerSources = [];
  });

it('adds runs of a preset, and gives a fixture the names of its circuit', () => {
  const app = rig();
  addPowerSources(app, 'custom');
  addPowerSources(app, 'socapex-16a');
  addPowerSources(app, 'socapex-16a');
  // The number counts top-level sources of every kind: the custom one is 1, the Socapex trunks are
  // 2 and 3.
  expect(saidBy(app)).toBe('Added Socapex 3 with six fan-out circuits');
  const [hand, first, ...circuits] = showOf(app).powerSources;
  expect(showOf(app).powerSources.find(({ id }) => id === powerDesk(app).getState().selectedId)?.name).toBe(
    'Socapex 3',
  );

  assignFixturePower(app, 'f1', circuits[3]?.id ?? '');
  const names = { powerCircuit: 'Circuit 4', powerBreakout: circuits[3]?.connector };
  expect(showOf(app).fixtures[1]).toMatchObject({ powerSourceId: circuits[3]?.id, ...names });
  // A custom source has no circuit number, and the empty id matches no source, so neither call
  // overwrites the names taken from circuit 4.
  assignFixturePower(app, 'f1', hand?.id ?? '');
  assignFixturePower(app, 'f1', '');
  expect(showOf(app).fixtures[1]).toMatchObject({ powerSourceId: undefined, ...names });
  expect(first?.name).toBe('Socapex 2');
});

it('patches the rig in one step to undo, and replaces only what it made before', () => {
  const app = rig();
  addPowerSources(app, 'custom');
  const before = showOf(app);
  app.clock.advance(1000);
  autoPatchPower(app, {});
  // With one lamp to a circuit, 8 lamps need 8 circuits, and at six circuits to a trunk that makes
  // 2 trunks.
  expect(saidBy(app)).toBe('Auto patched 8 fixtures across 2 Socapex trunks and 8 circuits');
  app.clock.advance(1000);
  autoPatchPower(app, { spot: 24 });
  expect(saidBy(app)).toBe('Auto patched 8 fixtures across 1 Socapex trunk and 1 circuit');
  const { powerSources, fixtures } = showOf(app);
  // The custom source, one trunk and one circuit; the ten sources of the first pass are gone.
  expect(powerSources).toHaveLength(3);
  expect(powerSources[0]).toBe(before.powerSources[0]);
  expect(new Set(fixtures.map(({ powerSourceId }) => powerSourceId))).toEqual(new Set([powerSources[2]?.id]));

  undoShow(app);
  // One custom source, 2 trunks and 8 circuits.
  expect(showOf(app).powerSources).toHaveLength(11);
  undoShow(app);
  expect(showOf(app).powerSources).toEqual(before.powerSources);
  expect(showOf(app).fixtures).toEqual(before.fixtures);
  redoShow(app);
  // After the redo there is one lamp to a circuit again: six fill the first trunk, so the eighth
  // lands on circuit 2 of the second.
  expect(showOf(app).fixtures[7]?.powerCircuit).toBe('Circuit 2');
});

it('saves an edited distribution only when it says something else', () => {
  const app = rig();
  addPowerSources(app, 'custom');
  addPowerSources(app, 'socapex-16a');
  const before = showOf(app);
  const sources = before.powerSources.slice(1);
  // The clones are new objects with equal content, so the very same show object must remain.
  savePowerSources(app, sources, structuredClone(sources));
  expect(showOf(app)).toBe(before);

  // Meanwhile another window names two of them.
  editShow(app, ({ powerSources }) => {
    for (const source of powerSources.slice(1, 3)) source.name = 'Named elsewhere';
  });
  // Place 1 is a new object and wins with its own name; the others are still the objects taken, so
  // the trunk keeps the name given elsewhere.
  savePowerSources(
    app,
    sources,
    sources.map((source, place) => (place === 1 ? { ...source, name: 'Named here' } : source)),
  );
  expect(
    showOf(app)
      .powerSources.slice(1, 3)
      .map(({ name }) => name),
  ).toEqual(['Named elsewhere', 'Named here']);
  // Removes all that the editor took; the custom source was not among them and stays.
  savePowerSources(app, sources, []);
  expect(showOf(app).powerSources.map(({ name }) => name)).toEqual(['Power source 1']);
});
