/*
 * Checks the attribute page and its helpers without a browser. Most tests build a page from a
 * made-up view, then read its texts or find a control by its label and look at the command it
 * holds or returns. The helpers for ranges, shapers and colours are called directly. The pad is
 * served on a fake element instead: events go in, time is moved by hand, and the commands that
 * reach a fake desk are compared as text.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import type { MavrinCommand } from '../../../domain/remote/commands';
import type { MavrinStateSnapshot, RemoteChannelFunction } from '../../../domain/remote/snapshot';
import type { Desk } from '../../desk';
import type { Screen } from '../../screen';
import { allPieces, attribute, controlOf, fixture, textsOf, view } from '../../testing';
import { fixturesPage } from '../fixtures';
import { attributePage, pickedColour } from './attribute-page';
import { rangeOf } from './functions';
import { servePad } from './pad';
import { findShapers } from './shutters';

/**
 * `fields` comes last, so a test can replace even the empty `channelSets`.
 */
const channelFunction = (label: string, min: number, max: number, fields: Partial<RemoteChannelFunction> = {}) => ({
  label,
  min,
  max,
  channelSets: [],
  ...fields,
});
const selected = [fixture(1, { selected: true })];

// Slow is there while mode is from 0 to 50, Fast only from 40 to 50. So 0 leaves one, 45 allows
// both, and at 51 there is no range at all, for which the card draws nothing.
test('other attributes take functions away and give them back', () => {
  const governed = attribute('speed', {
    channelFunctions: [
      channelFunction('Slow', 10, 20, { modeMasterKey: 'mode', modeMin: 0, modeMax: 50 }),
      channelFunction('Fast', 30, 40, { modeMasterKey: 'mode', modeMin: 40, modeMax: 50 }),
    ],
  });
  const at = (value: number) => rangeOf(governed, [attribute('mode', { value }), governed], {});
  expect(at(0)).toMatchObject({ min: 10, max: 20, functions: [{ label: 'Slow' }] });
  expect(at(45)).toMatchObject({ min: 10, functions: [{ label: 'Slow' }, { label: 'Fast' }] });
  expect(at(51)).toBeUndefined();
  // The chosen function is named by its label and both ends. Without the mode attribute in the
  // list, Fast can still be chosen.
  expect(rangeOf(governed, [governed], { speed: 'Fast 30 40' })).toMatchObject({ min: 30, max: 40 });
  // A single function is no choice: the list stays empty and the range is the whole one, not 10 to
  // 90.
  const single = attribute('zoom', { channelFunctions: [channelFunction('Zoom', 10, 90)] });
  expect(rangeOf(single, [single], {})).toMatchObject({ min: 0, max: 100, functions: [] });
});

// 30 lies in Strobe, which goes from 25 to 50, so it is 5 of 25 or 20%. Back again, a typed 60 is
// 25 + 25 × 0.6 = 40, sent as 0.4.
test('of one of several functions it shows and takes how far into that the lamps are, as the desk does', () => {
  const channelFunctions = [channelFunction('Shutter', 0, 25), channelFunction('Strobe', 25, 50)];
  const shutter = attribute('shutter', { name: 'Shutter', value: 30, channelFunctions });
  const page = attributePage(view({ fixtures: selected, availableAttributes: [shutter] }));
  expect(textsOf(page, 'output')).toEqual(['20%']);
  const field = controlOf(page, 'Shutter exact value');
  expect(field).toMatchObject({ attributes: { min: 0, max: 100 }, value: '20' });
  // Narrows the type for the call below, and fails the test if the label belongs to another kind
  // of control.
  if (!field.control || !('commit' in field.control)) throw new Error('It is no field.');
  expect(field.control.commit('60', false)).toMatchObject({ attribute: 'shutter', value: 0.4 });
});

