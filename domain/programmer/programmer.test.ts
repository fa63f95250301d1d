/*
 * Checks how values get into the programmer, how controls and Highlight change them, and how
 * palettes travel to the lamps. The tests build a small show from the three lamp types below, pass
 * it with held values and a faked stage light to functions that return new values or changes, and
 * compare bare numbers. Several tests share one show, so they rely on those functions leaving
 * their input as it was. Values are percentages from 0 to 100, while GDTF ranges are in DMX steps
 * from 0 to 255; where a test converts between the two it divides by 2.55.
 */
import { describe, expect, it } from 'vitest';
import { testAttribute, testFixture, testPersonality, testShow } from '../patch/test-records';
import type { CueValues } from '../records/cues';
import type { Palette } from '../records/palettes';
import {
  attributeTargets,
  colourAttributeValues,
  enterAttributeValues,
  fanAttributeValues,
  levelAttributeValues,
  type Present,
  shiftAttributeValues,
  startFan,
  summariseAttribute,
} from './attribute-values';
import { createEmptyProgrammer } from './empty';
import { applyHighlight } from './highlight';
import { type LiveValues, readLiveAttributeValue } from './live-values';
import { locateValues } from './locate';
import { planRecall } from './recall';
import { spreadPaletteValues } from './spread';
import { includeValues, setValues, sharesChannel } from './values';

const rgb = ['red', 'green', 'blue'].map((key, index) => testAttribute(key, index + 1, { locateValue: 100 }));
/**
 * Each type carries one difficulty. In `spot`, `wheel` and `gobo` sit on the same channel, while
 * `second` has that channel number in another DMX break. `par` has colours but no dimmer. `bar`
 * keeps its shutter on the whole fixture and its colours and dimmers in two cells; those dimmers
 * locate at 80, not 100, so that a test can tell a cell's own value from a general full.
 */
const types = [
  testPersonality('spot', '', {
    attributes: [
      testAttribute('dimmer', 1, { locateValue: 100 }),
      testAttribute('wheel:colour', 2),
      testAttribute('gobo:gobo', 2),
      testAttribute('second:gobo', 2, { gdtf: { dmxBreak: 2 } }),
      testAttribute('zoom:beam', 3, { homeValue: 50 }),
      testAttribute('pan:position', 4, { homeValue: 50 }),
    ],
  }),
  testPersonality('par', '', { attributes: rgb }),
  testPersonality('bar', '', {
    attributes: [testAttribute('shutter:shutter', 9, { locateValue: 100 })],
    segments: ['1', '2'].map((id) => ({
      id,
      name: id,
      attributes: [...rgb, testAttribute('dimmer', 4, { locateValue: 80 })],
    })),
  }),
];

/**
 * The order of the arguments is also the order of selection.
 */
const rig = (...fixtures: ReturnType<typeof testFixture>[]) =>
  testShow({ personalities: types, fixtures, fixtureSelectionOrder: fixtures.map(({ id }) => id) });

/**
 * No personality is named here, yet the tests read `wheel`, `pan` and `zoom` from these fixtures,
 * so the default of `testFixture` has to lead to `spot`.
 */
const spots = (count: number) =>
  rig(...Array.from({ length: count }, (_, index) => testFixture(`s${index + 1}`, { selected: true })));

/**
 * Drops source and time from each entry, so that `toEqual` compares nothing but the numbers.
 */
const levels = (values: Record<string, Record<string, { value: number }>>) =>
  Object.fromEntries(
    Object.entries(values).map(([id, entries]) => [
      id,
      Object.fromEntries(Object.entries(entries).map(([key, { value }]) => [key, value])),
    ]),
  );

/**
 * The way back from `levels`: bare numbers become entries as a cue or palette stores them.
 */
const stored = (values: Record<string, Record<string, number>>): CueValues =>
  Object.fromEntries(
    Object.entries(values).map(([id, entries]) => [
      id,
      Object.fromEntries(Object.entries(entries).map(([key, value]) => [key, { value }])),
    ]),
  );

/**
 * A light that knows only the values given. For anything else it answers undefined, which makes
 * the readers fall back to the home value.
 */
