/*
 * Checks which patched universes get no output, whether anything is sent at all, and how the
 * result is worded. The rig has five default universes, of which only the first sends, and lamps
 * in 1, 2 and, through a second break, 4.
 */
import { expect, it } from 'vitest';
import type { Fixture } from '../records/patch';
import { createNewShow } from '../show-file/new-show';
import { createDefaultUniverses } from './universes';
import { isAnythingSent, unsentText, unsentUniverses } from './unsent';

it('finds the universes whose lamps get nothing', () => {
  const show = createNewShow();
  const route = createDefaultUniverses()[0]?.outputRoutes ?? [];
  const lamp = { ...show.fixtures[0], universe: 1 } as Fixture;
  const rig = (change: object) => ({
    ...show,
    dmxUniverses: createDefaultUniverses(5).map((entry) => (entry.universe === 2 ? { ...entry, ...change } : entry)),
    fixtures: [lamp, { ...lamp, universe: 2, dmxBreaks: { 2: { universe: 4, address: 1 } } }],
  });
  expect(unsentUniverses(show)).toEqual([]);
  expect(unsentUniverses(rig({}))).toEqual([2, 4]);
  // Universe 2 needs both to be enabled and to have a route; either alone leaves it unsent.
  expect(unsentUniverses(rig({ enabled: true }))).toEqual([2, 4]);
  expect(unsentUniverses(rig({ outputRoutes: route }))).toEqual([2, 4]);
  expect(unsentUniverses(rig({ enabled: true, outputRoutes: route }))).toEqual([4]);
  // This fixture alone reaches only universes 2 and 4, so without the lamp in universe 1 nothing
  // is sent.
  const [, dark] = rig({}).fixtures;
  expect([rig({}), { ...rig({}), fixtures: [dark as Fixture] }].map(isAnythingSent)).toEqual([true, false]);
});

it.each([
  [[], ''],
  [[2, 4], 'U2, U4 not sent'],
  [[2, 4, 5, 6], '4 universes not sent'],
])('tells of %o', (universes, text) => expect(unsentText(universes)).toBe(text));
