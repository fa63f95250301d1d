/*
 * Tries delete mode from the marks to the state that it leaves, on a new desk for each test. A
 * typical test fills the show with records that refer to each other, passes marks to `remove`, and
 * reads the show, the stores and the status line afterwards; some also ask beforehand what a
 * delete would cost, through `emptiedExecutors` or `describeLostLight`. `remove` skips the
 * animation, so the last group calls `deleteMarkedItems` itself and moves the clock by hand.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { makeList } from '../../../../domain/cues/test-lists';
import { testFixture } from '../../../../domain/patch/test-records';
import { upsertExecutor } from '../../../../domain/playback/executors';
import type { Personality } from '../../../../domain/records/fixture-types';
import type { Show } from '../../../../domain/records/show';
import { createDefaultShow } from '../../../../domain/show-file/defaults';
import { undoShow } from '../../../app/history';
import { noDeleteMarks } from '../../../app/stores/modes';
import type { TestApp } from '../../../app/testing';
import { setPlaybackRuntimeLevel } from '../../playback/levels';
import { recallPalette } from '../../programmer/palettes/recall';
import { createDesk, programmed, saidBy, select, showOf, testPalette } from '../../programmer/test-desk';
import { setProgrammerValues } from '../../programmer/values';
import { toggleDeleteMode, toggleModeLatch } from '../global-modes';
import { deleteMarkedItems } from './delete-marked';
import { describeLostLight, emptiedExecutors, markedNames, markForDelete } from './marks';

/**
 * Takes the shape of the marks from the modes store itself and makes every kind optional, so a
 * test names only what it deletes and a new kind needs no change here.
 */
type Marks = Partial<TestApp['modes'] extends { getState(): { deleteMarks: infer All } } ? All : never>;

/**
 * Goes the way an operator does: mode on, marks set, delete. A finished delete resets the mode,
 * which is why one test can call this several times in a row.
 */
function remove(app: TestApp, marks: Marks): void {
  toggleDeleteMode(app);
  toggleModeLatch(app);
  for (const [kind, ids] of Object.entries(marks)) markForDelete(app, kind as keyof Marks, ids);
  deleteMarkedItems(app, true);
}

/**
 * Turns each item into a list of the named fields, in the order of the keys: palettes picked by
 * `id` and `number` give `[['p1', 1], ['p3', 2]]`. A missing field shows as undefined.
 */
const pick = <Item, Key extends keyof Item>(items: readonly Item[], ...keys: Key[]) =>
  items.map((item) => keys.map((key) => item[key]));

it('asks about a lamp by its number, which others of its name do not have', () => {
  const app = createDesk((show) => {
    show.fixtures = [201, 202].map((fixtureNumber) => testFixture(`${fixtureNumber}`, { fixtureNumber, name: 'Wash' }));
  });
  expect(markedNames(app.show.getState(), { ...noDeleteMarks(), fixture: ['202'] })).toEqual(['202.Wash']);
});

