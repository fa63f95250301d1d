/*
 * Runs the patch edits against small in-memory shows and compares the resulting show and the
 * status text. An edit is first worked out from a show and then applied to it through Immer, so
 * the input stays as it was and shows can be shared between tests. The first half exchanges lamps
 * for another type and puts them back, following addresses, numbers, names, cues and the
 * programmer. The second half covers direct patch changes: moving, snapping, closing gaps, and
 * universes that come and go. Expected addresses follow from the footprints and from lamps that
 * stand ten apart.
 */
import { produce } from 'immer';
import { describe, expect, it, test } from 'vitest';
import { createDefaultUniverses, normaliseUniverses, serialiseUniverses } from '../output/universes';
import { patchFromForm } from '../palettes/patch-with-defaults';
import type { Cue } from '../records/cues';
import type { Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Programmer, ProgrammerValue } from '../records/programmer';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { deletePatchGap, snapFixture, updateFixtures } from './edit-patch';
import { addUniverse, updateUniverse } from './edit-universes';
import { type ExchangeEdit, type ExchangeRequest, exchangeFixtures } from './exchange-fixtures';
import { putBackFixtures } from './put-back';
import { testFixture, testPersonality, testShow } from './test-records';

const rgb = testPersonality('rgb', 'dimmer red green blue');
/**
 * Twenty slots are wider than the ten between two lamps, so an exchanged lamp does not fit in its
 * old place unless its neighbour leaves too. Several expected addresses rest on this.
 */
const cmy = testPersonality('cmy', 'dimmer cyan magenta yellow', { model: 'Wash', footprint: 20, colour: '#abcdef' });
const red = (value: number) => ({ red: { value } });

/**
 * Lamp n gets the id "fn" and address n * 10. With four slots each, lamp 1 fills 10 to 13 and
 * leaves 14 to 19 free before lamp 2.
 */
function lamps(...numbers: number[]): Fixture[] {
  return numbers.map((number) =>
    testFixture(`f${number}`, {
      fixtureNumber: number,
      name: `Lamp ${number}`,
      address: number * 10,
      personalityId: 'rgb',
    }),
  );
}

/**
 * Starts with one universe and just the rgb type. The parts come last, so a test can replace these
 * lists, and a list given there must be complete.
 */
function rig(fixtures: Fixture[], parts: Partial<Show> = {}): Show {
  return testShow({ fixtures, personalities: [rgb], dmxUniverses: createDefaultUniverses(1), ...parts });
}

function cue(values: Cue['values']): Cue {
  return { values, effects: [] } as unknown as Cue;
}

/**
 * A refused edit has a status but no apply function. Throwing that status makes a test fail with
 * the reason for the refusal. Immer returns a new show, which is why the same start can be used
 * again.
 */
function apply(show: Show, edit: ShowEdit): Show {
  if (!edit.apply) throw new Error(edit.status);
  return produce(show, edit.apply);
}

/**
 * Temporary exchange to cmy is the default. Parts are spread last and override the mode and the
 * type.
 */
function exchange(show: Show, ids: string[], parts: Partial<ExchangeRequest> & { personality?: Personality } = {}) {
  return exchangeFixtures(show, { fixtureIds: ids, personality: cmy, mode: 'temporary', ...parts });
}

