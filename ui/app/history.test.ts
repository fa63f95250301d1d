import { expect, it } from 'vitest';
import { undoShow } from './history';
import { updateShow } from './show-changes';
import { createTestApp } from './testing';

it('works', () => {
  const app = createTestApp();
  const before = app.show.getState().show;
  updateShow(
    app,
    (show) => {
      show.name = 'X';
    },
    'Rename',
  );
  expect(app.show.getState().show.name).toBe('X');
  expect(app.show.getState().show.fixtures).toBe(before.fixtures);
  undoShow(app);
  expect(app.show.getState().show.name).toBe('Kestrane Show');
});
