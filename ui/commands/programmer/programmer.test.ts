/*
 * Runs the programmer's commands on a desk from createDesk and reads back what they leave behind:
 * programmed values, words on the status line and undo stacks. A callback to createDesk shapes the
 * show first, select and setProgrammerValue bring the desk to the state in question, and the
 * command follows. programmed names values as 'fixture attribute', so an absent name means that
 * nothing was stored, which is not the same as 0. Tests about a hand that pauses move app.clock on
 * themselves.
 */
import { describe, expect, it } from 'vitest';
import { makeList, makeStep } from '../../../domain/cues/test-lists';
import { testAttribute, testFixture, testPersonality } from '../../../domain/patch/test-records';
import { effect } from '../../../domain/testing/records';
import { undoShow } from '../../app/history';
import { OutputLoop } from '../../app/output/output-loop';
import { undoProgrammer } from '../../app/programmer-changes';
import { editShow, settle } from '../../app/testing';
import {
  chooseAttribute,
  holdColour,
  holdFixtures,
  letGoOfFixtures,
  moveAttribute,
  pickColour,
  resetAttribute,
  setAttribute,
  whenTyped,
} from './attributes';
import { clearProgrammer, pressClear } from './clear';
import { keepHighlightSelected, stepHighlight, toggleHighlight } from './highlight';
import { includePalette } from './include';
import { locateFixtures } from './locate';
import { toggleCell } from './selection';
import { createDesk, programmed, saidBy, select, setProgrammerValue, showOf, testPalette, wash } from './test-desk';
import { clearProgrammerAttribute, setProgrammerValues, whileDragging } from './values';