describe('exchange', () => {
  it('of three fixtures for one takes the middle one, the lowest number and the next free place', () => {
    const show = rig(lamps(1, 2, 3, 4));
    // The ids are given out of order on purpose: the result must not depend on the order of
    // selection. Addresses 10, 20 and 30 have 20 in the middle, and 20 to 39 just fits before lamp
    // 4 at 40. The 12 mappings are 3 lamps times 4 attributes.
    const edit = exchange(show, ['f3', 'f1', 'f2'], { count: 1 });
    expect(edit.status).toBe(
      'Temporarily exchanged 3 fixture(s) with 1 Wash fixture(s); 12 attribute mapping(s) applied',
    );
    const next = apply(show, edit);
    expect(next.fixtures).toMatchObject([{ fixtureNumber: 1, name: 'Wash 1', address: 20 }, { id: 'f4' }]);
    expect(next.fixtureExchanges[0]?.attributeMappings).toHaveLength(4);
  });

  it('gives each DMX break of the other type an address, and the way back those of before', () => {
    const metadata = { gdtfBreakFootprints: { 1: 4, 2: 9 } };
    const bar = testPersonality('bar', 'dimmer', { footprint: 9, metadata });
    const show = rig(lamps(1, 2));
    const there = apply(show, exchange(show, ['f1'], { personality: bar }));
    const places = ({ fixtures }: Show) => fixtures.map(({ address, dmxBreaks }) => [address, dmxBreaks?.[2]?.address]);
    // The second break needs nine slots. After the first break at 10 to 13 just six are free
    // before lamp 2, which holds 20 to 23, so 24 is the next place that is long enough.
    expect(places(there)).toEqual([
      [10, 24],
      [20, undefined],
    ]);
    // A temporary replacement gets an id of its own, so it has to be read from the exchanged show;
    // "f1" would not find it.
    const back = apply(there, putBackFixtures(there, [there.fixtures[0]?.id ?? '']));
    expect(places(back)).toEqual(places(show));
  });

  it('for more fixtures goes on in a new universe and steps over taken numbers', () => {
    const full = testPersonality('full', 'dimmer', { footprint: 300 });
    const show = rig(lamps(5, 6, 7));
    const next = apply(show, exchange(show, ['f5', 'f7'], { count: 3, personality: full, mode: 'permanent' }));
    const places = next.fixtures.map(({ id, fixtureNumber, universe, address }) => [
      id.slice(0, 2),
      fixtureNumber,
      universe,
      address,
    ]);
    // 300 slots do not fit at 50 because lamp 6 holds 60 to 63, so the first goes to 64 and ends
    // at 363. The 149 slots left are too few, and two such lamps do not fit in one universe, hence
    // universes 2 and 3. Number 6 is taken by a lamp that stays, so the additional one becomes 8.
    // Its id is generated, so the ids are cut to two characters.
    expect(places).toEqual([
      ['f5', 5, 1, 64],
      ['f6', 6, 1, 60],
      ['f7', 7, 2, 1],
      ['fi', 8, 3, 1],
    ]);
    expect(next.dmxUniverseCount).toBe(3);
    expect(next.fixtureExchanges).toEqual([]);
  });

  it('draws what the other type draws, unless the operator had entered something else', () => {
    const powered = (type: Personality, connector: string, electricalPayloadWatts: number) => ({
      ...type,
      metadata: { gdtfPower: { connector, electricalPayloadWatts } },
    });
    // 230 W at 1 A and 1150 W at 5 A both work out at 230 V.
    const [small, large] = [powered(rgb, 'TRUE1', 230), powered(cmy, 'CEE', 1150)];
    const power = { powerConnector: 'TRUE1', powerLoadAmps: 1 };
    // For the first lamp the index is 0, and spreading 0 adds nothing, so it keeps the 1 A of its
    // type. The second has 3 A, which differs from its type and therefore counts as entered by
    // hand.
    const fixtures = lamps(1, 2).map((lamp, index) => ({ ...lamp, ...power, ...(index && { powerLoadAmps: 3 }) }));
    const show = rig(fixtures, { personalities: [small] });
    const there = apply(show, exchange(show, ['f1', 'f2'], { personality: large }));
    const drawn = (fixture: Fixture) => [fixture.powerConnector, fixture.powerLoadAmps];
    expect(there.fixtures.map(drawn)).toEqual([
      ['CEE', 5],
      ['CEE', 3],
    ]);
    // One id is enough here: the lamps were exchanged together, and both are expected to have
    // their former values again.
    const back = apply(there, putBackFixtures(there, [there.fixtures[0]?.id ?? '']));
    expect(back.fixtures.map(drawn)).toEqual(fixtures.map(drawn));
  });

  it('keeps ids, names and values when it is permanent', () => {
    const show = rig(lamps(5, 7), { cues: [cue({ f5: red(80) })], fixtureSelectionOrder: ['f7', 'f5'] });
    // Written straight into the show, which works because it has not been through Immer yet; Immer
    // freezes what it returns.
    show.fixtures.forEach((fixture) => {
      fixture.selected = true;
    });
    const next = apply(show, exchange(show, ['f5', 'f7'], { mode: 'permanent' }));
    expect(next.fixtures).toMatchObject([
      { id: 'f5', name: 'Lamp 5', model: 'Wash' },
      { id: 'f7', fixtureNumber: 7 },
    ]);
    // Red 80 becomes cyan 100 - 80 = 20. The red value stays stored beside it, although the new
    // type has no red.
    expect(next.cues[0]?.values).toEqual({ f5: { ...red(80), cyan: { value: 20 } } });
    expect(next.fixtureSelectionOrder).toEqual(['f5', 'f7']);
  });

  // Each row is a lamp's name, its former model and the name expected after a change to "F2 FC".
  // Underscores and spaces count as equal, and a number after the model's name is kept. "VL 4"
  // matches just the short name of its model, so it gets the short name of the new one, "F2".
  // "Spot" is neither the start nor the short name of "Old VL 3500 Spot" and stays.
  it.each([
    ['Profile 19', 'Profile_19', 'F2 FC'],
    ['Profile 19 3', 'Profile_19', 'F2 FC 3'],
    ['Profile 19', 'Profile', 'F2 FC 19'],
    ['VL 3500', 'VL 3500 Spot', 'F2 FC'],
    ['VL 3500', 'Old VL 3500 Spot', 'F2 FC'],
    ['Spot', 'Old VL 3500 Spot', 'Spot'],
    ['VL 4', 'VL 3500 Spot', 'F2 4'],
    ['Anna 19', 'Profile_19', 'Anna 19'],
  ])('calls "%s", which was a %s, "%s"', (name, model, called) => {
    const show = rig([testFixture('a', { name, model, personalityId: 'rgb' })]);
    const next = apply(show, exchange(show, ['a'], { mode: 'permanent', personality: { ...cmy, model: 'F2 FC' } }));
    expect(next.fixtures[0]?.name).toBe(called);
  });

  // Numbers that would repeat a name move on to the next free one, also against lamps in the same
  // exchange: "Spot 7" becomes "Aura 8" because its neighbour is already "Aura 7". Names without a
  // number may be equal.
  it.each([
    ['Spot 1, Spot 2', 'Aura 3, Aura 4'],
    ['Spot 7, Aura 7', 'Aura 8, Aura 7'],
    ['Spot, Spot', 'Aura, Aura'],
  ])('calls "%s" beside Aura 1 and 2 "%s"', (names, called) => {
    // The lower-case "aura 2" shows that taken names are compared without regard to case.
    const auras = ['Aura 1', 'aura 2'].map((name, place) => testFixture(name, { name, fixtureNumber: place + 1 }));
    const spots = names
      .split(', ')
      .map((name, place) => testFixture(`s${place}`, { name, model: 'Spot', fixtureNumber: place + 3, address: 300 }));
    const next = apply(
      rig([...auras, ...spots]),
      exchange(rig([...auras, ...spots]), ['s0', 's1'], { personality: { ...cmy, model: 'Aura' } }),
    );
    expect(next.fixtures.slice(2).map(({ name }) => name)).toEqual(called.split(', '));
  });

  it('for a lamp with rings keeps colours where a hand sets them there, and brings them back from there', () => {
    // Leaves out the dimmer, which stays with the lamp itself, so each ring has red, green and
    // blue. A ring is addressed as lamp id, dot, ring id.
    const rings = ['a', 'b'].map((id) => ({ id, name: id, attributes: rgb.attributes.slice(1) }));
    const ringed = testPersonality('ringed', 'dimmer', { segments: rings });
    const look = (value: number) => ({ dimmer: { value: 90 }, ...red(value) });
    const show = rig(lamps(1), {
      cues: [cue({ f1: look(100) })],
      palettes: [cue({ f1: red(40) })] as unknown as Show['palettes'],
    });
    const there = apply(show, exchange(show, ['f1'], { personality: ringed, mode: 'permanent' }));
    expect(there.cues[0]?.values).toEqual({ f1: { dimmer: { value: 90 } }, 'f1.a': red(100), 'f1.b': red(100) });
    // What cues take from a palette they look for under the same target.
    expect(there.palettes[0]?.values).toEqual({ 'f1.a': red(40), 'f1.b': red(40) });
    // Both rings hold red 100, so the single lamp gets 100 again, together with the dimmer that
    // never left "f1".
    const back = apply(there, exchange(there, ['f1'], { personality: rgb, mode: 'permanent' }));
    expect(back.cues[0]?.values).toEqual({ f1: look(100) });
  });

  // A refusal is compared as a whole object, so an apply function beside the status would fail the
  // test. Ids that are not patched give neither a status nor a change.
  it.each<[string, (show: Show) => ExchangeEdit, string | undefined]>([
    ['nothing patched', (show) => exchange(show, ['gone']), undefined],
    [
      'a huge type',
      (show) => exchange(show, ['f1'], { personality: { ...cmy, footprint: 513 } }),
      'Wash cannot be exchanged because its footprint exceeds one universe',
    ],
    [
      'a replacement',
      (show) =>
        exchange(
          { ...show, fixtureExchanges: [{ id: 'x', fixtureId: 'f1', replacementPersonalityId: 'rgb' }] },
          ['f1'],
          { mode: 'permanent' },
        ),
      'Put back the active temporary exchange before permanently replacing these fixtures',
    ],
  ])('refuses %s', (_, edit, status) => {
    expect(edit(rig(lamps(1)))).toEqual(status === undefined ? {} : { status });
  });
});

