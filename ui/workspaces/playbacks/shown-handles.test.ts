/*
 * Checks which handles keep their place when page b's locked handle 2 joins the four of page a and
 * only four fit. If a/4 is recorded, the empty a/2 gives way; if a/4 is empty, it falls off the
 * end.
 */
import { expect, test } from 'vitest';
import type { Playback } from '../../../domain/records/playback';
import { createPlaybackHandle } from '../../../domain/show-file/defaults';
import { shownHandles } from './shown-handles';

const page = (id: string, recorded: readonly number[], locked?: number): Playback[] =>
  [1, 2, 3, 4].map((number) => ({
    ...createPlaybackHandle(id, number),
    id: `${id}/${number}`,
    assignedType: recorded.includes(number) ? 'cue' : 'empty',
    locked: number === locked,
  }));

test.each([
  ['nothing that holds a look falls off the end', [1, 4], ['a/1', 'b/2', 'a/3', 'a/4']],
  ['an empty end gives way', [1], ['a/1', 'a/2', 'b/2', 'a/3']],
  ['two that hold something stand side by side', [1, 2], ['a/1', 'a/2', 'b/2', 'a/3']],
])('beside a handle that is locked to all pages, %s', (_, recorded, shown) => {
  const handles = [...page('a', recorded), ...page('b', [2], 2)];
  expect(shownHandles(handles, 'a', 4).map(({ id }) => id)).toEqual(shown);
});