const live = (values: Record<string, Record<string, number>>): LiveValues => ({
  storableValue: (id, key) => values[id]?.[key],
  positionBase: () => undefined,
});

/**
 * The scope `global` matters: with it the first target in `values` lends to fixtures that the
 * palette does not know. Tests that want the opposite override it through `parts`.
 */
const palette = (values: Record<string, Record<string, number>>, parts: Partial<Palette> = {}): Palette => ({
  id: 'p',
  number: 1,
  name: 'P',
  type: 'colour',
  mode: 'selected',
  recallScope: 'global',
  values: stored(values),
  effects: [],
  updatedAt: 0,
  ...parts,
});

describe('values of the programmer', () => {
  const show = spots(2);

  it('leave one attribute on each channel', () => {
    const first = setValues(
      show,
      {},
      ['s1', 's2'].flatMap((fixtureId) => [
        { fixtureId, attribute: 'wheel', value: 130 },
        { fixtureId, attribute: 'second', value: 20 },
      ]),
      5,
    );
    // Setting `gobo` on s1 pushes out its `wheel`, since one channel can't hold both. `second`
    // stays because its break is another one, and the 130 that was set for s2 has been limited to
    // 100.
    const next = setValues(show, first, [{ fixtureId: 's1', attribute: 'gobo', value: 10 }], 6);
    expect(levels(next)).toEqual({ s1: { second: 20, gobo: 10 }, s2: { wheel: 100, second: 20 } });
    // Identity, not just equality: a target that no change touches keeps its object. Code that is
    // memoised by identity depends on that.
    expect(next.s2).toBe(first.s2);
    expect(first.s1?.gobo).toBeUndefined();
    // `second` has channel 2 as well, but in its own break, and `zoom` has a channel to itself.
    expect(['wheel', 'gobo', 'second', 'zoom'].filter((key) => sharesChannel(types, key))).toEqual(['wheel', 'gobo']);
  });

  it('make room for what is included, which stays whole itself', () => {
    const held = setValues(show, {}, [{ fixtureId: 's1', attribute: 'wheel', value: 30 }], 5);
    expect(levels(includeValues(show, held, stored({ s1: { gobo: 7 } }), 6))).toEqual({ s1: { gobo: 7 } });
    // Only what was held before gives way. Two included values on one channel both stay, here 7
    // and 8, and the held 30 is gone.
    const both = includeValues(show, held, stored({ s1: { gobo: 7, wheel: 8 } }), 6);
    expect(levels(both)).toEqual({ s1: { gobo: 7, wheel: 8 } });
  });
});

