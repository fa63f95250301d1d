/*
 * Checks how palettes are named, pictured, recorded, kept in step with cues and renumbered. Small
 * builders turn plain levels into the nested shape of cue values, by default for the target `f`,
 * and tests that need particular attributes build a show whose fixture `f` has them. Most cases
 * hand both to one function and compare what it returns. The last two scenarios look at a changed
 * show instead: one works through an immer draft, the other lets the function alter the show in
 * place.
 */
import { produce } from 'immer';
import { describe, expect, it } from 'vitest';
import { testAttribute, testFixture, testPersonality, testShow } from '../patch/test-records';
import type { Cue, CueValues } from '../records/cues';
import type { Palette, PaletteType } from '../records/palettes';
import type { Show } from '../records/show';
import { namePaletteColour } from './colour';
import {
  classifyBeamPalette,
  findPaletteGoboImage,
  mixedColours,
  paletteBeamAmount,
  paletteRange,
  paletteSwatch,
} from './look';
import { generatePaletteName, hasGeneratedName, paletteValuesToRecord } from './recording';
import { updatePaletteReferences } from './references';
import { renumberPalettes } from './renumber';

/**
 * Turns `{ red: 40 }` into `{ f: { red: { value: 40 } } }`. Each call makes a single target, so
 * values for two lamps are two calls spread into one object, under different targets.
 */
const valuesOf = (levels: Record<string, number>, target = 'f'): CueValues => ({
  [target]: Object.fromEntries(Object.entries(levels).map(([key, value]) => [key, { value }])),
});

/**
 * The number stays 1 and the type `colour` unless `parts` says otherwise, which matters where a
 * name is compared with the number.
 */
const palette = (id: string, parts: Partial<Palette> = {}): Palette => ({
  id,
  number: 1,
  name: id,
  type: 'colour',
  mode: 'selected',
  values: {},
  effects: [],
  updatedAt: 0,
  ...parts,
});

describe('the colour of a palette', () => {
  // Subtractive levels count backwards: cyan at 0 leaves red in, while magenta and yellow at 100
  // take out green and blue, so that row is "Red". Equal levels have no hue, and there the
  // brightness tells "Grey" from "Black".
  it.each([
    [{ white: 100 }, 'White'],
    [{ white: 100, amber: 30 }, 'Warm White'],
    [{ red: 100, amber: 60 }, 'Amber'],
    [{ red: 100, green: 30 }, 'Orange'],
    [{ cyan: 0, magenta: 100, yellow: 100 }, 'Red'],
    [{ red: 100, blue: 100 }, 'Pink Purple'],
    [{ uv: 100 }, 'UV'],
    [{ red: 0, green: 0, blue: 0 }, 'Black'],
    [{ red: 50, green: 50, blue: 50 }, 'Grey'],
  ])('%o is called %s', (levels, name) => {
    expect(namePaletteColour(valuesOf(levels))).toBe(name);
  });

  it('is that of the lamp where its emitters make more than full', () => {
    const swatch = (levels: Record<string, number>) =>
      Object.values(paletteSwatch({ name: 'X', values: valuesOf(levels) }, testShow())).map(Math.round);
    // Amber at 80 lifts green from 42 to 51 while red, already full, stays at 100. The next case
    // has no such surplus, and its levels must come out as they went in, not stretched to full.
    expect(swatch({ red: 100, green: 42, blue: 0, amber: 80 })).toEqual([100, 51, 0]);
    expect(swatch({ red: 50, green: 20, blue: 0 })).toEqual([50, 20, 0]);
  });

  it('is that of hue and saturation', () => {
    const personalities = [testPersonality('spot', 'hue:colour saturation:colour')];
    const show = testShow({ fixtures: [testFixture('f')], personalities });
    const values = valuesOf({ hue: 50, saturation: 40 });
    // Hue 50 is half way round the circle, which is cyan, and saturation 40 takes 40 from red: 100
    // - 40 = 60. The name "Red" must not win over values that tell a colour.
    expect(paletteSwatch({ name: 'Red', values }, show)).toEqual({ red: 60, green: 100, blue: 100 });
  });

  // Hue runs from 0 to 100 and not in degrees: 66 is about 238 of 360, hence blue. Without
  // saturation the hue no longer matters. A lone tint gives no colour to name, so the name falls
  // back on type and number.
  it.each([
    [{ hue: 0, saturation: 100 }, 'Red'],
    [{ hue: 66, saturation: 100 }, 'Blue'],
    [{ hue: 66, saturation: 0 }, 'White'],
    [{ tint: 50 }, 'Colour 7'],
  ])('names a recording of %o "%s"', (levels, name) => {
    const personalities = [testPersonality('spot', 'hue:colour saturation:colour tint:colour')];
    const show = testShow({ fixtures: [testFixture('f')], personalities });
    expect(generatePaletteName(show, 'colour', 7, valuesOf(levels))).toBe(name);
  });

  it.each([
    [{ red: 100, green: 55 }, { blue: 100 }, 'Mixed', 2],
    [{ red: 100, green: 55 }, { red: 50, green: 20 }, 'Yellow', 1],
  ])('%o and %o on two lamps are called %s', (first, second, name, count) => {
    // `valuesOf` files everything under `f`, so the entries of the second lamp are taken out and
    // put under `g`.
    const values = { ...valuesOf(first), g: Object.values(valuesOf(second))[0] ?? {} };
    expect(generatePaletteName(testShow(), 'colour', 1, values)).toBe(name);
    // The levels 100/55 and 50/20 differ in brightness and slightly in hue, and still count as one
    // colour.
    expect(mixedColours(values)).toHaveLength(count);
  });

  it('is that of the slot for a wheel, and that of its name when nothing else tells', () => {
    // The wheel stands at 5, which isn't the slot's own value of 4. The slot has to be found by
    // its DMX range: 5 of 100 is about 13 of 255, between 10 and 20.
    const channelSets = [
      { label: 'Congo', dmxFrom: 10, dmxTo: 20, value: 4, colour: { x: 0, y: 0, luminance: 0, hex: '#3300ff' } },
    ];
    const wheel = testAttribute('wheel:colour', 1, { gdtf: { channelSets } });
    const show = testShow({
      fixtures: [testFixture('f')],
      personalities: [testPersonality('spot', '', { attributes: [wheel, testAttribute('green', 2)] })],
    });
    // The slot's hex colour in percent: 33 is 51 of 255, so red is 20, and ff is 100.
    const congo = { red: 20, green: 0, blue: 100 };
    expect(paletteSwatch({ name: 'X', values: valuesOf({ wheel: 5 }) }, show)).toEqual(congo);
    // Green at full changes nothing here: the coloured slot decides before the emitter does.
    expect(paletteSwatch({ name: 'X', values: valuesOf({ wheel: 5, green: 100 }) }, show)).toEqual(congo);
    // No attribute of the type is called `other`, so the values tell nothing and the name has to.
    expect(paletteSwatch({ name: 'Open White', values: valuesOf({ other: 5 }) }, show)).toMatchObject({
      red: 100,
      blue: 100,
    });
  });
});