// Of cyan, the presets Min and Max go because they repeat the keys at 0 and 100. Out stays, as its
// label is no name of an end, and so does Centre, since only pan and tilt have such a key.
test('no two keys of an attribute do the same', () => {
  const preset = (label: string, value: number) => ({ label, value });
  // The own places of a function come before the presets of the attribute, so at 80 Lightning
  // stays and Strobe Lightning goes. Its min at 50 repeats the key Min.
  const strobe = channelFunction('Strobe', 50, 100, { channelSets: [preset('min', 50), preset('Lightning', 80)] });
  const attributes = [
    attribute('cyan', { presets: [preset('Min', 0), preset('Out', 0), preset('Centre', 50), preset('Max', 100)] }),
    attribute('shutter', {
      value: 80,
      channelFunctions: [channelFunction('Shutter', 0, 49), strobe],
      presets: [preset('Shutter open', 20), preset('Strobe Lightning', 80)],
    }),
  ];
  const page = attributePage(view({ fixtures: selected, availableAttributes: attributes }));
  const keys = textsOf(page, 'button').join(' ');
  // Tied to the end only, so the keys above the two cards do not matter.
  expect(keys).toMatch(/ Min Max Fine Reset Out Centre Shutter Strobe Min Max Fine Reset Lightning Shutter open$/);
});

test('four shapers of one channel are four sliders, and fewer are none', () => {
  // The place of a label in the list sets its value: the first is at 0, the second at 10, and so
  // on. The second attribute moves whatever the first one selects.
  const lamp = (...labels: string[]) => [
    attribute('select', {
      channelFunctions: [
        channelFunction('Select', 0, 100, {
          channelSets: labels.map((label, index) => ({ label, value: index * 10 })),
        }),
      ],
    }),
    attribute('move', { channelFunctions: [channelFunction('Move', 0, 100, { modeMasterKey: 'select' })] }),
  ];
  // Case, spaces and words in front do not count, only the number. Two labels carry a 1, at 10 and
  // at 40, and the later one wins.
  const names = ['Beam Shaper 2', 'beamshaper 1', 'The beam shaper4', 'Beam  Shaper 3', 'Beam Shaper 1'];
  expect(findShapers(lamp(...names))?.shapers).toEqual([
    { number: 1, value: 40 },
    { number: 2, value: 0 },
    { number: 3, value: 30 },
    { number: 4, value: 20 },
  ]);
  // Four labels are not enough: with 3 twice, number 4 is missing.
  expect(findShapers(lamp('Beam Shaper 1', 'Beam Shaper 2', 'Beam Shaper 3', 'Beam Shaper 3'))).toBeUndefined();
  // Without the attribute that moves them, the selection alone makes no sliders.
  expect(findShapers(lamp(...names).slice(0, 1))).toBeUndefined();
});

test('the fine slider reaches five percent around its middle and not beyond the range', () => {
  const page = (choices: object) =>
    attributePage(view({ fixtures: selected, availableAttributes: [attribute('beam-size', { value: 2 })] }, choices));
  const fine = (centre?: number) =>
    controlOf(
      page({ fine: { 'beam-size': true }, fineCentres: centre === undefined ? {} : { 'beam-size': centre } }),
      'Beam Size fine control (±5)',
    );
  // With no middle kept, the value 2 is the middle. It would reach from -3 to 7, and the range
  // cuts that off at 0.
  expect(fine().attributes).toMatchObject({ min: 0, max: 7 });
  // 2 is exactly 5 away from 7, which is still within reach, so the kept middle holds and the
  // slider does not jump. From 60 it is 58 away, and the middle moves to the value.
  expect(fine(7)).toMatchObject({ attributes: { min: 2, max: 12 }, value: '2' });
  // The lamp has been moved since, or is another one.
  expect(fine(60)).toMatchObject({ attributes: { min: 0, max: 7 }, value: '2' });
});

