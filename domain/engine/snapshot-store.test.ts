/*
 * Checks who is told of a snapshot and when, with display frames that are drawn by hand.
 * Publishing calls plain subscribers at once, while a subscriber to animation frames hears nothing
 * until the waiting callbacks are run.
 */
import { expect, it } from 'vitest';
import { OutputSnapshotStore } from './snapshot-store';

function createStore() {
  const frames = new Map<number, () => void>();
  let last = 0;
  const store = new OutputSnapshotStore<string>({
    request: (callback) => {
      last++;
      frames.set(last, callback);
      return last;
    },
    cancel: (id) => frames.delete(id),
  });
  // Takes the waiting callbacks out before calling them, so that a request made while drawing
  // waits for the next frame.
  const drawFrame = () => {
    const waiting = [...frames.values()];
    frames.clear();
    for (const callback of waiting) callback();
  };
  return { store, drawFrame };
}

it('tells listeners of every snapshot, and newcomers of the present one', () => {
  const { store } = createStore();
  const seen: string[] = [];
  const stop = store.subscribe(({ snapshot }) => seen.push(`first ${snapshot}`));
  expect(store.publish('a', 5)).toEqual({ snapshot: 'a', publishedAt: 5, revision: 1 });
  store.subscribe(({ snapshot }) => seen.push(`second ${snapshot}`));
  store.subscribe(({ snapshot }) => seen.push(`third ${snapshot}`), false);
  stop();
  store.publish('b');
  expect(seen).toEqual(['first a', 'second a', 'second b', 'third b']);
  expect(store.getSnapshot()?.revision).toBe(2);
});

it('draws the newest snapshot once for each display frame', () => {
  const { store, drawFrame } = createStore();
  const drawn: string[] = [];
  const stop = store.subscribeAnimationFrame(({ snapshot }) => drawn.push(snapshot));
  for (const snapshot of ['a', 'b', 'c']) store.publish(snapshot);
  expect(drawn).toEqual([]);
  drawFrame();
  drawFrame();
  expect(drawn).toEqual(['c']);
  // This asks for a frame, which stopping cancels, so the draw after it has nothing to call.
  store.publish('d');
  stop();
  drawFrame();
  expect(drawn).toEqual(['c']);
});
