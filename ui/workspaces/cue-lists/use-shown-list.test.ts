/*
 * Checks which list findShownList picks when none is selected: an active one first, then the one
 * chosen before in the same show, then the first.
 */
import { expect, it } from 'vitest';
import { makeList } from '../../../domain/cues/test-lists';
import { createTestApp } from '../../app/testing';
import { findShownList } from '../../commands/playback/shown-list';
import { selectCueList } from './use-shown-list';

it('a start shows what is on stage, or else the list that was chosen before', () => {
  const app = createTestApp();
  const { show } = app.show.getState();
  const lists = ['demo', 'play'].map((id) => ({ ...makeList([]), id }));
  const shown = (cueLists = lists, id = show.id) => findShownList(app, { id, cueLists }, null)?.id;
  expect(shown()).toBe('demo');
  selectCueList(app, 'play');
  expect(shown()).toBe('play');
  expect(shown(lists.map((list) => ({ ...list, active: list.id === 'demo' })))).toBe('demo');
  // A song beside the play has begun its last cue later.
  const both = lists.map((list, place) => ({ ...list, active: true, stepStartedAt: 9 - place }));
  // Demo has 9 and play has 8, so neither the later start nor the first place decides here; play
  // is the one chosen before.
  expect(shown(both)).toBe('play');
  // The choice counts only for the show it was made in.
  expect(shown(lists, 'another show')).toBe('demo');
});