// The short names are "Spot", the word after "MAC", and "Aura", since "wash" is skipped as a
// general word. A full model name is replaced in full, a short one by the short one. An empty
// colour or that of the old type follows the new type; another colour stays.
test.each<[name: string, colour: string, next: string, nextColour: string]>([
  ['MAC Spot Profile', rgb.colour, 'Wash Aura', cmy.colour],
  ['MAC Spot 7', rgb.colour, 'Aura 7', cmy.colour],
  ['Spot 7', '', 'Aura 7', cmy.colour],
  ['Front Spot 7', '#ff0000', 'Front Spot 7', '#ff0000'],
])('an exchanged %s in %s is named and coloured as its new type', (name, typeColour, next, nextColour) => {
  const show = rig(lamps(1).map((lamp) => ({ ...lamp, model: 'MAC Spot Profile', name, typeColour })));
  const there = apply(show, exchange(show, ['f1'], { personality: { ...cmy, model: 'Wash Aura' } }));
  expect(there.fixtures).toMatchObject([{ name: next, typeColour: nextColour }]);
  const back = apply(there, putBackFixtures(there, [there.fixtures[0]?.id ?? '']));
  expect(back.fixtures).toMatchObject([{ name, typeColour }]);
});

// Lamp 1 now needs 10 to 29 but meets lamp 2 at 20. The gaps up to lamp 3, which ends at 33, are
// too short, so it lands on 34. "Front Spot 1" does not begin with the type's name and is left
// alone.
test.each([
  [
    'has no room, and a name with that of its type',
    ['f1'],
    'No room at 1.10: fixture 1 is now at 1.34. Still called Front Spot 1. Temporarily',
  ],
  ['are several', ['f1', 'f2'], '2 fixtures keep the name of their former type. Temporarily'],
])('an exchanged lamp that %s is said first', (_, ids, status) => {
  const spots = lamps(1, 2, 3).map((lamp) => ({ ...lamp, model: 'Spot', name: `Front Spot ${lamp.fixtureNumber}` }));
  expect(exchange(rig(spots), ids).status).toMatch(status);
});

