/*
 * Exercises recording of groups, palettes and cues on a test desk, from what the hand holds to the
 * stored show and the message the user reads. Most tests set programmer values, record, answer a
 * conflict if one is raised, and then compare the show with the status text. Where a result
 * depends on what is seen on stage, an OutputLoop runs and settle() has to be awaited before
 * recording. Such a loop must be stopped again when the test ends. Time comes from the app's own
 * clock, which the tests advance by hand.
 */
import { describe, expect, it, onTestFinished } from 'vitest';
import { makeList } from '../../../../domain/cues/test-lists';
import { draftPalette } from '../../../../domain/palettes/editing';
import { testAttribute, testPersonality } from '../../../../domain/patch/test-records';
import type { Palette, PaletteType } from '../../../../domain/records/palettes';
import { cueValues, effect, step, cue as testCue, cueList as testList } from '../../../../domain/testing/records';
import { OutputLoop } from '../../../app/output/output-loop';
import { editShow, settle, type TestApp } from '../../../app/testing';
import { deleteMarkedItems } from '../../modes/delete/delete-marked';
import { markForDelete } from '../../modes/delete/marks';
import { toggleGlobalMode } from '../../modes/global-modes';
import { resolveRecordConflict } from '../../modes/record-conflict';
import { jumpCueList, onGoCueList } from '../../playback/cue-lists';
import { recordIntoCueListStep } from '../../playback/cue-steps';
import { setPlaybackRuntimeLevel } from '../../playback/levels';
import { toggleBlind } from '../blind';
import { locateFixtures } from '../locate';
import { savePalette } from '../palettes/edit-palette';
import { pressPalette } from '../palettes/press';
import { createDesk, programmed, saidBy, select, setProgrammerValue, showOf, testPalette, wash } from '../test-desk';
import { recordCueToCueList, recordCueToExecutor, recordCueToPlayback } from './cue';
import { chooseGroupTargets, recordGroup } from './group';
import { recordPalette } from './palette';
import { createDefaultPalettePresets } from './presets';

/**
 * Looks the playback up again on every call, so an assertion sees the show as it is after the
 * latest change and not an older state.
 */
const handle = (app: TestApp, id = 'pb-1-1') => showOf(app).playbacks.find((playback) => playback.id === id);

describe('recording a group', () => {
  it('takes the lowest free number, and asks before it changes a group', () => {
    // Numbers 1, 2 and 4 are taken, so the next group has to land on 3 and not on 5.
    const app = createDesk((show) => {
      show.groups = [1, 2, 4].map((number) => ({
        id: `g${number}`,
        number,
        name: `Group ${number}`,
        fixtureIds: ['1'],
      }));
    });
    recordGroup(app);
    expect(saidBy(app)).toBe('Select fixtures before recording a group');
    // Picked in the order 3, 2. The group keeps that order in its fixtureIds, while the generated
    // name reads 2-3.
    select(app, '3', '2');
    recordGroup(app);
    expect(showOf(app).groups.at(-1)).toMatchObject({ number: 3, name: '2-3 Spot', fixtureIds: ['3', '2'] });
    expect(app.modes.getState().recordedSlot).toBe('group:3');
    // The mark on the recorded slot is temporary: after 700 on the app's clock it has to be gone.
    app.clock.advance(700);
    expect(app.modes.getState().recordedSlot).toBeNull();

    // Record mode is switched on here so that the check for 'none' below proves that answering the
    // question ends it.
    toggleGlobalMode(app, 'record');
    recordGroup(app, { number: 1 });
    resolveRecordConflict(app, 'merge');
    // Merging adds behind what is there: 1 stays first, then 3 and 2 in the order in which they
    // were picked.
    expect(showOf(app).groups[0]).toMatchObject({ name: 'Group 1', fixtureIds: ['1', '3', '2'] });
    expect([saidBy(app), app.modes.getState().globalMode]).toEqual(['Merged into Group 1', 'none']);
    // A strategy given up front skips the question, so there is no conflict to resolve here. The
    // typed name stays although the content is replaced.
    recordGroup(app, { number: 1, strategy: 'replace' });
    expect(showOf(app).groups[0]).toMatchObject({ name: 'Group 1', fixtureIds: ['3', '2'] });
  });

  it('asks whether it holds fixtures or cells', () => {
    const app = createDesk();
    // The bar has cells, so the desk cannot know whether the bar or its cells are meant and stores
    // nothing until it is told.
    select(app, '1', 'bar');
    recordGroup(app);
    expect(showOf(app).groups).toEqual([]);
    chooseGroupTargets(app, 'sub-fixtures');
    // Only the bar is split into its cells; fixture 1 has none and goes in as itself.
    expect(showOf(app).groups[0]?.fixtureIds).toEqual(['1', 'bar.a', 'bar.b']);
  });

  it('says so when the group was deleted while it asked', () => {
    const app = createDesk((show) => {
      show.groups = [{ id: 'g', number: 1, name: 'Front', fixtureIds: [] }];
    });
    select(app, '1');
    recordGroup(app, { number: 1 });
    // The group is deleted between question and answer. The answer then has to find nothing to
    // change, must not bring the group back, and still names it in the message.
    markForDelete(app, 'group', ['g']);
    deleteMarkedItems(app, true);
    resolveRecordConflict(app, 'replace');
    expect([saidBy(app), showOf(app).groups]).toEqual(['Front was not found', []]);
  });
});

