import { expect, test } from 'vitest';
import { letOthersIn } from '../../domain/core/steps';
import { drawLater, forDrawing } from './drawing';
import { createStore } from './store';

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