describe('putting back', () => {
  const values = { f1: red(10), f2: red(50), f3: red(90) };
  const start = rig(lamps(1, 2, 3), {
    cues: [cue(values), cue({ f1: red(1) })],
    groups: [{ id: 'g', number: 1, name: 'G', fixtureIds: ['f2'] }],
  });
  // Three lamps become one, so their different reds have to meet in one value. Putting back must
  // bring out 10, 50 and 90 again, not that shared value.
  const exchanged = apply(start, exchange(start, ['f1', 'f2', 'f3'], { count: 1 }));
  const replacement = exchanged.fixtures[0]?.id ?? '';

  it('gives every original its own looks again, and what was recorded meanwhile to all', () => {
    // Stands for work done during the exchange: a cue that knows just the replacement. Its cyan 70
    // comes back as red 100 - 70 = 30 on each of the three originals.
    const recorded = produce(exchanged, (show) => {
      show.cues.push(cue({ [replacement]: { cyan: { value: 70 } } }));
    });
    const edit = putBackFixtures(recorded, [replacement]);
    expect(edit.status).toBe('Put back 3 fixture(s) and restored their previous personalities');
    const back = apply(recorded, edit);
    expect(back.fixtures).toEqual(start.fixtures.map((fixture) => ({ ...fixture, selectedSegmentIds: [] })));
    expect(back.cues[0]?.values).toEqual(values);
    expect(back.cues[1]?.values).toEqual({ f1: red(1) });
    expect(Object.values(back.cues[2]?.values ?? {}).map((own) => own.red?.value)).toEqual([30, 30, 30]);
    // Before the exchange the group held f2 alone. Its place was taken by the one replacement,
    // which now stands for three lamps.
    expect(back.groups[0]?.fixtureIds).toEqual(['f1', 'f2', 'f3']);
    expect(back.fixtureExchanges).toEqual([]);
  });

  it('gives the originals their own looks when the replacements were given theirs by other rules', () => {
    // Without the conversion mark, a value that differs from today's conversion is no sign of a
    // change by hand. Cyan 33 must therefore not reach the originals in the first cue, while the
    // cue added later still gives red 100 - 70 = 30.
    const older = produce(exchanged, (show) => {
      for (const own of show.fixtureExchanges) delete own.conversionMark;
      for (const own of show.cues) Object.assign(own.values[replacement] ?? {}, { cyan: { value: 33 } });
      show.cues.push(cue({ [replacement]: { cyan: { value: 70 } } }));
    });
    const back = apply(older, putBackFixtures(older, [replacement]));
    expect(back.cues[0]?.values).toEqual(values);
    expect(back.cues[2]?.values.f2?.red).toEqual({ value: 30 });
  });

  it('leaves the originals their colours when only the light of a replacement without any was changed', () => {
    const look = { f1: { dimmer: { value: 80 }, red: { value: 100 }, blue: { value: 0 } } };
    const show = rig(lamps(1), { cues: [cue(look)] });
    const there = apply(show, exchange(show, ['f1'], { personality: testPersonality('lamp', 'dimmer') }));
    const id = there.fixtures[0]?.id ?? '';
    // The replacement has no colour to store, so the absence of red and blue in its cue is no
    // decision by the operator. Just the dimmer, changed from 80 to 50, may go back.
    const dimmed = produce(there, ({ cues }) => {
      Object.assign(cues[0]?.values[id] ?? {}, { dimmer: { value: 50 } });
    });
    const back = apply(dimmed, putBackFixtures(dimmed, [id]));
    expect(back.cues[0]?.values).toEqual({ f1: { ...look.f1, dimmer: { value: 50 } } });
  });

  it('carries the programmer along, its undo steps included', () => {
    const held = (value: number) => ({ f2: { red: { value, source: 'manual', updatedAt: 1 } as ProgrammerValue } });
    const undoStack = [held(6), {}].map((values) => ({ blind: false, values }));
    const programmer: Programmer = { blind: false, values: held(5), undoStack, redoStack: [] };
    // The programmer is kept apart from the show, so an edit has a second function for it. Red 5
    // becomes cyan 95, and the source and time of the value go along.
    const there = exchange(start, ['f2']).changeProgrammer?.(programmer);
    expect(Object.values(there?.values ?? {}).at(-1)?.cyan).toEqual({ value: 95, source: 'manual', updatedAt: 1 });
    const show = apply(start, exchange(start, ['f2']));
    const id = show.fixtures.find((fixture) => fixture.personalityId === 'cmy')?.id ?? '';
    // The old value of f2 is still present beside that of the replacement. The replacement's wins:
    // cyan 60 gives red 40, not the earlier 5, and its own entry is gone afterwards.
    const changed = { ...programmer, values: { ...held(5), [id]: { cyan: { value: 60 } as ProgrammerValue } } };
    const back = putBackFixtures(show, [id]).changeProgrammer?.(changed);
    expect(back?.values.f2?.red?.value).toBe(40);
    expect(Object.keys(back?.values ?? {})).toEqual(['f2']);
    expect(back?.undoStack).toEqual(undoStack);
  });

  it('finds other numbers and places where new fixtures took them', () => {
    // The new lamp has number 2 and fills 28 to 31. Lamp 2 still fits at 20 but becomes 3, which
    // pushes lamp 3 to number 4; its place at 30 is partly taken, so it moves to 32.
    const crowded = produce(exchanged, (show) => {
      show.fixtures.push(testFixture('new', { fixtureNumber: 2, address: 28, personalityId: 'rgb' }));
    });
    const edit = putBackFixtures(crowded, [replacement]);
    expect(edit.status).toMatch('No room at 1.30: fixture 4 is now at 1.32. Put back 3');
    const back = apply(crowded, edit);
    const places = back.fixtures.map(({ id, fixtureNumber, address }) => [id, fixtureNumber, address]);
    expect(places).toEqual([
      ['f1', 1, 10],
      ['new', 2, 28],
      ['f2', 3, 20],
      ['f3', 4, 32],
    ]);
  });

  it.each<[string, Show, string[], string]>([
    ['without an exchange', start, ['f1'], 'No temporary fixture exchanges are selected'],
    [
      'without the type',
      { ...exchanged, personalities: [cmy] },
      [replacement],
      'The original fixture personality is no longer available in the fixture library',
    ],
  ])('fails %s', (_, show, ids, status) => expect(putBackFixtures(show, ids)).toEqual({ status }));
});