test('keys set all fixtures to one value, sliders and fields move them together', () => {
  // For pan, a preset called Centre or Max goes whatever its value, also with a space behind it or
  // in capitals. The two called Door share the value 30 and become one key, and the one without a
  // label is dropped.
  const pan = attribute('pan', {
    name: 'Pan',
    min: 20,
    max: 60,
    mixed: true,
    programmed: true,
    presets: ['Centre ', 'MAX', 'Door', 'Door', ''].map((label) => ({ label, value: 30 })),
  });
  const page = attributePage(view({ fixtures: selected, availableAttributes: [pan] }));
  // Beginning with Next Fixture shows that nothing stands between the highlight keys and the card.
  expect(textsOf(page, 'button').slice(-8)).toEqual([
    'Next Fixture',
    'Min',
    'Max',
    'Fine',
    'Centre',
    'Reset',
    'Door',
    'Clear',
  ]);
  // The middle of 20 to 60 is 40, not 50, hence 0.4.
  expect(controlOf(page, 'Centre').control).toMatchObject({
    press: { type: 'attribute.set', attribute: 'pan', value: 0.4, preserveOffsets: false },
  });
  const { control } = controlOf(page, 'Pan exact value');
  if (!control || !('commit' in control)) throw new Error('It is no field.');
  // The field does not cut 150 down to the range: an attribute without functions passes on what is
  // typed. `toEqual` overlooks the fields that are undefined here.
  expect(control.commit('150', false)).toEqual({ type: 'attribute.set', attribute: 'pan', value: 1.5 });
  // An emptied field is no zero, so it sends nothing.
  expect(control.commit('', false)).toBeUndefined();
  expect(textsOf(page, 'output')).toEqual(['Mixed']);
});

test('lamps that are not selected are cleared only after a question', () => {
  const clearing = (heldBesides: number) =>
    controlOf(attributePage(view({ fixtures: selected, heldBesides })), 'Clear Programmer').control;
  // The key may have `ask` with undefined in it; only a text would put the question.
  expect(clearing(0)).not.toHaveProperty('ask', expect.any(String));
  expect(clearing(3)).toHaveProperty('ask', 'Clear everything, also 3 fixture(s) that are not selected?');
});

// Both pages are held to the same rule, as either may be open when the selection is gone.
test.each([
  ['Attribute', attributePage],
  ['Fixtures', fixturesPage],
])('with nothing selected, the page %s lets go of what stays lit', (_, page) => {
  const said = (heldBesides: number) => textsOf(page(view({ fixtures: [fixture(1)], heldBesides })), 'p').join(' ');
  expect(said(0)).not.toContain('programmer');
  expect(said(3)).toContain('The programmer holds 3 fixture(s).');
  const { control } = controlOf(page(view({ heldBesides: 3 })), 'Clear Programmer');
  expect(control).toMatchObject({ press: { type: 'programmer.clear' } });
});

test('only the highlighted fixture shows its cells, and an unknown bank is empty', () => {
  const segments = [{ id: 'a', name: 'A', layoutX: 0, layoutY: 0, programmed: false }];
  // The third lamp has cells as well but is not selected, so it must not show up in either case.
  const fixtures = [1, 2, 3].map((number) => fixture(number, { selected: number < 3, segments }));
  const cards = (highlightedFixtureId: string | null) =>
    textsOf(attributePage(view({ fixtures, highlightedFixtureId })), 'h3');
  expect(cards(null)).toEqual(['1.Lamp 1', '2.Lamp 2']);
  expect(cards('f2')).toEqual(['2.Lamp 2']);
  // No tab has this id, so none is marked as selected and the message uses the general word.
  const page = attributePage(view({ fixtures }, { attributeBank: 'odd' }));
  expect(textsOf(page, 'p')).toContain('No Attribute attributes are available for the selected fixtures.');
  expect(allPieces(page).filter(({ attributes }) => attributes['aria-selected'] === true)).toEqual([]);
});

test('the colour is that of the lamps, however they mix it', () => {
  // Values are percent: green 50 is half of 255, rounded up to 80 in hex. Two parts of three give
  // no colour, not a guess with 0 for the third.
  const mix = (...values: [string, number][]) => pickedColour(values.map(([key, value]) => attribute(key, { value })));
  expect(mix(['red', 100], ['green', 50], ['blue', 0])).toBe('#ff8000');
  expect(mix(['cyan', 100], ['magenta', 0], ['yellow', 0])).toBe('#00ffff');
  expect(mix(['red', 100], ['green', 50])).toBeUndefined();
});