describe('recording a palette', () => {
  it('stores what is of its type, and names a colour', () => {
    const app = createDesk();
    // The hand is empty at first, so this attempt must be refused and take no number.
    recordPalette(app, 'colour');
    expect(saidBy(app)).toBe('No matching values for channel recording');
    setProgrammerValue(app, '1', 'red', 100);
    setProgrammerValue(app, '1', 'zoom', 30);
    recordPalette(app, 'colour', 5);
    expect(saidBy(app)).toBe('Recorded colour palette 5');
    expect(showOf(app).palettes).toMatchObject([
      { number: 5, name: 'Red', mode: 'programmed', values: { 1: { red: { value: 100 } } } },
    ]);
    // toMatchObject tolerates extra keys, so the exact list of keys is what proves that zoom
    // stayed out of a colour palette.
    expect(Object.keys(showOf(app).palettes[0]?.values['1'] ?? {})).toEqual(['red']);
  });

  it('says which lamps it lacks because only Locate holds them', () => {
    const app = createDesk();
    // Records and hands back the status text, which is either the result or, when the number is
    // taken, still the message from before the question.
    const said = (type: PaletteType, number?: number) => {
      recordPalette(app, type, number);
      return saidBy(app);
    };
    const without = (lamps: string) => `(without untouched Locate values: ${lamps})`;
    select(app, '1', '2');
    // Values that come from Locate alone do not count as set by hand, so both lamps are left out
    // and nothing remains to be recorded.
    locateFixtures(app);
    expect(said('position')).toBe(`No matching values for channel recording ${without('2 lamps')}`);
    // Lamp 1 now has a value of its own, which leaves one lamp that is held by Locate alone.
    setProgrammerValue(app, '1', 'pan', 59);
    select(app, '1');
    expect(said('position')).toBe(`Recorded position palette 1 ${without('1 lamp')}`);
    // Number 1 exists by now, so this only raises the question. The note about the lamp left out
    // has to survive until the answer.
    said('position', 1);
    resolveRecordConflict(app, 'merge');
    expect(saidBy(app)).toBe(`Merged into Position 1 ${without('1 lamp')}`);
    // With a pan of its own lamp 2 is no longer left out, and the note disappears.
    setProgrammerValue(app, '2', 'pan', 37);
    expect(said('position')).toBe('Recorded position palette 2');
    // Fixture mode takes Locate values too, so no lamp is reported as missing and a colour palette
    // can be recorded without any colour set by hand.
    app.modes.setState({ recordMode: 'fixture' });
    expect(said('colour')).toBe('Recorded colour palette 1 in Fixture mode');
  });

  it('says once of a list that lamps with a hue fade through the colours between', () => {
    const app = createDesk((show) => {
      show.personalities.push(testPersonality('fresnel', 'dimmer hue:colour saturation:colour'));
      // Gives the first lamp hue and saturation in place of its usual controls, since the note
      // concerns lamps that fade along the hue.
      Object.assign(show.fixtures[0] ?? {}, { personalityId: 'fresnel' });
      show.cueLists = [testList('list', [])];
    });
    const said = (hue: number) => {
      for (const [key, value] of Object.entries({ dimmer: 100, saturation: 100, hue })) {
        setProgrammerValue(app, '1', key, value);
      }
      recordCueToCueList(app, 'list');
      return saidBy(app).includes('colours between on lamps with Hue');
    };
    // From 0 to 5 the hue hardly moves, so nothing is said. From 5 to 80 it passes through other
    // colours and the note appears. The way back to 0 is just as long, but the list has had its
    // note already.
    expect([0, 5, 80, 0].map(said)).toEqual([false, false, true, false]);
  });

  it('says what a position lacks that only the desk has shown', () => {
    const app = createDesk((show) => {
      show.personalities.push(testPersonality('head', 'pan:position tilt:position'));
      Object.assign(show.fixtures[0] ?? {}, { personalityId: 'head' });
    });
    const said = (attribute: string) => {
      setProgrammerValue(app, '1', attribute, 35);
      recordPalette(app, 'position');
      return saidBy(app);
    };
    // Only tilt is in the hand, while the lamp can also pan, so Pan is named as the part the
    // palette leaves alone.
    expect(said('tilt')).toContain('It leaves Pan as it is: record in Fixture mode for both');
    // The tilt of the first round is still in the hand, so both halves are recorded now and the
    // exact message leaves no room for a note.
    expect(said('pan')).toBe('Recorded position palette 2');
  });

  it('says that it holds a colour for each lamp, some of which may no longer be selected', () => {
    const app = createDesk();
    setProgrammerValue(app, '1', 'blue', 100);
    setProgrammerValue(app, '2', 'red', 100);
    // Lamp 1 keeps its blue in the hand although only lamp 2 is selected, so the palette holds a
    // colour for a lamp outside the selection.
    select(app, '2');
    recordPalette(app, 'colour');
    expect(saidBy(app)).toMatch(/It holds a colour for each lamp, also for others in hand/);
    select(app, '1', '2');
    recordPalette(app, 'colour');
    // The end anchor matters: with both lamps selected the sentence must stop here, without the
    // part about others in hand.
    expect(saidBy(app)).toMatch(/It holds a colour for each lamp$/);
  });

  it.each([
    [
      'recorded over',
      (app: TestApp) => {
        setProgrammerValue(app, '1', 'red', 40);
        recordPalette(app, 'colour', 1);
        resolveRecordConflict(app, 'replace');
      },
    ],
    [
      'edited',
      (app: TestApp) => {
        const palette = showOf(app).palettes[0] as Palette;
        const draft = draftPalette(palette);
        // Every row of the draft is set to 40, the same value that the other case records, so that
        // both share one expectation.
        savePalette(app, palette, { ...draft, rows: draft.rows.map((row) => ({ ...row, value: 40 })) });
      },
    ],
  ])('leaves cues as they look when it is %s and then deleted', (_, change) => {
    const app = createDesk();
    setProgrammerValue(app, '1', 'red', 100);
    recordPalette(app, 'colour');
    const [palette] = showOf(app).palettes;
    // Puts the link to the palette straight into the programmer, so that the cue recorded next
    // refers to the palette and does not just hold the number 100.
    app.programmer.setState(({ live }) => ({
      live: {
        ...live,
        values: { 1: { red: { value: 100, source: 'palette', updatedAt: 0, paletteId: palette?.id } } },
      },
    }));
    recordCueToCueList(app);
    // The change has to reach the cue now. Once the palette is deleted there is nothing left to
    // read the new value from.
    change(app);
    markForDelete(app, 'palette', [palette?.id ?? '']);
    deleteMarkedItems(app, true);
    const { cues, cueLists, palettes } = showOf(app);
    expect(palettes).toEqual([]);
    // The cue exists both in the show's cues and in the step of the list. Each copy must read 40;
    // a 100 in either would mean that its reference was not updated.
    expect([cues[0], cueLists[0]?.steps[0]?.cue].map((cue) => cue?.values['1']?.red?.value)).toEqual([40, 40]);
  });

  it('makes those that the fixtures bring along', () => {
    const app = createDesk();
    createDefaultPalettePresets(app, 'gobo');
    // Nothing is selected yet, so the message speaks of the patched fixtures.
    expect(saidBy(app)).toBe('No gobo controls found for patched fixture(s)');
    select(app, '2');
    createDefaultPalettePresets(app, 'beam');
    expect(saidBy(app)).toBe('Default beam palettes: 3 created for selected fixture(s)');
    // The second run finds the same three palettes by type and name, and so updates them and adds
    // none.
    createDefaultPalettePresets(app, 'beam');
    expect(saidBy(app)).toBe('Default beam palettes: 3 updated for selected fixture(s)');
    // Each palette may hold values for lamp 2 alone, as the selection narrows what the presets are
    // made for.
    expect(showOf(app).palettes.every(({ values }) => Object.keys(values).join() === '2')).toBe(true);
  });
});

