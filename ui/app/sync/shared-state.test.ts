import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { seededRandom } from '../../../domain/core/order';
import { makeList } from '../../../domain/cues/test-lists';
import { normaliseMacro } from '../../../domain/macros/normalise';
import { testFixture, testPersonality } from '../../../domain/patch/test-records';
import type { Palette } from '../../../domain/records/palettes';
import { createNewShow } from '../../../domain/show-file/new-show';
import type { SharedAppStatePatch } from '../../../host/bridge/channels';
import { startMacroRecording } from '../../commands/actions/recording';
import { addPanel } from '../../commands/layout/panels';
import { recallView, recordView } from '../../commands/layout/views';
import { movePlaybackFader, setPlaybackFader } from '../../commands/playback/faders';
import { setPlaybackFlash, timedFlashPlayback } from '../../commands/playback/flashes';
import { setBlackout } from '../../commands/playback/grand-master';
import { addPlaybackPage, deletePlaybackPage } from '../../commands/playback/pages';
import { releasePlayback } from '../../commands/playback/release';
import { clearProgrammer } from '../../commands/programmer/clear';
import { toggleHighlight } from '../../commands/programmer/highlight';
import { recallPalette } from '../../commands/programmer/palettes/recall';
import { valuesToRecord } from '../../commands/programmer/record/contents';
import { selectFixtures } from '../../commands/programmer/selection';
import { setProgrammerValue, testPalette } from '../../commands/programmer/test-desk';
import { choosingPhone } from '../../commands/remote/chooser';
import { handleMavrinCommand } from '../../commands/remote/commands';
import { startApp } from '../../start/start';
import { replaceShow } from '../files/open-show';
import { saveCurrentShow } from '../files/show-commands';
import { storedForm } from '../files/stored-form';
import { recordUndoHistory, redoShow, undoShow } from '../history';
import { updateShowRuntime } from '../show-changes';
import { noDialogs } from '../stores/dialogs';
import {
  createTestApp,
  createTestClock,
  createTestHost,
  editProgrammer,
  editShow,
  pass,
  type TestApp,
  type TestClock,
} from '../testing';

let clock: TestClock;
let host: ReturnType<typeof createTestHost>;
let first: TestApp;
let second: TestApp;

const open = (windowId: string, methods = {}) => {
  const app = createTestApp({ clock, bridge: host.connect(windowId, methods) });
  startApp(app);
  return app;
};
const showOf = (app: TestApp) => app.show.getState().show;
const rename = (app: TestApp, name: string) =>
  editShow(app, (show) => {
    show.name = name;
  });
const go = (app: TestApp, step: number) =>
  updateShowRuntime(app, ({ cueLists: [cueList] }) => {
    if (cueList) cueList.currentStepIndex = step;
  });
const stepOf = (app: TestApp) => showOf(app).cueLists[0]?.currentStepIndex;
const setLevel = (app: TestApp, id: string, fader: number) =>
  app.playback.setState(({ levels }) => ({ levels: { ...levels, [id]: { ...levels[id], fader } } }));

/** All that windows have in common. */
const common = (app: TestApp) => {
  const { show, path, savedLayouts } = app.show.getState();
  const { programmer, selectedSceneObjectIds } = app.programmer.getState();
  const { levels } = app.playback.getState();
  const timing = app.timing.getState();
  const all = { show, path, savedLayouts, programmer, selectedSceneObjectIds, levels, timing };
  return JSON.parse(JSON.stringify(all));
};

const saved: (string | undefined)[] = [];
/** What the first window has told the host. */
const dirty: boolean[] = [];

beforeEach(async () => {
  clock = createTestClock();
  host = createTestHost(clock);
  saved.length = 0;
  dirty.length = 0;
  const saveShow = async (_: unknown, path?: string) => {
    saved.push(path);
    return { ok: true, path: path ?? '/new.kestrane.json' };
  };
  first = open('window-1', { saveShow, setShowDirtyState: (isDirty: boolean) => dirty.push(isDirty) });
  await pass(clock, 100);
  second = open('window-2', { saveShow });
  await pass(clock, 100);
});

