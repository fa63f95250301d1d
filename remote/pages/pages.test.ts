/*
 * Checks the pages, and the notices that they share, by building their pieces from made-up
 * snapshots and reading texts, attributes and controls out of them. Nothing is pressed: commands
 * are compared as a control holds them or as its commit returns them. The later tests are about
 * what a phone says when somebody else changes the selection or the light. There a LampsInHand
 * remembers earlier calls, so the order of calls matters where one is shared.
 */
import { expect, test } from 'vitest';
import type { MavrinDevice } from '../../domain/remote/devices';
import type { RemoteCueList, RemoteShowCue, RemoteSong } from '../../domain/remote/snapshot';
import type { PageId } from '../choices';
import { textOf } from '../dom/pieces';
import { LampsInHand } from '../lamps-in-hand';
import { allPieces, attribute, controlOf, fixture, playback, textsOf, view } from '../testing';
import { cuesPage } from './cues';
import { describeSource, dmxPage } from './dmx';
import { macrosPage } from './macros';
import { chosenElsewhere, locateKey } from './parts';
import { patchPage } from './patch';
import { playbacksPage } from './playbacks';

/**
 * Page 2 stands first, so the order of the list differs from that of the numbers. The ids follow
 * the numbers: 'one' belongs to page 1.
 */
const pages = [2, 1].map((number) => ({ id: ['one', 'two'][number - 1] ?? '', number, name: `Page ${number}` }));

test('the patch is in order, with what is not known said so', () => {
  // The fixtures are given out of order. Lamps 3 and 2 share universe 1 and address 5, and the
  // number decides between them.
  const fixtures = [
    fixture(1, { universe: 2, address: 7, dmxChannelCount: 12 }),
    fixture(3, { universe: 1, address: 5, dmxChannelCount: 0, swapPanTilt: true, fixtureFrozen: true }),
    fixture(2, { universe: 1, address: 5 }),
    fixture(4, {
      universe: 0,
      address: 0,
      dmxBreakFootprints: { 3: 4, 1: 2, 2: 4 },
      dmxBreaks: { 2: { universe: 5, address: 9 } },
    }),
  ];
  const page = patchPage(view({ fixtures }));
  expect(textsOf(page, 'h2')).toEqual(['Patch', 'Universe -', 'Universe 1', 'Universe 2']);
  const rows = allPieces(page).filter(({ tag }) => tag === 'li');
  // Lamp 1 starts at 7 and takes 12 channels, so it ends at 7 + 12 - 1 = 18. Lamp 4 has universe
  // and address 0, which are written as dashes, and comes first. The unknown channel count of lamp
  // 3 gives no range.
  expect(rows.map(({ attributes }) => attributes.title)).toEqual(['U-.-', 'U1.5', 'U1.5', 'U2.7-18']);
  expect(textsOf(page, 'li')[2]).toBe(
    '3.Lamp 3Acme Spot BasicLocation: UnassignedPan ↔ Tilt Fixture frozen5Unknown ch0%',
  );
  // Break 3 has a footprint but no place, so it is listed as not patched instead of being left
  // out.
  expect(textsOf(page, 'p').slice(0, 2)).toEqual(['Break 2', 'Break 3 · Not patched']);
  const fields = allPieces(page).filter(({ tag }) => tag === 'input');
  // Break 2 brings its universe 5 and address 9. Break 3 has none and starts from 0 and 1.
  expect(fields.map(({ value }) => value)).toEqual(['5', '9', '0', '1']);
  expect(fields[1]?.control).toHaveProperty('commit');
  const { control } = fields[1] ?? {};
  // A field that has been emptied commits 0 as its address.
  expect(control && 'commit' in control && control.commit('', false)).toEqual({
    type: 'fixture.break.patch',
    fixtureId: 'f4',
    dmxBreak: 2,
    field: 'address',
    value: 0,
  });
  // The address field also takes a universe before a dot, so 9.100 sets both at once.
  expect(control && 'commit' in control && control.commit('9.100', false)).toMatchObject({ value: 100, universe: 9 });
});

test('options are for the selected fixtures, and for the first attribute that they have', () => {
  const availableAttributes = [attribute('dimmer', { name: 'Dimmer', value: 40 }), attribute('pan', { name: 'Pan' })];
  // Available attributes alone are not enough: without a selected fixture there is no button at
  // all.
  expect(textsOf(patchPage(view({ fixtures: [fixture(1)], availableAttributes })), 'button')).toEqual([]);
  const page = patchPage(view({ fixtures: [fixture(1, { selected: true })], availableAttributes }));
  expect(controlOf(page, 'Freeze value').control).toEqual({
    press: { type: 'fixture.option.set', attribute: 'dimmer', frozen: true },
  });
  // No thumb that scrolls meets them.
  const fold = allPieces(page).find(({ tag, attributes }) => tag === 'details' && !attributes.open);
  // The closed fold holds the same buttons as the whole page, so none of them stands outside it.
  expect(textsOf(fold, 'button')).toEqual(textsOf(page, 'button'));
});

