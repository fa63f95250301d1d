/*
 * Builds the desk that command tests run on: a test app with known fixtures, and short helpers to
 * select, to set values and to read back what came of it. createDesk replaces the contents of the
 * show first and runs the test's own setUp last, so a test states just what differs. The reading
 * helpers fetch the state anew on each call, so they show what the latest command has left.
 */
import { testAttribute, testFixture, testPersonality } from '../../../domain/patch/test-records';
import type { Palette } from '../../../domain/records/palettes';
import type { ProgrammerSource } from '../../../domain/records/programmer';
import type { Show } from '../../../domain/records/show';
import type { ProgrammerChangeOptions } from '../../app/programmer-changes';
import { createTestApp, editShow, type TestApp } from '../../app/testing';
import { selectFixtures } from './selection';
import { setProgrammerValues } from './values';

// For tests: a new show with four spots (ids "1" to "4") and a bar with two cells ("bar"), and nothing recorded.

const spot = testPersonality('spot', 'dimmer red green blue zoom:beam pan:position');
const bar = testPersonality('bar', '', {
  segments: ['a', 'b'].map((id, index) => ({ id, name: id, attributes: [testAttribute('red', index + 1)] })),
});

/** Rests in white, and has a ready-made red at 20 to 40 of its "wheel". */
export const wash = testPersonality('wash', '', {
  attributes: [
    ...['red', 'green', 'blue'].map((key, index) => testAttribute(key, index + 1)),
    { ...testAttribute('white', 4), homeValue: 100 },
    testAttribute('wheel:colour', 5, {
      gdtf: {
        attributeName: 'Color1',
        channelSets: [
          { label: 'No function', value: 0, dmxFrom: 0, dmxTo: 50 },
          { label: 'Red', value: 20, dmxFrom: 51, dmxTo: 102, colour: { x: 0, y: 0, luminance: 0, hex: '#ff0000' } },
        ],
      },
    }),
  ],
});

export function createDesk(setUp: (show: Show) => void = () => {}): TestApp {
  const app = createTestApp();
  // Some commands look a type up in the library and not in the show, so spot and bar have to stand
  // in both. A test that wants wash adds it by itself.
  app.show.setState(({ fixtureLibrary }) => ({ fixtureLibrary: [...fixtureLibrary, spot, bar] }));
  editShow(app, (show) => {
    const spots = [1, 2, 3, 4].map((number) =>
      testFixture(String(number), { name: `Spot ${number}`, fixtureNumber: number, address: 10 * number }),
    );
    show.fixtures = [...spots, testFixture('bar', { personalityId: 'bar', fixtureNumber: 9, address: 100 })];
    show.personalities = [spot, bar];
    // The lists are emptied, but the playbacks stay and merely lose their assignment, so a test
    // can still take handles from show.playbacks.
    Object.assign(show, { groups: [], palettes: [], cues: [], cueLists: [], effects: [], executors: [], masters: [] });
    for (const playback of show.playbacks) Object.assign(playback, { assignedType: 'empty', level: 0, active: false });
    show.pixelMapper.enabled = false;
    // Runs after the fixtures and types are in place, so setUp can add to them or replace them.
    setUp(show);
  });
  app.clock.advance(1000);
  return app;
}

export const showOf = (app: TestApp) => app.show.getState().show;
export const saidBy = (app: TestApp) => app.status.store.getState().text;
export const select = (app: TestApp, ...ids: string[]) => selectFixtures(app, ids);

/** The programmer as "<target> <attribute>" to value. */
export const programmed = (app: TestApp) =>
  Object.fromEntries(
    Object.entries(app.programmer.getState().live.values).flatMap(([targetId, entries]) =>
      Object.entries(entries).map(([key, { value }]) => [`${targetId} ${key}`, Math.round(value)]),
    ),
  );

export function setProgrammerValue(
  app: TestApp,
  fixtureId: string,
  attribute: string,
  value: number,
  source: ProgrammerSource = 'manual',
  options: ProgrammerChangeOptions = {},
): void {
  // A value that is not a finite number is dropped there, and the call then changes nothing.
  setProgrammerValues(app, [{ fixtureId, attribute, value, source }], options);
}

/**
 * The levels go to fixture "1" alone: { red: 50 } becomes { 1: { red: { value: 50 } } }. Since
 * parts are spread last, values given there replace that whole map.
 */
export function testPalette(id: string, levels: Record<string, number>, parts: Partial<Palette> = {}): Palette {
  return {
    id,
    number: 1,
    name: id,
    type: 'colour',
    mode: 'selected',
    recallScope: 'global',
    values: { 1: Object.fromEntries(Object.entries(levels).map(([key, value]) => [key, { value }])) },
    effects: [],
    updatedAt: 0,
    ...parts,
  };
}
