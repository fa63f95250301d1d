/*
 * Runs the layout commands against a test app with a fake bridge and checks what they leave in its
 * stores. A new app is made before each test, and the helpers look up `app` at every call, so they
 * also follow one that a test puts in its place. The expected numbers rest on the start state: one
 * view in slot 1 with four panels, on a grid of 12 columns by 9 rows. Time moves by
 * `app.clock.advance`, so delayed steps need no real waiting.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { ControlWindow } from '../../../domain/records/layout';
import { undoShow } from '../../app/history';
import { createTestApp, fakeBridge, settle, type TestApp } from '../../app/testing';
import { showView } from '../../app/views';
import { draftView, saveView } from './edit-view';
import { movePaletteTile, resizePaletteTile } from './palette-tiles';
import { addPanel, closePanel, commitPanels, openTrackingSheetWindow, updatePanel } from './panels';
import { pressEmptyViewSlot, pressView, recallView, recordView } from './views';

let app: TestApp;
let dirty: boolean[];
beforeEach(() => {
  // Emptied before the app is made, so that the list holds just what this app tells the bridge.
  dirty = [];
  app = createTestApp({ bridge: fakeBridge({ setShowDirtyState: (is) => void dirty.push(is) }) });
});

const panels = () => app.layout.getState().windows;
/**
 * The cast hides a missing panel from the types; an unknown id gives undefined here.
 */
const panel = (id: string) => panels().find((one) => one.id === id) as ControlWindow;
const status = () => app.status.store.getState().text;
const views = () => app.show.getState().savedLayouts;

describe('panels', () => {
  it('stay inside the grid, and a drag leaves no undo step but an unsaved show', () => {
    updatePanel(app, 'win-fixtures', { x: 11, y: 30 }, { history: false });
    // The size is kept and the place gives way: with 4 by 4 cells the last column to start in is
    // 12 - 4 + 1 = 9 and the last row 9 - 4 + 1 = 6.
    expect(panel('win-fixtures')).toMatchObject({ x: 9, y: 6, w: 4, h: 4 });
    expect([dirty, app.history.getState().undo]).toEqual([[], []]);
    // Ends the drag: only this call writes the moved panel into the saved view and marks the show
    // as unsaved.
    commitPanels(app);
    expect(dirty).toEqual([true]);
    expect(views()[0]?.windows[0]).toMatchObject({ x: 9, y: 6 });
  });

  it('take the title of what they show', () => {
    updatePanel(app, 'win-palettes', { paletteType: 'beam' });
    expect(panel('win-palettes').title).toBe('Beam Palettes');
    // "Beam Palettes" is what the panel showed before, so it counts as not given by anybody and
    // makes way for the new label.
    updatePanel(app, 'win-palettes', { view: 'patch' });
    expect(panel('win-palettes').title).toBe('Patch');
    updatePanel(app, 'win-palettes', { title: 'Mine' });
    // "Mine" matches neither the label of the kind nor the shown title, so `panelTitle` keeps it
    // through a change of view.
    updatePanel(app, 'win-palettes', { view: 'groups', x: 2 });
    expect(panel('win-palettes').title).toBe('Mine');
  });

  it('come into the first free area with as many columns as it has room for, and over the others on a full screen', () => {
    const place = () => {
      // A new panel goes to the front of the list, which is why the first one is read next.
      addPanel(app, 'groups');
      const [{ x, y, w, h, gridColumns } = panel('')] = panels();
      return [x, y, w, h, gridColumns];
    };
    // The free area is 5 wide, more than the usual 4, so the single column of groups becomes 5 - 1
    // = 4.
    expect(place()).toEqual([8, 5, 5, 5, 4]);
    // No area of 4 by 3 is left, so one of at least 2 by 2 is taken; its width of 7 gives 6
    // columns.
    expect(place()).toEqual([1, 8, 7, 2, 6]);
    expect(app.status.store.getState().text).toBe('Added Groups panel');
    // With nothing free the panel gets the fixed place at 1, 1. At a width of 4 it keeps its one
    // column.
    expect(place()).toEqual([1, 1, 4, 3, 1]);
    expect(app.status.store.getState().text).toContain('The view is full');
  });

  it('can be changed inside a control layout by the same call', () => {
    addPanel(app, 'control-layout');
    addPanel(app, 'control-layout', { x: 2, y: 3, w: 1, h: 1 });
    const [second, first] = panels();
    expect([first?.title, second?.title]).toEqual(['Control Layout', 'Control Layout']);
    // Each new control layout takes the highest number on the screen plus one, starting from 0
    // when there is none.
    expect([first?.controlLayout?.number, second?.controlLayout?.number]).toEqual([1, 2]);
    const inner = { id: 'inner', title: 'Groups', view: 'groups', x: 1, y: 1, w: 6, h: 6 };
    const items = [{ id: 'item', kind: 'panel', x: 1, y: 1, w: 2, h: 2, panel: inner }] as never;
    updatePanel(app, second?.id ?? '', { controlLayout: { ...second?.controlLayout, items } as never });
    const untouched = panel(first?.id ?? '');
    // No panel of the screen has this id, so the change has to find its way through the control
    // layouts.
    updatePanel(app, 'inner', { gridRows: 9 });
    expect(panel(second?.id ?? '').controlLayout?.items[0]?.panel).toMatchObject({ id: 'inner', gridRows: 9 });
    // Compared by identity: a panel that the change does not concern must stay the same object.
    expect(panel(first?.id ?? '')).toBe(untouched);
  });

  it('are left alone while the interface is locked, except for what happens all the time', () => {
    app.window.setState({ locked: true });
    updatePanel(app, 'win-fixtures', { gridRows: 3 });
    expect(panel('win-fixtures').gridRows).toBe(6);
    updatePanel(app, 'win-fixtures', { cueListSidebarVisible: false }, { history: false });
    expect(panel('win-fixtures').cueListSidebarVisible).toBe(false);
  });

  it('close after a yes, and undo brings them back', async () => {
    const answer = async (yes: boolean) => {
      // Not awaited yet, since the promise settles only after the question has been answered.
      const closed = closePanel(app, 'win-fixtures');
      expect(app.dialogs.getState().question?.title).toBe('Close Fixtures?');
      app.dialogs.getState().question?.answer(yes);
      await closed;
    };
    await answer(false);
    app.clock.advance(400);
    expect(panels()).toHaveLength(4);
    await answer(true);
    // After a yes the panel is still in the list and only marked as closing. It goes after 340 ms,
    // which the 400 below cover.
    expect(app.layout.getState().closingWindowIds).toEqual(['win-fixtures']);
    app.clock.advance(400);
    expect(panels()).toHaveLength(3);
    undoShow(app);
    expect(panels()).toHaveLength(4);
  });
});