describe('controls over several fixtures', () => {
  const show = spots(3);
  // Dimmer levels by position: `at(20, 40)` holds 20 on s1 and 40 on s2. Without arguments the
  // programmer is empty, and as there is no light either, home values count.
  const at = (...levels: number[]): Present => {
    const changes = levels.map((value, index) => ({ fixtureId: `s${index + 1}`, attribute: 'dimmer', value }));
    return { show, values: setValues(show, {}, changes, 0), light: undefined };
  };
  const targets = (key: string, count = 3) => attributeTargets(show, show.fixtures.slice(0, count), key);
  const valuesOf = (changes: { value: number }[]) => changes.map(({ value }) => value);

  // The order of precedence, one step per row: held value, then light, then home. In the second
  // row the programmer holds something, but only `zoom`, which says nothing about `pan`.
  it.each([
    ['what the programmer holds', { pan: 20 }, { pan: 63 }, 20],
    ['what the lamp does', { zoom: 20 }, { pan: 63 }, 63],
    ['home where nothing plays', {}, {}, 50],
    ['home before the first picture', {}, undefined, 50],
  ])('begin with %s', (_, held, lit, expected) => {
    const changes = Object.entries(held).map(([attribute, value]) => ({ fixtureId: 's1', attribute, value }));
    // An undefined `lit` stays undefined, so the last row has no light at all, unlike the third,
    // whose light exists but knows no value.
    const present = { show, values: setValues(show, {}, changes, 0), light: lit && live({ s1: lit }) };
    expect(summariseAttribute(present, targets('pan', 1))).toEqual({ value: expected, isMixed: false });
    // Shifting has to start from the same value that the summary shows, or the first movement of a
    // control would make the lamp jump.
    expect(valuesOf(shiftAttributeValues(present, targets('pan', 1), expected + 1))).toEqual([expected + 1]);
  });

  it('keep what a cue has put between the lamps', () => {
    const light = live({ s1: { pan: 63 }, s2: { pan: 70 }, s3: { pan: 50 } });
    const present = { show, values: {}, light };
    expect(summariseAttribute(present, targets('pan'))).toEqual({ value: 63, isMixed: true });
    // The number passed is the new value of the first fixture. It goes from 63 to 64, and the
    // others take the same step of 1 from where the light has them.
    expect(valuesOf(shiftAttributeValues(present, targets('pan'), 64))).toEqual([64, 71, 51]);
  });

  it('move together until the first one meets its limit', () => {
    expect(valuesOf(shiftAttributeValues(at(20, 40), targets('dimmer', 2), 50))).toEqual([50, 70]);
    // The first would need a step of 10, but the second has only 5 left to 100, so both move by 5
    // and their distance survives.
    expect(valuesOf(shiftAttributeValues(at(90, 95), targets('dimmer', 2), 100))).toEqual([95, 100]);
    expect(valuesOf(levelAttributeValues(targets('dimmer', 2), 0))).toEqual([0, 0]);
  });

  // A typed value must be reached exactly, unlike a shift. From 0 and 100 a step of 50 is
  // impossible for the second, so both get 50. From 80 and 90 a typed 0 would leave 10 on the
  // second if the distance were kept, but an end of the range is meant for both.
  it.each([
    ['spread as the programmer holds them', [20, 40], 50, [50, 70]],
    ['the same where one of them would hold the first', [0, 100], 50, [50, 50]],
    ['the same at the end of the range', [80, 90], 0, [0, 0]],
    ['the same where only a cue has put them apart', [], 50, [50, 50]],
  ])('get a typed value, %s', (_, held, value, expected) => {
    // The light differs by 30 in every row, yet it counts only in the last one, where nothing is
    // held: the result is 50 and 50, not 50 and 80.
    const present = { ...at(...held), light: live({ s1: { dimmer: 30 }, s2: { dimmer: 60 } }) };
    expect(valuesOf(enterAttributeValues(present, [{ targets: targets('dimmer', 2), value }]))).toEqual(expected);
  });

  it('get the colour that was picked, mixed from what they have, and keep apart where the first one gets there', () => {
    const cmy = testPersonality('cmy', 'cyan magenta yellow white');
    const rgb = testPersonality('rgb', 'red green blue');
    const mixed = testShow({
      personalities: [rgb, cmy],
      fixtures: ['rgb', 'rgb', 'cmy'].map((personalityId, index) => testFixture(`${index}`, { personalityId })),
    });
    const pick = (...blue: number[]) => {
      const before = blue.map((value, index) => ({ fixtureId: `${index}`, attribute: 'blue', value }));
      const colour = { red: 0, green: 100, blue: 20 };
      const present = { show: mixed, values: setValues(mixed, {}, before, 0), light: undefined };
      return colourAttributeValues(present, mixed.fixtures, colour)
        .map(({ fixtureId, attribute, value }) => `${fixtureId} ${attribute} ${value}`)
        .filter((change) => !change.includes('red'));
    };
    // A subtractive lamp gets the complement of the picked colour: red 0, green 100 and blue 20
    // become cyan 100, magenta 0 and yellow 80. Its white goes to 0 so that it doesn't wash the
    // colour out.
    const filters = ['2 cyan 100', '2 magenta 0', '2 yellow 80', '2 white 0'];
    // Blue goes from 60 to 20 on the first, a step of -40, which takes the second from 70 to 30.
    expect(pick(60, 70)).toEqual(['0 green 100', '1 green 100', '0 blue 20', '1 blue 30', ...filters]);
    // From 100 to 20 is a step of -80, which the second can't follow from 0, so both get 20.
    expect(pick(100, 0)).toEqual(['0 green 100', '1 green 100', '0 blue 20', '1 blue 20', ...filters]);
  });

  it('get a picked colour through an open wheel, where they mix it', () => {
    const personalities = ['red green blue wheel:colour', 'wheel:colour'].map((own) => testPersonality(own, own));
    const fixtures = personalities.map(({ id }, index) => testFixture(`${index}`, { personalityId: id }));
    const before = fixtures.map(({ id }) => ({ fixtureId: id, attribute: 'wheel', value: 45 }));
    const show = testShow({ personalities, fixtures });
    const values = setValues(show, {}, before, 0);
    const picked = setValues(
      show,
      values,
      colourAttributeValues({ show, values, light: undefined }, fixtures, { red: 0, green: 0, blue: 9 }),
      0,
    );
    // The first lamp mixes the blue itself, so its wheel opens from 45 to 0 and no longer filters
    // it. The second has nothing but the wheel and keeps its 45.
    expect([picked[0]?.wheel?.value, picked[0]?.blue?.value, picked[1]?.wheel?.value]).toEqual([0, 9, 45]);
  });

  it('fan out from where they started', () => {
    const pan = targets('pan');
    const fan = startFan(at(), pan);
    if (!fan) throw new Error('No fan');
    const fanned = (direction: 'normal' | 'reverse') =>
      valuesOf(fanAttributeValues({ ...fan, driverValue: 60 }, pan, direction, { min: 0, max: 100 }));
    // All three start at their home of 50. The driver at 60 is 10 away from there, so one end goes
    // to 60, the other to 40, and the middle stays.
    expect(fanned('normal')).toEqual([40, 50, 60]);
    expect(fanned('reverse')).toEqual([60, 50, 40]);
    // One fixture alone has no ends to spread between.
    expect(startFan(at(), targets('pan', 1))).toBeUndefined();
  });
});