// Each row has the choice on this phone, the desk's active page and the playbacks that must
// appear. The choice here wins over the desk's page as long as its page exists.
test.each([
  ['the one chosen here', { playbackPage: 'two' }, 'one', ['p2', 'p3']],
  ["the desk's where that one is gone", { playbackPage: 'gone' }, 'one', ['p1', 'p3']],
  ['the first where the desk has none', {}, '', ['p2', 'p3']],
])('the page of playbacks is %s, and locked ones stand on each', (_, choices, activePageId, shown) => {
  // Playback 3 belongs to a page that is not in the list. It is locked, and so it is expected in
  // each row.
  const playbacks = [playback(1), playback(2, { pageId: 'two' }), playback(3, { pageId: 'gone', locked: true })];
  const page = playbacksPage(view({ playbackPages: pages, activePageId, playbacks }, choices));
  const ids = allPieces(page).filter(({ attributes }) => String(attributes.class).startsWith('playback '.trim()));
  expect(ids.flatMap(({ key }) => key ?? [])).toEqual(shown);
  // The slice leaves page 1 as the only one, and a single page gets no button to choose it.
  expect(textsOf(playbacksPage(view({ playbackPages: pages.slice(1), playbacks })), 'button')).not.toContain(
    '1. Page 1',
  );
});

// Each row has the fields, the line of text, the last two keys and the level that the On or Off
// key sends. A master shows its master level of 100 and not its handle at 50. A level of 0.4 reads
// as 0% but still counts as on, so its key says Off.
test.each([
  [{ assignedType: 'cue-list', level: 0 }, 'Cue List • 0%', ['On', 'Go'], 1],
  [{ assignedType: 'cue-list', level: 30 }, 'Cue List • 30%', ['Off', 'Go'], 0],
  [{ assignedType: 'cue', level: 0 }, 'Cue • 0%', ['On', 'Flash'], 1],
  [{ assignedType: 'master', level: 50, masterLevel: 100 }, 'Master • 100%', ['Off', 'Flash'], 0],
  [{ assignedType: null, level: 0.4 }, 'Empty • 0%', ['Off', 'Flash'], 0],
] as const)('a playback that is %o', (fields, kind, keys, value) => {
  const page = playbacksPage(
    view({ playbackPages: pages, activePageId: 'one', playbacks: [playback(1, fields as object)] }),
  );
  expect(textsOf(page, 'p')).toEqual([kind]);
  expect(textsOf(page, 'button').slice(-2)).toEqual(keys);
  // The two page buttons come first, so the third one is the On or Off key.
  const [, , latch] = allPieces(page).filter(({ tag }) => tag === 'button');
  expect(latch?.control).toMatchObject({ press: { type: 'playback.level', playbackId: 'p1', value } });
});

test('songs that can not be played are off, and what would lose something is asked first', () => {
  // The cast allows a song with just the fields that matter here.
  const song = (id: string, fields: Partial<RemoteSong>) =>
    ({
      id,
      name: id,
      cueListId: 'list',
      enabled: true,
      missing: false,
      notes: '',
      startLabel: '',
      ...fields,
    }) as RemoteSong;
  // One song can be played, one is switched off and one has lost its file. The lists of expected
  // values below keep this order.
  const songs = [
    song('good', { resolvedDuration: 3 }),
    song('off', { enabled: false }),
    song('lost', { missing: true }),
  ];
  const showCue = {
    id: 'sc',
    name: 'Medley',
    timecodeSource: 'ltc',
    frameRate: 29.97,
    running: false,
    songs,
  } as RemoteShowCue;
  const cueList = {
    id: 'list',
    name: 'List',
    mode: 'manual',
    loweredHandle: 1,
    paused: true,
    steps: [{ id: 's', number: 4.5, name: 'Breath' }],
  } as RemoteCueList;
  const page = cuesPage(view({ showCues: [showCue], cueLists: [cueList] }));
  // Collects the disabled state of each button that begins with this text, in the order of the
  // page.
  const disabled = (name: string) =>
    allPieces(page).flatMap((piece) =>
      piece.children[0]?.text === name && piece.tag === 'button' ? [piece.attributes.disabled] : [],
    );
  // Both the song that is off and the one that is missing refuse to start.
  expect(disabled('Go Song')).toEqual([false, true, true]);
  // Moving depends on the place alone: the first song has nowhere to go, and the other two can
  // move although they can not be played.
  expect(disabled('Move up')).toEqual([true, false, false]);
  expect(disabled('Recalculate starts')).toEqual([true]);
  expect(disabled('Add Song')).toEqual([false]);
  expect(textsOf(page, 'button')).toContain('Listen for TC');
  expect(textsOf(page, 'p')).toContain('Playback 1 is at 0%.');
  expect(controlOf(page, 'Pause').attributes).toHaveProperty('aria-pressed', true);
  // The key's own text is just "Jump", so it is found by its label. The question stands beside the
  // command in the control.
  expect(controlOf(page, 'Jump to cue 4.5').control).toEqual({
    press: { type: 'cue.jump', cueListId: 'list', stepId: 's' },
    ask: 'Jump to cue 4.5?',
  });
});

