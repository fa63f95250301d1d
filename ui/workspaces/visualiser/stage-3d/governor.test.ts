import { expect, it } from 'vitest';
import { Governor } from './governor';

it('gives way to a slow card soon, and tries more again when pictures are smooth', () => {
  const governor = new Governor();
  const show = (pictures: number, seconds: number) => {
    let changes = 0;
    for (let picture = 0; picture < pictures; picture++) if (governor.note(seconds)) changes++;
    return changes;
  };
  expect(show(600, 1 / 60)).toBe(0);
  expect(show(31, 0.03)).toBe(1);
  expect(governor.savings).toEqual({ resolution: 0.75, quality: 0 });
  // Longer than the first time, so that it doesn't go up and down.
  expect(show(60 * 15, 1 / 60)).toBe(0);
  expect(show(60 * 10, 1 / 60)).toBe(1);
  expect(governor.savings.resolution).toBe(1);
  // A card that is a hundred times too slow isn't tried step by step.
  expect(show(5, 0.3)).toBe(1);
  expect(governor.savings).toEqual({ resolution: 0.3, quality: 2 });
  // While nothing moves it may show more, as much as an operator waits for.
  expect(governor.stillSavings(0.01)).toEqual({ resolution: 1, quality: 0 });
  expect(governor.stillSavings(0.3)).toEqual({ resolution: 0.6, quality: 2 });
  expect(governor.stillSavings(1)).toBeUndefined();
});
