import { expect, onTestFinished, test } from 'vitest';
import { updateSelection, updateShowRuntime } from '../../app/show-changes';
import { editProgrammer, settle } from '../../app/testing';
import { fireExecutor } from './executors';
import { movePlaybackFader } from './faders';
import {
  addPlaybackPage,
  completePageName,
  deletePlaybackPage,
  keepActivePage,
  movePlaybackPage,
  renamePlaybackPage,
  setPlaybacksPerPage,
  sortedPlaybackPages,
  stepPlaybackPage,
} from './pages';
import { pressPlaybackHandle } from './press';
import { createDesk, holdOn, levelsOf, listOf, ONE, playbackOf, saidBy, showOf, THREE, TWO } from './test-desk';

type App = ReturnType<typeof createDesk>;

const pageIds = (app: App) => sortedPlaybackPages(showOf(app)).map(({ id }) => id);
const handlesOn = (app: App, page: string) => showOf(app).playbacks.filter(({ pageId }) => pageId === page).length;

test('pages are added, moved, named and stepped through', () => {
  const app = createDesk();
  app.layout.setState(({ windows }) => ({
    windows: windows.map((panel) => ({ ...panel, playbacksPerPage: panel.view === 'playbacks' ? 24 : 12 })),
  }));
  addPlaybackPage(app);
  const added = app.playback.getState().activePageId;
  expect([handlesOn(app, added), handlesOn(app, 'page-1'), saidBy(app)]).toEqual([24, 12, 'Added playback page 4']);
  movePlaybackPage(app, added, 'page-1', 'before');
  expect(pageIds(app)).toEqual([added, 'page-1', 'page-2', 'page-3']);
  expect(sortedPlaybackPages(showOf(app)).map(({ number }) => number)).toEqual([1, 2, 3, 4]);
  stepPlaybackPage(app, -1);
  expect(app.playback.getState().activePageId).toBe('page-3');
  renamePlaybackPage(app, 'page-3', 'x'.repeat(60));
  expect(showOf(app).playbackPages[2]?.name).toHaveLength(48);
  renamePlaybackPage(app, 'page-3', ' ');
  completePageName(app, 'page-3');
  expect(showOf(app).playbackPages[2]?.name).toBe('Page 4');
  setPlaybacksPerPage(app, 16);
  setPlaybacksPerPage(app, 8);
  expect([handlesOn(app, 'page-1'), app.layout.getState().playbacksPerPage]).toEqual([16, 8]);
  const panel = app.layout.getState().windows.find(({ view }) => view === 'playbacks');
  setPlaybacksPerPage(app, 20, panel?.id);
  expect([handlesOn(app, 'page-1'), app.layout.getState().playbacksPerPage]).toEqual([20, 8]);
});

test('a deleted page takes its handles along, and the lists that nobody else holds go dark', async () => {
  const app = createDesk();
  movePlaybackFader(app, ONE, 100);
  const remove = async (id: string, answer = true) => {
    deletePlaybackPage(app, id);
    app.dialogs.getState().question?.answer(answer);
    await settle();
  };
  await remove('page-1', false);
  expect(pageIds(app)).toHaveLength(3);
  await remove('page-1');
  expect(listOf(app)?.active).toBe(false);
  expect([pageIds(app), app.playback.getState().activePageId]).toEqual([['page-2', 'page-3'], 'page-2']);
  expect(playbackOf(app, ONE)).toBeUndefined();
  await remove('page-3');
  await remove('page-2');
  expect([pageIds(app), saidBy(app)]).toEqual([['page-2'], 'A show must contain at least one playback page']);
});

test('another show, or another window, can take away the page that is open', () => {
  const app = createDesk();
  onTestFinished(keepActivePage(app));
  updateShowRuntime(app, (show) => show.playbackPages.shift());
  expect(app.playback.getState().activePageId).toBe('page-2');
  app.modes.setState({ globalMode: 'record' });
  editProgrammer(app, ({ values }) => {
    values.spot = { dimmer: { value: 50, source: 'manual', updatedAt: 1 } };
  });
  fireExecutor(app, 7);
  const executor = showOf(app).executors.find(({ number }) => number === 7);
  expect(playbackOf(app, executor?.playbackId ?? '')?.pageId).toBe('page-2');
});

test('what a press on a handle does depends on the mode', () => {
  const app = createDesk((show) => {
    show.masters = [{ id: 'grand', type: 'grand', excludedFixtureIds: [] } as never];
    holdOn(show, THREE, { assignedType: 'master', assignedId: 'grand', label: 'Grand' });
    holdOn(show, TWO, { assignedType: 'empty' });
  });
  const press = (id: string, globalMode: 'none' | 'record' | 'edit' | 'move' | 'delete' = 'none') => {
    app.modes.setState({ globalMode });
    const playback = playbackOf(app, id);
    if (playback) pressPlaybackHandle(app, playback);
    return saidBy(app);
  };
  press(ONE);
  press(TWO);
  expect(app.playback.getState().selectedPlaybackId).toBe(ONE);
  press(TWO, 'delete');
  expect(app.modes.getState().deleteConfirmationOpen).toBe(false);
  expect(press(TWO, 'move')).toBe('Move mode: select a programmed playback before choosing an empty handle');

  expect(press(THREE, 'record')).toBe('Select fixtures before adding them to a master');
  expect(app.modes.getState().globalMode).toBe('record');
  updateSelection(app, (show) => {
    const [fixture] = show.fixtures;
    if (fixture)
      Object.assign(show, { fixtures: [{ ...fixture, selected: true }], fixtureSelectionOrder: [fixture.id] });
  });
  press(THREE, 'record');
  expect(press(THREE, 'record')).toBe('Grand: added fixtures to exclusions');
  expect(showOf(app).masters[0]?.excludedFixtureIds).toEqual(showOf(app).fixtureSelectionOrder);
  press(TWO, 'edit');
  expect(app.dialogs.getState().itemEditor).toEqual({ kind: 'playback', id: TWO });
  expect(levelsOf(app, TWO)).toBeUndefined();
});
