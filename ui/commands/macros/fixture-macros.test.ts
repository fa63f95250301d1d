/*
 * Plays fixture macros in a test app whose clock is moved by hand, and reads the bytes that they
 * lay over the lamp. The macro table holds two that can run and six that each break one rule. The
 * later tests change the show, or look from a second app, while a step is still waiting, since a
 * leftover overlay would keep hold of the lamp.
 */
import { beforeEach, describe, expect, it, onTestFinished } from 'vitest';
import { testFixture, testPersonality } from '../../../domain/patch/test-records';
import type { FixtureMacro } from '../../../domain/records/gdtf';
import { undoShow } from '../../app/history';
import { createTestApp, editProgrammer, editShow, type TestApp } from '../../app/testing';
import { loneWindow } from '../../app/window-context';
import { cancelFixtureMacro, endAbandonedFixtureMacros, runFixtureMacro } from './fixture-macros';

/**
 * The byte count follows the offsets but is at least 1, so a value without any offset is still
 * well formed in that respect.
 */
const value = (offsets: number[], number: number, dmxBreak = 1) => ({
  ...{ offsets, value: number, break: dmxBreak },
  bytes: Math.max(1, offsets.length),
});
const macro = (id: string, ...steps: FixtureMacro['steps']): FixtureMacro => ({ id, name: id, steps });
/**
 * Reset writes 32896 to two offsets: 32896 = 128 × 256 + 128, hence 128 on both 5 and 6.
 */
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
  // With offset 1 at address 500, offset 13 is channel 512, the last of a universe, and offset 14
  // already lies beyond it.
  const lamp = testFixture('lamp', { personalityId: 'head', address: 500 });
  const type = testPersonality('head', 'dimmer', { metadata: { fixtureMacros: macros } });
  app.show.setState({
    show: { ...show, fixtures: [lamp], personalities: [type] },
    fixtureLibrary: [type],
  });
});

/**
 * Undefined when no macro holds the lamp, which the tests use as the sign that it was let go.
 */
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
    // Steps last seconds and the clock counts milliseconds: 2000 ends the first step, and 500 more
    // the second.
    app.clock.advance(2000);
    expect(bytes()).toEqual([[1, 9]]);
    app.clock.advance(500);
    expect(overlay()).toBeUndefined();

    // The second run replaces the first. Reset would have been over after 2500 ms, yet the bytes
    // of Lamp off, which lasts 5000, are untouched at that time.
    runFixtureMacro(app, 'lamp', 'Reset');
    runFixtureMacro(app, 'lamp', 'Lamp off');
    app.clock.advance(2500);
    expect(bytes()).toEqual([[4, 255]]);
    cancelFixtureMacro(app, 'lamp');
    // Long enough for the cancelled step to have fired, had it still been waiting.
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
    // A macro is already running, so a refused one must fail before it cancels what is there.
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
    // The show is edited during the run, so the undo restores a state from the time when the macro
    // was playing.
    runFixtureMacro(app, 'lamp', 'Reset');
    editShow(app, (show) => {
      show.name = 'Other';
    });
    app.clock.advance(2500);
    undoShow(app);
    expect(app.show.getState().show.name).not.toBe('Other');
    expect(overlay()).toBeUndefined();

    // The fixture disappears in the middle of the first step. When that step ends, the overlay
    // must go as well, or undo would bring the lamp back with it.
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

  it.each([
    ['closes', 'window-1', ['window-1', 'window-3'], false],
    ['loads anew', 'window-2', ['window-1', 'window-2', 'window-3'], false],
    ['is still there', 'window-1', ['window-1', 'window-2', 'window-3'], true],
  ])('end when the window that plays them %s', (_, windowId, open, goesOn) => {
    // Gives an app its place among the open windows, with the shared state marked as ready.
    const lookFrom = (looking: TestApp, id: string, ids: string[]) => {
      const windows = ids.map((each) => ({ windowId: each, isPrimary: false, displayId: 0, displayLabel: '' }));
      const context = { ...loneWindow(id), isPrimary: id === 'window-1', windowCount: ids.length, windows };
      looking.window.setState({ context, sharedStateReady: true, recoveryCheckDone: true });
    };
    // The macro is played by window-2, and its id is written into the overlay.
    lookFrom(app, 'window-2', ['window-1', 'window-2', 'window-3']);
    runFixtureMacro(app, 'lamp', 'Lamp off');
    const programmer = app.programmer.getState().live;
    const other = createTestApp();
    // The second app shares the overlay but has no step waiting. That is also the state of
    // window-2 after it has loaded anew, so its own id in the list must not save the macro.
    other.programmer.setState({ programmer, live: programmer });
    lookFrom(other, windowId, open);
    // The function that comes back ends the following, and runs when the test is over.
    onTestFinished(endAbandonedFixtureMacros(other));
    expect(Object.keys(other.programmer.getState().live.fixtureMacroDmx ?? {})).toEqual(goesOn ? ['lamp'] : []);
  });
});