describe('values set by hand', () => {
  it('can be taken back one by one, a drag in one go', () => {
    const app = createDesk();
    for (let value = 1; value <= 21; value += 1) setProgrammerValue(app, '1', 'dimmer', value);
    // The drag to 80 joins the entry of the value before it, 21, and NaN is no value, so neither
    // adds a step. Of the 21 entries the stack keeps 20. One undo takes back 80 and 21 together
    // and lands on 20.
    setProgrammerValue(app, '1', 'dimmer', 80, 'manual', whileDragging);
    setProgrammerValue(app, '1', 'dimmer', Number.NaN);
    expect(app.programmer.getState().live.undoStack).toHaveLength(20);
    undoProgrammer(app);
    expect(programmed(app)).toEqual({ '1 dimmer': 20 });
  });

  it.each(['dimmer', 'pan'])('move together, and who meets an end comes back with the hand: %s', (key) => {
    const app = createDesk();
    select(app, '1', '2');
    setProgrammerValue(app, '1', key, 10);
    setProgrammerValue(app, '2', key, 80);
    const move = (value: number) => {
      moveAttribute(app, key, value);
      return [programmed(app)[`1 ${key}`], programmed(app)[`2 ${key}`]];
    };
    // Moving fixture 1 from 10 to 60 adds 50, and fixture 2 stops at 100 instead of 130. Back at
    // 20, the change still counts from the start of the movement: 10 more than 80 is 90. Counted
    // from the clamped 100, fixture 2 would fall to 60.
    expect([move(60), move(20)]).toEqual([
      [60, 100],
      [20, 90],
    ]);
    app.clock.advance(1000);
    expect(move(60)).toEqual([60, 100]);
    // Another hand begins from what it sees.
    app.clock.advance(1000);
    // This is 40 less than 60 and 100. If the start of the first movement still counted, fixture 2
    // would be at 90.
    expect(move(20)).toEqual([20, 60]);
  });

  it('go on from their own colours when a hand takes hold of the mark', () => {
    const app = createDesk();
    select(app, '1', '2');
    for (const [id, key, value] of [
      ['1', 'red', 60],
      ['1', 'blue', 100],
      ['2', 'red', 90],
      ['2', 'green', 50],
    ] as const) {
      setProgrammerValue(app, id, key, value);
    }
    const moveOn = holdColour(app);
    moveOn({ red: 20, green: 0, blue: -5 });
    // Each call is measured from the moment of holding, not from the call before: red of fixture 1
    // ends at 60 + 5 = 65, not 85, and blue at 100 - 10 = 90. Fixture 2 has no blue to lose and
    // gets 0.
    moveOn({ red: 5, green: 0, blue: -10 }, whileDragging);
    expect(programmed(app)).toEqual({
      ...{ '1 red': 65, '1 green': 0, '1 blue': 90 },
      ...{ '2 red': 95, '2 green': 50, '2 blue': 0 },
    });
  });

  it('are a whole colour, also of lamps that rest lit, whether somebody presses or takes hold of the mark', () => {
    const resting = (key: string, channel: number) => ({ ...testAttribute(key, channel), homeValue: 100 });
    const lit = testPersonality('wash', '', { attributes: ['red', 'green', 'blue', 'white', 'lime'].map(resting) });
    const app = createDesk((show) => {
      show.personalities.push(lit);
      for (const id of ['wash', 'white']) show.fixtures.push(testFixture(id, { personalityId: 'wash' }));
    });
    select(app, 'wash');
    const blue = { 'wash red': 20, 'wash green': 40, 'wash blue': 100, 'wash white': 0, 'wash lime': 0 };
    // Nothing is programmed yet, so the move starts from the home values of 100: red 100 - 80 =
    // 20, green 100 - 60 = 40. White and lime are written as 0, or their resting 100 would wash
    // out the blue.
    holdColour(app)({ red: -80, green: -60, blue: 0 });
    expect(programmed(app)).toEqual(blue);
    clearProgrammer(app);
    pickColour(app, { red: 20, green: 40, blue: 100 });
    expect(programmed(app)).toEqual(blue);

    // A lamp that shines by its white alone doesn't get dark when the others move on a little.
    select(app, 'wash', 'white');
    // White and lime get no value and rest at 100. A whole colour would put both at 0 and leave
    // this lamp with a red of 5, so the move passes it by, while the other lamp goes from 20 to
    // 25.
    for (const key of ['red', 'green', 'blue']) setProgrammerValue(app, 'white', key, 0);
    holdColour(app)({ red: 5, green: 0, blue: 0 });
    const untouched = { 'white red': 0, 'white green': 0, 'white blue': 0 };
    expect(programmed(app)).toEqual({ ...blue, 'wash red': 25, ...untouched });
  });

  it('show the light that a hand raises, where a ready-made colour stood in its place', () => {
    const app = createDesk((show) => {
      show.personalities.push(wash);
      show.fixtures.push(testFixture('wash', { personalityId: 'wash' }));
    });
    select(app, 'wash');
    setAttribute(app, 'green', 50);
    setAttribute(app, 'wheel', 30);
    setAttribute(app, 'green', 0);
    expect(programmed(app)).toEqual({ 'wash green': 0, 'wash wheel': 30 });
    // Taking green down to 0 left the wheel at 30 and gave white no value. Blue going up to 70
    // puts both at 0, or they would stand in the way of the new colour.
    moveAttribute(app, 'blue', 70, whenTyped);
    expect(programmed(app)).toEqual({ 'wash green': 0, 'wash blue': 70, 'wash wheel': 0, 'wash white': 0 });
  });

  it('follow the name of a key, and go home, on each lamp in its own way', () => {
    const app = createDesk((show) => {
      // Level 0 stands for 50 and level 100 for 5, so this scale runs downwards. The same choice
      // of 100 is stored as 0 here and as 100 on fixture 1; going home uses this lamp's own
      // default of 30.
      const gdtf = { attributeName: 'Zoom', physicalFrom: 50, physicalTo: 5 };
      const zoom = testAttribute('zoom:beam', 1, { gdtf, defaultValue: 30 });
      show.personalities.push(testPersonality('turned', '', { attributes: [zoom] }));
      show.fixtures.push(testFixture('turned', { personalityId: 'turned' }));
    });
    select(app, '1', 'turned');
    chooseAttribute(app, 'zoom', 100);
    expect(programmed(app)).toEqual({ '1 zoom': 100, 'turned zoom': 0 });
    resetAttribute(app, 'zoom');
    expect(programmed(app)).toEqual({ '1 zoom': 0, 'turned zoom': 30 });
  });

  it('go to all when they are typed, and one of them would hold the others or it is typed twice', () => {
    const app = createDesk();
    select(app, '1', '2');
    setProgrammerValue(app, '1', 'dimmer', 100);
    // Moving by the same amount would take 40 from fixture 1, but fixture 2 has nothing set and
    // can't go lower. A typed 60 therefore goes to both as it is.
    moveAttribute(app, 'dimmer', 60, whenTyped);
    expect(programmed(app)).toEqual({ '1 dimmer': 60, '2 dimmer': 60 });

    setProgrammerValue(app, '2', 'dimmer', 50);
    // Now both have room: fixture 1 goes from 60 to 70 and fixture 2 takes the same 10, from 50 to
    // 60. Typing 70 once more gives the number itself to both.
    moveAttribute(app, 'dimmer', 70, whenTyped);
    expect(programmed(app)).toEqual({ '1 dimmer': 70, '2 dimmer': 60 });
    expect(saidBy(app)).toContain('Dimmer: all move by the same amount');
    moveAttribute(app, 'dimmer', 70, whenTyped);
    expect(programmed(app)).toEqual({ '1 dimmer': 70, '2 dimmer': 70 });
  });

  it('stay with the lamps with which a drag began', () => {
    const app = createDesk();
    select(app, '1', '2');
    // The held set of 1 and 2 outlasts the change of selection, for levels and colours alike,
    // until letGoOfFixtures hands over to fixture 3.
    holdFixtures(app);
    select(app, '3');
    moveAttribute(app, 'dimmer', 60);
    pickColour(app, { red: 100, green: 0, blue: 0 });
    expect(programmed(app)).toMatchObject({ '1 dimmer': 60, '2 dimmer': 60, '2 red': 100 });
    expect(programmed(app)).not.toHaveProperty('3 dimmer');
    letGoOfFixtures(app);
    moveAttribute(app, 'dimmer', 20);
    expect(programmed(app)).toMatchObject({ '1 dimmer': 60, '3 dimmer': 20 });
  });

  it('below what a cue gives to the lamps are explained once the hand rests', async () => {
    const app = createDesk((show) => {
      const { cue } = makeStep(1, {}, { values: { 2: { dimmer: { value: 60 } }, 4: { dimmer: { value: 40 } } } });
      show.cueLists = [makeList([{ cue }], { active: true })];
    });
    const loop = new OutputLoop(app);
    // The clock goes on by 1200 ms in three steps, with pending work settled before each, because
    // the words come only after a rest.
    const rest = async () => {
      for (let wait = 0; wait < 3; wait++) {
        await settle();
        app.clock.advance(400);
      }
      return saidBy(app);
    };
    select(app, '1', '2');
    setAttribute(app, 'dimmer', 80);
    expect(await rest()).toBe('Ready');
    // 20 is below the 60 of the cue, so fixture 2 doesn't follow; 80 was above it and needed no
    // words. Fixture 1 isn't in the cue and isn't named.
    setAttribute(app, 'dimmer', 20);
    expect(await rest()).toContain('2.Spot 2 stays at 60%: Cue List 1. The highest level wins');
    select(app, '2', '4');
    setAttribute(app, 'dimmer', 20);
    expect(await rest()).toContain('2.Spot 2 and 1 more stay brighter: Cue List 1. The');
    app.status.say('Ready');
    editShow(app, (show) => {
      show.effects = [effect('dimmer-chase', ['1', '3'])];
    });
    select(app, '1', '3');
    setAttribute(app, 'dimmer', 10);
    expect(await rest()).toBe('Ready');
    app.programmer.setState(({ live }) => ({ live: { ...live, blind: true } }));
    setAttribute(app, 'dimmer', 90);
    expect(await rest()).toBe('Blind is on: no lamp shows what you set');
    loop.stop();
  });

  it('are cleared for the selected fixtures and their cells alone', () => {
    const app = createDesk((show) => {
      // This id begins with '1' but is no cell of fixture 1. Cells have a dot, as in 'bar.a', so
      // clearing 1 must leave 12 alone.
      show.fixtures.push({ ...show.fixtures[0], id: '12' } as (typeof show.fixtures)[0]);
      show.effects = [
        { id: 'a', fixtureIds: ['1', 'bar.a'], enabled: true },
        { id: 'b', fixtureIds: ['1', '2'], enabled: true },
        { id: 'prepared', fixtureIds: ['1'], enabled: false },
      ] as never;
      show.pixelMapper.enabled = true;
    });
    select(app, '1', 'bar');
    setProgrammerValues(
      app,
      ['1', '12', 'bar.a', 'bar'].map((fixtureId) => ({ fixtureId, attribute: 'red', value: 5 })),
    );
    clearProgrammerAttribute(app, 'red', [{ id: 'bar' }]);
    expect(saidBy(app)).toBe('Cleared Red from 1 selected fixture(s)');
    expect(Object.keys(programmed(app))).toEqual(['1 red', '12 red']);
    clearProgrammer(app, 'selected');
    expect(programmed(app)).toEqual({ '12 red': 5 });
    // Effect a loses both its targets and goes altogether, b keeps fixture 2, and the one that
    // isn't enabled still names fixture 1.
    expect(showOf(app).effects.map(({ id, fixtureIds }) => [id, fixtureIds])).toEqual([
      ['b', ['2']],
      ['prepared', ['1']],
    ]);
    expect(showOf(app).pixelMapper.enabled).toBe(false);
  });
});