describe('pictures of palettes', () => {
  // Neither name nor values win throughout. "Open" with a zoom value is a zoom, yet "Strobe Off"
  // is open although it sets the shutter. Without values the name alone decides, and "Own", which
  // says nothing, ends as a plain `beam`.
  it.each([
    ['Open beam', {}, 'open'],
    ['Open', { zoom: 1 }, 'zoom'],
    ['Slow pulse', { shutter: 1 }, 'strobe'],
    ['Strobe Off', { shutter: 1 }, 'open'],
    ['Prism CCW', {}, 'prism'],
    ['Clear', {}, 'open'],
    ['Own', {}, 'beam'],
  ])('"%s" with %o shows a beam that is %s', (name, levels, kind) => {
    expect(classifyBeamPalette({ type: 'beam', name, values: valuesOf(levels) })).toBe(kind);
  });

  it('show a beam as wide as the lamp makes it', () => {
    // The range runs from 50 down to 10, so a higher value makes a narrower beam. At 20 the zoom
    // is 50 - 0.2 × 40 = 42, and (42 - 10) / 40 gives the 80 expected below.
    const channelFunctions = [
      { attributeName: 'Zoom', label: '', dmxFrom: 0, dmxTo: 255, physicalFrom: 50, physicalTo: 10 },
    ];
    const zoom = testAttribute('zoom:beam', 1, { gdtf: { attributeName: 'Zoom', channelFunctions } });
    const personalities = [testPersonality('spot', '', { attributes: [zoom] })];
    const show = testShow({ fixtures: [testFixture('f')], personalities });
    expect(paletteBeamAmount({ values: valuesOf({ zoom: 20 }) }, 'zoom', show)).toBe(80);
  });

  it('know between which places the lamps stand', () => {
    const values = { ...valuesOf({ pan: 45, tilt: 50 }, 'f'), ...valuesOf({ pan: 35, tilt: 50 }, 'g') };
    // The range is the lowest and the highest value over all targets. Equal values give a range
    // without width, which is something else than the `undefined` for an attribute that no target
    // has.
    expect([paletteRange({ values }, 'pan'), paletteRange({ values }, 'tilt')]).toEqual([
      [35, 45],
      [50, 50],
    ]);
    expect(paletteRange({ values: valuesOf({ tilt: 20 }) }, 'pan')).toBeUndefined();
  });

  it('find the gobo that is in', () => {
    const channelSets = [{ label: 'Leaves', dmxFrom: 10, dmxTo: 20, value: 4, imageUrl: 'data:leaves' }];
    const gobo = testAttribute('gobo:gobo', 1, {
      gdtf: { channelFunctions: [{ label: 'Gobos', dmxFrom: 0, dmxTo: 99, channelSets }] },
    });
    const show = testShow({
      fixtures: [testFixture('f')],
      personalities: [testPersonality('spot', '', { attributes: [gobo] })],
    });
    expect(findPaletteGoboImage({ values: valuesOf({ gobo: 5 }) }, show)).toEqual({
      imageUrl: 'data:leaves',
      label: 'Leaves',
    });
    // 50 of 100 is about 128 of 255, beyond both the slot and the function that holds it, so no
    // picture is shown rather than the nearest one.
    expect(findPaletteGoboImage({ values: valuesOf({ gobo: 50 }) }, show)).toBeUndefined();
  });
});

