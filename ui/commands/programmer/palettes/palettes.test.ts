/*
 * Presses palettes on a test desk and checks what the operator is told, what the programmer then
 * holds and where the lamps end up. Time moves only by the clock of the desk, so a fade can be
 * looked at in its middle. Most cases select fixtures, press, advance the clock and compare; the
 * later ones mix fades with the hand, Clear, undo and redo. A second press on a palette usually
 * releases it, which is why the order of presses and selections matters in nearly every case.
 */
import { describe, expect, it } from 'vitest';
import { makeList, makeStep } from '../../../../domain/cues/test-lists';
import { testPersonality } from '../../../../domain/patch/test-records';
import type { Show } from '../../../../domain/records/show';
import { createPlaybackHandle } from '../../../../domain/show-file/defaults';
import { redoShow, undoShow } from '../../../app/history';
import { latestOutput } from '../../../app/output/latest-output';
import { OutputLoop } from '../../../app/output/output-loop';
import { undoProgrammer } from '../../../app/programmer-changes';
import { watch } from '../../../app/store';
import { editShow, settle, type TestApp } from '../../../app/testing';
import { followRecalledPalette } from '../../watchers/tidy';
import { clearProgrammer } from '../clear';
import { valuesToRecord } from '../record/contents';
import { recordCueToCueList } from '../record/cue';
import { createDesk, programmed, saidBy, select, setProgrammerValue, showOf, testPalette } from '../test-desk';
import { pressPalette, toggleSpread } from './press';

const red = testPalette('Red', { red: 100 });
/**
 * Sets red to 0 as well, so that it competes with Red for that channel while blue is its own.
 */
const blue = testPalette('Blue', { blue: 100, red: 0 }, { number: 2 });
const wide = testPalette('Wide', { zoom: 80 }, { type: 'beam' });

const press = (app: TestApp, id: string) => {
  // Looked up at the time of the press, so a palette that a test has changed since is the one that
  // counts. An unknown id presses nothing.
  const palette = showOf(app).palettes.find((entry) => entry.id === id);
  if (palette) pressPalette(app, palette);
};

/**
 * The three palettes are in place before setUp runs: a test can add to them or put others in their
 * stead.
 */
const desk = (setUp: (show: Show) => void = () => {}) =>
  createDesk((show) => {
    show.palettes = [red, blue, wide];
    setUp(show);
  });