describe('deleting', () => {
  it('a fixture ends what a palette still brings to it alone', () => {
    const app = createDesk();
    app.timing.setState({ fadeTime: 2 });
    select(app, '1', '2');
    recallPalette(app, testPalette('Wide', { zoom: 80 }, { type: 'beam' }));
    // The delete falls 1000 ms after the recall; the 2000 ms that follow give anything still bound
    // for fixture 1 time to arrive and show up in the last check.
    app.clock.advance(1000);
    remove(app, { fixture: ['1'] });
    app.clock.advance(2000);
    expect(programmed(app)).toEqual({ '2 zoom': 80 });
  });

  it.each([
    ['Front Light', []],
    ['FOH', ['FOH']],
  ])('the lamp of a new show takes its group along while that is called %s: %o stay', (name, left) => {
    // The default show brings one lamp and one group; only the group's name is changed, so the
    // name alone decides between the two rows.
    const { fixtures, groups } = createDefaultShow();
    const app = createDesk((show) => {
      Object.assign(show, { fixtures, groups: groups.map((group) => ({ ...group, name })) });
    });
    const namesOf = () => showOf(app).groups.map((group) => group.name);
    remove(app, { fixture: fixtures.map(({ id }) => id) });
    expect(namesOf()).toEqual(left);
    // One undo has to bring back lamp and group together, so both must have gone in the same
    // change.
    undoShow(app);
    expect([namesOf(), showOf(app).fixtures.length]).toEqual([[name], 1]);
  });

  it('a fixture takes it and its cells out of everything that names them', () => {
    // `bar.a` is a cell of fixture `bar`. Only `bar` is marked further down, so each place that
    // names a cell checks that it goes with its fixture, while `2` must survive everywhere.
    const effect = { id: 'e', fixtureIds: ['bar.a', '1'] };
    const values = { 1: { red: { value: 1 } }, 'bar.a': { red: { value: 1 } }, 2: { red: { value: 1 } } };
    const cue = { id: 'cue', number: 1, values, effects: [effect], fixtureTimings: {} };
    const app = createDesk((show) => {
      show.fixtureSelectionOrder = ['2', 'bar'];
      // `kept` loses its first replacement but still has `2`, which also takes over as its
      // `fixtureId`; `gone` names no fixture but 1 and goes as a whole.
      show.fixtureExchanges = [
        { id: 'kept', replacementFixtureIds: ['bar', '2'], fixtureId: 'bar', replacementPersonalityId: 'spot' },
        { id: 'gone', fixtureId: '1', replacementPersonalityId: 'spot' },
      ];
      show.groups = [{ id: 'g', number: 1, name: '', fixtureIds: ['bar.a', '2', '1'] }];
      show.masters = [{ id: 'm', fixtureIds: ['1', '2'], excludedFixtureIds: ['bar'] }] as Show['masters'];
      show.palettes = [testPalette('Red', {}, { values, effects: [effect] as never })];
      show.cues = [cue] as unknown as Show['cues'];
      show.cueLists = [makeList([{ cue: cue as never }], { id: 'list' })];
      show.effects = [effect, { id: 'other', fixtureIds: ['bar.b', '2'] }] as Show['effects'];
      Object.assign(show.visualiserLayouts[0] ?? {}, { fixtures: { 1: {}, 2: {} }, fixtureIds: ['1', '2'] });
      Object.assign(show.pixelMapperLayouts[0] ?? {}, { cells: [{ fixtureId: 'bar' }, { fixtureId: '2' }] });
    });
    setProgrammerValues(
      app,
      ['1', 'bar.a', '2'].map((fixtureId) => ({ fixtureId, attribute: 'red', value: 9 })),
    );
    remove(app, { fixture: ['1', 'bar'] });

    const show = showOf(app);
    expect(show.fixtures.map(({ id }) => id)).toEqual(['2', '3', '4']);
    expect(show.fixtureSelectionOrder).toEqual(['2']);
    expect(show.fixtureExchanges).toMatchObject([{ id: 'kept', fixtureId: '2', replacementFixtureIds: ['2'] }]);
    expect(show.groups[0]?.fixtureIds).toEqual(['2']);
    expect(pick(show.masters, 'fixtureIds', 'excludedFixtureIds')).toEqual([[['2'], []]]);
    // The same values and effect sit in a palette, in a cue and in the cue inside a list's step,
    // and all three must be cleaned. An effect whose last fixture goes is removed rather than left
    // empty.
    for (const item of [show.palettes[0], show.cues[0], show.cueLists[0]?.steps[0]?.cue]) {
      expect([Object.keys(item?.values ?? {}), item?.effects]).toEqual([['2'], []]);
    }
    expect(pick(show.effects, 'id', 'fixtureIds')).toEqual([['other', ['2']]]);
    expect([Object.keys(show.visualiserLayouts[0]?.fixtures ?? {}), Object.keys(show.visualiserLayout)]).toEqual([
      ['2'],
      ['2'],
    ]);
    expect(show.pixelMapperLayouts[0]?.cells).toHaveLength(1);
    expect(programmed(app)).toEqual({ '2 red': 9 });
    // The count is that of the marks, `1` and `bar`, and leaves out the cells and references that
    // went along.
    expect([saidBy(app), app.modes.getState().globalMode]).toEqual(['Deleted or cleared 2 item(s)', 'none']);
  });

  it('a group takes it out of masters', () => {
    const app = createDesk((show) => {
      show.groups = ['g', 'h'].map((id, index) => ({ id, number: index + 1, name: id, fixtureIds: [] }));
      show.masters = [{ id: 'm', groupIds: ['g', 'h'], excludedGroupIds: ['g'] }] as Show['masters'];
    });
    remove(app, { group: ['g'] });
    expect(showOf(app).groups.map(({ id }) => id)).toEqual(['h']);
    expect(pick(showOf(app).masters, 'groupIds', 'excludedGroupIds')).toEqual([[['h'], []]]);
  });

  it('a palette closes the gap in the numbers, and it does not come back with an old pixel look', () => {
    const app = createDesk((show) => {
      show.palettes = [1, 2, 3].map((number) => testPalette(`p${number}`, {}, { number }));
      show.masters = [{ id: 'm', colourPaletteId: 'p2' }] as Show['masters'];
      show.midiMappings = [2, 3].map((number) => ({
        targetId: `palette:colour:${number}:recall`,
      })) as Show['midiMappings'];
      show.pixelMapperPalettes = [{ id: 'p2' }, { id: 'p1' }] as Show['pixelMapperPalettes'];
    });
    remove(app, { palette: ['p2'] });
    const show = showOf(app);
    // The numbers 1 and 3 close up to 1 and 2. One mapping is left, and it points to number 2,
    // where `p3` now stands; had it stayed at 3 it would lead nowhere.
    expect(pick(show.palettes, 'id', 'number')).toEqual([
      ['p1', 1],
      ['p3', 2],
    ]);
    expect(show.masters[0]?.colourPaletteId).toBeUndefined();
    expect(pick(show.midiMappings, 'targetId')).toEqual([['palette:colour:2:recall']]);
    expect(pick(show.pixelMapperPalettes, 'id')).toEqual([['p1']]);
  });

  it('a playback empties its handle, and stops the cue list that nobody holds any more', () => {
    const app = createDesk((show) => {
      show.cueLists = [makeList([{}], { id: 'list', active: true })];
      const held = {
        assignedType: 'cue-list',
        assignedId: 'list',
        label: 'Songs',
        level: 50,
        active: true,
        colour: '#fff',
      };
      // This is the only handle that is given the list, so emptying it leaves the list without a
      // holder, and it has to stop.
      Object.assign(show.playbacks[0] ?? {}, held);
    });
    app.playback.setState({ selectedPlaybackId: 'pb-1-1' });
    setPlaybackRuntimeLevel(app, 'pb-1-1', 'fader', 80);
    remove(app, { playback: ['pb-1-1'] });
    const [handle] = showOf(app).playbacks;
    expect(handle).toMatchObject({
      assignedType: 'empty',
      label: 'Handle 1',
      level: 0,
      active: false,
      colour: '#6bb7ff',
    });
    expect(showOf(app).cueLists[0]?.active).toBe(false);
    // The runtime level lives in the playback store, apart from the show, and the 80 set above
    // must come down as well.
    expect(app.playback.getState()).toMatchObject({ selectedPlaybackId: null, levels: { 'pb-1-1': { fader: 0 } } });
  });

  it('an executor leaves its playback alone; a playback says which executors it leaves with nothing to play', () => {
    const app = createDesk((show) => {
      show.cueLists = [makeList([{}], { id: 'list' })];
      const held = [
        { assignedType: 'cue', assignedId: 'cue' },
        { assignedType: 'cue-list', assignedId: 'list' },
      ];
      held.forEach((fields, place) => {
        Object.assign(show.playbacks[place] ?? {}, fields);
      });
      // Executor 1 plays a cue and executor 2 a cue list, while the handle of executor 3 was given
      // nothing. That is why 3 is not named below even when its playback is marked.
      upsertExecutor(show, 1, { id: 'red', name: 'Red', playbackId: 'pb-1-1', fadeIn: 2, buttonDrawingId: 'sun' });
      upsertExecutor(show, 2, { playbackId: 'pb-1-2' });
      upsertExecutor(show, 3, { playbackId: 'pb-1-3' });
    });
    const page = showOf(app).playbackPages[0]?.id ?? '';
    const emptied = (marks: Marks) => emptiedExecutors(showOf(app), { ...noDeleteMarks(), ...marks });
    expect(emptied({ playback: ['pb-1-1', 'pb-1-3'] })).toEqual(['Executor 1 Red']);
    expect(emptied({ 'cue-list': ['list'] })).toEqual(['Executor 2']);
    // The page takes the playbacks along, but the red executor is marked itself, so only executor
    // 2 is left behind with nothing to play.
    expect(emptied({ 'playback-page': [page], executor: ['red'] })).toEqual(['Executor 2']);

    remove(app, { executor: ['red'] });
    const { executors, playbacks } = showOf(app);
    // Deleting an executor resets it in place: the id, the slot and the fade of 2 stay, the name
    // falls back to its number, and the drawing and playback go.
    expect(executors[0]).toMatchObject({ id: 'red', name: 'Executor 1', playbackId: '', fadeIn: 2 });
    expect([executors.length, executors[0]?.buttonDrawingId, playbacks[0]?.assignedId]).toEqual([3, undefined, 'cue']);
  });

  it('a playback page takes its handles along; the last page stays, with all that was marked', () => {
    const app = createDesk((show) => {
      show.groups = [{ id: 'g', number: 1, name: '', fixtureIds: [] }];
    });
    const [first, second, third] = showOf(app).playbackPages.map(({ id }) => id);
    app.playback.setState({ activePageId: first, levels: { 'pb-1-1': { fader: 10 }, 'pb-2-1': { fader: 20 } } });
    remove(app, { 'playback-page': [first ?? ''] });
    expect(pick(showOf(app).playbackPages, 'id', 'number')).toEqual([
      [second, 1],
      [third, 2],
    ]);
    expect(showOf(app).playbacks.some(({ pageId }) => pageId === first)).toBe(false);
    expect(app.playback.getState()).toMatchObject({ activePageId: second, levels: { 'pb-2-1': { fader: 20 } } });
    expect(app.playback.getState().levels).not.toHaveProperty('pb-1-1');

    const types = app.show.getState().fixtureLibrary.length;
    // A group and a type are marked along with the last two pages, to prove that the refusal comes
    // before anything else is deleted, the library included.
    remove(app, { 'playback-page': [second ?? '', third ?? ''], group: ['g'], personality: ['generic-dimmer-1ch'] });
    expect(saidBy(app)).toBe('A show must contain at least one playback page');
    expect([showOf(app).groups, app.show.getState().fixtureLibrary]).toMatchObject([[{ id: 'g' }], { length: types }]);
  });

  it('a cue list empties its handles, and a running step takes them to 0', () => {
    const app = createDesk((show) => {
      show.cueLists = ['a', 'b'].map((id) => makeList([{}, {}], { id, active: true }));
      ['a', 'b'].forEach((assignedId, place) => {
        Object.assign(show.playbacks[place] ?? {}, { assignedType: 'cue-list', assignedId, level: 70, active: true });
      });
    });
    app.playback.setState({ selectedCueListId: 'a' });
    const [first, second] = showOf(app).cueLists[1]?.steps ?? [];
    const warning = (marks: Marks) => describeLostLight(showOf(app), { ...noDeleteMarks(), ...marks });
    const asked = [
      { 'cue-list': ['a'] },
      { 'cue-list-step': [`b:${second?.id}`] },
      { 'cue-list-step': [`b:${first?.id}`] },
    ];
    // In order: a whole running list goes dark at once, a step that is not running costs no light,
    // and the running first step fades out.
    expect(asked.map(warning)).toEqual([
      expect.stringContaining('dark at once'),
      '',
      expect.stringContaining('fades out'),
    ]);
    remove(app, { 'cue-list': ['a'] });
    expect([saidBy(app), app.playback.getState().selectedCueListId]).toEqual(['Deleted cue stack', null]);
    expect(pick(showOf(app).playbacks.slice(0, 2), 'assignedType', 'level')).toEqual([
      ['empty', 0],
      ['cue-list', 70],
    ]);
    remove(app, { 'cue-list-step': [`b:${second?.id}`] });
    expect(pick(showOf(app).playbacks.slice(1, 2), 'level', 'active')).toEqual([[70, true]]);
    // By now this is the only step left in the list, and the one that runs, so the handle drops to
    // 0 and becomes inactive; deleting the second step had left it at 70.
    remove(app, { 'cue-list-step': [`b:${first?.id}`] });
    expect(pick(showOf(app).playbacks.slice(1, 2), 'level', 'active')).toEqual([[0, false]]);
    expect(app.playback.getState().levels['pb-1-2']).toEqual({ fader: 0, flash: 0 });
  });

  it('a view, a controller mapping or an output device leaves nothing that leads to it', () => {
    const app = createDesk((show) => {
      show.midiMappings = [{ id: 'm' }, { id: 'n' }] as Show['midiMappings'];
      show.outputDevices = [{ id: 'd' }, { id: 'e' }] as Show['outputDevices'];
      Object.assign(show.dmxUniverses[0] ?? {}, { outputRoutes: [{ deviceId: 'd' }, { deviceId: 'e' }] });
    });
    // Saved layouts lie beside the show in the same store, not in it, so they are set and read
    // separately.
    app.show.setState({ savedLayouts: [{ id: 'v' }, { id: 'w' }] as never });
    app.dialogs.setState({ itemEditor: { kind: 'output-device', id: 'd' } });
    remove(app, { layout: ['v'], 'midi-mapping': ['m'], 'output-device': ['d'] });
    const { midiMappings, outputDevices, dmxUniverses } = showOf(app);
    expect(app.show.getState().savedLayouts).toEqual([{ id: 'w' }]);
    expect([midiMappings, outputDevices, dmxUniverses[0]?.outputRoutes]).toEqual([
      [{ id: 'n' }],
      [{ id: 'e' }],
      [{ deviceId: 'e' }],
    ]);
    expect(app.dialogs.getState().itemEditor).toBeNull();
  });

  it('all patch locations leaves a new one, and the truss goes with its location', () => {
    const app = createDesk((show) => {
      show.fixtures = [testFixture('1', { locationId: show.patchLocations[0]?.id })];
    });
    const [location] = showOf(app).patchLocations;
    expect(showOf(app).sceneObjects).toHaveLength(1);
    remove(app, { 'patch-location': [location?.id ?? ''] });
    const { patchLocations, defaultPatchLocationId, sceneObjects, fixtures, visualiserLayouts } = showOf(app);
    // The show keeps at least one location: the replacement has a new id, which is also the
    // default, and fixture 1 is not moved to it but left without one.
    expect(pick(patchLocations, 'name', 'id')).toEqual([['Truss 1', defaultPatchLocationId]]);
    expect(defaultPatchLocationId).not.toBe(location?.id);
    expect([sceneObjects, visualiserLayouts[0]?.showObjects, fixtures[0]?.locationId]).toEqual([[], [], undefined]);
  });

  it('a power source takes along what it feeds', () => {
    const app = createDesk((show) => {
      // `b` hangs on `a`, so it goes although only `a` is marked, and fixture 1, fed by `b`, loses
      // its source; `c` has no tie to them.
      show.powerSources = [{ id: 'a' }, { id: 'b', parentSourceId: 'a' }, { id: 'c' }] as Show['powerSources'];
      show.fixtures = [testFixture('1', { powerSourceId: 'b' }), testFixture('2', { powerSourceId: 'c' })];
    });
    remove(app, { 'power-source': ['a'] });
    expect(showOf(app).powerSources).toEqual([{ id: 'c' }]);
    expect(pick(showOf(app).fixtures, 'powerSourceId')).toEqual([[undefined], ['c']]);
  });

  it('fixture types keeps those in use, and says which', () => {
    const app = createDesk();
    // The patch uses `spot`, while the other type is free. One stays and one goes, which gives a
    // message in two parts, and the dialog repeats the status line.
    remove(app, { personality: ['spot', 'generic-rgbw-5ch'] });
    expect(app.show.getState().fixtureLibrary.map(({ id }) => id)).toContain('spot');
    expect(app.show.getState().fixtureLibrary.map(({ id }) => id)).not.toContain('generic-rgbw-5ch');
    expect(saidBy(app)).toBe(
      'Deleted or cleared 1 item(s). Could not delete Acme spot Basic; the fixture type is used by the current patch or a temporary fixture exchange.',
    );
    expect(app.dialogs.getState().question?.text).toBe(saidBy(app));
  });

  it('fixture types keeps those that the show knows under another id, and has no undo', () => {
    const app = createDesk((show) => {
      for (const type of show.personalities) if (type.id === 'spot') type.sourceUuid = 'U';
    });
    // A copy with another id but the same `sourceUuid`, added to the library alone. Since the
    // patch uses `spot`, the copy must count as in use too.
    const twin = { ...showOf(app).personalities.find(({ id }) => id === 'spot'), id: 'twin' } as Personality;
    app.show.setState(({ fixtureLibrary }) => ({ fixtureLibrary: [...fixtureLibrary, twin] }));
    const { undo } = app.history.getState();
    remove(app, { personality: ['twin', 'generic-rgbw-5ch'] });
    expect(app.show.getState().fixtureLibrary).toContain(twin);
    // Only types were marked, and they leave the library without a history entry, so the undo list
    // must be the same as before.
    expect(app.history.getState().undo).toEqual(undo);
  });
});

describe('the moment before items are gone', () => {
  // The stubbed `matchMedia` would otherwise stay on for later tests and switch their animation
  // off.
  afterEach(() => vi.unstubAllGlobals());

  it('lasts 240 ms, or nothing for those who want no motion', () => {
    const app = createDesk();
    toggleDeleteMode(app);
    markForDelete(app, 'fixture', ['1']);
    deleteMarkedItems(app);
    // The second tap of a double one goes through to what lies beneath the dialog.
    markForDelete(app, 'fixture', ['3']);
    // One millisecond short, all 5 fixtures are still there. At 240 only fixture 1 goes, so
    // marking 3 meanwhile had no effect.
    app.clock.advance(239);
    expect([showOf(app).fixtures.length, app.modes.getState().deleteAnimation]).toEqual([5, true]);
    app.clock.advance(1);
    expect(showOf(app).fixtures.map(({ id }) => id)).toEqual(['2', '3', '4', 'bar']);
    expect(app.modes.getState().deleteAnimation).toBe(false);
    vi.stubGlobal('matchMedia', () => ({ matches: true }));
    markForDelete(app, 'fixture', ['2']);
    deleteMarkedItems(app);
    expect(showOf(app).fixtures).toHaveLength(3);
  });
});
