/*
 * Turns recorded values into a flat list of rows, edits the rows and turns them back, then checks
 * which rows ValueTargets orders or picks. The records made at the top are shared by the tests,
 * which compare against them by identity, so an edit has to return new rows and leave these alone.
 * The fixtures and personalities are built only where a test needs them.
 */
import { expect, test } from 'vitest';
import { testAttribute, testFixture, testPersonality, testShow } from '../patch/test-records';
import type { Fixture } from '../records/patch';
import { createNewShow } from '../show-file/new-show';
import { addValues, changeRow, changeRowTime, rowsToValues, type ValueRow, valuesToRows } from './value-rows';
import { ValueTargets } from './value-targets';

const red = { value: 100, paletteId: 'red' };
const values = {
  spot: { red, dimmer: { value: 80, timing: { fadeTime: 2, curve: 'step' as const } } },
  'bar.2': { pan: { value: 50 } },
};
/**
 * One row for each value, in the order of the records: red and dimmer of spot, then pan of bar.2.
 */
const rows = valuesToRows(values);
const [first, second] = rows as [ValueRow, ValueRow];

test('what nobody changes stays the very same record', () => {
  // Identity and not mere equality: the old record comes back when nothing differs, and after an
  // edit the untouched targets and values are still the same objects.
  expect(rowsToValues(rows, values)).toBe(values);
  const changed = rowsToValues([changeRow(first, { value: 40 }), ...rows.slice(1)], values);
  expect(changed).toEqual({ ...values, spot: { red: { value: 40 }, dimmer: values.spot.dimmer } });
  expect(changed['bar.2']).toBe(values['bar.2']);
  expect(changed.spot?.dimmer).toBe(values.spot.dimmer);
});

test.each<[string, ValueRow[], object]>([
  ['a value set by hand leaves its palette', [changeRow(first, { value: 40 })], { red: { value: 40 } }],
  ['so does another attribute', [changeRow(first, { attribute: 'blue' })], { blue: { value: 100 } }],
  ['and a value added over it', addValues([first], ['spot'], 'red', 150), { red: { value: 100 } }],
  [
    'of two rows for one place the later counts',
    [first, { ...second, attribute: 'red', timing: undefined }],
    { red: { value: 80 } },
  ],
])('%s', (_, edited, spot) => {
  // The edited rows hold none for bar.2, so it is missing from the result: the second argument
  // lends its records for reuse but adds no values. The 150 of the third case comes out as 100.
  expect(rowsToValues(edited, values)).toEqual({ spot });
});

test('times are limited, and the last one to go leaves only a curve', () => {
  expect(changeRowTime(first, 'fadeTime', 4000).timing).toEqual({ fadeTime: 3600 });
  const timed = changeRowTime(first, 'delayTime', 2.25);
  // The time is rounded to a tenth, and the delay out follows the delay in. Once it has been set
  // by itself, even to 0, it stays when the delay in changes.
  expect(timed.timing).toEqual({ delayTime: 2.3, delayOutTime: 2.3 });
  const early = changeRowTime(timed, 'delayOutTime', 0);
  expect(changeRowTime(early, 'delayTime', 5).timing).toEqual({ delayTime: 5, delayOutTime: 0 });
  expect(changeRowTime(timed, 'delayTime', undefined).timing).toBeUndefined();
  expect(changeRowTime(second, 'fadeTime', undefined).timing).toEqual({ curve: 'step' });
});

test('a group gets a value for each of its members', () => {
  const added = addValues(rows, ['spot', 'bar.1', 'bar.2'], 'pan', 10);
  expect(added.slice(0, 2)).toEqual(rows.slice(0, 2));
  expect(rowsToValues(added)).toMatchObject({
    spot: { pan: { value: 10 } },
    'bar.1': { pan: { value: 10 } },
    'bar.2': { pan: { value: 10 } },
  });
  // Three rows and three additions give five ids and not six, as bar.2 already has a row for pan.
  expect(new Set(added.map(({ id }) => id)).size).toBe(5);
});

test('rows stand by the numbers of their fixtures, however they were recorded', () => {
  const show = createNewShow();
  const fixtures = ['bar', 'spot'].map((id, place) => ({
    ...(show.fixtures[0] as Fixture),
    id,
    fixtureNumber: 9 - place,
  }));
  // The fixtures are numbered 9 for bar and 8 for spot. No fixture has the id bar.2, which is
  // placed with bar, and one that is not found goes to the end.
  const recorded = ['gone', 'bar.2', 'spot', 'bar'].map((fixtureId) => ({ fixtureId }));
  const shown = new ValueTargets({ ...show, fixtures }).inOrder(recorded);
  expect(shown.map(({ fixtureId }) => fixtureId)).toEqual(['spot', 'bar.2', 'bar', 'gone']);
});

test.each([
  ['lamps among what stands beside them', 'dimmer strobe mode laser', 'dimmer'],
  ['also beside one that is no longer patched', 'dimmer strobe gone', 'dimmer'],
  ['shutters alone', 'strobe', 'strobe'],
  ['everything, where more than dimmers is shown', 'dimmer strobe pan', 'dimmer strobe pan'],
])('one value for all is for %s', (_, shown, meant) => {
  // The mode has "Dimmer" in its name and the laser has it as its GDTF attribute, yet neither
  // counts as a lamp beside the real dimmer.
  const type = testPersonality('hybrid', '', {
    attributes: [
      testAttribute('dimmer:intensity', 1, { gdtf: { attributeName: 'Dimmer', geometry: 'LED' } }),
      testAttribute('strobe:shutter', 2),
      testAttribute('mode:control', 3, { name: 'Dimmer Mode' }),
      testAttribute('laser:intensity', 4, { gdtf: { attributeName: 'Dimmer', geometry: 'Laser' } }),
      testAttribute('pan:position', 5),
    ],
  });
  const targets = new ValueTargets(
    testShow({ personalities: [type], fixtures: [testFixture('lamp', { personalityId: 'hybrid' })] }),
  );
  // The attribute serves as the id of its row, so the expected rows can be written as words.
  const all = shown.split(' ').map((attribute) => ({
    id: attribute,
    fixtureId: attribute === 'gone' ? 'gone' : 'lamp',
    attribute,
    value: 0,
  }));
  expect(targets.forOneValue(all).map(({ id }) => id)).toEqual(meant.split(' '));
});