it('Clear takes the selection first, then the programmer', () => {
  const app = createDesk();
  const said = () => {
    pressClear(app);
    return saidBy(app);
  };
  select(app, '1');
  locateFixtures(app);
  expect(saidBy(app)).toBe('Located 1 fixture(s)');
  expect(said()).toBe('Fixture and group selection cleared; press Clear again to clear the programmer');
  expect(said()).toBe('Programmer values and effects cleared');
  expect(said()).toBe('Selection and programmer are already clear');
});

it('Locate says what it replaces beside the light, and Undo brings it back', () => {
  const app = createDesk();
  select(app, '1', '2');
  setProgrammerValue(app, '1', 'dimmer', 40);
  locateFixtures(app);
  expect(saidBy(app)).toBe('Located 2 fixture(s)');
  // Fixture 3 isn't selected, so its red is neither replaced nor mentioned. The pan of fixture 2
  // is, as position, whereas the dimmer of 40 was replaced without a word.
  setProgrammerValue(app, '3', 'red', 40);
  setProgrammerValue(app, '2', 'pan', 59);
  locateFixtures(app);
  expect(saidBy(app)).toBe('Located 2 fixture(s), replacing position. Undo brings that back');
  undoShow(app);
  expect(programmed(app)).toMatchObject({ '2 pan': 59, '3 red': 40 });
});