test('fixture macros are those of the selected fixtures', () => {
  const fixtureMacros = [{ id: 'lamp', name: 'Lamp on' }];
  const running = fixture(2, { selected: true, fixtureMacros, runningFixtureMacro: 'Lamp on' });
  // Lamp 1 has the same macro but is not selected, so neither its heading nor its key may appear.
  const page = macrosPage(view({ fixtures: [fixture(1, { fixtureMacros }), running] }));
  expect(textsOf(page, 'h3')).toEqual(['2.Lamp 2']);
  expect(textsOf(page, 'button')).toEqual(['Run Lamp on', 'Stop fixture macro']);
});

test('a universe always has 512 channels, and says who drives them', () => {
  // Two levels are given for each universe, so the page must fill in the other 510.
  const universes = [3, 4].map((universe) => ({ universe, activeChannels: 1, channels: [0, 255], sources: {} }));
  // Universe 9 does not exist, and the menu must then show the first one, 3.
  const page = dmxPage(view({ universes }, { dmxUniverse: 9 }));
  expect(allPieces(page).find(({ tag }) => tag === 'select')?.value).toBe('3');
  // The pattern takes the class "channel" alone or followed by others, and leaves out the
  // "channels" that wraps them.
  const channels = allPieces(page).filter(({ attributes }) => /^channel( |$)/.test(String(attributes.class)));
  expect(channels).toHaveLength(512);
  expect(textsOf(page, 'p')).toEqual(['1 active']);
  expect(describeSource(undefined)).toBe('No source');
  // The attribute is blank and no value source or generator is given, so the three fallbacks are
  // seen in one text, with 49.6 rounded to 50.
  expect(describeSource({ fixtureId: 'f', attribute: '', source: 'cue', value: 49.6 })).toBe(
    'channel 50% · cue · Direct',
  );
});

/**
 * The second phone of the tests below. Commands and snapshots know it as 'other', and the notices
 * must turn that into its name.
 */
const ladder: MavrinDevice = {
  id: 'other',
  name: 'Ladder',
  type: '',
  permission: 'full-control',
  connected: true,
  approvedAt: '',
};
/**
 * Makes a view in which the given lamps are selected and Ladder is known. The phone that looks
 * goes by the id 'mine'.
 */
const seen = (lamps: number[], show: object, choices: object) => ({
  ...view({ fixtures: lamps.map((number) => fixture(number, { selected: true })), ...show }, choices),
  others: [ladder],
});

// A choice of one's own needs no notice, and null stands for the desk. With a highlighted lamp the
// text names that one alone. On the playbacks page nothing is said about who chose.
test.each([
  [{ choosingPhone: 'mine' }, {}, undefined],
  [{ choosingPhone: 'other' }, {}, '1, 2 chosen by Ladder'],
  [{ choosingPhone: null }, {}, '1, 2 chosen at the desk'],
  [{ choosingPhone: 'other', highlightedFixtureId: 'f2' }, {}, '2 chosen by Ladder'],
  [{ choosingPhone: 'other' }, { page: 'playbacks' }, undefined],
] as const)('with %o and %o a phone says %s', (show, choices, said) => {
  expect(chosenElsewhere(seen([1, 2], show, { page: 'programmer', ...choices }), new LampsInHand())).toBe(said);
});

