/*
 * Checks how previewRows puts animation wheels and their spins together, judged by their names.
 */
import { expect, it } from 'vitest';
import { testAttribute } from '../../../../../domain/patch/test-records';
import { previewRows } from './preview-rows';

// A plus marks a wheel that took its spin along. In the last case two attributes count as wheel 1,
// so the spin without a number can't be assigned and keeps its own row.
it.each([
  ['Animation Wheel 1, Animation Wheel 2 Spin, Animation Wheel 1 Spin, Animation Wheel 2', '1+1 2+2'],
  ['Gobo, Animation System 3, Animation Spin', 'Gobo 3+'],
  ['Animation Wheel 1, Animation Wheel 1 Speed, Animation Spin', '1 1 Spin'],
])('shows %s as %s', (names, expected) => {
  const attributes = names.split(', ').map((name, index) => testAttribute(`c${index}:gobo`, index + 1, { name }));
  const short = (name = '') =>
    name
      .replace(/Animation (Wheel|System)? ?/, '')
      .replace(/ ?(Speed|Spin)$/, (word) => (name.includes('Wheel') ? '' : word.trim()));
  const rows = previewRows(attributes).map(
    ({ attribute, spin }) => short(attribute.name) + (spin ? `+${short(spin.name).replace('Spin', '')}` : ''),
  );
  expect(rows.join(' ')).toBe(expected);
});