it('Highlight goes through the selection and stays on it', () => {
  const app = createDesk();
  keepHighlightSelected(app);
  const highlighted = () => app.programmer.getState().highlightedFixtureId;
  toggleHighlight(app);
  expect(saidBy(app)).toBe('Select fixtures before enabling highlight');
  select(app, '3', '1', '4');
  toggleHighlight(app);
  // Highlight begins at 3, the first in order of selection, so a step back wraps round to 4 and a
  // step forward returns to 3.
  stepHighlight(app, -1);
  expect([highlighted(), saidBy(app)]).toEqual(['4', 'Highlighting fixture 4']);
  stepHighlight(app, 1);
  expect(highlighted()).toBe('3');
  // The highlighted fixture 3 is no longer selected, so the first of the new selection takes over.
  select(app, '2', '1');
  expect([highlighted(), saidBy(app)]).toEqual(['2', 'Highlighting fixture 2']);
  select(app);
  expect([highlighted(), saidBy(app)]).toEqual([null, 'Highlight off']);
});

it('Include loads a palette as values of the programmer', () => {
  const app = createDesk((show) => {
    show.palettes = [testPalette('Red', { red: 70 }), testPalette('Nothing', {}, { values: {} })];
  });
  includePalette(app, 'Nothing');
  expect(saidBy(app)).toBe('Nothing has no stored values to include');
  includePalette(app, 'Red');
  expect(app.programmer.getState().live.values).toMatchObject({ 1: { red: { value: 70, source: 'include' } } });
  expect(app.programmer.getState().live.values['1']?.red).not.toHaveProperty('paletteId');
  expect(saidBy(app)).toBe('Included Red into programmer');
});

it('choosing something is no edit of the show', () => {
  const app = createDesk();
  editShow(app, (show) => show.groups);
  const entries = app.history.getState().undo.length;
  select(app, 'bar');
  toggleCell(app, 'bar', 'a');
  expect(app.history.getState().undo).toHaveLength(entries);
  // The selection is kept in the show store and does change it, but the change is marked as a
  // selection and adds no undo entry.
  expect(app.show.getState().lastChange).toBe('selection');
});
