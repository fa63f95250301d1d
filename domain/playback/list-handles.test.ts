/*
 * Checks which running list is reported as having no handle, depending on the list shown.
 */
import { expect, it } from 'vitest';
import { makeList } from '../cues/test-lists';
import type { Playback } from '../records/playback';
import { unseenList } from './list-handles';

it('finds another list that is on while no fader shows it', () => {
  const list = (id: string, active: boolean) => makeList([{}], { id, active });
  const [play, song, idle] = [list('play', true), list('song', true), list('idle', false)];
  // No level is given: holding the list is enough, wherever the fader stands.
  const playbacks = [{ assignedType: 'cue-list', assignedId: 'play' }] as Playback[];
  const show = { playbacks, cueLists: [play, idle, song] };
  // With `song` shown nothing remains: `play` has a handle and `idle` is off.
  expect([play, idle, song].map((shown) => unseenList(show, shown))).toEqual([song, song, undefined]);
});
