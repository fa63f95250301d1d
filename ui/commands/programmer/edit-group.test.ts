/*
 * Checks that a refused group draft leaves the show alone and that an accepted one is stored in a
 * single step to undo.
 */
import { expect, test } from 'vitest';
import type { Group } from '../../../domain/records/palettes';
import { undoShow } from '../../app/history';
import { saveGroup } from './edit-group';
import { createDesk, saidBy, showOf } from './test-desk';

test('a group is stored as a whole or not at all', () => {
  const front: Group = { id: 'front', number: 1, name: 'Front', fixtureIds: ['1', 'gone'], buttonDrawingId: 'sun' };
  const app = createDesk((show) => {
    show.groups = [front, { id: 'back', number: 2, name: 'Back', fixtureIds: [] }];
  });
  const before = showOf(app);
  const busy = 'Wait for the button image to finish, or Cancel to discard changes.';
  expect(saveGroup(app, 'front', { ...front, isImageBusy: true })).toBe(busy);
  expect(saveGroup(app, 'front', { ...front, name: '  ' })).toBe('Name cannot be empty');
  // The number 2 belongs to the group "back".
  expect(saveGroup(app, 'front', { ...front, number: 2 })).toBe('Group ID 2 is already used');
  // The same object, so none of the three refusals has written anything.
  expect(showOf(app)).toBe(before);

  const draft = { name: ' Bar ', number: 7, fixtureIds: ['bar.b', 'gone'], buttonDrawingId: 'sun' };
  expect(saveGroup(app, 'front', draft)).toBeUndefined();
  // Only the name is tidied; the fixture ids are stored as given, "gone" included.
  expect(showOf(app).groups[0]).toEqual({ ...front, ...draft, name: 'Bar' });
  expect(saidBy(app)).toBe('Updated group 7');
  undoShow(app);
  expect(showOf(app).groups[0]).toEqual(front);
});
