/*
 * Follows the desk's state on its way to phones: inputs built from a small show go through a
 * RemoteStateSender, a structured clone and a RemoteStateWriter, and the JSON that comes out is
 * compared. makeShow builds the show, look adds a first engine output and the desk's defaults, and
 * sender joins both ends. The two ends keep what went before, so snapshot takes a new pair for one
 * picture, while the last test calls one pair several times to see what is left out of a later
 * order.
 */
import { describe, expect, it } from 'vitest';
import { makeList } from '../../cues/test-lists';
import { slimShowForEngine } from '../../engine/engine-show';
import { calculateFirstOutput } from '../../engine-worker/client';
import { testAttribute, testFixture, testPersonality } from '../../patch/test-records';
import { createMaster } from '../../playback/masters';
import type { ChannelFunction } from '../../records/fixture-types';
import type { Programmer } from '../../records/programmer';
import type { Show } from '../../records/show';
import { createNewShow } from '../../show-file/new-show';
import type { MavrinStateSnapshot } from '../snapshot';
import type { DeskState } from './inputs';
import { RemoteStateSender, type SenderInputs } from './state-sender';
import { RemoteStateWriter } from './state-writer';

/**
 * Fixed, so that the ages of timecode below are exact. In milliseconds; the engine's effectTime
 * takes it divided by 1000.
 */
const now = Date.UTC(2026, 0, 1);

const spot = testPersonality('spot', 'dimmer zoom:beam');
const wash = testPersonality('wash', 'red green blue', {
  segments: [{ id: 'a', name: 'A', attributes: [testAttribute('white', 4)] }],
});

/**
 * Programmer and desk are left out of the base type so that a test can give a few of their fields;
 * look fills in the rest.
 */
interface Look extends Partial<Omit<SenderInputs, 'desk' | 'programmer'>> {
  show: Show;
  programmer?: Partial<Programmer>;
  desk?: Partial<DeskState>;
}

/** The picture as it arrives after its way through the worker. */
function look(inputs: Look) {
  const programmer = { blind: false, values: {}, ...inputs.programmer };
  // The undo stacks are there for the engine's type alone. What look returns carries the
  // programmer without them.
  const whole: Programmer = { undoStack: [], redoStack: [], ...programmer };
  const result = calculateFirstOutput({
    show: slimShowForEngine(inputs.show),
    programmer: whole,
    runtimeLevels: {},
    effectTime: now / 1000,
    options: {},
    controlRevision: 1,
  });
  const desk = {
    ...{ interfaceLocked: false, outputStatus: '', activePageId: '', highlightedFixtureId: null, now },
    choosingPhone: null,
    clearedLight: {},
    changedLight: {},
    unsentUniverses: [],
  };
  // The order of the spreads matters: a test may replace levels, pictures, output or light, but
  // programmer and desk come after its inputs, because there they may be partial and would
  // overwrite the filled ones.
  return {
    levels: {},
    pictures: {},
    output: result.engine,
    light: result.engine,
    ...inputs,
    programmer,
    desk: { ...desk, ...inputs.desk },
  };
}

/**
 * Keeps one page and one worker for as many calls as a test makes, so a second call shows what is
 * sent when the other end already knows the first state.
 */
const sender = () => {
  const [page, worker] = [new RemoteStateSender(), new RemoteStateWriter()];
  return (inputs: SenderInputs) => {
    const { order, transfer } = page.order(inputs);
    // The clone stands for posting a message to a worker. Buffers in the transfer list are
    // detached by it, so the order returned below should be looked at for its keys and records,
    // not for transferred bytes.
    const { json } = worker.write(structuredClone(order, { transfer }));
    return { order, state: JSON.parse(new TextDecoder().decode(json)) as MavrinStateSnapshot };
  };
};

/**
 * A new pair of ends each time, so the state is complete and owes nothing to an earlier call.
 */
const snapshot = (...args: Parameters<typeof look>) => sender()(look(...args)).state;

/**
 * Three spots with addresses 10, 20 and 30, and a wash at 100 that isn't selected. The selection
 * order differs from the order of the fixtures, so a test can tell which of them was used. setUp
 * runs last and may replace anything.
 */
function makeShow(setUp: (show: Show) => void = () => {}): Show {
  const show = createNewShow();
  show.personalities = [spot, wash];
  show.fixtures = ['1', '2', '3'].map((id) =>
    testFixture(id, { fixtureNumber: Number(id), address: Number(id) * 10, selected: true }),
  );
  show.fixtures.push(testFixture('w', { personalityId: 'wash', address: 100 }));
  show.fixtureSelectionOrder = ['3', '1', '2'];
  // Empties these lists of the new show, so tests find in them just what they put there. Its
  // playbacks stay, and one of them serves as a pattern further down.
  Object.assign(show, { cueLists: [], groups: [], showCues: [] });
  setUp(show);
  return show;
}