const warn = vi.spyOn(console, 'warn');
afterEach(() => expect(warn).not.toHaveBeenCalled());

describe('several windows on one show', () => {
  it('gives a window that opens later the whole state', async () => {
    rename(second, 'Tour');
    setLevel(first, 'pb-1-1', 40);
    editProgrammer(second, ({ values }) => {
      values.spot = { dimmer: { value: 50, source: 'manual', updatedAt: 1 } };
    });
    await pass(clock, 100);
    const third = open('window-3');
    await pass(clock, 100);
    expect(common(third)).toEqual(common(first));
    expect(common(third)).toMatchObject({ show: { name: 'Tour' }, levels: { 'pb-1-1': { fader: 40 } } });
  });

  it('sends an edit and a GO of one event together, and nothing comes back', async () => {
    const before = host.published.length;
    rename(second, 'Tour');
    go(second, 1);
    await pass(clock, 200);
    expect(host.published).toHaveLength(before + 1);
    expect(showOf(first).name).toBe('Tour');
    expect(stepOf(first)).toBe(1);
  });

  it('undoes an edit of another window, but not what runs there', async () => {
    updateShowRuntime(first, (show) => {
      show.cueLists = [makeList([{}, {}, {}], { active: true })];
    });
    await pass(clock, 100);
    rename(second, 'Second');
    clock.advance(1000);
    rename(first, 'First');
    go(first, 1);
    await pass(clock, 100);
    undoShow(second);
    expect([showOf(second).name, stepOf(second)]).toEqual(['Kestrane Show', 1]);
    go(first, 2);
    await pass(clock, 100);
    redoShow(second);
    expect([showOf(second).name, stepOf(second)]).toEqual(['First', 2]);
    await pass(clock, 100);
    expect(common(second)).toEqual(common(first));
  });

  it('leaves a blackout of another window alone, also once that has taken it back', async () => {
    const isDark = () => [first, second].map((app) => showOf(app).blackout);
    rename(second, 'Second');
    setBlackout(first, true);
    await pass(clock, 1000);
    undoShow(second);
    await pass(clock, 100);
    expect(isDark()).toEqual([true, true]);
    rename(second, 'In the dark');
    await pass(clock, 100);
    undoShow(first);
    await pass(clock, 100);
    expect(isDark()).toEqual([false, false]);
    undoShow(second);
    await pass(clock, 100);
    expect(isDark()).toEqual([false, false]);
  });

  it.each<[string, (app: TestApp) => void, number, number]>([
    ['a hand on the fader', (app) => movePlaybackFader(app, 'pb-1-3', 40), 40, 0],
    ['a fade to 0', (app) => setPlaybackFader(app, 'pb-1-3', 0, { fadeOut: 1 }), 0, 0],
    ['a release', (app) => releasePlayback(app, 'pb-1-3'), 0, 0],
    ['a flash that is held', (app) => setPlaybackFlash(app, 'pb-1-3', 80), 100, 80],
  ])('ends what another window fades: %s', async (_, act, fader, flash) => {
    setPlaybackFader(second, 'pb-1-3', 100, { fadeIn: 4 });
    timedFlashPlayback(second, 'pb-1-3', { duration: 2 });
    await pass(clock, 1000);
    act(first);
    await pass(clock, 5000);
    for (const app of [first, second]) expect(app.playback.getState().levels['pb-1-3']).toEqual({ fader, flash });
  });

  it('says each thing once when two windows change something at the same moment', async () => {
    const before = host.published.length;
    rename(first, 'Tour');
    go(second, 2);
    await pass(clock, 300);
    expect([showOf(second).name, stepOf(first)]).toEqual(['Tour', 2]);
    expect(host.published).toHaveLength(before + 2);
  });

  it('shows both palettes when two windows record into the same free place, and both macros', async () => {
    const record = (app: TestApp, id: string) =>
      editShow(app, ({ palettes, macros }) => {
        palettes.push({ ...palettes[0], id, number: 50 } as never);
        macros.push(normaliseMacro({ id, number: 50 }, 0));
      });
    record(first, 'a');
    record(second, 'b');
    await pass(clock, 300);
    const { palettes, macros } = showOf(second);
    for (const list of [palettes, macros]) {
      const numbers = list.flatMap(({ id, number }) => (number >= 50 ? [[id, number]] : []));
      expect(numbers.sort()).toEqual([
        ['a', 50],
        ['b', 51],
      ]);
    }
    expect(common(second)).toEqual(common(first));
  });

  it('counts an edit as unsaved that comes from another window after the save', async () => {
    rename(first, 'Tour');
    await pass(clock, 100);
    rename(second, 'Later');
    expect(await saveCurrentShow(first)).toBe(true);
    expect(dirty.at(-1)).toBe(false);
    await pass(clock, 100);
    expect([showOf(first).name, dirty.at(-1)]).toEqual(['Later', true]);
    // A GO is not worth a question.
    dirty.length = 0;
    updateShowRuntime(second, () => {});
    await pass(clock, 100);
    expect(dirty).toEqual([]);
  });

  it('sends again what the host did not get, still as an edit', async () => {
    const bridge = host.connect('window-3');
    const third = createTestApp({ clock, bridge });
    startApp(third);
    await pass(clock, 100);
    vi.spyOn(bridge, 'publishSharedAppState').mockRejectedValueOnce(new Error('The connection was interrupted'));
    rename(third, 'Tour');
    await pass(clock, 100);
    expect(warn).toHaveBeenCalledTimes(1);
    warn.mockClear();
    dirty.length = 0;
    await pass(clock, 1000);
    expect([showOf(first).name, dirty]).toEqual(['Tour', [true]]);
  });

  it('stays one of several windows when the connection breaks while it joins', async () => {
    rename(first, 'Tour');
    await pass(clock, 100);
    const bridge = host.connect('window-3');
    vi.spyOn(bridge, 'getSharedAppState').mockRejectedValueOnce(new Error('The connection was interrupted'));
    const third = createTestApp({ clock, bridge });
    startApp(third);
    await pass(clock, 1200);
    expect(warn).toHaveBeenCalledTimes(1);
    warn.mockClear();
    expect(third.window.getState().context?.isPrimary).toBe(false);
    for (const app of [first, third]) expect(showOf(app).name).toBe('Tour');
  });

  it('joins again when it has missed something, and keeps its own changes', async () => {
    host.lost.add('window-2');
    rename(first, 'Missed');
    await pass(clock, 100);
    host.lost.clear();
    go(second, 2);
    setLevel(first, 'pb-1-1', 60);
    await pass(clock, 300);
    expect(showOf(second).name).toBe('Missed');
    expect(common(second)).toEqual(common(first));
    expect(stepOf(first)).toBe(2);
  });

  it('puts out a flash that another window has begun a moment before the release', async () => {
    releasePlayback(first, 'pb-1-3');
    await pass(clock, 200);
    timedFlashPlayback(second, 'pb-1-3', { duration: 1 });
    await pass(clock, 10);
    releasePlayback(first, 'pb-1-3');
    await pass(clock, 100);
    movePlaybackFader(first, 'pb-1-4', 40);
    await pass(clock, 3000);
    for (const app of [first, second]) expect(app.playback.getState().levels['pb-1-3']?.flash ?? 0).toBe(0);
  });

  it('begins another show without what a window is still fading into the last one', async () => {
    const fixtures = showOf(second).fixtures.map(({ id }) => id);
    selectFixtures(second, fixtures);
    second.timing.setState({ fadeTime: 2 });
    recallPalette(second, showOf(second).palettes.find(({ type }) => type === 'colour') as Palette);
    setPlaybackFader(second, 'pb-1-3', 100, { fadeIn: 2 });
    // The first step and the new show cross on their way.
    await pass(clock, 22);
    replaceShow(first, createNewShow({ name: 'Other' }), '');
    await pass(clock, 3000);
    for (const app of [first, second]) {
      expect(app.programmer.getState()).toMatchObject({ live: { values: {} }, arriving: [] });
      expect(app.playback.getState().levels).toEqual({});
    }
  });

  it('loses nothing while live changes come all the time', async () => {
    const stop = clock.every(30, () => go(first, ((stepOf(first) ?? 0) + 1) % 3));
    for (let turn = 1; turn <= 10; turn += 1) {
      const app = turn % 2 ? second : first;
      editShow(app, (show) => show.macros.push({ id: `macro-${turn}`, name: `Macro ${turn}` } as never));
      setLevel(second, 'pb-1-1', turn);
      setLevel(first, 'pb-1-2', turn);
      await pass(clock, 100);
    }
    stop();
    await pass(clock, 200);
    expect(showOf(first).macros.filter(({ name }) => /^Macro \d+$/.test(name))).toHaveLength(10);
    expect(common(second)).toEqual(common(first));
    expect(first.playback.getState().levels).toMatchObject({ 'pb-1-1': { fader: 10 }, 'pb-1-2': { fader: 10 } });
  });

  it.each(['seed1', 'seed7', 'seed113', 'seed232', 's8', 's19'])(
    'agrees whatever the windows do at once (%s)',
    async (seed) => {
      const random = seededRandom(seed);
      const pick = (count: number) => Math.floor(random() * count);
      const deeds: ((app: TestApp, turn: number) => void)[] = [
        (app, turn) => rename(app, `Name ${turn}`),
        (app, turn) => turn % 5 === 0 && replaceShow(app, createNewShow({ name: `Show ${turn}` }), `/new-${turn}`),
        (app) => go(app, pick(3)),
        (app, turn) => setLevel(app, `pb-1-${pick(3) + 1}`, turn % 100),
        (app, turn) => app.timing.setState({ fadeTime: turn % 60, effectBpm: 60 + (turn % 90) }),
        (app, turn) => app.show.setState({ path: `/show-${turn}` }),
        (app, turn) => editShow(app, (show) => show.palettes.unshift(testPalette(`p${turn}`, { red: 1 }))),
        (app) => editShow(app, (show) => show.palettes.splice(pick(show.palettes.length), 1)),
        (app, turn) =>
          editProgrammer(app, ({ values }) => {
            values[`f${pick(3)}`] = { dimmer: { value: turn % 100, source: 'manual', updatedAt: turn } };
          }),
        (app) =>
          app.show.setState(({ savedLayouts }) => ({
            savedLayouts: savedLayouts.map((v) => ({ ...v, slot: pick(9) })),
          })),
        (app, turn) => timedFlashPlayback(app, `pb-1-${pick(3) + 1}`, { duration: (turn % 10) / 20 }),
        (app) => releasePlayback(app, `pb-1-${pick(3) + 1}`),
        () => {
          host.lost.add('window-2');
          clock.after(pick(30), () => host.lost.clear());
        },
      ];
      for (let turn = 0; turn < 400; turn += 1) {
        deeds[pick(deeds.length)]?.(pick(2) ? first : second, turn);
        await pass(clock, pick(12));
      }
      // Who has missed the last word hears it with the next.
      await pass(clock, 100);
      first.timing.setState({ fadeTime: 0.5 });
      await pass(clock, 2000);
      const count = host.published.length;
      await pass(clock, 200);
      expect(host.published).toHaveLength(count);
      expect(common(second)).toEqual(common(first));
      expect(host.state?.show).toEqual(common(first).show);
      expect(host.state?.currentShowPath).toBe(common(first).path);
    },
  );

  it('opens a show everywhere together with its file', async () => {
    first.show.setState({ path: '/old' });
    await pass(clock, 100);
    const show = createNewShow({ name: 'Other' });
    replaceShow(second, show, '/other');
    go(first, 2);
    const seen = new Set<string>();
    first.show.subscribe(({ show: { name }, path }) => seen.add(`${name} ${path}`));
    await pass(clock, 200);
    expect([...seen].filter((pair) => pair !== 'Kestrane Show /old')).toEqual(['Other /other']);
    expect(common(first)).toEqual(common(second));
    expect(first.show.getState().path).toBe('/other');
    // The same file a second time, and then another one.
    replaceShow(second, createNewShow({ name: 'Third' }), '/other');
    await pass(clock, 200);
    replaceShow(second, createNewShow({ name: 'Fourth' }), '/fourth');
    await pass(clock, 200);
    expect(await saveCurrentShow(first)).toBe(true);
    expect(saved).toEqual(['/fourth']);
  });

  it('puts all faders where the file has them when the same show is opened again', async () => {
    const show = showOf(first);
    replaceShow(first, show, '/tour');
    await pass(clock, 200);
    setLevel(first, 'pb-1-1', 40);
    setPlaybackFader(second, 'pb-1-3', 100, { fadeIn: 4 });
    await pass(clock, 1000);
    replaceShow(first, show, '/tour');
    await pass(clock, 4000);
    for (const app of [first, second]) expect(app.playback.getState().levels).toEqual({});
    // A page that loads anew finds the levels of the running show.
    setLevel(second, 'pb-1-1', 60);
    await pass(clock, 100);
    const third = open('window-3');
    await pass(clock, 100);
    for (const app of [first, third]) expect(app.playback.getState().levels).toEqual({ 'pb-1-1': { fader: 60 } });
  });

  it('does not mix the old show into one that was just opened', async () => {
    rename(first, 'Old');
    await pass(clock, 36);
    replaceShow(second, createNewShow({ name: 'Other' }), '/other');
    await pass(clock, 300);
    expect([showOf(first).name, showOf(second).name]).toEqual(['Other', 'Other']);
  });

  it('never gives a new show the file of the old one', async () => {
    replaceShow(first, createNewShow({ name: 'Other' }), '/other');
    await pass(clock, 2);
    // The second window has not heard of it yet, and has just saved the old show under another name.
    expect(showOf(second).name).not.toBe('Other');
    second.show.setState({ path: '/old' });
    await pass(clock, 300);
    for (const window of [first, second, open('window-3')]) {
      await pass(clock, 100);
      expect([showOf(window).name, window.show.getState().path]).toEqual(['Other', '/other']);
    }
  });

  it('takes over a new show although a change of the old one is under way', async () => {
    updateShowRuntime(second, ({ cueLists }) => cueLists.pop());
    await pass(clock, 34);
    replaceShow(first, createNewShow({ name: 'Other' }), '/other');
    await pass(clock, 300);
    expect(showOf(second).name).toBe('Other');
    expect(common(second)).toEqual(common(first));
  });

  it('opens a show everywhere that follows closely on an edit', async () => {
    rename(second, 'Edited');
    await pass(clock, 37);
    replaceShow(second, createNewShow({ name: 'Other' }), '/other');
    setLevel(second, 'pb-1-1', 70);
    await pass(clock, 300);
    expect(showOf(first).name).toBe('Other');
    expect(common(first)).toEqual(common(second));
  });

  it('takes over the panels of a new show, and leaves those of a show that it has', async () => {
    const show = createNewShow({ name: 'Other' });
    const view = { ...show.views[0], id: 'wide', windows: [{ id: 'x', view: 'patch', x: 1, y: 1, w: 9, h: 9 }] };
    replaceShow(first, { ...show, views: [view as never], activeViewId: 'wide' }, '');
    await pass(clock, 200);
    const panels = () => second.layout.getState().windows.map(({ id }) => id);
    expect(panels()).toEqual(['x']);
    second.layout.setState({ windows: [] });
    rename(first, 'Again');
    await pass(clock, 30);
    expect(panels()).toEqual([]);
  });

  it('fades a palette in everywhere, until any window clears it', async () => {
    const { fixtures, palettes } = showOf(second);
    const [id = ''] = fixtures.map((fixture) => fixture.id);
    const level = (app: TestApp) => app.programmer.getState().live.values[id]?.dimmer?.value ?? 0;
    selectFixtures(second, [id]);
    second.timing.setState({ fadeTime: 2 });
    const recall = () => recallPalette(second, palettes.find(({ type }) => type === 'colour') as Palette);
    // A hand wins, whether or not the last step has arrived.
    for (const time of [1000, 1010, 1020]) {
      recall();
      await pass(clock, time);
      setProgrammerValue(first, id, 'dimmer', 7);
      await pass(clock, 2000);
      expect([level(first), level(second)]).toEqual([7, 7]);
      clearProgrammer(first);
      await pass(clock, 100);
    }
    recall();
    await pass(clock, 1000);
    expect(Math.abs(level(first) - 50)).toBeLessThan(10);
    expect(valuesToRecord(first)[id]?.dimmer?.value).toBe(100);
    clearProgrammer(first);
    await pass(clock, 2000);
    expect([level(first), level(second)]).toEqual([0, 0]);
    // The next press on it is a recall again.
    expect(second.programmer.getState().recalledPaletteId).toBeNull();
    expect(common(second)).toEqual(common(first));
  });

  it('knows in each window which phone has chosen, and highlights on the stage what any window highlights', async () => {
    const [id = ''] = showOf(second).fixtures.map((fixture) => fixture.id);
    const highlighted = () => [first, second].map((app) => app.programmer.getState().highlightedFixtureId);
    handleMavrinCommand(first, { type: 'fixture.select', fixtureIds: [id] }, 'phone');
    await pass(clock, 200);
    expect(choosingPhone(second)).toBe('phone');
    toggleHighlight(second);
    await pass(clock, 200);
    expect(highlighted()).toEqual([id, id]);
    selectFixtures(first, []);
    await pass(clock, 200);
    expect(highlighted()).toEqual([null, null]);
  });

  it('goes on with nothing of the last show when another window opens one', async () => {
    second.modes.setState({ globalMode: 'delete', latch: true });
    second.dialogs.setState({ itemEditor: { kind: 'playback', id: 'pb-1-1' } });
    second.programmer.setState({ highlightedFixtureId: showOf(second).fixtures[0]?.id ?? null });
    second.playback.setState({ selectedPlaybackId: 'pb-1-1', selectedCueListId: 'cue-list-1' });
    rename(second, 'Old');
    startMacroRecording(second, showOf(second).macros[0]?.id ?? '');
    await pass(clock, 200);
    replaceShow(first, createNewShow({ name: 'Other' }), '');
    await pass(clock, 200);
    expect(second.modes.getState()).toMatchObject({ globalMode: 'none', latch: false });
    expect(second.dialogs.getState()).toEqual(noDialogs);
    expect(second.programmer.getState().highlightedFixtureId).toBeNull();
    expect(second.playback.getState()).toMatchObject({ selectedPlaybackId: null, selectedCueListId: null });
    expect(second.macros.getState().recordingMacroId).toBeNull();
    undoShow(second);
    expect(showOf(second).name).toBe('Other');
  });

  it('keeps what one window has arranged on a view that another one still shows as it was', async () => {
    const views = () => first.show.getState().savedLayouts;
    const recall = async (app: TestApp, place: number) => {
      const view = views()[place];
      if (view) recallView(app, view);
      await pass(clock, 200);
    };
    recordView(first, 2);
    await recall(first, 0);
    addPanel(first, 'groups');
    await recall(first, 1);
    expect(storedForm(second).views?.[0]?.windows).toHaveLength(5);
    await recall(second, 1);
    expect(views().map(({ windows }) => windows.length)).toEqual([5, 4]);

    // Who moves something there has the last word.
    addPanel(first, 'groups');
    await pass(clock, 200);
    addPanel(second, 'views');
    await recall(second, 0);
    expect(views()[1]?.windows.map(({ view }) => view)).not.toContain('groups');
    expect(second.layout.getState().windows).toHaveLength(5);
  });

  it('leaves lamps where a palette has brought them while another window sets values', async () => {
    editShow(first, (show) => {
      show.personalities.push(testPersonality('spot', 'dimmer red green blue'));
      show.fixtures = ['1', '2'].map((id) => testFixture(id, { fixtureNumber: Number(id), address: 10 * Number(id) }));
    });
    const redOf = (app: TestApp, id: string) => app.programmer.getState().live.values[id]?.red?.value;
    first.timing.setState({ fadeTime: 2, fixtureOffset: 1 });
    selectFixtures(first, ['1', '2']);
    recallPalette(first, testPalette('Red', { red: 100 }));
    await pass(clock, 1500);
    expect(redOf(first, '1')).toBe(100);
    setProgrammerValue(second, '2', 'dimmer', 50);
    await pass(clock, 100);
    expect(redOf(first, '1')).toBe(100);
    await pass(clock, 1000);
    for (const app of [first, second]) expect([redOf(app, '1'), redOf(app, '2')]).toEqual([100, 100]);
  });

  it('keeps all of what two windows change at the same time, also for one that opens later', async () => {
    const random = seededRandom('both hands');
    host = createTestHost(clock, 12);
    const [one, other] = [open('window-1'), open('window-2')];
    await pass(clock, 200);
    setPlaybackFader(one, 'pb-1-3', 100);
    await pass(clock, 200);
    for (let round = 0; round < 5; round += 1) {
      setPlaybackFader(one, 'pb-1-3', 100 * (round % 2), { fadeIn: 0.5, fadeOut: 0.5 });
      for (let level = 1; level <= 40; level += 1) {
        movePlaybackFader(other, 'pb-1-4', level);
        await pass(clock, 5 + Math.floor(random() * 25));
      }
      await pass(clock, 300);
      const late = open(`late-${round}`);
      await pass(clock, 200);
      for (const app of [one, other, late]) {
        const { levels } = app.playback.getState();
        expect([levels['pb-1-3']?.fader, levels['pb-1-4']?.fader]).toEqual([100 * (round % 2), 40]);
      }
    }
  });

  it('leaves a playback page that is gone, because controllers work the one that is open', async () => {
    addPlaybackPage(second);
    await pass(clock, 100);
    const page = second.playback.getState().activePageId;
    first.playback.setState({ activePageId: page });
    void deletePlaybackPage(second, page);
    second.dialogs.getState().question?.answer(true);
    await pass(clock, 100);
    expect(first.playback.getState().activePageId).toBe('page-1');
  });

  it('leaves alone what belongs to another show or does not exist', async () => {
    const bridge = host.connect('window-3');
    rename(second, 'Mine');
    bridge.publishSharedAppState({
      showPatch: { ...showOf(first), id: 'another', cueLists: [] },
      selectedSceneObjectIds: ['nothing'],
    });
    await pass(clock, 200);
    expect(showOf(first).name).toBe('Mine');
    expect(showOf(first).cueLists.length).toBeGreaterThan(0);
    expect(first.programmer.getState().selectedSceneObjectIds).toEqual([]);
  });
});

