import { beforeEach, describe, expect, it } from 'vitest';
import { testFixture, testPersonality } from '../../../domain/patch/test-records';
import type { FixtureMacro } from '../../../domain/records/gdtf';
import { undoShow } from '../../app/history';
import { createTestApp, editProgrammer, editShow, type TestApp } from '../../app/testing';
import { cancelFixtureMacro, endAbandonedFixtureMacros, runFixtureMacro } from './fixture-macros';

const value = (offsets: number[], number: number, dmxBreak = 1) => ({
  ...{ offsets, value: number, break: dmxBreak },
  bytes: Math.max(1, offsets.length),
});
const macro = (id: string, ...steps: FixtureMacro['steps']): FixtureMacro => ({ id, name: id, steps });
const macros = [
  macro('Reset', { duration: 2, values: [value([5, 6], 32896)] }, { duration: 0.5, values: [value([1], 9)] }),
  macro('Lamp off', { duration: 5, values: [value([4], 255)] }),
  macro('Empty'),
  macro('Endless', { duration: Number.NaN, values: [] }),
  macro('Second break', { duration: 1, values: [value([1], 1)] }, { duration: 1, values: [value([1], 1, 2)] }),
  macro('No channel', { duration: 1, values: [value([], 1)] }),
  macro('Too much', { duration: 1, values: [value([1], 256)] }),
  macro('Too far', { duration: 1, values: [value([14], 1)] }),
];

let app: TestApp;
beforeEach(() => {
  app = createTestApp();
  const { show } = app.show.getState();
  const lamp = testFixture('lamp', { personalityId: 'head', address: 500 });
  const type = testPersonality('head', 'dimmer', { metadata: { fixtureMacros: macros } });
  app.show.setState({
    show: { ...show, fixtures: [lamp], personalities: [type] },
    fixtureLibrary: [type],
  });
});

const overlay = () => app.programmer.getState().programmer.fixtureMacroDmx?.lamp;
const bytes = () => overlay()?.values.map(({ offset, value: byte }) => [offset, byte]);
const said = () => app.status.store.getState().text;

describe("the maker's macros", () => {
  it('lie over the show, step by step, and leave nothing behind', () => {
    runFixtureMacro(app, 'lamp', 'Reset');
    expect(said()).toBe('Running Reset on lamp');
    expect(bytes()).toEqual([
      [5, 128],
      [6, 128],
    ]);
    app.clock.advance(2000);
    expect(bytes()).toEqual([[1, 9]]);
    app.clock.advance(500);
    expect(overlay()).toBeUndefined();

    runFixtureMacro(app, 'lamp', 'Reset');
    runFixtureMacro(app, 'lamp', 'Lamp off');
    app.clock.advance(2500);
    expect(bytes()).toEqual([[4, 255]]);
    cancelFixtureMacro(app, 'lamp');
    app.clock.advance(5000);
    expect(overlay()).toBeUndefined();
  });

  it.each([
    ['Empty', 'This macro needs valid step durations between 0 and 86400 seconds.'],
    ['Endless', 'This macro needs valid step durations between 0 and 86400 seconds.'],
    ['Second break', 'Patch DMX break 2 before running this macro.'],
    ['No channel', 'Patch DMX break 1 before running this macro.'],
    ['Too much', 'The fixture macro contains an invalid DMX value.'],
    ['Too far', 'The macro extends beyond the patched DMX universe.'],
  ])('are not begun when they can not be played to the end: %s', (id, reason) => {
    runFixtureMacro(app, 'lamp', 'Lamp off');
    const running = overlay();
    runFixtureMacro(app, 'lamp', id);
    expect([said(), overlay()]).toEqual([reason, running]);
  });

  it('do not run in Blind', () => {
    editProgrammer(app, (programmer) => {
      programmer.blind = true;
    });
    runFixtureMacro(app, 'lamp', 'Reset');
    expect([said(), overlay()]).toEqual(['Leave Blind before running a fixture macro.', undefined]);
  });

  it('do not come back with undo', () => {
    runFixtureMacro(app, 'lamp', 'Reset');
    editShow(app, (show) => {
      show.name = 'Other';
    });
    app.clock.advance(2500);
    undoShow(app);
    expect(app.show.getState().show.name).not.toBe('Other');
    expect(overlay()).toBeUndefined();

    runFixtureMacro(app, 'lamp', 'Reset');
    app.clock.advance(1000);
    editShow(app, (show) => {
      show.fixtures = [];
    });
    app.clock.advance(2000);
    undoShow(app);
    expect(app.show.getState().show.fixtures).toHaveLength(1);
    expect(overlay()).toBeUndefined();
  });

  it('are over when the window that played them has gone', () => {
    runFixtureMacro(app, 'lamp', 'Lamp off');
    const programmer = app.programmer.getState().live;
    const next = createTestApp();
    next.programmer.setState({ programmer, live: programmer });
    endAbandonedFixtureMacros(next);
    expect(next.programmer.getState().live.fixtureMacroDmx).toEqual({});
  });
});
