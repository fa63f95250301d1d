import { describe, expect, it } from 'vitest';
import { finish, letOthersIn, type Steps } from '../../domain/core/steps';
import type { Show } from '../../domain/records/show';
import { createNewShow } from '../../domain/show-file/new-show';
import { openShowFromHost, saveCurrentShow, startNewShow } from './files/show-commands';
import { captureAppSnapshot, recordUndoHistory, redoShow, restoreUndoHistoryEntry, undoShow } from './history';
import { applyDesktopPreferences } from './preferences';
import { redoProgrammer, undoProgrammer } from './programmer-changes';
import {
  setSceneObjectsVisible,
  setShowSetting,
  updateShow,
  updateShowInSlices,
  updateShowRuntime,
} from './show-changes';
import { noDialogs } from './stores/dialogs';
import { createTestApp, editProgrammer, editShow, fakeBridge, readDocument, type TestApp } from './testing';

function start() {
  const dirty: boolean[] = [];
  const app = createTestApp({ bridge: fakeBridge({ setShowDirtyState: (isDirty) => void dirty.push(isDirty) }) });
  return { app, dirty };
}
const nameOf = (app: TestApp) => app.show.getState().show.name;
const status = (app: TestApp) => app.status.store.getState().text;
const labels = (app: TestApp) => {
  const { undo, redo } = app.history.getState();
  return { undo: undo.map(({ label }) => label), redo: redo.map(({ label }) => label) };
};
function rename(app: TestApp, name: string, pause = 600) {
  updateShow(
    app,
    (show) => {
      show.name = name;
    },
    `Rename to ${name}`,
  );
  app.clock.advance(pause);
}

describe('a change of the show', () => {
  it('makes new only what it touched, and leaves the old show as it was', () => {
    const { app } = start();
    const before = app.show.getState().show;
    const copy = structuredClone(before);
    editShow(app, ({ fixtures: [fixture] }) => {
      if (fixture) fixture.name = 'Key light';
    });
    const after = app.show.getState().show;
    expect(after.fixtures[0]?.name).toBe('Key light');
    expect(after.cueLists).toBe(before.cueLists);
    expect(after.personalities).toBe(before.personalities);
    expect(before).toEqual(copy);
  });

  it('that takes long keeps what others have changed meanwhile, and is one step to undo', async () => {
    const { app } = start();
    const label = 'Import a rig';
    const long = async (meanwhile: () => void) => {
      app.clock.inSlices = async (steps) => {
        steps.next();
        app.clock.advance(600);
        meanwhile();
        return finish(steps);
      };
      const recipe = function* (show: Show): Steps<void> {
        yield;
        for (const fixture of show.fixtures) fixture.name += ' hung';
      };
      await updateShowInSlices(app, recipe, label);
      const { name, fixtures } = app.show.getState().show;
      return [name, fixtures[0]?.name, labels(app).undo.at(-1)];
    };
    const editName = () =>
      editShow(app, (show) => {
        show.name = 'Tour';
      });
    expect(await long(editName)).toEqual(['Tour', 'MAC Viper 1 hung', label]);
    undoShow(app);
    const editTheSame = () =>
      editShow(app, ({ fixtures: [fixture] }) => {
        if (fixture) fixture.name = 'Key';
      });
    expect(await long(editTheSame)).toEqual(['Tour', 'Key hung', label]);
    undoShow(app);
    expect(app.show.getState().show.fixtures[0]?.name).toBe('Key');
    await expect(long(() => startNewShow(app))).rejects.toThrow('Another show was opened meanwhile');
    expect(app.show.getState().show.fixtures[0]?.name).toBe('MAC Viper 1');
  });

  it('tells the host only what is a change of the operator', async () => {
    const { app, dirty } = start();
    setShowSetting(app, 'confirmDestructiveActions', true);
    setSceneObjectsVisible(app, ['nothing'], false);
    updateShow(app, () => {}, 'Draw', { runtime: true, scope: 'rig-drawings' });
    expect(dirty).toEqual([]);
    const changes = [
      () => setShowSetting(app, 'visualiserMode', '3d'),
      () => updateShow(app, () => {}, 'Draw', { history: false, scope: 'rig-drawings' }),
      () => updateShowRuntime(app, () => {}),
    ];
    for (const change of changes) {
      change();
      await letOthersIn();
    }
    expect(dirty).toEqual([true, true, true]);
    expect(labels(app).undo).toEqual([]);
  });
});