describe('Locate and Highlight', () => {
  const show = rig(
    testFixture('par', { personalityId: 'par', selected: true }),
    testFixture('bar', { personalityId: 'bar', selected: true, selectedSegmentIds: ['2'] }),
  );

  it('light what has no dimmer, and cells behind a shutter that they share', () => {
    // `par` has no dimmer of its own but still gets one at 100. Of `bar` only the selected cell 2
    // is lit, at its own 80, and the shutter opens on the whole fixture because the cell would
    // stay dark behind it.
    expect(levels(locateValues(show, {}, 1))).toEqual({
      par: { red: 100, green: 100, blue: 100, dimmer: 100 },
      'bar.2': { red: 100, green: 100, blue: 100, dimmer: 80 },
      bar: { shutter: 100 },
    });
  });

  // Colours that all rest at 0 would leave the lamp dark, so red, green and blue go to 100, or
  // white alone where there is one. Cyan, magenta and yellow at 0 are white already. In the last
  // row only blue rests at 100, which is a colour and not white, so all three go up.
  it.each([
    ['dimmer red green blue', { dimmer: 100, red: 100, green: 100, blue: 100 }],
    ['dimmer red green blue white', { dimmer: 100, red: 0, green: 0, blue: 0, white: 100 }],
    ['dimmer cyan magenta yellow', { dimmer: 100, cyan: 0, magenta: 0, yellow: 0 }],
    ['dimmer red green blue', { dimmer: 100, red: 100, green: 100, blue: 100 }, 'blue'],
  ])('locate in white a type that says nothing of its colours: %s, or rests in one', (keys, expected, rest = '') => {
    const attributes = keys
      .split(' ')
      .map((key, index) => testAttribute(key, index + 1, { locateValue: ['dimmer', rest].includes(key) ? 100 : 0 }));
    const silent = testShow({
      personalities: [testPersonality('silent', '', { attributes })],
      fixtures: [testFixture('lamp', { personalityId: 'silent', selected: true })],
    });
    expect(levels(locateValues(silent, {}, 1))).toEqual({ lamp: expected });
  });

  // From -90° to 270°, 0° lies 90 of 360 degrees in, hence 25. A range from 0 to 1 is no real
  // angle, so the middle is used even though the lamp rests at 255. A rest of 51 is neither end
  // and is kept as 20.
  it.each([
    ['0°', 0, { physicalFrom: -90, physicalTo: 270 }, 25],
    ['half way without angles', 255, { physicalFrom: 0, physicalTo: 1 }, 50],
    ['half way without a file', 0, undefined, 50],
    ['where its file rests it between the ends', 51, { physicalFrom: -90, physicalTo: 270 }, 20],
    ['where it stands still behind its positions', 200, { physicalFrom: -90, physicalTo: 270, dmxTo: 199 }, 78],
  ])('locate a head at %s', (_, rest, range, expected) => {
    const turn = { label: 'Turn', attributeName: 'PanRotate', dmxFrom: 200, dmxTo: 255 };
    const pan = range && { label: 'Pan', attributeName: 'Pan', dmxFrom: 0, dmxTo: 255, ...range };
    // Only the last row stops `Pan` before 255. DMX 200 then belongs to `Turn`, so the rest of 200
    // / 2.55, about 78, has to stay instead of becoming an angle.
    const gdtf = pan && { ...pan, channelFunctions: pan.dmxTo < 255 ? [pan, turn] : undefined };
    const head = testShow({
      personalities: [
        testPersonality('head', '', { attributes: [testAttribute('pan', 1, { locateValue: rest / 2.55, gdtf })] }),
      ],
      fixtures: [testFixture('lamp', { personalityId: 'head', selected: true })],
    });
    expect(locateValues(head, {}, 1).lamp?.pan?.value).toBeCloseTo(expected, 0);
  });

  it('shows the highlighted fixture in yellow and the others in blue, also while blind', () => {
    const blind = {
      ...createEmptyProgrammer(),
      blind: true,
      values: setValues(show, {}, [{ fixtureId: 'par', attribute: 'red', value: 7 }], 1),
    };
    const shown = applyHighlight(show, blind, 'bar');
    // Highlight has to reach the stage, so what it returns is no longer blind.
    expect(shown.blind).toBe(false);
    // The red of 7 that `par` held gives way to the blue of Highlight. `bar` is yellow in cell 2
    // only, as its other cell isn't selected.
    expect(levels(shown.values)).toEqual({
      par: { dimmer: 100, red: 0, green: 0, blue: 100 },
      'bar.2': { dimmer: 100, red: 100, green: 100, blue: 0 },
    });
    // With nothing highlighted the very same object comes back.
    expect(applyHighlight(show, blind, null)).toBe(blind);
  });

  it('shows the colours of Highlight through an open wheel, where a lamp mixes them', () => {
    const types = ['red green blue wheel:colour', 'cyan magenta yellow wheel:colour', 'wheel:colour', 'white'];
    const heads = testShow({
      personalities: types.map((own) => testPersonality(own, own)),
      fixtures: types.map((own, index) => testFixture(`${index}`, { personalityId: own, selected: true })),
    });
    const magenta = types.slice(0, 3).map((_, index) => ({ fixtureId: `${index}`, attribute: 'wheel', value: 45 }));
    const programmer = { ...createEmptyProgrammer(), values: setValues(heads, {}, magenta, 1) };
    const shown = levels(applyHighlight(heads, programmer, '0').values);
    // Wheels open on the two lamps that mix, additive or subtractive. The third can show colour
    // only with its wheel, so that stays at 45.
    expect([shown['0']?.wheel, shown['1']?.wheel, shown['2']?.wheel]).toEqual([0, 0, 45]);
    // A lamp with only white can show neither yellow nor blue, so it gets light and no colour.
    expect(shown['3']).toEqual({ dimmer: 100 });
  });

  it('opens every dimmer before the light of a highlighted fixture', () => {
    // The second cell's dimmer has a key that doesn't say so; only its GDTF attribute name does. A
    // search by the key `dimmer` alone would leave that cell dark.
    const pixels = [
      testAttribute('dimmer', 2),
      testAttribute('gdtf-pixel-2', 3, { gdtf: { attributeName: 'Dimmer' } }),
    ];
    const segments = pixels.map((attribute, index) => ({ id: `${index}`, name: '', attributes: [attribute] }));
    const highlighted = (selectedSegmentIds?: string[]) => {
      const wall = testShow({
        personalities: [testPersonality('wall', 'dimmer', { segments })],
        fixtures: [testFixture('wall', { personalityId: 'wall', selected: true, selectedSegmentIds })],
      });
      return levels(applyHighlight(wall, createEmptyProgrammer(), 'wall').values);
    };
    expect(highlighted()).toEqual({
      wall: { dimmer: 100 },
      'wall.0': { dimmer: 100 },
      'wall.1': { 'gdtf-pixel-2': 100 },
    });
    // An empty list of cells means the fixture as a whole, so both keys land on `wall` itself and
    // not on its cells.
    expect(highlighted([])).toEqual({ wall: { dimmer: 100, 'gdtf-pixel-2': 100 } });
  });
});