describe('editing the patch', () => {
  it('takes back the universe of a mistyped number, and none that an operator made', () => {
    const numbers = (show: Show) => show.dmxUniverses.map(({ universe }) => universe);
    const move = (show: Show, universe: number) => apply(show, updateFixtures(show, ['f1'], { universe }));
    let show = rig(lamps(1, 2));
    show = apply(show, addUniverse(show));
    // Moving a lamp to a universe that does not exist creates it. Universe 2 was added by hand and
    // has to survive empty, while this one should go when its last lamp leaves.
    show = move(show, 63999);
    expect(numbers(show)).toEqual([1, 2, 63999]);
    // Also after the show was saved in between, and whichever way the lamp leaves.
    const { count, universes } = serialiseUniverses(show.dmxUniverses, show.fixtures);
    // The created universe is not written out; reading the show again finds it through the lamp
    // that is patched there.
    expect([count, universes]).toEqual([2, []]);
    const reopened = { ...show, dmxUniverses: normaliseUniverses(universes, count, show.fixtures) };
    expect(numbers(move(reopened, 2))).toEqual([1, 2]);
    expect(numbers(apply(show, snapFixture(show, 'f1', 1, 1)))).toEqual([1, 2]);
    // Somebody has set this one up, and in this one is a further DMX break.
    const named = apply(show, updateUniverse(show, 63999, { name: 'Balcony' }));
    expect(numbers(move(named, 1))).toEqual([1, 2, 63999]);
    // A further break counts as use of a universe too, so 7 is listed although no lamp has its
    // main address there.
    const split = {
      ...show,
      fixtures: [...show.fixtures, testFixture('split', { dmxBreaks: { 2: { universe: 7, address: 1 } } })],
    };
    const moved = move(split, 1);
    expect(numbers(moved)).toEqual([1, 2, 7]);
    expect(serialiseUniverses(moved.dmxUniverses, moved.fixtures).universes).toMatchObject([{ universe: 7 }]);
  });

  // Shared by the tests below, none of which changes it: each apply gives a new show.
  const show = rig(lamps(1, 2, 3));

  // The expected lists are in fixture order, and an empty object accepts whatever the lamp has.
  // Four slots from 511 would pass the end at 512, so the search goes on at 1. The text '22' is
  // read as a number and falls inside lamp 2, which ends at 23, hence 24.
  it.each<[string[], Parameters<typeof updateFixtures>[2], unknown[], string?]>([
    [['f1'], { fixtureNumber: 2 }, [{ fixtureNumber: 4 }, {}, {}], 'Fixture 2 is taken: NAME is 4'],
    [['f1'], { address: 511 }, [{ address: 1 }, {}, {}], 'No room at 1.511: fixture 1 is now at 1.1'],
    [['f1'], { address: '22' }, [{ address: 24 }, {}, {}], 'No room at 1.22: fixture 1 is now at 1.24'],
    [
      ['f1', 'f2', 'f3'],
      { universe: 2 },
      [{ universe: 2, address: 10 }, { universe: 2, address: 20 }, { universe: 2 }],
      'Changed 3 fixtures',
    ],
    [
      ['f2', 'f3'],
      { locationId: undefined, typeColour: '#fff' },
      [{ typeColour: '#ff0000' }, { typeColour: '#fff' }, {}],
      'Changed 2 fixtures',
    ],
  ])('%o %o', (ids, change, expected, status) => {
    const edit = updateFixtures(show, ids, change);
    expect(edit.status).toBe(status?.replace('NAME', show.fixtures[0]?.name ?? ''));
    const next = apply(show, edit);
    expect(next.fixtures).toMatchObject(expected);
    expect(next.dmxUniverses).toHaveLength(change.universe ? 2 : 1);
  });

  it.each([
    [{ fixtureNumber: 'x' }, 'Fixture ID must be a valid number'],
    [{ universe: Number.NaN }, 'Universe must be a valid number'],
    [{ address: {} }, 'DMX address must be a valid number'],
    [{ universe: 2, address: 700 }, 'There is no address 2.700'],
    [{ personalityId: 'gone' }, 'Fixture personality was not found'],
  ])('refuses %o', (change, status) => expect(updateFixtures(show, ['f1'], change)).toEqual({ status }));

  // From 511 the search comes round to 1, where the lamp already is. The message still appears,
  // but without an apply function there is no empty undo step.
  it.each([
    [{ address: 511 }, 'No room at 1.511: fixture 1 stays at 1.1'],
    [{ address: 1 }, undefined],
  ])('has nothing to undo when a lamp stays where it was after %o', (change, status) => {
    const first = apply(show, updateFixtures(show, ['f1'], { address: 1 }));
    expect(updateFixtures(first, ['f1'], change)).toEqual({ status });
  });

  it('says so when a universe is full', () => {
    const whole = testPersonality('whole', 'dimmer', { footprint: 512 });
    const full = rig([...lamps(1), testFixture('w', { universe: 2, personalityId: 'whole' })], {
      personalities: [rgb, whole],
    });
    // Unlike an exchange, which goes on in a new universe, a move to a chosen universe is refused
    // when that one is full.
    expect(updateFixtures(full, ['f1'], { universe: 2 })).toEqual({ status: 'No available DMX gap in universe 2' });
  });

  it('snaps to a free address beside another fixture', () => {
    // Address 14 follows directly on lamp 1, which ends at 13, and its four slots end before lamp
    // 2 at 20. The edge of a universe counts as a neighbour as well, as the move to 1.1 shows.
    const edit = snapFixture(show, 'f3', 1, 15);
    expect(edit).toMatchObject({ status: 'Moved Lamp 3 to 1.14', undoLabel: 'Snap Lamp 3 in patch' });
    expect(apply(show, edit).fixtures[2]?.address).toBe(14);
    expect(snapFixture(show, 'f1', 1, 1)).toMatchObject({ status: 'Moved Lamp 1 to 1.1' });
    expect(snapFixture(apply(show, snapFixture(show, 'f1', 1, 1)), 'f1', 1, 1)).toEqual({
      status: 'Lamp 1 is already snapped at 1.1',
    });
    expect(snapFixture(show, 'gone', 2, 1)).toEqual({
      status: 'No adjacent patch position is available in universe 2',
    });
  });

  it('closes a gap', () => {
    const gap = { universe: 1, start: 14, end: 19 };
    const next = apply(show, deletePatchGap(show, gap));
    // The gap of six slots is taken off each address behind it: 20 becomes 14 and 30 becomes 24.
    // Asking again finds lamp 2 in that place.
    expect(next.fixtures.map((fixture) => fixture.address)).toEqual([10, 14, 24]);
    expect(deletePatchGap(next, gap)).toEqual({ status: 'Gap 1.14-19 is no longer available' });
  });

  it('moves the patch form on', () => {
    let patched: ReturnType<typeof patchFromForm> | undefined;
    // Here the draft itself is changed, and the return value is the message with the next form, so
    // it has to be carried out of the recipe in a variable.
    const next = produce(show, (draft) => {
      patched = patchFromForm(draft, [cmy], { personalityId: 'cmy', count: 26, address: 40, universe: 1 });
    });
    // From 40 there is room for 23 lamps of 20 slots, up to 499. The other three fill 1 to 60 of
    // universe 2, so the form goes on at 61. Numbers 4 to 29 are used, which makes 30 the next.
    expect(patched).toEqual({
      status: 'Patched 26 Wash fixture(s) across universes 1, 2; default groups and palettes created or updated',
      undoLabel: 'Patch 26 Wash fixture(s)',
      form: { personalityId: 'cmy', count: 26, universe: 2, address: 61, startNumber: 30 },
    });
    expect(next.personalities.map((personality) => personality.id)).toEqual(['rgb', 'cmy']);
  });
});