describe('a press on a palette', () => {
  it('recalls it for the selection and releases it the next time', () => {
    const app = desk();
    press(app, 'Red');
    expect(saidBy(app)).toBe('Select fixtures before recalling Red');
    select(app, '1', '2');
    press(app, 'Red');
    expect([programmed(app), saidBy(app)]).toEqual([{ '1 red': 100, '2 red': 100 }, 'Recalled Red']);
    press(app, 'Red');
    expect(saidBy(app)).toBe('Released Red; held current look');
    // A released colour stays in the programmer at 100 as a value set by hand. Undo gives it its
    // palette back.
    expect(app.programmer.getState().live.values['1']?.red).toMatchObject({ value: 100, source: 'manual' });
    undoProgrammer(app);
    expect(app.programmer.getState().live.values['1']?.red?.paletteId).toBe('Red');
  });

  it('says which lamps stay brighter than a level', () => {
    const app = desk((show) => {
      show.palettes = [testPalette('Dark', { dimmer: 0 }, { type: 'intensity' })];
      // The active cue list holds lamp 1 at 30, above the 0 of the palette. The recall still
      // counts, but lamp 1 is named with the cue list that keeps it lit; lamp 2 has nothing else
      // and goes unmentioned.
      const { cue } = makeStep(1, {}, { values: { 1: { dimmer: { value: 30 } } } });
      show.cueLists = [makeList([{ cue }], { active: true })];
    });
    select(app, '1', '2');
    press(app, 'Dark');
    expect(saidBy(app)).toBe('Recalled Dark. 1.Spot 1 stays at 30%: Cue List 1');
  });

  it('says how many follow where some lack the attribute', () => {
    const app = desk();
    select(app, '1', '2', 'bar');
    press(app, 'Wide');
    expect(saidBy(app)).toBe('Recalled Wide on 2 of 3 fixtures');
  });

  it('says which lamps turn like another one, having no place of their own in it', () => {
    const place = { pan: { value: 30 } };
    // Has places for lamps 2 and 3 only. The copy with the id 'own' differs in its scope: it lends
    // no place to others.
    const singer = testPalette('Singer', {}, { type: 'position', values: { 2: place, 3: place } });
    const app = desk((show) => {
      show.palettes = [singer, { ...singer, id: 'own', recallScope: 'fixture' }, wide];
    });
    // Lamp 1 takes the place of 2 even when it is selected with 3. The bar gets no place at all,
    // so lamps 1 and 4 make 2 of 3. With 'own' lamp 1 is left out, and Wide, which is no position,
    // says nothing of places.
    const cases: [string, string[], string][] = [
      ['Singer', ['2', '3'], 'Recalled Singer'],
      ['Singer', ['3', '1'], 'Recalled Singer. 1 lamp without a place of its own takes that of 2'],
      [
        'Singer',
        ['1', '4', 'bar'],
        'Recalled Singer on 2 of 3 fixtures. 2 lamps without a place of their own take that of 2',
      ],
      ['own', ['3', '1'], 'Recalled Singer on 1 of 2 fixtures'],
      ['Wide', ['3'], 'Recalled Wide'],
    ];
    for (const [palette, lamps, words] of cases) {
      // Without this a palette still held from the case before could be released by the press
      // instead of recalled.
      clearProgrammer(app);
      select(app, ...lamps);
      press(app, palette);
      expect(saidBy(app)).toBe(words);
    }
  });

  it('says so when it was made for other fixtures', () => {
    const app = desk((show) => {
      show.palettes = [{ ...red, recallScope: 'fixture' }];
    });
    select(app, '1', '2');
    press(app, 'Red');
    expect(saidBy(app)).toBe('Recalled Red on 1 of 2 fixtures');
    clearProgrammer(app);
    select(app, '2');
    press(app, 'Red');
    expect(saidBy(app)).toBe('Red has no values for the selected fixtures');
    // For any fixture, but of something that this one can't do.
    editShow(app, (show) => {
      show.palettes = [testPalette('Cyan', { cyan: 100 })];
    });
    press(app, 'Cyan');
    expect(saidBy(app)).toBe('Cyan has no values for the selected fixtures');
    expect(programmed(app)).toEqual({});
    // A recall that finds no values must not count as one, or the next press would take it for
    // something to release.
    expect(app.programmer.getState().recalledPaletteId).toBeNull();
  });

  it('gives it to other fixtures that were selected since', () => {
    const app = desk();
    // The second press meets fixture 2, which lacks the palette, and so recalls it there instead
    // of releasing it from 1.
    for (const id of ['1', '2']) {
      select(app, id);
      press(app, 'Wide');
    }
    expect(programmed(app)).toEqual({ '1 zoom': 80, '2 zoom': 80 });
    // Fixture 2 alone is selected by now, yet the release takes the palette from both.
    press(app, 'Wide');
    expect(programmed(app)).toEqual({});
    // Also when those that have it are still selected.
    press(app, 'Wide');
    // Fixture 2 has the palette and 1 lacks it: one that lacks it is enough to make the press a
    // recall.
    select(app, '1', '2');
    press(app, 'Wide');
    expect(programmed(app)).toEqual({ '1 zoom': 80, '2 zoom': 80 });
  });

  it.each([
    ['Undo', undoShow],
    ['the undo of the programmer', undoProgrammer],
    ['the hand', (app: TestApp) => setProgrammerValue(app, '1', 'zoom', 7)],
  ])('brings it back where %s has taken it away', (_, act) => {
    const app = desk();
    // The watcher has to run while the values are taken away, as the next press must recall and
    // the one after it release. With the hand the value is not gone but 7, and the recall puts 80
    // over it.
    const stop = followRecalledPalette(app);
    select(app, '1');
    press(app, 'Wide');
    act(app);
    press(app, 'Wide');
    expect(programmed(app)).toEqual({ '1 zoom': 80 });
    press(app, 'Wide');
    expect(programmed(app)).toEqual({});
    stop();
  });

  it('gives its colour again where a part of it was set otherwise since', () => {
    const app = desk((show) => {
      // A wheel beside red gives the palette two colour channels, so that one can be changed while
      // the other still matches.
      show.personalities.push(testPersonality('head', 'red wheel:colour'));
      for (const fixture of show.fixtures.slice(0, 2)) fixture.personalityId = 'head';
      show.palettes = [testPalette('Red', { red: 100, wheel: 0 })];
    });
    const stop = followRecalledPalette(app);
    select(app, '1', '2');
    press(app, 'Red');
    setProgrammerValue(app, '2', 'wheel', 45);
    // Wheel 45 on one lamp is enough for the palette to count as recalled no longer. The next
    // press therefore puts the wheel back to 0, and only the one after that releases.
    expect(app.programmer.getState().recalledPaletteId).toBeNull();
    press(app, 'Red');
    expect([saidBy(app), programmed(app)['2 wheel']]).toEqual(['Recalled Red', 0]);
    press(app, 'Red');
    expect(saidBy(app)).toBe('Released Red; held current look');
    stop();
  });

  it('fades in and out over time, one fixture after the other, and lets the hand win', () => {
    const app = desk();
    // The overlap lies within the fade time: of the 2 seconds lamp 1 moves in the first and lamp 2
    // in the second, one second for each.
    app.timing.setState({ fadeTime: 2, fixtureOffset: 1 });
    select(app, '1', '2');
    press(app, 'Wide');
    expect(saidBy(app)).toBe('Recalled Wide over 2.0s with 1.0s normal overlap');
    // Pictures come every 33.3 ms, so the 10 ms on top make sure that the one at 500 has been
    // drawn. Lamp 1 is then half way to 80, and lamp 2 has not begun.
    app.clock.advance(510);
    expect(programmed(app)).toEqual({ '1 zoom': 40 });
    // The moving values are in `live` alone; `programmer` gets them when the fade is over.
    expect(app.programmer.getState().programmer.values).toEqual({});
    setProgrammerValue(app, '1', 'zoom', 7);
    app.clock.advance(1000);
    // At 1.5 seconds lamp 2 is only half way, but what would be recorded is its end, 80. Lamp 1
    // keeps the 7 of the hand, which has taken it out of the fade.
    expect(valuesToRecord(app)).toMatchObject({ 1: { zoom: { value: 7 } }, 2: { zoom: { value: 80 } } });
    app.clock.advance(1000);
    expect(programmed(app)).toEqual({ '1 zoom': 7, '2 zoom': 80 });
    expect(app.programmer.getState()).toMatchObject({ fadeActive: false, programmer: app.programmer.getState().live });

    app.timing.setState({ fixtureOffset: 0 });
    select(app, '2');
    press(app, 'Wide');
    expect(saidBy(app)).toBe('Released Wide from the programmer over 2.0s');
    app.clock.advance(1020);
    // Lamp 2 goes from 80 towards 0 and is at 40 after one of two seconds. Its value leaves the
    // programmer only at the end, and the 7 set by hand is not part of the release.
    expect(programmed(app)).toEqual({ '1 zoom': 7, '2 zoom': 40 });
    app.clock.advance(1020);
    expect(programmed(app)).toEqual({ '1 zoom': 7 });
  });

  it('turns a wheel at once, and back when its release is over', () => {
    const app = desk((show) => {
      show.personalities.push(testPersonality('profile', 'gobo:gobo'));
      Object.assign(show.fixtures[0] ?? {}, { personalityId: 'profile' });
      show.palettes = [testPalette('Stars', { gobo: 80 }, { type: 'gobo' })];
    });
    app.timing.setState({ fadeTime: 2 });
    select(app, '1');
    // The first round recalls and the second releases. Half way through both show 80: a wheel that
    // waits keeps its start until the fraction is 1, as the values between would be other gobos.
    for (const last of [{ '1 gobo': 80 }, {}]) {
      press(app, 'Stars');
      app.clock.advance(1020);
      expect(programmed(app)).toEqual({ '1 gobo': 80 });
      app.clock.advance(1020);
      expect(programmed(app)).toEqual(last);
    }
  });

  it('moves together with all others, as a macro brings them lamp by lamp', () => {
    const app = desk();
    app.timing.setState({ fadeTime: 2 });
    for (const lamp of ['1', '2', '3', '4']) {
      select(app, lamp);
      press(app, 'Wide');
      app.clock.advance(10);
    }
    let changes = 0;
    const stop = watch(
      app.programmer,
      ({ live }) => live,
      () => changes++,
    );
    app.clock.advance(1000);
    stop();
    // Thirty pictures a second and one to spare. Four fades with a timer each would make about 120
    // changes.
    expect(changes).toBeLessThanOrEqual(31);
    app.clock.advance(1100);
    expect(programmed(app)).toEqual({ '1 zoom': 80, '2 zoom': 80, '3 zoom': 80, '4 zoom': 80 });
    expect(app.programmer.getState()).toMatchObject({ fadeActive: false, arriving: [] });
  });

  it('arrives while another one follows, gives way on its own channels, and goes on when that one is undone', () => {
    const app = desk((show) => {
      show.palettes.push(testPalette('Left', { pan: 80 }, { type: 'position' }));
    });
    app.timing.setState({ fadeTime: 2 });
    select(app, '1');
    press(app, 'Red');
    app.clock.advance(1010);
    press(app, 'Left');
    // Red is half way and Left has just begun, but both are recorded at their ends.
    expect(valuesToRecord(app)).toMatchObject({ 1: { red: { value: 100 }, pan: { value: 80 } } });
    // Red began 1.01 seconds earlier and is over now, while Left is half way to 80.
    app.clock.advance(1010);
    expect(programmed(app)).toMatchObject({ '1 red': 100, '1 pan': 40 });
    app.clock.advance(1000);
    expect(programmed(app)).toMatchObject({ '1 red': 100, '1 pan': 80 });

    press(app, 'Blue');
    app.clock.advance(1010);
    press(app, 'Red');
    app.clock.advance(3000);
    // Blue was moving red to 0 and blue to 100. Red takes over the channel they share, and blue
    // goes on to its end.
    expect(programmed(app)).toMatchObject({ '1 red': 100, '1 blue': 100 });

    press(app, 'Wide');
    app.clock.advance(1010);
    press(app, 'Left');
    // Takes back Left, and Wide must still reach 80 from where it was.
    undoShow(app);
    app.clock.advance(1010);
    expect(programmed(app)).toMatchObject({ '1 zoom': 80 });
    expect(app.programmer.getState()).toMatchObject({ fadeActive: false, arriving: [] });
  });

  it.each([
    ['another one', (app: TestApp) => press(app, 'Narrow'), undoShow],
    ['another one', (app: TestApp) => press(app, 'Narrow'), undoProgrammer],
    ['Clear', clearProgrammer, undoShow],
  ])('arrives when %s has stopped it and is taken back', (_, act, takeBack) => {
    const app = desk((show) => {
      show.palettes.push(testPalette('Narrow', { zoom: 10 }, { type: 'beam' }));
    });
    app.timing.setState({ fadeTime: 2, fixtureOffset: 1 });
    select(app, '1', '2');
    press(app, 'Wide');
    app.clock.advance(510);
    // At half a second lamp 1 is at 40 and lamp 2 still waits. What stops the fade has its entries
    // noted at their end, so taking that back gives 80 on both, not the picture of that moment.
    act(app);
    app.clock.advance(510);
    takeBack(app);
    app.clock.advance(3000);
    expect(programmed(app)).toEqual({ '1 zoom': 80, '2 zoom': 80 });
  });

  it('stays cleared where it had arrived while a later step is undone', () => {
    const app = desk();
    app.timing.setState({ fadeTime: 2, fixtureOffset: 1 });
    select(app, '1', '2');
    press(app, 'Wide');
    app.clock.advance(1010);
    select(app, '1');
    clearProgrammer(app, 'selected');
    app.clock.advance(510);
    editShow(app, (show) => Object.assign(show, { name: 'Later' }));
    undoShow(app);
    // Lamp 1 had arrived before it was cleared, and the fade writes again only what has ended
    // since the state that undo returns to. Lamp 2 is half way through its own second, at 40.
    expect(programmed(app)).toEqual({ '2 zoom': 40 });
  });

  it('is not recorded any more once it is undone, though another one still fades in', () => {
    const app = desk((show) => {
      show.palettes.push(testPalette('Dark', { red: 0 }));
    });
    select(app, '1');
    press(app, 'Red');
    app.timing.setState({ fadeTime: 4 });
    app.clock.advance(1000);
    press(app, 'Wide');
    app.clock.advance(1000);
    press(app, 'Dark');
    undoShow(app);
    // Dark was on its way to red 0 and is taken back, so red is recorded at 100 again. Wide still
    // moves and is recorded at its end.
    expect(valuesToRecord(app)).toMatchObject({ 1: { red: { value: 100 }, zoom: { value: 80 } } });
  });

  it('fades on while a later step is undone, and is whole when it is done again', () => {
    const app = desk();
    app.timing.setState({ fadeTime: 4 });
    select(app, '1');
    press(app, 'Wide');
    app.clock.advance(1010);
    editShow(app, (show) => Object.assign(show, { name: 'Later' }));
    app.clock.advance(1000);
    undoShow(app);
    // The state from before the edit was taken at about 20. Undo must not throw the lamp back to
    // that: two of four seconds have gone by, which makes 40, and the third brings 60.
    expect(programmed(app)).toEqual({ '1 zoom': 40 });
    app.clock.advance(1000);
    expect(programmed(app)).toEqual({ '1 zoom': 60 });
    undoShow(app);
    expect(programmed(app)).toEqual({});
    app.clock.advance(1000);
    expect(programmed(app)).toEqual({});
    redoShow(app);
    // Done again it stands at its end at once, and not at the 60 it had when it was undone.
    expect(programmed(app)).toEqual({ '1 zoom': 80 });
  });

  // Over 0 seconds nothing has moved the lamp, so it stays at 80. Over 1 second the fade has led
  // it to 0, and it must remain there although the programmer is empty.
  it.each([
    [0, 80],
    [1, 0],
  ])('leaves the lamps where its release over %d s has led them: at %d', async (fadeTime, zoom) => {
    const app = desk();
    const loop = new OutputLoop(app);
    select(app, '1');
    press(app, 'Wide');
    await settle();
    expect(latestOutput(app).value('1', 'zoom')).toBe(80);
    app.timing.setState({ fadeTime });
    press(app, 'Wide');
    app.clock.advance(2000);
    // The output is calculated asynchronously: it has to settle before the lamp can be read.
    await settle();
    expect(programmed(app)).toEqual({});
    expect(latestOutput(app).value('1', 'zoom')).toBe(zoom);
    loop.stop();
  });

  it('goes to what plays beneath when it is released', () => {
    const app = desk((show) => {
      const cue = {
        id: 'cue',
        number: 1,
        name: '',
        values: { 1: { zoom: { value: 30 } } },
        fixtureTimings: {},
        effects: [],
      };
      show.cues = [cue] as unknown as Show['cues'];
      show.playbacks = [
        { ...createPlaybackHandle('page-1', 1), assignedType: 'cue', assignedId: 'cue', level: 100, active: true },
      ];
    });
    select(app, '1');
    press(app, 'Wide');
    // Set after the recall, so that Wide is at 80 at once and only its release takes time.
    app.timing.setState({ fadeTime: 1 });
    press(app, 'Wide');
    app.clock.advance(510);
    // Half way from 80 to the 30 of the cue beneath. Towards 0 it would be 40.
    expect(programmed(app)).toEqual({ '1 zoom': 55 });
  });

  it.each([
    ['cleared', clearProgrammer],
    ['taken back', undoProgrammer],
    ['taken back with the show', undoShow],
  ])('ends when the programmer is %s', (_, act) => {
    const app = desk();
    app.timing.setState({ fadeTime: 2, fixtureOffset: 1 });
    select(app, '1', '2');
    press(app, 'Wide');
    // Lamp 2 still waits for its turn here. The long advance afterwards shows that neither lamp is
    // written again.
    app.clock.advance(500);
    act(app);
    app.clock.advance(3000);
    expect(programmed(app)).toEqual({});
  });

  it('colours the colour master on the selected handle instead', () => {
    const app = desk((show) => {
      show.masters = [{ id: 'm', number: 1, name: 'Colour Master 1', type: 'colour' }] as Show['masters'];
      show.playbacks = [{ ...createPlaybackHandle('page-1', 1), id: 'pb', assignedType: 'master', assignedId: 'm' }];
    });
    // The master gets the colour only while the page of its handle is the active one. No fixture
    // needs to be selected for that.
    app.playback.setState({ selectedPlaybackId: 'pb', activePageId: 'page-1' });
    press(app, 'Red');
    expect([showOf(app).masters[0]?.colourPaletteId, saidBy(app)]).toEqual(['Red', 'Applied Red to Colour Master 1']);
    press(app, 'Red');
    expect([showOf(app).masters[0]?.colourPaletteId, saidBy(app)]).toEqual([
      undefined,
      'Cleared Colour Master 1 colour',
    ]);
    // On another page nobody thinks of it any more: the colour is for the lamps.
    press(app, 'Red');
    select(app, '1');
    app.playback.setState({ activePageId: 'page-2' });
    press(app, 'Red');
    expect([saidBy(app), programmed(app)]).toMatchObject(['Recalled Red', { '1 red': 100 }]);
  });
});