const manual = (value: number) => ({ value, source: 'manual' as const, updatedAt: 0 });
/**
 * Two lamps at 30 and one at 60: enough for a mixed value, with lamp 2 easy to tell from its
 * neighbours.
 */
const values = { 1: { dimmer: manual(30) }, 2: { dimmer: manual(60) }, 3: { dimmer: manual(30) } };

describe('what phones see', () => {
  it('has controls that stand where the lamps do, whatever Highlight makes of them', () => {
    const show = makeShow();
    // This light comes from a programmer with values, while the snapshot below has an empty one.
    // The controls therefore show 30 and mixed from the light, yet count as not programmed.
    const light = look({ show, programmer: { values } }).output;
    expect(snapshot({ show, light }).availableAttributes).toMatchObject([
      { key: 'dimmer', value: 30, mixed: true, programmed: false },
      { key: 'zoom', value: 0, mixed: false },
    ]);
  });

  it('is what the lamps do, and who makes them do it', () => {
    const state = snapshot({ show: makeShow(), programmer: { values } });
    expect([state.blind, snapshot({ show: makeShow(), programmer: { blind: true } }).blind]).toEqual([false, true]);
    expect(state.fixtures[1]).toMatchObject({
      value: 60,
      attributeValues: { dimmer: 60, zoom: 0 },
      locationName: 'Unassigned',
      trussChordName: '',
      segments: [],
    });
    const [universe] = state.universes;
    expect(universe?.channels).toHaveLength(512);
    // Lamp 2 has its dimmer at address 20, which is index 19 in the channels, but key 20 in the
    // sources. 60 percent of 255 is 153. The three dimmers are the active channels, as their zooms
    // stand at 0.
    expect([universe?.channels[19], universe?.activeChannels]).toEqual([153, 3]);
    expect(universe?.sources[20]).toMatchObject({
      fixtureId: '2',
      attribute: 'dimmer',
      source: 'Programmer (manual)',
      value: 60,
    });
  });

  it('has the attributes of the selected fixtures, or of the highlighted one', () => {
    const show = makeShow();
    const dimmer = (state: MavrinStateSnapshot) => state.availableAttributes.find(({ key }) => key === 'dimmer');
    const all = snapshot({ show, programmer: { values } });
    expect(all.selectedFixtureIds).toEqual(['3', '1', '2']);
    expect(dimmer(all)).toMatchObject({ value: 30, mixed: true, programmed: true, bank: 'dimmer' });
    // Not an arithmetic mean, whatever the name says: 30, 60 and 30 would give 40, and 30 is
    // expected.
    expect(all.programmerAverage).toEqual({ dimmer: 30, zoom: 0 });
    // The highlighted wash takes the place of the selection for the attributes alone; the selected
    // ids stay the three spots. It has no dimmer of its own, hence the virtual one, and its white
    // comes from a segment.
    const one = snapshot({ show, programmer: { values }, desk: { highlightedFixtureId: 'w' } });
    expect(one.availableAttributes.map(({ key }) => key)).toEqual(['dimmer', 'red', 'green', 'blue', 'white']);
    expect(dimmer(one)).toMatchObject({ name: 'Virtual Dimmer', mixed: false, programmed: false });
    expect(one.selectedFixtureIds).toHaveLength(3);
  });

  it('counts the lamps that the programmer holds beside the selected ones', () => {
    // Lamps 1 and 2 are held by values and the wash by an effect on its segment w.a, which counts
    // for the whole lamp. The effect on lamp 3 is disabled and holds nothing. With lamp 1
    // selected, 2 and the wash remain, which makes two.
    const held = (...selected: string[]) => {
      const show = makeShow((draft) => {
        for (const fixture of draft.fixtures) fixture.selected = selected.includes(fixture.id);
        const effect = { id: 'e', enabled: true, fixtureIds: ['w.a'], parameters: {} } as (typeof draft.effects)[0];
        draft.effects = [effect, { ...effect, id: 'off', enabled: false, fixtureIds: ['3'] }];
      });
      const { 1: one, 2: two } = values;
      return snapshot({ show, programmer: { values: { 1: one, 2: two } } }).heldBesides;
    };
    expect([held('1'), held('1', '2'), held('1', '2', 'w')]).toEqual([2, 1, 0]);
  });

  it('knows which lamps move, and whether Locate would take a position that somebody has set', () => {
    const show = makeShow((draft) => {
      draft.personalities = [testPersonality('spot', 'dimmer pan:position'), wash];
      for (const fixture of draft.fixtures) fixture.selected = fixture.id === '1';
    });
    // Three things must meet for a loss: the lamp is selected, the attribute is one of position,
    // and its value was set by hand. The cases below change one of them at a time; a value that
    // Locate itself wrote is no loss.
    const loses = (id: string, key: string, source: 'manual' | 'locate' = 'manual') =>
      snapshot({ show, programmer: { values: { [id]: { [key]: { ...manual(59), source } } } } }).losesPosition;
    expect(snapshot({ show }).fixtures.map(({ hasPosition }) => hasPosition)).toEqual([true, true, true, false]);
    expect(loses('1', 'pan')).toBe(true);
    expect([loses('2', 'pan'), loses('1', 'dimmer'), loses('1', 'pan', 'locate')]).toEqual([false, false, false]);
  });

  it('tells the ranges of functions, and shows pictures only of what turns', () => {
    const system = { p1: [0, 0], p2: [1, 0], p3: [0, 1], radius: 0.5 } as const;
    // The DMX range runs backwards, from 255 to 0, and is still expected as 0 to 100. Mode values
    // become percent too: 51 of 255 is 20. The mode master's name has to be traced to the key of
    // an attribute, dimmer.
    const channelFunction = {
      label: 'Spin',
      dmxFrom: 255,
      dmxTo: 0,
      modeMaster: 'Head_Dimmer',
      modeFrom: 0,
      modeTo: 51,
      channelSets: [
        { label: 'Fire', value: 5, dmxFrom: 0, dmxTo: 9, imageUrl: 'data:fire' },
        { label: 'Dots', value: 9, dmxFrom: 10, dmxTo: 19, imageUrl: 'data:dots' },
      ],
    } as ChannelFunction;
    const wheel = testAttribute('wheel:gobo', 2, {
      gdtf: { dmxFrom: 0, dmxTo: 127, channelFunctions: [channelFunction] },
    });
    const state = snapshot({
      show: makeShow((show) => {
        // The wheel has an animation system for Fire alone. Dots has a picture as well, but
        // doesn't turn, so toEqual below would fail if any picture came with it.
        const slots = [{ name: 'Fire', imageUrl: 'data:fire', animationSystem: system }];
        const metadata = { wheels: [{ name: 'W', slots }] } as never;
        show.personalities = [{ ...spot, attributes: [testAttribute('dimmer', 1), wheel], metadata }, wash];
      }),
    });
    const found = state.availableAttributes.find(({ key }) => key === 'wheel');
    // The range of the attribute itself ends at 127, so its maximum is about 49.8 percent,
    // although the function within it reaches 100.
    expect(found).toMatchObject({ min: 0, max: (127 / 255) * 100 });
    expect(found?.channelFunctions).toEqual([
      {
        label: 'Spin',
        min: 0,
        max: 100,
        modeMasterKey: 'dimmer',
        modeMin: 0,
        modeMax: 20,
        channelSets: [
          { label: 'Fire', value: 5, animationImageUrl: 'data:fire', animationViewBox: '0.25 0.25 0.5 0.5' },
          { label: 'Dots', value: 9 },
        ],
      },
    ]);
  });

  it('has playbacks in the order of their pages, with the cues around the present one', () => {
    const show = makeShow((draft) => {
      const list = makeList([{}, {}, {}], { id: 'list', active: true, currentStepIndex: 1 });
      draft.cueLists = [list];
      const [base] = draft.playbacks;
      // Builds on a playback of the new show, so a handle has every field and the test names those
      // that count.
      const handle = (id: string, parts: object) => ({ ...(base as Show['playbacks'][0]), id, ...parts });
      draft.playbackPages = [
        { id: 'two', number: 2, name: 'Two' },
        { id: 'one', number: 1, name: 'One' },
      ];
      const listed = { assignedType: 'cue-list', assignedId: 'list', flashLevel: 10, level: 0, active: false };
      draft.masters = [createMaster('speed', 1, 0)];
      const speed = { assignedType: 'master', assignedId: draft.masters[0]?.id, level: 50 };
      // Deliberately out of order. Expected are the pages by number, handles by number within a
      // page, and last the handle whose page doesn't exist.
      draft.playbacks = [
        handle('speed', { pageId: 'two', handleNumber: 2, ...speed }),
        handle('lost', { pageId: 'gone', handleNumber: 1, ...listed, assignedId: 'gone' }),
        handle('b', { pageId: 'two', handleNumber: 1, assignedType: 'empty', level: 0, active: false }),
        handle('a', { pageId: 'one', handleNumber: 2, ...listed, buttonDrawingId: 'd', hideButtonText: undefined }),
      ];
    });
    const state = snapshot({ show, levels: { a: { fader: 70 } }, pictures: { d: 'data:svg' } });
    expect(state.playbackPages.map(({ id }) => id)).toEqual(['one', 'two']);
    // The live fader of 70 wins over the stored level 0, and the handle counts as active although
    // the show says otherwise. The lost one has its fader at 0 and is active at 10 through its
    // flash level.
    expect(state.playbacks.map(({ id, level, masterLevel, active }) => [id, level, active, masterLevel])).toEqual([
      ['a', 70, true, undefined],
      ['b', 0, false, undefined],
      ['speed', 50, true, 100],
      ['lost', 10, true, undefined],
    ]);
    const [cue] = state.cueLists;
    expect(state.playbacks[0]).toMatchObject({
      buttonImageUrl: 'data:svg',
      hideButtonText: true,
      cueListWindow: { currentCue: cue?.currentCue, nextCue: cue?.nextCue, active: true },
    });
    // Its list doesn't exist, so there are no cues to show.
    expect(state.playbacks[3]).not.toHaveProperty('cueListWindow');
    expect(cue?.steps).toHaveLength(3);
    expect(cue?.loweredHandle).toBeUndefined();
    // With fader and flash both at 0 the list still runs but gives no light. The 2 is the handle
    // number of the playback that would raise it, a on page one.
    const [dark] = snapshot({ show, levels: { a: { fader: 0, flash: 0 } } }).cueLists;
    expect(dark?.loweredHandle).toBe(2);
  });

  // Timecode from outside may be silent for a moment: 700 milliseconds don't count as waiting, 800
  // do, and neither does a show cue that isn't running. One that has never received any waits, and
  // so does one with an armed song.
  it.each([
    [{}, false],
    [{ running: true, timecodeSource: 'ltc', lastReceivedAt: now - 700 }, false],
    [{ running: true, timecodeSource: 'ltc', lastReceivedAt: now - 800 }, true],
    [{ running: true, timecodeSource: 'ltc' }, true],
    [{ armedSongId: 's2' }, true],
  ])('knows whether a show cue waits: %o', (parts, waiting) => {
    const song = { cueListId: 'list', enabled: true, notes: '' };
    const show = makeShow((draft) => {
      draft.cueLists = [makeList([{}], { id: 'list' })];
      const songs = [
        { ...song, id: 's2', name: 'Second', masterStartTime: 90.5 },
        { ...song, id: 's1', name: 'First', masterStartTime: 0, cueListId: 'gone' },
      ];
      // At 25 frames a second, position 3 reads 00:00:03:00. The song at 90.5 seconds starts at 1
      // minute 30 and 12.5 frames, written as frame 12. The other song points to a list that isn't
      // there and is reported as missing.
      const plain = {
        id: 'c',
        name: 'Show',
        songs,
        timecodeSource: 'internal',
        frameRate: 25,
        playbackMode: 'timecode',
      };
      draft.showCues = [{ ...plain, position: 3, running: false, ...parts } as never];
    });
    expect(snapshot({ show }).showCues[0]).toMatchObject({
      waiting,
      masterTime: '00:00:03:00',
      nextSong: 'Second',
      songs: [{ startLabel: '00:01:30:12', missing: false }, { missing: true }],
    });
  });
});

it('sends only what is new, and goes on with the light as it was until it fits the patch', () => {
  const send = sender();
  const show = makeShow();
  const inputs = look({ show, programmer: { values } });
  // The second call reuses the very same show, programmer and light objects and replaces the desk
  // alone, so nothing else may be in its order. The worker must fill in the rest from the first.
  const [first, second] = [send(inputs), send({ ...inputs, desk: { ...inputs.desk, activePageId: 'x' } })];
  expect(Object.keys(second.order)).toEqual(['type', 'desk']);
  expect(second.state).toEqual({ ...first.state, activePageId: 'x' });

  const larger = { ...show, fixtures: [...show.fixtures, testFixture('new', { address: 200 })] };
  // The show has a fifth lamp already, while this output was calculated for four and without
  // programmer values. Had it been used, the dimmers would be dark; the universes must stay as in
  // the first state. One record is fresh, since the other lamps are the same objects as before.
  const early = send({ ...inputs, show: larger, output: look({ show }).output });
  expect(early.order.show?.fresh).toHaveLength(1);
  expect(early.state.fixtures).toHaveLength(5);
  expect(early.state.universes).toEqual(first.state.universes);
});