describe('undo', () => {
  it('takes a burst of changes back as one, and goes forth and back', () => {
    const { app } = start();
    rename(app, 'A', 100);
    rename(app, 'B');
    rename(app, 'C');
    undoShow(app);
    expect([nameOf(app), status(app)]).toEqual(['B', 'Undid Rename to C']);
    undoShow(app);
    expect(nameOf(app)).toBe('Kestrane Show');
    undoShow(app);
    expect(status(app)).toBe('Nothing to undo');
    redoShow(app);
    redoShow(app);
    expect([nameOf(app), status(app)]).toEqual(['C', 'Redid Rename to C']);
    undoShow(app);
    app.clock.advance(1);
    rename(app, 'D');
    expect(labels(app)).toEqual({ undo: ['Rename to A', 'Rename to D'], redo: [] });
  });

  it('goes back to any of the last twenty', () => {
    const { app } = start();
    for (let turn = 1; turn <= 21; turn += 1) rename(app, String(turn));
    const { undo } = app.history.getState();
    expect(undo).toHaveLength(20);
    restoreUndoHistoryEntry(app, undo[17]?.id ?? '');
    expect(nameOf(app)).toBe('18');
    expect(labels(app).redo).toEqual(['Rename to 19', 'Rename to 21', 'Rename to 20']);
    redoShow(app);
    expect(nameOf(app)).toBe('19');
  });

  it('brings back the desk around the show, and ends every mode', () => {
    const { app } = start();
    app.playback.setState({ levels: { 'pb-1-1': { fader: 30 } } });
    const before = captureAppSnapshot(app);
    recordUndoHistory(app, 'Set fade time');
    app.timing.setState({ fadeTime: 7 });
    app.layout.setState({ windows: [], playbacksPerPage: 20 });
    app.modes.setState({ globalMode: 'delete', latch: true });
    app.dialogs.setState({ groupRecordChoice: {} });
    undoShow(app);
    expect(captureAppSnapshot(app)).toEqual(before);
    expect(app.modes.getState()).toMatchObject({ globalMode: 'none', latch: false });
    expect(app.dialogs.getState()).toEqual(noDialogs);
    expect(app.playback.getState().levels).toEqual({ 'pb-1-1': { fader: 30 } });
  });

  it('counts a macro as one change, and its steps still as unsaved', async () => {
    const { app, dirty } = start();
    rename(app, 'A', 0);
    recordUndoHistory(app, 'Run macro Blackout', { always: true });
    app.history.setState({ runningMacros: 1 });
    await letOthersIn();
    dirty.length = 0;
    rename(app, 'B');
    expect(labels(app).undo).toEqual(['Rename to A', 'Run macro Blackout']);
    expect(dirty).toEqual([true]);
  });

  it('gives each show its own file back', async () => {
    const files = ['A', 'B'].map((name) => ({
      ok: true as const,
      path: `/${name}`,
      show: { ...createNewShow({ name }) },
    }));
    const saved: unknown[] = [];
    const app = createTestApp({
      bridge: fakeBridge({
        openShow: async () => files.shift() ?? { ok: false },
        saveShow: async (json, path) => {
          const { name } = readDocument(json);
          saved.push([path, name]);
          return { ok: true, path: name === 'Renamed' ? '/renamed' : (path ?? '/chosen') };
        },
      }),
    });
    await openShowFromHost(app);
    await openShowFromHost(app);
    expect(nameOf(app)).toBe('B');
    undoShow(app);
    await saveCurrentShow(app);
    expect(saved).toEqual([['/A', 'A']]);
    // A new show that got its first file keeps it.
    startNewShow(app);
    app.clock.advance(1000);
    rename(app, 'First');
    await saveCurrentShow(app);
    undoShow(app);
    expect(app.show.getState().path).toBe('/chosen');
    // One that was renamed got another, which holds all that it has now.
    app.clock.advance(1000);
    rename(app, 'Renamed');
    await saveCurrentShow(app);
    undoShow(app);
    expect(app.show.getState().path).toBe('/renamed');
  });

  it('is off when the operator switches it off', () => {
    const { app } = start();
    editProgrammer(app, () => {});
    rename(app, 'A');
    applyDesktopPreferences(app, { ...app.window.getState().preferences, undoHistoryEnabled: false });
    rename(app, 'B');
    editProgrammer(app, () => {});
    for (const press of [undoShow, redoShow, undoProgrammer, redoProgrammer]) press(app);
    expect([nameOf(app), status(app), labels(app)]).toEqual(['B', 'Ready', { undo: [], redo: [] }]);
    expect(app.programmer.getState().programmer.undoStack).toEqual([]);
  });
});

it('takes back values of the programmer by themselves', () => {
  const { app } = start();
  const set = (value: number) =>
    editProgrammer(app, ({ values }) => {
      values.spot = { dimmer: { value, source: 'manual', updatedAt: 0 } };
    });
  const level = () => app.programmer.getState().live.values.spot?.dimmer?.value;
  set(10);
  set(20);
  undoProgrammer(app);
  expect(level()).toBe(10);
  redoProgrammer(app);
  expect(level()).toBe(20);
  undoProgrammer(app);
  undoProgrammer(app);
  undoProgrammer(app);
  expect([level(), status(app)]).toEqual([undefined, 'Nothing to undo in programmer']);
});