it('spreads from one palette to another over at least two fixtures', () => {
  const app = desk();
  toggleSpread(app);
  select(app, '1');
  press(app, 'Red');
  expect(saidBy(app)).toBe('Select at least two fixtures before spreading palettes');
  // The press with one fixture was refused but left spreading switched on, so the same palette can
  // now be the start.
  select(app, '1', '2', '3');
  press(app, 'Red');
  expect(saidBy(app)).toBe('Spread start: Red. Select the end palette.');
  press(app, 'Blue');
  expect(saidBy(app)).toBe('Spread Red to Blue across 3 fixtures in normal direction. Spread is off again');
  // Red falls from 100 to 0 with 50 in the middle. The start palette has no blue to spread from,
  // so all three get the 100 of the end palette.
  expect(programmed(app)).toEqual({
    ...{ '1 red': 100, '2 red': 50, '3 red': 0 },
    ...{ '1 blue': 100, '2 blue': 100, '3 blue': 100 },
  });
  expect(app.programmer.getState()).toMatchObject({ spreadActive: false, recalledPaletteId: null });
});

it('starts and stops the effects of a palette, and records none that are leaving', () => {
  const effect = {
    id: 'e',
    definitionId: 'dimmer-chase',
    runMode: 'infinite',
    fixtureIds: ['1'],
    enabled: true,
    startedAt: 0,
  };
  const app = desk((show) => {
    const { layoutId, bpm, layers } = show.pixelMapper;
    const contents = { values: {}, effects: [effect] as never, pixelMapper: { layoutId, bpm, layers } };
    show.palettes = [testPalette('Chase', {}, { type: 'all', ...contents })];
  });
  select(app, '2', '3');
  press(app, 'Chase');
  // The effect runs on the selected fixtures and not on fixture 1, with which it was stored.
  expect(showOf(app).effects).toMatchObject([{ fixtureIds: ['2', '3'], paletteId: 'Chase', enabled: true }]);
  app.timing.setState({ fadeTime: 1 });
  press(app, 'Chase');
  // Three quarters of the release are over, so the effect is at 0.25. It is leaving, and the
  // programmer holds nothing else to record.
  app.clock.advance(750);
  recordCueToCueList(app);
  expect(saidBy(app)).toContain('No values match the channel record mode');
  press(app, 'Chase');
  // Another press lets it leave anew from the 0.25 it had come to, with a full second of its own:
  // it is still there after 1000 ms and gone 60 ms later.
  expect(showOf(app).effects).toMatchObject([{ fadeOutFromLevel: 0.25 }]);
  app.clock.advance(1000);
  expect(showOf(app).effects).toHaveLength(1);
  app.clock.advance(60);
  expect(showOf(app).effects).toEqual([]);
});