describe('the pad', () => {
  /** The lamp points at 20 and 50, and a pixel is one percent. */
  class Pad extends EventTarget {
    /**
     * A field and not a constant, since one test takes the pad off the page while a finger is
     * down.
     */
    isConnected = true;
    classList = { add() {}, remove() {} };
    style = { getPropertyValue: (name: string) => (name === '--pan' ? '20' : '50') };
    firstElementChild = { style: {} };
    /**
     * Whatever is touched counts as the pad.
     */
    closest = () => this;
    setPointerCapture() {}
    getBoundingClientRect = () => ({ width: 122, height: 122 });
  }
  let pad: Pad;
  let sent: string[];
  /** From where each went, and whether the finger was under way. */
  let ways: string[];
  let chosen: string;

  beforeEach(() => {
    // The clock stands still unless `touch` moves it, so the outcome does not hang on the speed of
    // the machine.
    vi.useFakeTimers();
    vi.stubGlobal('Element', Pad);
    [pad, sent, ways, chosen] = [new Pad(), [], [], 'a'];
    // Keeps only moves of the pad, with two decimals, so that rounding errors in the sums do not
    // break the comparison.
    const send = (command: MavrinCommand) => {
      if (command.type !== 'position.set') return;
      sent.push(`${command.pan?.toFixed(2)} ${command.tilt?.toFixed(2)}`);
      ways.push(`${command.from?.pan?.toFixed(2)} ${command.goesOn}`);
    };
    // `lamps` is a getter because a test changes `chosen` after the pad has been served; a plain
    // list would keep the first lamp.
    const desk = {
      get lamps() {
        return [chosen];
      },
      isOvertaken: () => false,
      send,
    };
    // The pad is also passed as the document, so the listeners sit on the same object that
    // receives the events.
    servePad(pad as unknown as Document, desk as unknown as Desk, { hold() {} } as unknown as Screen);
  });
  // Otherwise the tests below would run with a halted clock and the fake `Element`.
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  const touch = (type: string, clientX = 0, clientY = 0, pointerId = 1, wait = 60) => {
    pad.dispatchEvent(Object.assign(new Event(`pointer${type}`), { pointerId, clientX, clientY, button: 0 }));
    vi.advanceTimersByTime(wait);
  };

  // The move that first goes far enough only starts the drag, and the way counts from there. From
  // 80,90 to 70,95 is -10 and +5, so 20 and 50 become 0.10 and 0.55; at 0 pan is 20 - 80, or
  // -0.60. Moving 2 and 1 is still a touch.
  it.each([
    ['a touch does nothing', '92,91', ''],
    ['a finger takes the lamps along, also beyond the end of the first', '80,90 70,95 0,95', '0.10 0.55, -0.60 0.55'],
    ['one that goes up at once does so, too', '90,80 90,50', '0.20 0.20'],
  ])('%s', (_, path, expected) => {
    // No time passes after this, so the first move comes at once.
    touch('down', 90, 90, 1, 0);
    for (const place of path.split(' ')) touch('move', ...(place.split(',').map(Number) as [number, number]));
    touch('up');
    expect(sent.join(', ')).toBe(expected);
  });

  // The cancel and the scroll before it make the difference: the same moves from 10 to 20 and 30
  // do send elsewhere in these tests.
  it('leaves the lamps alone when a finger only stops the page that glides below it', () => {
    touch('cancel');
    for (const name of ['touchend', 'scroll']) pad.dispatchEvent(new Event(name));
    touch('down', 10);
    for (const x of [20, 30]) touch('move', x);
    expect(sent).toEqual([]);
  });

  it('goes on from where the last finger has sent the same lamp, though the desk has not answered yet', () => {
    // The move to 20 starts the drag, and the next two send 5 more each, so one stroke adds 10 in
    // two commands.
    const stroke = () => {
      touch('down', 10);
      for (const x of [20, 25, 30]) touch('move', x);
      touch('up');
    };
    stroke();
    stroke();
    chosen = 'b';
    stroke();
    // The odd places are the ends of the strokes. The second starts at 0.30, though the style
    // still says 20; another lamp starts at 20 again.
    expect(sent.filter((_, index) => index % 2)).toEqual(['0.30 0.50', '0.40 0.50', '0.30 0.50']);
    // The first command of a stroke is not under way yet, the second is. The third opens the next
    // stroke, from where the last one ended.
    expect(ways.slice(0, 3)).toEqual(['0.20 false', '0.25 true', '0.30 false']);
  });

  // Neither moving nor lifting finger 2 disturbs finger 1, whose way from 20 to 30 still counts.
  // Its move to 40 comes after the pad is gone and sends nothing.
  it('follows no other finger, and none once it has left the page', () => {
    touch('down', 10);
    touch('move', 20);
    touch('move', 90, 0, 2);
    touch('up', 90, 0, 2);
    touch('move', 30);
    pad.isConnected = false;
    touch('move', 40);
    expect(sent).toEqual(['0.30 0.50']);
  });
});

