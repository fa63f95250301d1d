import { expect, test } from 'vitest';
import { letOthersIn } from '../../domain/core/steps';
import { drawLater, drawWithNextFrame, forDrawing } from './drawing';
import { createStore } from './store';
import { createTestClock } from './testing';

test('what changes without a pause is drawn once, with its last state', async () => {
  const store = createStore(() => ({ level: 0 }));
  const drawn: number[] = [];
  const gone: number[] = [];
  forDrawing(store).subscribe(({ level }) => drawn.push(level));
  const leave = forDrawing(store).subscribe(({ level }) => gone.push(level));
  store.setState({ level: 1 });
  for (let level = 2; level < 100; level += 1) {
    drawLater();
    store.setState({ level });
    await null;
  }
  leave();
  expect(drawn).toEqual([1]);
  await expect.poll(() => drawn).toEqual([1, 99]);
  // A hand that comes in between is answered at once.
  drawLater();
  await letOthersIn();
  store.setState({ level: 100 });
  expect(drawn).toEqual([1, 99, 100]);
  expect(gone).toEqual([1]);
});

test('what controllers change is drawn with the next picture, what a hand does at once', () => {
  const clock = createTestClock();
  const store = createStore(() => ({ level: 0 }));
  const drawn: number[] = [];
  forDrawing(store).subscribe(({ level }) => drawn.push(level));
  for (const level of [1, 2, 3]) drawWithNextFrame(clock, () => store.setState({ level }));
  expect(drawn).toEqual([]);
  clock.advance(20);
  expect(drawn).toEqual([3]);
  drawWithNextFrame(clock, () => store.setState({ level: 4 }));
  store.setState({ level: 5 });
  expect(drawn).toEqual([3, 5]);
});
