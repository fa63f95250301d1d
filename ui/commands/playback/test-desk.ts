/*
 * Builds a small, known show for tests and offers short ways to read it back. `createDesk` sets up
 * the list and handles in one runtime change, and the readers at the end fetch the current state
 * at each call, so they show what a command has done since.
 */
import { makeList } from '../../../domain/cues/test-lists';
import type { Playback } from '../../../domain/records/playback';
import type { Show } from '../../../domain/records/show';
import { updateShowRuntime } from '../../app/show-changes';
import { createTestApp, type TestApp } from '../../app/testing';

// For tests: the desk of a new show. Handle 1 holds the cue list "list" with three steps, handle 2 nothing but a name.

export const ONE = 'pb-1-1';
export const TWO = 'pb-1-2';
export const THREE = 'pb-1-3';

export function createDesk(setUp: (show: Show) => void = () => {}): TestApp {
  const app = createTestApp();
  updateShowRuntime(app, (show) => {
    // Replaces the lists of the new show, so that "list" is the only one until `setUp` adds
    // others.
    show.cueLists = [makeList([{}, {}, {}], { id: 'list' })];
    show.executors = [];
    show.effects = [];
    show.pixelMapper.enabled = false;
    holdOn(show, ONE, { label: 'Cue List 1', assignedType: 'cue-list', assignedId: 'list', level: 0, active: false });
    holdOn(show, TWO, { assignedType: 'cue', assignedId: 'cue' });
    // Runs last, so that a test can override everything set above.
    setUp(show);
  });
  return app;
}

/**
 * Overwrites only the given fields of a handle; an unknown id changes nothing.
 */
export function holdOn(show: Show, id: string, fields: Partial<Playback>): void {
  const playback = show.playbacks.find((handle) => handle.id === id);
  if (playback) Object.assign(playback, fields);
}

export const showOf = (app: TestApp) => app.show.getState().show;
export const playbackOf = (app: TestApp, id: string) => showOf(app).playbacks.find((handle) => handle.id === id);
export const listOf = (app: TestApp, id = 'list') => showOf(app).cueLists.find((list) => list.id === id);
export const levelsOf = (app: TestApp, id: string) => app.playback.getState().levels[id];
export const saidBy = (app: TestApp) => app.status.store.getState().text;
