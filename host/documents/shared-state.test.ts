import { expect, it } from 'vitest';
import { JsonBytes } from '../shell/json-bytes';
import { SharedState } from './shared-state';

it('takes a field only from a window that has heard of its last change', () => {
  const state = new SharedState(() => [], {} as never, {} as never, { exist: false });
  const publish = (field: string, heard?: number) => {
    const { ok, revision } = state.publish({} as never, {
      fields: { [field]: new JsonBytes(new Uint8Array()) },
      heard,
    });
    return [ok, revision];
  };
  expect(publish('programmer')).toEqual([true, 1]);
  expect(publish('playbackRuntimeLevels', 1)).toEqual([true, 2]);
  expect(publish('playbackRuntimeLevels', 1)).toEqual([false, 2]);
  expect(publish('programmer', 1)).toEqual([true, 3]);
  expect(publish('playbackRuntimeLevels', 2)).toEqual([true, 4]);
});

it('knows the show before the present one, so that undo needn’t bring a large one again', () => {
  const begun: string[] = [];
  const documents = {
    beginShow: async (_: object, stored: Uint8Array) => void begun.push(new TextDecoder().decode(stored)),
    followShow: async () => {},
    changesOfShow: () => Promise.reject(new Error()),
    encodeShow: () => Promise.reject(new Error()),
    recover: async () => {},
  };
  const brought: string[] = [];
  const log = {
    append: async () => {},
    beginAfter() {},
    beginWith: async (_: object, show: Uint8Array) => void brought.push(new TextDecoder().decode(show)),
  };
  const state = new SharedState(() => [], documents, log, { exist: false });
  const offer = (origin: string) => {
    const show = new JsonBytes(new TextEncoder().encode(origin));
    state.offer({ origin, show, source: { path: `/${origin}`, size: 1, changedAt: 1 }, path: `/${origin}` });
  };
  const take = (origin: string) => state.publish({} as never, { fields: {}, showId: origin, origin }).ok;

  for (const origin of ['tour', 'other']) {
    offer(origin);
    expect(take(origin)).toBe(true);
  }
  // Undo, redo, undo.
  expect([take('tour'), take('other'), take('tour')]).toEqual([true, true, true]);
  expect(begun).toEqual(['tour', 'other', 'tour', 'other', 'tour']);
  expect(brought).toEqual(['tour', 'other', 'tour']);
  offer('third');
  expect([take('third'), take('other'), take('tour')]).toEqual([true, false, true]);
});