describe('recording a cue', () => {
  it('onto a handle leaves it at 0, and stops the cue list that it held', async () => {
    const app = createDesk((show) => {
      // The list already holds two cues, which is why the cue recorded below becomes Cue 3.
      show.cueLists = [makeList([{}, {}], { id: 'list', active: true })];
      Object.assign(show.playbacks[0] ?? {}, {
        assignedType: 'cue-list',
        assignedId: 'list',
        pixelMapperPaletteId: 'look',
        active: true,
      });
    });
    // With an empty hand the handle must keep its list, so the refusal comes before anything is
    // taken off.
    recordCueToPlayback(app, 'pb-1-1');
    expect(saidBy(app)).toContain('No values match the channel record mode');
    // The fader stands at 80, so the check for 0 below shows that recording pulls it down and does
    // not merely find it there.
    setPlaybackRuntimeLevel(app, 'pb-1-1', 'fader', 80);
    setProgrammerValue(app, '1', 'dimmer', 50);
    recordCueToPlayback(app, 'pb-1-1');
    // Recording over a running list waits for this answer, and the show changes only after
    // settle().
    app.dialogs.getState().question?.answer(true);
    await settle();
    expect(saidBy(app)).toBe('Recorded Cue 3 to playback');
    expect(handle(app)).toMatchObject({ assignedType: 'cue', label: 'Cue 3', level: 0, active: false });
    expect(handle(app)?.pixelMapperPaletteId).toBeUndefined();
    // The level is kept in the show and in the playback state. Both have to be 0, or the new cue
    // would light up at once.
    expect(app.playback.getState().levels['pb-1-1']?.fader).toBe(0);
    expect(showOf(app).cueLists[0]?.active).toBe(false);

    // The handle holds a cue this time and no list, so the choice is between merge and replace.
    // Merging keeps lamp 1 next to lamp 2.
    setProgrammerValue(app, '2', 'dimmer', 60);
    recordCueToPlayback(app, 'pb-1-1');
    resolveRecordConflict(app, 'merge');
    expect(saidBy(app)).toBe('Merged into Cue 3');
    expect(Object.keys(showOf(app).cues[0]?.values ?? {})).toEqual(['1', '2']);
  });

  it('asks before it takes a running list, and its light, off the stage', async () => {
    // Shared by two handles below, so that the same running list can be put on either of them.
    const hold = { assignedType: 'cue-list', assignedId: 'list', label: 'Main', active: true } as const;
    const app = createDesk((show) => {
      show.cueLists = [makeList([{}, {}], { id: 'list', active: true })];
      Object.assign(show.playbacks[0] ?? {}, hold, { level: 80 });
    });
    setProgrammerValue(app, '1', 'dimmer', 50);
    const record = async (answer?: boolean) => {
      toggleGlobalMode(app, 'record');
      recordCueToPlayback(app, 'pb-1-1');
      // The question is read before it is answered, so that its title can still be reported
      // afterwards. When no answer is passed, the title is expected to be undefined.
      const { question } = app.dialogs.getState();
      if (answer !== undefined) question?.answer(answer);
      await settle();
      return [question?.title, handle(app)?.assignedType, showOf(app).cueLists[0]?.active, saidBy(app)];
    };
    // Declining leaves the handle, the list and its light as they were.
    expect(await record(false)).toEqual(['Record over Main?', 'cue-list', true, 'Record cancelled']);
    // Another fader brings the same light, or this one brings none.
    editShow(app, ({ playbacks }) => Object.assign(playbacks[1] ?? {}, hold, { level: 100 }));
    // The second handle brings the list at 100, so nothing goes dark, no question is needed and
    // the list runs on.
    expect(await record()).toEqual([undefined, 'cue', true, 'Recorded Cue 3 to playback']);
    editShow(app, ({ playbacks }) => Object.assign(playbacks[0] ?? {}, hold, { level: 0 }));
    expect(await record()).toEqual([undefined, 'cue', true, 'Recorded Cue 4 to playback']);
    editShow(app, ({ playbacks }) => Object.assign(playbacks[0] ?? {}, hold));
    // Now this fader gives light at 10 and the other one none, so recording would darken the stage
    // and the question returns. The list itself stays active, since the second handle still holds
    // it.
    setPlaybackRuntimeLevel(app, 'pb-1-1', 'fader', 10);
    setPlaybackRuntimeLevel(app, 'pb-1-2', 'fader', 0);
    expect(await record(true)).toEqual(['Record over Main?', 'cue', true, 'Recorded Cue 5 to playback']);
  });

  it('says what will not play as it looks now', async () => {
    const app = createDesk();
    const loop = new OutputLoop(app);
    // Passes 'locate' as the source of the values, which marks them as not set by hand.
    const locate = () => {
      for (const id of ['1', '2']) setProgrammerValue(app, id, 'dimmer', 100, 'locate');
    };
    locate();
    recordCueToPlayback(app, 'pb-1-1');
    const dark = (lamps: string) => `(without untouched Locate values: ${lamps} dark)`;
    expect(saidBy(app)).toBe(
      `No values match the channel record mode ${dark('2 lamps stay')}: set a level or a colour first`,
    );
    // One lamp gets a level of its own and the other keeps its Locate value, so the count in the
    // note drops from two to one.
    setProgrammerValue(app, '1', 'dimmer', 40);
    recordCueToPlayback(app, 'pb-1-1');
    expect(saidBy(app)).toBe(`Recorded Cue 1 to playback ${dark('1 lamp stays')}`);
    setProgrammerValue(app, '2', 'dimmer', 40);
    recordCueToCueList(app);
    // The lamps are lit from the cue before.
    locate();
    // Only the zoom is set by hand here. The levels come from Locate and are left out, yet nothing
    // is called dark because the cue before in the same list lights both lamps.
    setProgrammerValue(app, '1', 'zoom', 40);
    await settle();
    recordCueToCueList(app, showOf(app).cueLists[0]?.id);
    expect(saidBy(app)).toBe('Recorded Cue 2 into Cue List 1');

    // A recorded level of 40 lies under the chase, so only what the effect brings above 40 can be
    // seen.
    setProgrammerValue(app, '1', 'dimmer', 40);
    editShow(app, (show) => {
      show.effects = [effect('dimmer-chase', ['1'])];
    });
    recordCueToPlayback(app, 'pb-1-2');
    // Builds the expected wording; the remedy differs according to whether the cue also throws
    // colours.
    const covered = (level: string, remedy = 'Replace (LTP) shows') => `shows only above ${level}; ${remedy} all of it`;
    const black = 'Its dimmer effect has no colour of its own';
    expect(saidBy(app)).toContain(`${black} and ${covered('the recorded level')}`);
    // This handle already replaces, so the part about the hidden effect falls away and only the
    // missing colour is left to say.
    editShow(app, ({ playbacks }) => Object.assign(playbacks[2] ?? {}, { colourMode: 'replace' }));
    recordCueToPlayback(app, 'pb-1-3');
    expect(saidBy(app)).toMatch(new RegExp(`${black}$`));
    // At 0 the cue's own level hides nothing any more, but the levels of other cues still can. Red
    // gives the effect a colour, so the part about a missing one goes too.
    setProgrammerValue(app, '1', 'dimmer', 0);
    setProgrammerValue(app, '1', 'red', 100);
    recordCueToPlayback(app, 'pb-1-4');
    // It throws colours as well.
    const both = 'Replace (LTP) and Fade To Fader show';
    expect(saidBy(app)).toContain(`Its dimmer effect ${covered('the level of other cues', both)}`);
    // The colour is still in the cue at 0, so it counts as set and can mix with that of other
    // cues.
    setProgrammerValue(app, '1', 'red', 0);
    recordCueToPlayback(app, 'pb-1-5');
    expect(saidBy(app)).toContain('above the level of other cues, and its colour mixes; Replace');
    // Without effects only the remark about mixing colours is left.
    editShow(app, (show) => {
      show.effects = [];
    });
    recordCueToPlayback(app, 'pb-1-6');
    expect(saidBy(app)).toContain(`. Its colour mixes with that of other cues; ${both} it alone`);
    loop.stop();
  });

  it('says once of a list that its dimmer effects are hidden below a recorded level, and how to see them whole', () => {
    const app = createDesk((show) => {
      show.effects = [effect('pulse', ['1'])];
    });
    const record = (dimmer: number, cueListId?: string) => {
      setProgrammerValue(app, '1', 'dimmer', dimmer);
      setProgrammerValue(app, '1', 'red', 100);
      recordCueToCueList(app, cueListId);
      // Cuts the sentence about the effect out of the message up to its full stop, and gives
      // undefined when it is absent.
      return /Its dimmer effect[^.]*/.exec(saidBy(app))?.[0];
    };
    const hidden = 'Its dimmer effect shows only above the recorded level; ';
    // A recorded level of 0 hides nothing of the effect, so there is nothing to say.
    expect(record(0)).toBeUndefined();
    // No list id is passed, so this goes into a new list. That list is on no handle, and the
    // advice is therefore about the recorded level.
    expect(record(80)).toBe(`${hidden}record the dimmer at 0 to see all of it`);
    const list = showOf(app).cueLists[1]?.id;
    // The same list has had the remark once already.
    expect(record(80, list)).toBeUndefined();
    // On a handle the list can be set to replace, so the remedy changes and the remark is worth
    // saying again.
    editShow(app, ({ playbacks }) => Object.assign(playbacks[0] ?? {}, { assignedType: 'cue-list', assignedId: list }));
    expect(record(80, list)).toBe(`${hidden}Replace (LTP) shows all of it`);
  });

  it('says that the Fade Time of palettes is not the fade of a cue', () => {
    const app = createDesk();
    setProgrammerValue(app, '1', 'dimmer', 50);
    // A Fade Time is set, but it applies to palettes. The cue gets no fade from it, and the
    // message has to say so.
    app.timing.setState({ fadeTime: 3 });
    recordCueToCueList(app);
    expect(saidBy(app)).toBe('Recorded Cue 1 into Cue List 1. It has no fade yet: Fade Time is for palettes');
  });

  it('says with an empty hand how the look on stage is copied, and does so', async () => {
    const app = createDesk();
    const loop = new OutputLoop(app);
    const record = async () => {
      await settle();
      recordCueToCueList(app);
      return saidBy(app);
    };
    const refusal = 'No values match the channel record mode: set a level';
    // Nothing lights the stage yet, so Stage mode would have nothing to copy and is not suggested.
    expect(await record()).toBe(`${refusal} or a colour first`);
    setProgrammerValue(app, '1', 'dimmer', 70);
    await record();
    // Empties the hand, so that the light on stage comes from the cue list alone.
    app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
    onGoCueList(app, showOf(app).cueLists[0]?.id ?? '');
    await settle();
    // Lets time pass after GO, so that the look stands on stage before the next attempt.
    app.clock.advance(600);
    expect(await record()).toBe(`${refusal}, or record in Stage mode to copy the look`);
    app.modes.setState({ recordMode: 'stage' });
    expect(await record()).toMatch(/^Recorded/);
    // The hand is empty, so the 70 can only have come from the stage.
    expect(showOf(app).cueLists.at(-1)?.steps[0]?.cue.values['1']?.dimmer?.value).toBe(70);
    loop.stop();
  });

  it('leaves out a colour that nobody has set, and GO says which one shines instead', async () => {
    const app = createDesk();
    const loop = new OutputLoop(app);
    // Replaces the whole hand instead of adding to it, then waits for the output to follow.
    const hold = async (values: Record<string, number>) => {
      app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
      for (const [key, value] of Object.entries(values)) setProgrammerValue(app, '1', key, value);
      await settle();
    };
    const go = async () => {
      onGoCueList(app, showOf(app).cueLists[0]?.id ?? '');
      await settle();
      app.clock.advance(600);
      return saidBy(app);
    };
    await hold({ dimmer: 100 });
    recordCueToCueList(app);
    // Both cues hold a level and no colour; the second is the one that GO reports on below.
    recordCueToCueList(app, showOf(app).cueLists[0]?.id);
    await hold({});
    // No colour has been set on the lamp so far, so none can stay behind and GO says nothing more.
    expect(await go()).toBe('Cue list Go');
    // Blue is set and let go again. The lamp keeps it as its last colour, and cue 2, which has
    // none, will shine in it.
    await hold({ blue: 100 });
    await hold({});
    expect(await go()).toBe('Cue list Go. No colour in cue 2 for 1.Spot 1: the last one stays until you set another');
    loop.stop();
  });

  it('says once of a list what its lamps show now and will not show again', async () => {
    const app = createDesk();
    const loop = new OutputLoop(app);
    const hold = async (values: Record<string, number>) => {
      app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
      for (const [key, value] of Object.entries(values)) setProgrammerValue(app, '1', key, value);
      await settle();
    };
    const record = (cueListId?: string) => {
      recordCueToCueList(app, cueListId);
      // Cuts off everything up to the number of the list, so that just the notes are compared and
      // an empty string means that there were none.
      return saidBy(app).replace(/^.* into Cue List \d/, '');
    };
    const missing = '. 1 lamp has no colour in it: record in Fixture mode';
    await hold({ dimmer: 100 });
    // The lamp has not shown a colour yet, so the cue misses nothing that could be seen.
    expect(record()).toBe('');
    await hold({ dimmer: 100, blue: 100 });
    expect(record()).toBe('');
    const blueListId = showOf(app).cueLists.at(-1)?.id;
    // The lamp stays blue.
    await hold({ dimmer: 70 });
    // In this list an earlier cue already sets blue, so the new cue will show it although its own
    // values lack it.
    expect(record(blueListId)).toBe('');
    // A new list has no earlier cue to supply the blue, so the colour seen now would be lost.
    expect(record()).toBe(missing);
    // The same gap in the same list is not mentioned twice.
    expect(record(showOf(app).cueLists.at(-1)?.id)).toBe('');
    recordCueToPlayback(app, 'pb-1-1');
    expect(saidBy(app)).toContain(missing);
    // Fixture mode takes the lamp's other values along, so the blue that the hand no longer holds
    // is stored at 100 and the note is not needed.
    app.modes.setState({ recordMode: 'fixture' });
    expect(record()).toBe(' in Fixture mode');
    expect(showOf(app).cueLists.at(-1)?.steps[0]?.cue.values['1']?.blue?.value).toBe(100);
    app.modes.setState({ recordMode: 'channel' });
    editShow(app, (show) => {
      // The scroll gives the lamp its colour and is recorded with the cue, so back in channel mode
      // nothing is missing.
      show.effects = [effect('rainbow-colour-scroll', ['1'])];
    });
    await settle();
    expect(record()).toBe('');
    loop.stop();
  });

  const place = { dimmer: 100, pan: 35, tilt: 75 };
  // Starts from the same place and adds colour, gobo, blade and zoom, so that a row can show which
  // of these are named as coming from the earlier cue.
  const wholeLook = { ...place, red: 100, green: 0, blue: 0, gobo: 60, blade1a: 70, zoom: 80 };
  // Each row gives its title, the look of cue 2, what the lamp showed last, what the hand holds
  // while recording, and the parts to be named. In the third row the hand sets pan 40 but no tilt:
  // the lamp was seen at tilt 55, cue 2 has 75, so the tilt is named. A row without parts expects
  // no note.
  it.each<[string, Record<string, number>, Record<string, number>, Record<string, number>, string?]>([
    ['a place', place, { pan: 50, tilt: 55 }, { dimmer: 60 }, 'position'],
    ['a place where the lamp begins', place, {}, { dimmer: 60 }, 'position'],
    ['half a place', place, { tilt: 55 }, { pan: 40 }, 'tilt'],
    [
      'all that is seen',
      wholeLook,
      { blue: 100, red: 0, gobo: 0 },
      { pan: 1, tilt: 1 },
      'colour, gobo, blade and beam width',
    ],
    ['a part of its mix', wholeLook, { ...wholeLook, red: 0, green: 50 }, { blue: 80, green: 50 }, 'red level'],
    ['nothing that looks the same', wholeLook, wholeLook, { dimmer: 60 }],
    ['no colour where it has none yet', wholeLook, { ...wholeLook, red: 0 }, { dimmer: 60 }],
    ['a ready colour over its mix', { ...wholeLook, wheel: 30 }, { ...wholeLook, wheel: 0 }, { green: 50 }, 'colour'],
    ['nothing beneath its ready colour', wholeLook, { ...wholeLook, red: 0, blue: 80 }, { dimmer: 60, wheel: 30 }],
    ['nothing that is dark in it', place, {}, { dimmer: 0 }],
    ['nothing that still fades in', place, {}, { dimmer: 60 }],
  ])('says once of a list that a cue takes %s from an earlier one', async (what, earlier, seen, hand, parts) => {
    const app = createDesk((show) => {
      const head = testPersonality(
        'head',
        'dimmer red green blue gobo:gobo zoom:beam pan:position tilt:position blade1a:beam',
      );
      // The wheel of the wash moves to channel 10, behind the nine controls of the head.
      const ready = wash.attributes.filter(({ key }) => key === 'wheel').map((wheel) => ({ ...wheel, channel: 10 }));
      show.personalities.push({ ...head, attributes: [...head.attributes, ...ready] });
      Object.assign(show.fixtures[0] ?? {}, { personalityId: 'head' });
      // Cue 1 holds a different pan from cue 2, and the note must name cue 2, the latest one to
      // set the value. The fade lets one row record while cue 2 is still on its way in.
      const cues = [{ dimmer: 100, pan: 10 }, earlier].map((look, index) =>
        testCue(cueValues({ 1: look }), { number: index + 1, fadeIn: 5 }),
      );
      show.cueLists = [
        testList(
          'list',
          cues.map((cue) => step(`${cue.number}`, cue)),
        ),
      ];
    });
    const loop = new OutputLoop(app);
    // Registered instead of called at the end, so that the loop also stops when an expectation
    // fails.
    onTestFinished(() => loop.stop());
    // Only this row runs the list. The lamp is then between two looks, and the difference from cue
    // 2 is due to the fade and not to the user.
    if (what === 'nothing that still fades in') jumpCueList(app, 'list', '2');
    const hold = async (values: Record<string, number>) => {
      app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
      for (const [key, value] of Object.entries(values)) setProgrammerValue(app, '1', key, value);
      await settle();
    };
    const record = () => {
      recordCueToCueList(app, 'list');
      return /1 lamp will [^.]*/.exec(saidBy(app))?.[0];
    };
    // The order matters: the lamp first has to show the earlier look, and the hand is then
    // replaced by the few values that are recorded.
    await hold(seen);
    await hold(hand);
    // Gives undefined for rows without parts, which is also what record() returns when the note is
    // absent.
    expect(record()).toBe(parts && `1 lamp will have the ${parts} of cue 2: record in Fixture mode`);
    // Recording once more into the same list must not repeat the note.
    expect(record()).toBeUndefined();
  });

  // These two give the same colours to the bar as a whole or to each of its cells. The rows below
  // set one against the other.
  const whole = (red: number, blue: number) => ({ bar: { red, blue } });
  const cells = (red: number, blue: number) => ({ 'bar.a': { red, blue }, 'bar.b': { red, blue } });
  // A value on a cell hides the one on the whole bar. In the first row the hand sets the cells, so
  // the bar's earlier colour cannot show. In the second the earlier cells cover the colour that
  // the hand gives the bar, and the note names it.
  it.each([
    ['nothing that its cells hide', whole(100, 0), cells(100, 80), undefined],
    ['what hides its own colour', cells(100, 0), whole(100, 80), 'colour'],
  ])('says that a cue takes %s from an earlier one', async (_, earlier, hand, parts) => {
    const app = createDesk((show) => {
      const attributes = ['red', 'blue'].map((key, index) => testAttribute(key, index + 1));
      // Red and blue start at channels 1 and 2. Adding 1 + 2 * index puts cell a on 2 and 3 and
      // cell b on 4 and 5, which leaves channel 1 to the dimmer.
      const segments = ['a', 'b'].map((id, index) => ({
        id,
        name: id,
        attributes: attributes.map((each) => ({ ...each, channel: each.channel + 1 + 2 * index })),
      }));
      show.personalities.push(testPersonality('cells', 'dimmer', { segments }));
      Object.assign(show.fixtures.at(-1) ?? {}, { personalityId: 'cells' });
      const cues = [whole(0, 100), earlier].map((look, index) => testCue(cueValues(look), { number: index + 1 }));
      show.cueLists = [
        testList(
          'list',
          cues.map((cue) => step(`${cue.number}`, cue)),
        ),
      ];
    });
    const loop = new OutputLoop(app);
    onTestFinished(() => loop.stop());
    jumpCueList(app, 'list', '1');
    // Gives the bar light, so that the question of its colour matters at all.
    setProgrammerValue(app, 'bar', 'dimmer', 45);
    for (const [id, values] of Object.entries(hand)) {
      for (const [key, value] of Object.entries(values)) setProgrammerValue(app, id, key, value);
    }
    await settle();
    recordCueToCueList(app, 'list');
    // Compares only the named parts, and gives undefined when there is no such note.
    expect(/1 lamp will have the (.*) of cue 2/.exec(saidBy(app))?.[1]).toBe(parts);
  });

  it('is not called dark where its effects light the lamps', async () => {
    const app = createDesk((show) => {
      show.effects = [effect('dimmer-chase', ['2'])];
    });
    const loop = new OutputLoop(app);
    // The hand holds a colour and no level. The chase supplies the light, so the cue must not be
    // reported as dark.
    setProgrammerValue(app, '2', 'red', 100);
    await settle();
    recordCueToCueList(app, showOf(app).cueLists[0]?.id);
    expect(saidBy(app)).toBe('Recorded Cue 1 into Cue List 1');
    loop.stop();
  });

  it.each(['channel', 'fixture', 'stage'] as const)(
    'in mode %s holds no single moment of a chase',
    async (recordMode) => {
      const app = createDesk((show) => {
        show.effects = [effect('dimmer-chase', ['1', '2'])];
      });
      app.modes.setState({ recordMode });
      const loop = new OutputLoop(app);
      select(app, '1', '2');
      setProgrammerValue(app, '1', 'red', 100);
      // Lamp 2 has a level of its own under the chase, lamp 1 has none, so both situations are
      // covered in each mode.
      setProgrammerValue(app, '2', 'dimmer', 30);
      await settle();
      recordCueToPlayback(app, 'pb-1-1');
      const [first, second] = ['1', '2'].map((id) => showOf(app).cues[0]?.values[id]?.dimmer?.value);
      // Any number here would be the level at which the chase happened to stand.
      expect(first).toBeUndefined();
      // Lamp 2 may keep the 30 from the hand or have no level, but not one taken from the chase.
      expect([30, undefined]).toContain(second);
      loop.stop();
    },
  );

  it('says of a cue between others that its effects go on after it', () => {
    const app = createDesk();
    setProgrammerValue(app, '1', 'dimmer', 50);
    // In the first round there is no list, so the id is undefined and a new list is made. The
    // second round adds to it.
    for (let count = 0; count < 2; count++) recordCueToCueList(app, showOf(app).cueLists[0]?.id);
    const listId = showOf(app).cueLists[0]?.id;
    editShow(app, (show) => {
      show.effects = [effect('rainbow-colour-scroll', ['1'])];
    });
    const goesOn = 'Its effects go on until a cue sets the same levels or colours, unless it is set to Cue Only';
    // Index 1 places the cue between the two others, so there is a later cue into which its
    // effects run on.
    recordCueToCueList(app, listId, { index: 1 });
    expect(saidBy(app)).toContain(goesOn);
    // At the end of the list no cue follows, and the remark would have no use.
    recordCueToCueList(app, listId);
    expect(saidBy(app)).not.toContain(goesOn);
  });

  it('says which lamps shine on from earlier cues though the stage is dark there now', async () => {
    const app = createDesk();
    const loop = new OutputLoop(app);
    for (const id of ['1', '2']) setProgrammerValue(app, id, 'dimmer', 50);
    recordCueToCueList(app);
    const listId = showOf(app).cueLists[0]?.id;
    // Lamps 1 and 2 go dark on stage but keep their 50 in cue 1, which still applies to the cues
    // after it.
    app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
    setProgrammerValue(app, '3', 'dimmer', 50);
    await settle();
    recordCueToCueList(app, listId);
    expect(saidBy(app)).toContain('List 1. 2 lamps stay lit from earlier cues: record them at 0 to darken them');
    // The list has had the remark, so the same situation now passes without it.
    recordCueToCueList(app, listId);
    expect(saidBy(app)).toBe('Recorded Cue 3 into Cue List 1');
    // Recording both lamps at 0 is the remedy that the note gave, and nothing is left to report.
    for (const id of ['1', '2']) setProgrammerValue(app, id, 'dimmer', 0);
    await settle();
    recordCueToCueList(app, listId);
    expect(saidBy(app)).toBe('Recorded Cue 4 into Cue List 1');
    // A colour over another cue's light has none of its own.
    editShow(app, (show) => {
      show.cues = show.cues.slice(0, 1);
      Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue', assignedId: show.cues[0]?.id, level: 100 });
    });
    app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
    // The fader lights the lamp, so the red is seen on stage. The new list holds no level for it,
    // and on its own it would stay dark.
    setProgrammerValue(app, '1', 'red', 100);
    await settle();
    recordCueToCueList(app);
    expect(saidBy(app)).toContain('1 lamp is dark in it: record its dimmer too');
    loop.stop();
  });

  it.each<[string, string, (app: TestApp) => void]>([
    ['a standing step', 'list', (app) => recordIntoCueListStep(app, 'list', '2')],
    ['a look on a fader', 'pb-1-1', (app) => recordCueToPlayback(app, 'pb-1-1')],
  ])('over %s darkens in Stage mode what only this keeps lit', async (_, own, record) => {
    const look = testCue(cueValues({ 1: { dimmer: 80 } }), { id: 'look' });
    const other = testCue(cueValues({ 2: { dimmer: 80 } }), { id: 'other' });
    const app = createDesk((show) => {
      show.cues = [look, other];
      // The level tracks into the second step.
      show.cueLists = [testList('list', [step('1', look), step('2', testCue({}))])];
      // Spread last below, so the list case overrides the type 'cue' set before it.
      const held = own === 'list' ? { assignedType: 'cue-list', assignedId: 'list' } : { assignedId: 'look' };
      Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue', level: 100, ...held });
      Object.assign(show.playbacks[1] ?? {}, { assignedType: 'cue', assignedId: 'other', level: 100 });
    });
    app.modes.setState({ recordMode: 'stage' });
    const loop = new OutputLoop(app);
    onTestFinished(() => loop.stop());
    // The second step has to be the running one, since its light comes from the level tracked out
    // of the first.
    if (own === 'list') jumpCueList(app, 'list', '2');
    // Both lamps are held at 0, but only lamp 1 can go dark by this recording; lamp 2 is still lit
    // by the other fader.
    for (const id of ['1', '2']) setProgrammerValue(app, id, 'dimmer', 0);
    await settle();
    record(app);
    resolveRecordConflict(app, 'merge');
    const { cues, cueLists } = showOf(app);
    const values = own === 'list' ? cueLists[0]?.steps[1]?.cue.values : cues[0]?.values;
    // Lamp 1 is stored at 0, because its 80 came from the very look that is recorded over. Lamp 2
    // is stored at 80, because the other handle goes on lighting it whatever the hand says.
    expect([values?.['1']?.dimmer?.value, values?.['2']?.dimmer?.value]).toEqual([0, 80]);
  });

  it.each([
    ['a chase', 'dimmer-chase', {}],
    ['a colour scroll over a colour', 'rainbow-colour-scroll', { red: 50 }],
    ['a movement', 'pan-sweep', {}],
  ])('that copies %s of another look says that it stands still', async (_, definition, colour) => {
    const look = { dimmer: 20, ...colour };
    const moving = testCue(cueValues({ 1: look, 2: look }), {
      id: 'moving',
      effects: [effect(definition, ['1', '2'])],
    });
    const app = createDesk((show) => {
      show.cues = [moving];
      Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue', assignedId: 'moving', level: 100 });
    });
    const loop = new OutputLoop(app);
    onTestFinished(() => loop.stop());
    // The hand holds a lamp that the moving look does not use, so anything recorded of lamps 1 and
    // 2 comes from the stage.
    setProgrammerValue(app, '3', 'dimmer', 50);
    await settle();
    const still = "Effects of other looks aren't copied: it stands still";
    const said = (record: () => void) => {
      record();
      return saidBy(app);
    };
    // Channel mode records the hand alone. Nothing of the moving look is copied, so nothing can
    // stand still.
    expect(said(() => recordCueToCueList(app))).not.toContain(still);
    app.modes.setState({ recordMode: 'stage' });
    expect(said(() => recordCueToCueList(app))).toContain(still);
    expect(said(() => recordCueToPlayback(app, 'pb-1-2'))).toContain(still);
    recordCueToPlayback(app, 'pb-1-1');
    // Merging into the moving cue itself keeps its effects, so the look goes on moving and the
    // warning must not appear.
    expect(said(() => resolveRecordConflict(app, 'merge'))).not.toContain(still);
  });

  it('says that a cue cuts where the one before it fades', () => {
    const app = createDesk();
    setProgrammerValue(app, '1', 'dimmer', 50);
    recordCueToCueList(app);
    // The fade is set on the step of the first cue. The second has none and would cut, and the
    // message points at that difference.
    editShow(app, ({ cueLists }) => Object.assign(cueLists[0]?.steps[0] ?? {}, { fadeTime: 3 }));
    recordCueToCueList(app, showOf(app).cueLists[0]?.id);
    expect(saidBy(app)).toBe('Recorded Cue 2 into Cue List 1. It has no fade yet; the cue before it has one');
  });

  it('in Blind says that the look is still in the hand', () => {
    const app = createDesk();
    const notice = 'Clear before leaving Blind, or what you set goes on stage';
    setProgrammerValue(app, '1', 'red', 40);
    // In Blind the values stay in the hand and off the stage, so leaving it without Clear would
    // send them out.
    toggleBlind(app);
    const said = (record: () => void) => {
      record();
      return saidBy(app);
    };
    expect(said(() => recordCueToPlayback(app, 'pb-1-1'))).toBe(`Recorded Cue 1 to playback. ${notice}`);
    expect(said(() => recordCueToCueList(app))).toContain(notice);
    expect(said(() => recordPalette(app, 'colour'))).toContain(notice);
    toggleBlind(app);
    // Outside Blind the same values are already on stage and the warning would be pointless.
    expect(said(() => recordCueToCueList(app))).not.toContain(notice);
  });

  it('over a handle changes the cue in the lists that hold it', () => {
    const app = createDesk();
    setProgrammerValue(app, '1', 'dimmer', 50);
    recordCueToCueList(app);
    editShow(app, ({ playbacks, cues }) => {
      // The handle now holds the very cue that the list uses, tied by its id.
      Object.assign(playbacks[0] ?? {}, { assignedType: 'cue', assignedId: cues[0]?.id });
    });
    setProgrammerValue(app, '1', 'dimmer', 90);
    recordCueToPlayback(app, 'pb-1-1');
    resolveRecordConflict(app, 'replace');
    const { cues, cueLists } = showOf(app);
    // Both copies must read 90; a 50 in the list would mean that the handle and the list had
    // drifted apart.
    expect([cues[0], cueLists[0]?.steps[0]?.cue].map((cue) => cue?.values['1']?.dimmer?.value)).toEqual([90, 90]);
  });

  it('onto an executor takes a free handle, or makes one', () => {
    const app = createDesk((show) => {
      show.playbacks = show.playbacks.filter(({ pageId }) => pageId === show.playbackPages[0]?.id);
      // Occupies each remaining handle except the first, so that exactly one is free for executor
      // 7.
      for (const playback of show.playbacks.slice(1)) playback.assignedType = 'macro';
    });
    setProgrammerValue(app, '1', 'dimmer', 50);
    recordCueToExecutor(app, 7);
    recordCueToExecutor(app, 8);
    const { executors, playbacks } = showOf(app);
    expect(saidBy(app)).toBe('Recorded Cue 2 to executor 8');
    expect(executors.map(({ number, name, playbackId }) => [number, name, playbackId])).toEqual([
      [7, 'Executor 7', 'pb-1-1'],
      [8, 'Executor 8', playbacks.at(-1)?.id],
    ]);
    // Executor 8 found no free handle, so a playback was added at the end, with handle number 13.
    expect(playbacks.at(-1)).toMatchObject({ handleNumber: 13, assignedType: 'cue' });
  });

  it('onto an executor in use leaves what that has fired, and says where it is', () => {
    const app = createDesk();
    // Two rounds onto the same executor: the second finds it in use.
    for (const level of [50, 90]) {
      setProgrammerValue(app, '1', 'dimmer', level);
      recordCueToExecutor(app, 3);
    }
    const { cues, executors, playbacks } = showOf(app);
    // The first cue keeps its 50. Recording again makes a second cue and does not overwrite the
    // first.
    expect(cues.map(({ values }) => values['1']?.dimmer?.value)).toEqual([50, 90]);
    // There is still one executor, and it points at the second playback, while Cue 1 stays on the
    // first.
    expect(executors.map(({ playbackId }) => playbackId)).toEqual([playbacks[1]?.id]);
    expect(saidBy(app)).toBe('Recorded Cue 2 to executor 3. Cue 1 stays on playback 1');
  });

  it.each(['channel', 'fixture'] as const)(
    'in mode %s takes a palette that still fades in as it will look',
    (recordMode) => {
      const wide = testPalette('Wide', { zoom: 80 }, { type: 'beam' });
      const app = createDesk((show) => {
        show.palettes = [wide];
      });
      app.modes.setState({ recordMode });
      // A fade and an offset between lamps make sure that the palette is still arriving when the
      // cue is recorded.
      app.timing.setState({ fadeTime: 2, fixtureOffset: 1 });
      select(app, '1', '2');
      pressPalette(app, wide);
      app.clock.advance(510);
      recordCueToCueList(app);
      const values = showOf(app).cueLists.at(-1)?.steps[0]?.cue.values;
      // Both lamps are stored at the final 80 with their link to the palette, and not at a value
      // from the middle of the fade.
      expect([values?.['1']?.zoom, values?.['2']?.zoom]).toEqual(Array(2).fill({ value: 80, paletteId: 'Wide' }));
      app.clock.advance(500);
      // Recording must not cut the fade short: the programmer still reaches 80 for lamp 1.
      expect(programmed(app)).toMatchObject({ '1 zoom': 80 });
    },
  );

  it('into a cue list finds its place and number', () => {
    const app = createDesk((show) => {
      show.cueLists = [
        makeList([{ timecodeStart: 10 }, {}, { timecodeStart: 15 }], { id: 'list', name: 'Show', currentStepIndex: 1 }),
      ];
    });
    setProgrammerValue(app, '1', 'dimmer', 50);
    // Time 12 falls after the step at 10, so the cue goes in directly behind it and takes 1.5,
    // halfway between cues 1 and 2.
    recordCueToCueList(app, 'list', { timecode: 12 });
    const [list] = showOf(app).cueLists;
    expect(list?.steps[1]).toMatchObject({ cue: { number: 1.5 }, followMode: 'timecode', timecodeStart: 12 });
    // The current step moves from index 1 to 2 because a step was inserted before it; the same cue
    // stays current.
    expect([list?.currentStepIndex, saidBy(app)]).toEqual([2, 'Inserted Cue 1.5 into Show']);
    // Without a time the cue goes to the end and takes the next whole number after 3.
    recordCueToCueList(app, 'list');
    expect(saidBy(app)).toBe('Recorded Cue 4 into Show');
    // Without a list id a new list is made with the next list number, and its cues start again at
    // 1.
    recordCueToCueList(app);
    expect(showOf(app).cueLists[1]).toMatchObject({ number: (list?.number ?? 0) + 1, steps: [{ cue: { number: 1 } }] });
  });
});