it('waits for what takes long to arrive, and then for what came after it', async () => {
  const slow = createTestHost(clock, 15_000);
  const app = createTestApp({ clock, bridge: slow.connect('window-1') });
  startApp(app);
  await pass(clock, 200_000);
  rename(app, 'A plan with its models');
  await pass(clock, 1000);
  const flushed = vi.fn();
  app.sync.flush().then(flushed);
  rename(app, 'Edited meanwhile');
  await pass(clock, 80_000);
  expect(flushed).toHaveBeenCalledWith(true);
});

it('names the show that undo brings back, which the host still has, instead of sending all of it', async () => {
  const from = host.published.length;
  for (const id of ['tour', 'other']) {
    const show = createNewShow({ name: id });
    recordUndoHistory(first, `Open ${id}`, { always: true });
    replaceShow(first, show, `/${id}`, { id, show: { ...show } });
    await pass(clock, 1000);
  }
  undoShow(first);
  await pass(clock, 1000);
  expect(first.show.getState()).toMatchObject({ path: '/tour', show: { name: 'tour' } });
  const published: SharedAppStatePatch[] = host.published.slice(from);
  const shows = published.flatMap(({ show, showOrigin }) => (show ? 'whole' : (showOrigin ?? [])));
  expect(shows).toEqual(['tour', 'other', 'tour']);
});