test('says whom it changes, and why they stay dark', () => {
  const fixtures = [fixture(7, { selected: true, universe: 2 }), fixture(9, { selected: true })];
  const said = (show: Partial<MavrinStateSnapshot>) =>
    textsOf(attributePage(view({ grandMaster: 100, fixtures, ...show })), 'p').join(' ');
  expect(said({})).toContain('7, 9');
  expect(said({})).not.toContain('does not send');
  // Universe 3 is not sent either, but no changed lamp is in it, so it goes unnamed.
  expect(said({ unsentUniverses: [2, 3] })).toContain('The desk does not send universe 2.');
  // With Highlight on 9 only that lamp is changed, and the universe of 7 no longer matters.
  expect(said({ unsentUniverses: [2], highlightedFixtureId: 'f9' })).toContain('9.Lamp 9');
  expect(said({ unsentUniverses: [2], highlightedFixtureId: 'f9' })).not.toContain('does not send');
  expect(said({ blackout: true })).toContain('Blackout is on.');
  expect(said({ blind: true })).toContain('The desk is in Blind');
  const held = { availableAttributes: [attribute('dimmer')], heldLevels: '7.Lamp 7 stays at 30%: Act 1' };
  expect(said(held)).toContain('7.Lamp 7 stays at 30%: Act 1. The highest level wins.');
});

test('says for which of several lamps Centre is', () => {
  // Lamp 1 cannot point, so Centre is not for it even when it was selected first.
  const lamps = [1, 7, 9].map((number) => fixture(number, { selected: true, hasPosition: number > 1 }));
  const availableAttributes = [attribute('pan', { bank: 'position' })];
  const said = (...numbers: number[]) => {
    const selectedFixtureIds = numbers.map((number) => `f${number}`);
    // The lamps keep the order 1, 7, 9 here, while the ids keep that of the selection. Only so can
    // the test tell which of the two decides.
    const fixtures = lamps.filter(({ id }) => selectedFixtureIds.includes(id));
    const page = attributePage(
      view({ fixtures, selectedFixtureIds, availableAttributes }, { attributeBank: 'position' }),
    );
    return textsOf(page, 'p').join(' ');
  };
  expect(said(1, 9, 7)).toContain('Centre is for 9: the others keep their distance.');
  expect(said(1, 7)).toMatch(/Centre is for 7\.$/);
  // Only paragraphs are read, so the key named Centre does not count.
  expect(said(7)).not.toContain('Centre');
});

test('says at which sliders Highlight lies over what they set', () => {
  const mix = ['red', 'green', 'blue', 'cyan', 'zoom'].map((key) => attribute(key));
  const availableAttributes = [...mix, attribute('wheel', { name: 'Colour Wheel', group: 'colour' })];
  // Finds the cards by a paragraph that starts with Highlight. The caption beside the highlight
  // keys only ends with that word.
  const covered = (highlightedFixtureId: string | null) =>
    allPieces(attributePage(view({ fixtures: selected, availableAttributes, highlightedFixtureId })))
      .filter((piece) => piece.tag === 'section' && textsOf(piece, 'p').some((text) => text.startsWith('Highlight')))
      .map(({ attributes }) => attributes['aria-label']);
  // The wheel has no colour in its key and is found all the same; cyan and zoom stay without the
  // note.
  expect(covered('f1')).toEqual(['Red', 'Green', 'Blue', 'Colour Wheel']);
  expect(covered(null)).toEqual([]);
});
