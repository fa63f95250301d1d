// Fixture types that cover what the engine treats differently.

import type { Personality } from '../records/fixture-types';
import { attribute, colours, dimmer, fixtureType } from './records';

export const lamp = fixtureType({ id: 'lamp', attributes: [dimmer(1)] });
/** Pan, tilt, dimmer; gobo and its rotation share channel 4. */
export const spot = fixtureType({
  id: 'spot',
  attributes: [
    attribute('pan', 'position', 1, 50),
    attribute('tilt', 'position', 2, 50),
    dimmer(3),
    attribute('gobo', 'gobo', 4),
    attribute('goboRotate', 'gobo', 4, 50),
  ],
});
/** Colour alone makes its light. */
export const rgb = fixtureType({ id: 'rgb', attributes: colours(1, 'red', 'green', 'blue') });
export const cmy = fixtureType({ id: 'cmy', attributes: colours(1, 'cyan', 'magenta', 'yellow') });
const rgbSpot = fixtureType({
  id: 'rgb-spot',
  attributes: [dimmer(1), ...colours(2, 'red', 'green', 'blue'), attribute('pan', 'position', 5, 50)],
});
/** Two cells, and nothing that belongs to the whole. */
export const strip = fixtureType({
  id: 'strip',
  attributes: [],
  segments: [0, 1].map((cell) => ({
    id: `c${cell + 1}`,
    name: `Cell ${cell + 1}`,
    attributes: colours(1 + 3 * cell, 'red', 'green', 'blue'),
  })),
});
/** Two cells with dimmers of their own. */
export const blinder = fixtureType({
  id: 'blinder',
  attributes: [],
  segments: [0, 1].map((cell) => ({ id: `c${cell + 1}`, name: `Cell ${cell + 1}`, attributes: [dimmer(1 + cell)] })),
});

/** Turns as a whole, while tilt and dimmers are its cells'. */
export const batten = fixtureType({
  id: 'batten',
  attributes: [attribute('pan', 'position', 1, 50)],
  segments: [0, 1].map((cell) => ({
    id: `c${cell + 1}`,
    name: `Cell ${cell + 1}`,
    attributes: [attribute('tilt', 'position', 2 + 2 * cell, 50), dimmer(3 + 2 * cell)],
  })),
});

export const types: Personality[] = [lamp, spot, rgb, cmy, rgbSpot, strip, blinder, batten];