it('opens the tracking sheet in a window of its own, and says when there is none', async () => {
  const answers: [string, () => Promise<{ ok: boolean; error?: string }>][] = [
    ['Opened Tracking Sheet window', async () => ({ ok: true })],
    ['No display', async () => ({ ok: false, error: 'No display' })],
    ['Could not open Tracking Sheet window: Gone', () => Promise.reject(new Error('Gone'))],
  ];
  for (const [text, openPanelWindow] of answers) {
    app = createTestApp({ bridge: fakeBridge({ openPanelWindow: openPanelWindow as never }) });
    await openTrackingSheetWindow(app);
    expect(status()).toBe(text);
  }
});

describe('views', () => {
  it('are recorded into slots, in order, and recalled with the panels that are locked to all of them', () => {
    recordView(app, 5);
    recordView(app, 3);
    // Slot 5 was recorded first, yet the list is sorted by slot, behind the view that was there
    // from the start.
    expect(views().map(({ slot }) => slot)).toEqual([1, 3, 5]);
    expect(status()).toBe('Recorded view Layout 3');

    addPanel(app, 'groups');
    // View 3 was recorded last and is the active one, so both changes belong to it.
    updatePanel(app, 'win-playbacks', { locked: true, x: 3 });
    const [first] = views();
    if (first) recallView(app, first);
    const ids = panels().map(({ id }) => id);
    // The locked panel comes first and is not repeated from the recalled view, which has one with
    // the same id.
    expect(ids).toEqual(['win-playbacks', 'win-fixtures', 'win-attributes', 'win-palettes']);
    expect(panel('win-playbacks').x).toBe(3);
    expect(app.show.getState().activeSavedLayoutId).toBe(first?.id);
    // What was arranged on view 3 stayed there.
    expect(views()[1]?.windows).toHaveLength(5);
  });

  it('are overwritten after a question, which leaves the other views as they are', () => {
    recordView(app, 2);
    addPanel(app, 'groups');
    app.modes.setState({ globalMode: 'record' });
    const [first] = views();
    if (first) pressView(app, first);
    // The question is still open, so nothing may have been written yet.
    expect(views()[0]?.windows).toHaveLength(4);
    expect(app.dialogs.getState().recordConflict?.resolve('replace')).toBe(true);
    // The first view takes the five panels on the screen. View 2 was active and also gets five,
    // because its arrangement is stored before the other is overwritten.
    expect(views().map((view) => view.windows.length)).toEqual([5, 5]);
    expect(app.show.getState().activeSavedLayoutId).toBe(first?.id);
  });

  it('say what an empty slot is for', () => {
    pressEmptyViewSlot(app, 4);
    expect(status()).toBe('Press Record, then select an empty View slot');
    app.modes.setState({ globalMode: 'record' });
    pressEmptyViewSlot(app, 4);
    expect([views().length, app.modes.getState().globalMode]).toEqual([2, 'none']);
  });

  it('are edited with the panels that stand on the screen now, which follow', () => {
    // Without history and without a commit the move is on the screen only, so the draft has to
    // take it from there.
    updatePanel(app, 'win-playbacks', { x: 3 }, { history: false });
    const [view] = views();
    if (!view) return;
    const draft = draftView(app, view);
    expect(draft.windows.at(-1)).toMatchObject({ id: 'win-playbacks', x: 3 });
    expect(saveView(app, view.id, { ...draft, name: ' ' })).toBe('');
    const [fixtures, ...others] = draft.windows;
    // Too wide for the six columns below and without a title, to show that saving fits the panel
    // and names it after its view.
    const wide = { ...(fixtures as ControlWindow), title: '', view: 'groups' as const, x: 5, w: 10 };
    const windows = [wide, ...others.slice(0, 1)];
    expect(saveView(app, view.id, { name: ' Small ', gridRows: 2, gridColumns: 6, windows })).toBeUndefined();
    // The name is trimmed, and two rows are raised to four.
    expect(views()[0]).toMatchObject({ name: 'Small', gridRows: 4, gridColumns: 6 });
    expect(panels()).toEqual(views()[0]?.windows);
    expect(panels()).toMatchObject([
      { title: 'Groups', x: 1, w: 6 },
      { id: 'win-attributes', x: 3, w: 4 },
    ]);
    undoShow(app);
    expect([status(), views()[0]?.name, panels().length]).toEqual(['Undid Edit view', 'Default', 4]);
    // The move made no step of its own, so undo returns to the screen as it was just before the
    // edit, with the panel at 3.
    expect(panel('win-playbacks').x).toBe(3);
  });

  it('come with a grid of their own', async () => {
    const [first] = views();
    if (!first) return;
    app.show.setState({ savedLayouts: [first, { ...first, id: 'small', slot: 2, gridColumns: 4, gridRows: 4 }] });
    await settle();
    const small = views()[1];
    if (small) recallView(app, small);
    expect(app.layout.getState().controlGrid).toEqual({ rows: 4, columns: 4 });
    // A panel ends in column x + w - 1, so 5 is the highest sum that fits four columns.
    expect(panels().every(({ x, w }) => x + w <= 5)).toBe(true);
    showView(app, first);
  });
});

it('keeps palette tiles on their grid', () => {
  const tile = { x: 10, y: 1, w: 2, h: 2 };
  movePaletteTile(app, 'red', tile, 5, -3);
  // 10 + 5 is cut to 12 - 2 + 1 = 11, and 1 - 3 is raised to 1.
  expect(app.layout.getState().paletteLayouts.red).toEqual({ x: 11, y: 1, w: 2, h: 2 });
  resizePaletteTile(app, 'red', tile, 9, 9);
  // Starts from the stored place at 11, not from `tile`. The size stops at 4 by 3, and x goes back
  // to 9 so that four columns fit.
  expect(app.layout.getState().paletteLayouts.red).toEqual({ x: 9, y: 1, w: 4, h: 3 });
});
