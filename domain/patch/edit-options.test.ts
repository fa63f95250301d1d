import { expect, it } from 'vitest';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { readFixtureOptions, saveFixtureOptions } from './edit-options';
import { testFixture, testPersonality, testShow } from './test-records';

const personalities = [testPersonality('spot', 'pan tilt dimmer'), testPersonality('par', 'dimmer red')];
const levels: Record<string, number> = { 'spot dimmer': 70, 'par dimmer': 20, 'par red': 90 };
const live = (id: string, key: string) => levels[`${id} ${key}`];

function rig(spot: Partial<Fixture> = {}, par: Partial<Fixture> = {}): Show {
  return testShow({
    personalities,
    fixtures: [testFixture('spot', spot), testFixture('par', { personalityId: 'par', ...par }), testFixture('other')],
  });
}

it('opens with what the first fixture has, and offers what any of them has', () => {
  const option = { curve: 'ease-in', freezeValue: 10 } as const;
  const show = rig(
    { attributeOptions: { dimmer: option, tilt: { offset: 0 }, zoom: { invert: true } }, swapPanTilt: true },
    { attributeOptions: { red: { invert: true } }, fixtureFrozen: true },
  );
  expect(readFixtureOptions(show, ['spot', 'gone', 'par'], live)).toMatchObject({
    fixtureIds: ['spot', 'par'],
    overridden: ['dimmer', 'red'],
    overrides: { dimmer: { ...option, value: 70 }, red: { value: 90 } },
    swapPanTilt: true,
    fixtureFrozen: false,
  });
  const { attributes } = readFixtureOptions(show, ['spot', 'par'], live);
  expect(attributes.map(({ key }) => key)).toEqual(['dimmer', 'pan', 'red', 'tilt']);
});

it('gives each fixture what its type has, in place of all that it had', () => {
  const old = { attributeOptions: { tilt: { invert: true } }, freezeValues: { dimmer: 5 } };
  const show = rig(old, old);
  const form = {
    ...readFixtureOptions(show, ['spot', 'par'], live),
    overridden: ['pan', 'red'],
    overrides: {
      pan: { value: 20, invert: true, freezeValue: 3 },
      red: { value: 40, frozen: true },
      tilt: { value: 1 },
    },
    swapPanTilt: true,
  };
  const saved = (fields: Partial<typeof form>) => {
    const draft = structuredClone(show);
    const edit = saveFixtureOptions(show, { ...form, ...fields }, live);
    edit.apply?.(draft);
    expect(edit.status).toBe('Updated fixture options for 2 fixtures');
    expect(draft.fixtures[2]).toEqual(show.fixtures[2]);
    return draft.fixtures.slice(0, 2);
  };
  expect(saved({})).toMatchObject([
    {
      attributeOptions: { pan: { invert: true } },
      swapPanTilt: true,
      fixtureFrozen: false,
      freezeValues: { dimmer: 5 },
    },
    { attributeOptions: { red: { frozen: true, freezeValue: 40 } }, swapPanTilt: undefined },
  ]);
  expect(saved({})[0]?.attributeOptions?.pan).toEqual({ invert: true });
  expect(saved({ fixtureFrozen: true })[0]).toMatchObject({
    fixtureFrozen: true,
    freezeValues: { dimmer: 70, pan: 20, red: 40 },
  });
  expect(saved({ overridden: [] }).map(({ attributeOptions }) => Object.keys(attributeOptions ?? {}))).toEqual([
    [],
    [],
  ]);
});

it('leaves a frozen attribute where it stands, however often it is saved', () => {
  let show = rig({ attributeOptions: { dimmer: { invert: true } } });
  for (const _ of [1, 2]) {
    const form = readFixtureOptions(show, ['spot'], live);
    const overrides = { dimmer: { ...form.overrides.dimmer, value: 70, frozen: true } };
    const draft = structuredClone(show);
    saveFixtureOptions(show, { ...form, overrides }, live).apply?.(draft);
    expect(draft.fixtures[0]?.attributeOptions).toEqual({ dimmer: { invert: true, frozen: true, freezeValue: 30 } });
    show = draft;
  }
});

it('leaves the options of a fixture alone whose type is missing', () => {
  const old = { personalityId: 'lost', attributeOptions: { pan: { invert: true } }, swapPanTilt: true };
  const show = rig({}, old);
  const edit = saveFixtureOptions(show, readFixtureOptions(show, ['spot', 'par'], live), live);
  const draft = structuredClone(show);
  edit.apply?.(draft);
  expect(draft.fixtures[1]).toMatchObject(old);
});