describe('palettes on their way', () => {
  const timing = { fade: 2, overlap: 0.5, direction: 'normal' as const };

  it('start one fixture after the other, each from its own light', () => {
    const show = spots(4);
    const { entries, duration } = planRecall(
      show,
      palette({ s1: { zoom: 80 } }),
      show.fixtures,
      timing,
      live({ s2: { zoom: 10 } }),
    );
    // Four fixtures share the fade of 2 seconds: the last one starts at 1.5 and takes 0.5, so it
    // arrives just in time.
    expect(duration).toBe(0.5);
    // Only s1 is in the palette; the others borrow its 80. s2 starts from the 10 that the light
    // knows, the rest from their home of 50.
    expect(entries.map(({ targetId, from, to, delay }) => [targetId, from, to, delay])).toEqual([
      ['s1', 50, 80, 0],
      ['s2', 10, 80, 0.5],
      ['s3', 50, 80, 1],
      ['s4', 50, 80, 1.5],
    ]);
    // With the scope `fixture` nobody lends, so fixtures that the palette doesn't know get no
    // entries.
    const own = palette({ s2: { zoom: 80 } }, { recallScope: 'fixture' });
    expect(planRecall(show, own, show.fixtures, timing, live({})).entries.map(({ targetId }) => targetId)).toEqual([
      's2',
    ]);
  });

  it('are wide on lamps whose zoom runs the other way', () => {
    // The first zooms from 5° to 20°, the second from 50° to 20°, so their wide ends lie at 100
    // and at 0.
    const types = [5, 50].map((physicalFrom) => {
      const gdtf = { attributeName: 'Zoom', physicalFrom, physicalTo: 20 };
      return testPersonality(`${physicalFrom}`, '', { attributes: [testAttribute('zoom:beam', 1, { gdtf })] });
    });
    const fixtures = types.map(({ id }) => testFixture(id, { personalityId: id }));
    const show = testShow({ personalities: types, fixtures });
    const { entries } = planRecall(show, palette({ 5: { zoom: 100 } }), fixtures, timing, live({}));
    // The wide end is carried over, not the angle: 20° would be 100 on the second lamp too, but
    // that is its narrow end.
    expect(entries.map(({ to }) => to)).toEqual([100, 0]);
  });

  it('open the wheels of lamps that mix a colour made for one without', () => {
    const types = ['red green blue', 'red green blue wheel:colour', 'wheel:colour'];
    const personalities = types.map((own) => testPersonality(own, own));
    // Fixture 0 only mixes, 1 and 2 mix and have a wheel, and 3 has just the wheel.
    const fixtures = [0, 1, 1, 2].map((type, index) => testFixture(`${index}`, { personalityId: types[type] }));
    const show = testShow({ personalities, fixtures });
    const turned = (madeFor: string, values: Record<string, number>) =>
      planRecall(show, palette({ [madeFor]: values }), fixtures, timing, live({}))
        .entries.filter(({ key }) => key === 'wheel')
        .map(({ targetId, to }) => [targetId, to]);
    const blue = { red: 0, green: 0, blue: 100 };
    // Fixture 3 gets nothing: the only lit colour is a blue that it lacks, so `lentValues` drops
    // the colours and opens no wheel.
    expect(turned('0', blue)).toEqual([
      ['1', 0],
      ['2', 0],
    ]);
    // Whoever made it for a lamp with a wheel has left that alone.
    expect([turned('1', blue), turned('0', { blue: 100 })]).toEqual([[], []]);
  });

  // On the lender, 30 is about DMX 77 and strobes, for which the other lamp has no place, so
  // nothing is lent. 10 is about DMX 26 and open there, but closed on the other, which therefore
  // gets 80, DMX 204 in its own open range. A lit red that the borrower lacks takes the white of 0
  // with it; a lit white is passed on.
  it.each([
    ['a strobe', { strobe: 30 }, []],
    ['an open shutter', { strobe: 10 }, [['strobe', 80]]],
    ['a red', { red: 100, white: 0 }, []],
    ['a white', { red: 0, white: 100 }, [['white', 100]]],
  ])('put no lamp out with %s of another one', (_, values, expected) => {
    const shutter = (homeValue: number, ...places: [label: string, dmxFrom: number, dmxTo: number][]) => {
      const channelFunctions = places.map(([label, dmxFrom, dmxTo]) => ({
        ...{ label, dmxFrom, dmxTo, attributeName: label === 'Strobe' ? 'Shutter1Strobe' : 'Shutter1' },
        channelSets: [{ label, dmxFrom, dmxTo, value: dmxFrom / 2.55 }],
      }));
      return testAttribute('strobe', 9, { homeValue, gdtf: { attributeName: 'Shutter1', channelFunctions } });
    };
    const colours = (keys: string) => testPersonality('', keys).attributes;
    const [one, other] = [
      shutter(0, ['Open', 0, 50], ['Strobe', 51, 255]),
      shutter(80, ['Closed', 0, 150], ['Open', 151, 255]),
    ];
    const personalities = [
      testPersonality('one', '', { attributes: [...colours('red white'), one] }),
      testPersonality('other', '', { attributes: [...colours('white'), other] }),
    ];
    const fixtures = ['one', 'other'].map((id) => testFixture(id, { personalityId: id }));
    const show = testShow({ personalities, fixtures });
    // Only the borrower is recalled, since the lender would simply get its own values.
    const { entries } = planRecall(show, palette({ one: values }), fixtures.slice(1), timing, live({}));
    // `lentValues` passes on a key that the borrower lacks, such as the red of 0 in the last row,
    // so red is kept out of the comparison.
    expect(entries.filter(({ key }) => key !== 'red').map(({ key, to }) => [key, to])).toEqual(expected);
  });

  it('blend from one to another across the selection', () => {
    const show = spots(3);
    const [first, second] = [palette({ s1: { zoom: 100 } }), palette({ s1: { zoom: 0, dimmer: 60 } })];
    const spread = (direction: 'normal' | 'reverse') =>
      Object.values(levels(spreadPaletteValues(show, first, second, direction).values)).map((own) => own.zoom);
    expect(spread('normal')).toEqual([100, 50, 0]);
    expect(spread('reverse')).toEqual([0, 50, 100]);
    // Three fixtures with `zoom` and `dimmer` make 6, so an attribute that only one of the two
    // palettes has counts as well.
    expect(spreadPaletteValues(show, first, second)).toMatchObject({ fixtureCount: 3, attributeCount: 6 });
  });

  it('read the light of a whole fixture from its cells', () => {
    const show = rig(testFixture('bar', { personalityId: 'bar' }), testFixture('par', { personalityId: 'par' }));
    const [bar, par] = show.fixtures;
    if (!bar || !par) throw new Error('No fixtures');
    const read = (fixture: typeof bar, key: string, values: Record<string, Record<string, number>>) =>
      readLiveAttributeValue(show, fixture, fixture.id, key, live(values));
    const cells = { 'bar.1': { dimmer: 20, red: 20 }, 'bar.2': { dimmer: 80, red: 80 } };
    // For the whole fixture the brightest cell gives the dimmer, 80, while a colour is the mean of
    // its cells, 50 between 20 and 80.
    expect([read(bar, 'dimmer', cells), read(bar, 'red', cells)]).toEqual([80, 50]);
    // Without a dimmer the strongest colour stands in for it, here blue at 60.
    expect(read(par, 'dimmer', { par: { red: 30, blue: 60 } })).toBe(60);
  });
});