test('says who has emptied the selection, if that took lamps out of the hand on this phone', () => {
  // One hand for the whole story: each call below builds on those before it, and moving a line
  // changes what the next ones say.
  const hand = new LampsInHand();
  // Each call stands for the next state of the show: who chose last, which lamps are selected and
  // which page is open.
  const after = (choosingPhone: string | null, lamps: number[] = [], page: PageId = 'programmer') =>
    chosenElsewhere(seen(lamps, { choosingPhone }, { page }), hand);
  expect(after(null)).toBeUndefined();
  after('mine', [1]);
  // Asking twice gives the same answer, so a notice stays while the state does.
  expect([after('other'), after('other')]).toEqual(Array(2).fill('Selection cleared by Ladder'));
  // A visit to the playbacks page ends the notice, and it does not come back on the programmer
  // page.
  expect([after('other', [], 'playbacks'), after('other')]).toEqual([undefined, undefined]);
  after('mine', [1]);
  // Whoever empties the selection here is told nothing, and the desk then has nothing left to
  // take.
  expect([after('mine'), after(null)]).toEqual([undefined, undefined]);
  after('mine', [1]);
  // The desk swaps lamp 1 for lamp 2 before it clears the selection. The hand still counts as
  // holding lamps, so the clearing is told.
  after(null, [2]);
  expect(after(null)).toBe('Selection cleared at the desk');
  // After that notice the desk chooses and clears lamps by itself, which takes nothing from this
  // phone.
  after(null, [2]);
  expect(after(null)).toBeUndefined();
  after(null, [2]);
  // The touch makes lamps that the desk chose count as being in this phone's hand, so clearing
  // them is told again.
  hand.touch();
  after(null, [2]);
  expect(after(null)).toBe('Selection cleared at the desk');
});

// Each entry says whose light it was and who cleared it, with null for the desk. The page is
// optional and defaults to playbacks; on the fixtures page the chosen lamp is told as well, and
// the text gets shorter. In the last row lamp 1 was Ladder's and lamp 3 has light again, so
// nothing is said.
test.each([
  [{ f1: { phone: 'mine', by: null } }, 'Lamp 1 cleared at the desk'],
  [{ f1: { phone: 'mine', by: null } }, 'Lamp 1 cleared, 3 chosen', 'fixtures'],
  [{ f1: { phone: 'mine', by: 'other' }, f2: { phone: 'mine', by: 'other' } }, 'Lamps 1, 2 cleared by Ladder'],
  [{ f1: { phone: 'other', by: null }, f3: { phone: 'mine', by: null } }, undefined],
] as const)('with %o cleared a phone says %s', (clearedLight, said, page: PageId = 'playbacks') => {
  // Lamps 1 and 2 are dark and not selected; lamp 3 is at 50 and selected.
  const fixtures = [0, 0, 50].map((value, index) => fixture(index + 1, { value, selected: value > 0 }));
  const seen = { ...view({ fixtures, clearedLight }, { page }), others: [ladder] };
  expect(chosenElsewhere(seen, new LampsInHand())).toBe(said);
});

// A change is told when the light was this phone's and the lamp is selected now. In the last row
// lamp 1 is not among the chosen, so its change is passed over. In the second row Ladder has also
// made the selection, and one text covers both.
test.each([
  [[1, 2], 'mine', 'other', 'Lamp 1 changed by Ladder'],
  [[1, 2], 'other', 'other', 'Lamp 1 changed, 1, 2 chosen'],
  [[1], 'other', null, 'Lamp 1 changed at the desk'],
  [[2], 'mine', 'other', undefined],
])('with %o chosen by %s and lamps changed by %s a phone says %s', (chosen, choosingPhone, by, said) => {
  // The light of lamp 2 was Ladder's, so its change by the desk does not show up in any of the
  // texts.
  const changedLight = { f1: { phone: 'mine', by }, f2: { phone: 'other', by: null } };
  const fixtures = [1, 2].map((number) => fixture(number, { selected: chosen.includes(number) }));
  const seen = { ...view({ fixtures, changedLight, choosingPhone }, { page: 'programmer' }), others: [ladder] };
  expect(chosenElsewhere(seen, new LampsInHand())).toBe(said);
});

test('says whom Locate takes', () => {
  const said = (...numbers: number[]) =>
    textOf(locateKey(view({ fixtures: numbers.map((number) => fixture(number, { selected: true })) })));
  // No lamp leaves the bare word, one gives its number, and two are counted instead of listed.
  expect([said(), said(7), said(7, 9)]).toEqual(['Locate', 'Locate 7', 'Locate 2 Fixtures']);
  const asked = (losesPosition: boolean) =>
    locateKey(view({ fixtures: [fixture(7, { selected: true })], losesPosition })).control;
  // The matcher looks for a text, so a control that has ask set to undefined passes as well.
  expect(asked(false)).not.toHaveProperty('ask', expect.any(String));
  // The press names the lamp by its id, so the answer to the question is about the lamp that was
  // asked for.
  expect(asked(true)).toHaveProperty('press.fixtureIds', [fixture(7).id]);
  expect(asked(true)).toHaveProperty('ask', 'Locate 7 and lose the position that was set?');
});