describe('recording a palette', () => {
  const show = testShow({
    fixtures: [testFixture('f')],
    personalities: [
      testPersonality(
        'spot',
        'dimmer red shutter:shutter strobe:shutter zoom:beam focus:focus frost:frost prism:prism gobo:gobo pan:position',
      ),
    ],
  });
  // `gone` has no attribute in the type above and must drop out of every recording. `gobo` is
  // known, but belongs to none of the palette types tried below.
  const all = valuesOf({
    dimmer: 1,
    red: 1,
    shutter: 1,
    strobe: 1,
    zoom: 1,
    focus: 1,
    frost: 1,
    prism: 1,
    gobo: 1,
    pan: 1,
    gone: 1,
  });

  it.each<[PaletteType, string[]]>([
    ['colour', ['red']],
    ['intensity', ['dimmer', 'shutter', 'strobe']],
    ['beam', ['zoom', 'focus', 'frost', 'prism']],
    ['position', ['pan']],
    ['effects', []],
  ])('of type %s takes %j', (type, keys) => {
    // The second target has a valid key but no fixture in the show, so it is left out as a whole.
    const recorded = paletteValuesToRecord(show, type, { ...all, ...valuesOf({ red: 1 }, 'unknown') });
    // The order counts too: keys are kept as they come in the values. For `effects` nothing is
    // kept, and then the target itself is missing from the record, hence the fallback to an empty
    // object.
    expect(Object.keys(recorded.f ?? {})).toEqual(keys);
    expect(recorded.unknown).toBeUndefined();
  });

  it('knows the names that nobody typed', () => {
    // The third name looks generated but isn't: its palette has the default number 1, so only
    // "Beam 1" would be. "Warm White" passes as one of the known colour names.
    const names = [
      palette('Beam 3', { type: 'beam', number: 3 }),
      palette('Warm White'),
      palette('Beam 4', { type: 'beam' }),
    ];
    expect(names.map(hasGeneratedName)).toEqual([true, true, false]);
  });

  it('brings cues that refer to it up to date, in all places where they are kept', () => {
    // Only red refers to the palette. Blue has a number of its own and must stay at 7, although
    // the palette holds 40 for it.
    const cue = {
      id: 'cue',
      values: { f: { red: { value: 100, paletteId: 'p' }, blue: { value: 7 } } },
      effects: [],
    } as unknown as Cue;
    // The same cue object stands in the cues and in a step of a list. Immer drafts each place by
    // itself, so a change to one would not reach the other.
    const before = testShow({
      palettes: [palette('p', { values: valuesOf({ red: 40, blue: 40 }) })],
      cues: [cue],
      cueLists: [{ steps: [{ cue }] }] as unknown as Show['cueLists'],
    });
    const after = produce(before, (draft) => updatePaletteReferences(draft, ['p']));
    // The reference stays beside the new number, so that later changes of the palette still find
    // the cue.
    const expected = { f: { red: { value: 40, paletteId: 'p' }, blue: { value: 7 } } };
    expect([after.cues[0]?.values, after.cueLists[0]?.steps[0]?.cue.values]).toEqual([expected, expected]);
  });
});

it('palettes close the gap of a deleted one, and controllers go along', () => {
  const mapping = (number: number, name: string) => ({
    name,
    targetId: `palette:colour:${number}:recall`,
    targetLabel: `old ${number}`,
  });
  // Colour palette 2 is already missing from the show, and its number is passed to the function
  // separately. Beam palette 3 shares its number with a colour palette, to show that types are
  // numbered apart.
  const show = testShow({
    palettes: [
      palette('third', { number: 3 }),
      palette('first', { number: 1 }),
      palette('beam', { type: 'beam', number: 3 }),
    ],
    midiMappings: [
      mapping(2, 'gone'),
      mapping(3, 'old 3'),
      mapping(3, 'My key'),
      mapping(1, 'x'),
    ] as Show['midiMappings'],
  });
  renumberPalettes(show, [{ type: 'colour', number: 2 }]);
  // Numbers are given in order of the old ones, but the palettes keep their places in the array:
  // "third" still comes first.
  expect(show.palettes.map(({ number }) => number)).toEqual([2, 1, 3]);
  const label = 'colour palette 2 third';
  // The mapping to the deleted 2 goes before those to 3 become 2; the other way round the moved
  // ones would be thrown out with it. A name equal to the old label follows the palette, while "My
  // key" was typed and stays.
  expect(show.midiMappings).toEqual([
    { name: label, targetId: 'palette:colour:2:recall', targetLabel: label },
    { name: 'My key', targetId: 'palette:colour:2:recall', targetLabel: label },
    mapping(1, 'x'),
  ]);
});
