import { expect, test } from 'vitest';
import { placeBeside, placePopover } from './place-popover';

const viewport = { width: 1000, height: 600 };
const size = { width: 154, height: 180 };
const trigger = (left: number, top: number, width = 100) => ({ left, right: left + width, top, bottom: top + 40 });

test.each([
  ['below, right edges in line', trigger(400, 100), { left: 346, top: 144, width: 154, pointer: 104, side: 'top' }],
  ['at the right edge', trigger(900, 100), { left: 838, top: 144, pointer: 112 }],
  ['at the left edge', trigger(0, 100, 20), { left: 8, pointer: 14 }],
  ['above where there is no room below', trigger(400, 500), { top: 316, side: 'bottom' }],
  ['as wide as a wide trigger', trigger(400, 100, 300), { left: 400, width: 300, pointer: 150 }],
])('%s', (_name, box, place) => {
  expect(placePopover(box, size, viewport)).toMatchObject(place);
});

test.each([
  ['on the right', { left: 100, right: 500, top: 100 }, { left: 520, top: 100 }],
  ['on the left where the right has no room', { left: 400, right: 900, top: 500 }, { left: 226, top: 412 }],
  ['nowhere', { left: 100, right: 900, top: 100 }, undefined],
])('beside its subject: %s', (_name, subject, place) => {
  const found = placeBeside(subject, size, viewport);
  expect(found && { left: found.left, top: found.top }).toEqual(place);
});
