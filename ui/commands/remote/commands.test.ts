/*
 * Sends the desk the commands of phones and checks what programmer, selection, history, playbacks,
 * patch and show cues hold afterwards. Every test gets a new desk from beforeEach, and the helpers
 * work on that shared app. Where it matters who asks, a test calls handleMavrinCommand with the
 * name of a phone. Time passes when a test advances the clock, on which the merging of drags and
 * the end of notices depend. Followers and output loops are started by the tests that need them.
 */
import { beforeEach, describe, expect, it, onTestFinished } from 'vitest';
import { makeList, makeStep } from '../../../domain/cues/test-lists';
import { testAttribute, testFixture, testPersonality } from '../../../domain/patch/test-records';
import { byId } from '../../../domain/show/show-index';
import { undoShow } from '../../app/history';
import { OutputLoop } from '../../app/output/output-loop';
import { updateShow } from '../../app/show-changes';
import { editShow, settle, type TestApp } from '../../app/testing';
import { clearProgrammer, pressClear } from '../programmer/clear';
import { keepHighlightSelected } from '../programmer/highlight';
import { createDesk, programmed, saidBy, select, setProgrammerValue, showOf } from '../programmer/test-desk';
import { choosingPhone, followChoices } from './chooser';
import { handleMavrinCommand } from './commands';
import { followChangedLight, forgetLight } from './phone-light';

let app: TestApp;
/** Two handles: the first holds the cue list, the second nothing. */
let handles: string[];

const filter = testPersonality('filter', 'dimmer cyan magenta yellow white');
/**
 * Break 1 takes one channel and break 2 takes four, which is what the patching tests reckon with.
 */
const breaks = testPersonality('breaks', 'dimmer', { metadata: { gdtfBreakFootprints: { 1: 1, 2: 4 } } });

beforeEach(() => {
  app = createDesk((show) => {
    show.fixtures.push(
      testFixture('cmy', { personalityId: 'filter', fixtureNumber: 10, address: 200 }),
      testFixture('breaks', { personalityId: 'breaks', fixtureNumber: 11, address: 300, dmxBreaks: {} }),
    );
    show.personalities.push(filter, breaks);
    // A second universe that exists, so that patching can tell it from one that does not, such as
    // 9999.
    show.dmxUniverses.push({ ...show.dmxUniverses[0], universe: 2 } as never);
    show.groups = [{ id: 'g', number: 1, name: 'G', fixtureIds: ['1', '2'] }];
    show.cueLists = [makeList([{}, {}, {}], { id: 'list', name: 'List' })];
    // The ids are taken from the show itself, so the tests do not depend on how playbacks are
    // named.
    handles = show.playbacks.slice(0, 2).map(({ id }) => id);
    Object.assign(show.playbacks[0] as object, { assignedType: 'cue-list', assignedId: 'list' });
  });
});

/**
 * Names no phone, for tests in which the sender does not matter.
 */
const send = (type: string, fields: object = {}) => handleMavrinCommand(app, { type, ...fields });
const selected = () => showOf(app).fixtureSelectionOrder.join(' ');
const fixture = (id: string) => byId(showOf(app).fixtures).get(id);

describe('attributes', () => {
  // The two lamps start 20 apart, so a test can see whether that distance is kept.
  beforeEach(() => {
    select(app, '1', '2');
    setProgrammerValue(app, '1', 'dimmer', 20);
    setProgrammerValue(app, '2', 'dimmer', 40);
  });

  // A value of 0.5 means 50. By default the first lamp goes there and the others move by the same
  // amount: 1 goes from 20 to 50, so 2 goes from 40 to 70. In the third row the repeated "2" must
  // not move the lamp twice, and the unknown "x" must not stop the command. The last two rows
  // leave both lamps alone.
  it.each([
    ['all by the same amount', {}, { '1 dimmer': 50, '2 dimmer': 70 }],
    ['to the same value', { preserveOffsets: false }, { '1 dimmer': 50, '2 dimmer': 50 }],
    ['of named fixtures', { fixtureIds: ['2', '2', 'x'] }, { '1 dimmer': 20, '2 dimmer': 50 }],
    ['not without a number', { value: '0.5' }, { '1 dimmer': 20, '2 dimmer': 40 }],
    ['not of a strange name', { attribute: '__proto__' }, { '1 dimmer': 20, '2 dimmer': 40 }],
  ])('moves them %s', (_, fields, expected) => {
    send('attribute.set', { attribute: 'dimmer', value: 0.5, ...fields });
    expect(programmed(app)).toEqual(expected);
  });

  it('does on each lamp what a key is called', () => {
    editShow(app, (show) => {
      // This zoom runs the other way round, from 50 down to 5.
      const zoom = testAttribute('zoom:beam', 1, { gdtf: { attributeName: 'Zoom', physicalFrom: 50, physicalTo: 5 } });
      show.personalities.push(testPersonality('turned', '', { attributes: [zoom] }));
      show.fixtures.push(testFixture('turned', { personalityId: 'turned' }));
    });
    // With isNamed the value means the effect and not the number, so the same end of the zoom is
    // 100 on lamp 1 and 0 on the turned one.
    send('attribute.set', { fixtureIds: ['1', 'turned'], attribute: 'zoom', value: 1, isNamed: true });
    expect(programmed(app)).toMatchObject({ '1 zoom': 100, 'turned zoom': 0 });
  });

  it('moves lamps from where their cue points them', () => {
    const values = (pan: number) => ({ pan: { value: pan } });
    editShow(app, (show) => {
      const list = makeList([], { id: 'list', active: true, currentStepIndex: 0 });
      list.steps = [makeStep(1, {}, { values: { 1: values(70), 2: values(30) } })];
      show.cueLists = [list];
      Object.assign(show.playbacks[0] as object, { level: 100, active: true });
    });
    // Making the loop gives the app an output to read the lamps' places from; it need not go on
    // running.
    new OutputLoop(app).stop();
    // The programmer holds no pan yet, so the way is counted from the cue. The first lamp goes
    // from 70 to 75, and the second moves by the same 5, from 30 to 35.
    send('position.set', { pan: 0.75 });
    expect(programmed(app)).toMatchObject({ '1 pan': 75, '2 pan': 35 });
  });

  it('moves lamps on the pad beyond the end at which the first one waits, also after a rest', () => {
    select(app, '1', '2');
    setProgrammerValue(app, '1', 'pan', 5);
    setProgrammerValue(app, '2', 'pan', 60);
    // from is where the finger was before this move, and goesOn false marks a finger that has just
    // come down.
    const drag = (pan: number, goesOn = true, from = 0.05) => {
      handleMavrinCommand(app, { type: 'position.set', pan, from: { pan: from }, goesOn }, 'a');
      return [programmed(app)['1 pan'], programmed(app)['2 pan']].map((value) => Math.round(value ?? 0));
    };
    // From 0.05 to -0.2 is 25 down: lamp 1 waits at 0 while lamp 2 goes from 60 to 35. Because the
    // way is counted from the start of the drag, going back to 0.05 returns both to 5 and 60.
    expect([drag(0, false), drag(-0.2), drag(0.05)].join(' ')).toBe('0,55 0,35 5,60');
    drag(-0.2);
    // A finger may rest for a second and still belong to the same drag, so the counts below still
    // start from 5 and 60.
    app.clock.advance(1000);
    expect([drag(-0.3), drag(0.05), drag(-0.1)].join(' ')).toBe('0,25 5,60 0,45');
    // The next finger goes on from where the lamps are.
    expect([drag(-0.1, false, 0), drag(0.1)].join(' ')).toBe('0,35 10,55');
    // So does one whose lamps somebody else has moved.
    drag(-0.2);
    setProgrammerValue(app, '1', 'pan', 40);
    // The finger was last at -0.2, so this is 10 up from where the lamps are now: 40 becomes 50,
    // and 25 becomes 35.
    expect(drag(-0.1)).toEqual([50, 35]);
  });

  it('adds up what two phones do with one lamp, and lets none of them leap', () => {
    select(app, '1');
    setProgrammerValue(app, '1', 'dimmer', 50);
    const steps = app.history.getState().undo.length;
    const drag = (phone: string, value: number, from: number, goesOn = true) => {
      handleMavrinCommand(app, { type: 'attribute.set', attribute: 'dimmer', value, from, goesOn }, phone);
      return Math.round(programmed(app)['1 dimmer'] ?? 0);
    };
    // The way of a finger counts, not its place. Phone a goes 10 up from 50, then b goes 10 down
    // from 60, although its own value reads 0.4.
    expect([drag('a', 0.6, 0.5, false), drag('b', 0.4, 0.5, false)]).toEqual([60, 50]);
    // The ways add up in turn: 50 and 10 up is 60, 30 down is 30, 10 up is 40.
    expect([drag('a', 0.7, 0.6), drag('b', 0.1, 0.4), drag('a', 0.8, 0.7)]).toEqual([60, 30, 40]);
    // A finger that has gone too far comes back the same way.
    expect([drag('b', 0, 0.5, false), drag('b', 0.5, 0)]).toEqual([0, 40]);
    // One finger of a and two of b make three steps, even though the first two took turns.
    expect(app.history.getState().undo.length - steps).toBe(3);
  });

  it('takes back the whole way of a finger at once, and nothing that the desk has done meanwhile', () => {
    const drag = (value: number, goesOn = true) => {
      app.clock.advance(400);
      handleMavrinCommand(app, { type: 'position.set', fixtureIds: ['1'], pan: value, goesOn }, 'a');
    };
    const edit = (name: string) => updateShow(app, (show) => void Object.assign(show, { name }), `Name ${name}`);
    const steps = app.history.getState().undo.length;
    drag(0.1, false);
    edit('One');
    // The desk's edit lies between, so these moves cannot join the step before it. They share a
    // new one, though 400 ms pass before each.
    for (const value of [0.2, 0.3, 0.4]) drag(value);
    // A new finger begins a step of its own, even from the same phone on the same lamp.
    drag(0.5, false);
    expect(
      app.history
        .getState()
        .undo.slice(steps)
        .map(({ label }) => label),
    ).toEqual([
      'Mavrin attribute change on fixture 1',
      'Name One',
      'Mavrin attribute change on fixture 1',
      'Mavrin attribute change on fixture 1',
    ]);
    // Takes back the last finger alone: pan returns to the 40 that the moves before it reached,
    // and the name stays.
    undoShow(app);
    expect([programmed(app)['1 pan'], showOf(app).name]).toEqual([40, 'One']);
  });

  it('sets and clears only the highlighted fixture', () => {
    send('attribute.highlight.toggle');
    // Highlight starts on the first selected lamp, so one step takes it to lamp 2.
    send('attribute.highlight.next');
    send('attribute.set', { attribute: 'dimmer', value: 0.9 });
    expect(programmed(app)).toEqual({ '1 dimmer': 20, '2 dimmer': 90 });
    // The highlighted lamp goes before the ids in the command: although 1 is named, 2 loses its
    // dimmer and 1 keeps its 20.
    send('attribute.clear', { attribute: 'dimmer', fixtureIds: ['1'] });
    expect(programmed(app)).toEqual({ '1 dimmer': 20 });
  });

  it('gives one colour to lamps of every kind, as one step to undo', () => {
    app.clock.advance(1000);
    const steps = app.history.getState().undo.length;
    send('colour.setRgb', { fixtureIds: ['3', 'cmy'], red: 1, green: 0, blue: 0 });
    // A lamp that mixes by taking colours out of white gets the opposite numbers: red needs no
    // cyan and full magenta.
    expect(programmed(app)).toMatchObject({
      '3 red': 100,
      '3 blue': 0,
      'cmy cyan': 0,
      'cmy magenta': 100,
      'cmy white': 0,
    });
    expect(app.history.getState().undo.slice(steps)).toMatchObject([{ label: 'Mavrin colour picker on 2 fixtures' }]);
  });

  it('opens white through wheels, which make it where lamps mix nothing', () => {
    // The wheel has Red at 0, Open at 10 and Blue at 20.
    const presets = ['Red', 'Open', 'Blue'].map((label, place) => ({ label, value: place * 10 }));
    const wheel = testAttribute('color1:colour', 9, { name: 'Color 1', presets });
    editShow(app, (show) => {
      for (const [id, mix] of Object.entries({
        rgbw: 'red green blue white uv',
        cmy: 'cyan magenta yellow',
        disc: '',
      })) {
        // An empty mix gives no colour attributes, so disc is left with the wheel as its one way
        // to white.
        const { attributes } = testPersonality('', mix);
        show.personalities.push(testPersonality(`${id} type`, '', { attributes: [...attributes, wheel] }));
        show.fixtures.push(testFixture(`${id}`, { personalityId: `${id} type` }));
      }
    });
    const fixtureIds = ['rgbw', 'cmy', 'disc'];
    // All three wheels start on Blue, so the 10 expected below can only come from the command.
    for (const id of fixtureIds) setProgrammerValue(app, id, 'color1', 20);
    send('fixture.openWhite', { fixtureIds });
    // Sets aside the dimmers that beforeEach gave to lamps 1 and 2.
    const { '1 dimmer': one, '2 dimmer': two, ...white } = programmed(app);
    expect(white).toEqual({
      ...{ 'rgbw red': 100, 'rgbw green': 100, 'rgbw blue': 100, 'rgbw white': 100, 'rgbw uv': 0, 'rgbw color1': 10 },
      ...{ 'cmy cyan': 0, 'cmy magenta': 0, 'cmy yellow': 0, 'cmy color1': 10, 'disc color1': 10 },
    });
  });
});

describe('selecting', () => {
  it('steps through the selection, and through all when there is none', () => {
    const step = (type: string) => {
      send(`fixture.${type}`);
      return selected();
    };
    // With nothing selected, next begins at the first fixture of the show, and previous goes round
    // from there to the last one.
    expect([step('next'), step('next'), step('previous'), step('previous')]).toEqual(['1', '2', '1', 'breaks']);
    select(app, '3', '1', '4');
    // After the first step a single lamp is selected, yet the steps still go through 3, 1, 4 in
    // the order of selecting, and from 4 round to 3.
    expect([step('next'), step('next'), step('next'), step('next')]).toEqual(['3', '1', '4', '3']);
    select(app, '3', '1', '4');
    // In this direction a fresh selection is entered from its end.
    expect(step('previous')).toBe('4');
    send('fixture.clearSelection');
    expect([selected(), step('previous')]).toEqual(['', 'breaks']);
  });

  it('takes Locate from lamp to lamp, and leaves alone what a hand has set and what other phones have located', () => {
    const send = (phone: string, type: string) => handleMavrinCommand(app, { type }, phone);
    // Locate sets a dimmer, so the dimmers in the programmer tell which lamps it has lit.
    const lit = () => Object.keys(programmed(app)).filter((name) => name.endsWith('dimmer'));
    const litAfter = (type: string) => {
      send('own', type);
      return lit();
    };
    select(app, '4');
    send('other', 'fixture.locate');
    select(app, '1', '2');
    send('own', 'fixture.locate');
    // Stepping enters the selection at lamp 1, so lamp 2 loses the light that this phone gave it.
    // Lamp 4 belongs to the other phone and stays lit.
    expect(litAfter('fixture.next')).toEqual(['1 dimmer', '4 dimmer']);
    // A value set by hand on a located lamp: when Locate moves on, the located dimmer of lamp 1
    // goes and this pan stays.
    setProgrammerValue(app, '1', 'pan', 70);
    expect(litAfter('fixture.next')).toEqual(['2 dimmer', '4 dimmer']);
    expect(programmed(app)).toMatchObject({ '1 pan': 70 });
    expect(litAfter('fixture.previous')).toEqual(['1 dimmer', '4 dimmer']);
    expect(programmed(app)).toMatchObject({ '1 pan': 70, '1 red': 100 });
    // Here the hand gets to lamp 2 before Locate does. The lamp counts as lit through this 40, and
    // Locate adds no red of its own.
    setProgrammerValue(app, '2', 'dimmer', 40);
    expect(litAfter('fixture.next')).toEqual(['2 dimmer', '4 dimmer']);
    expect(programmed(app)).toEqual(expect.not.objectContaining({ '2 red': 100 }));
    // Asked for outright, Locate does take lamp 2. The 40 set afterwards belongs to the hand
    // again, so it outlasts the step to lamp 1.
    send('own', 'fixture.locate');
    setProgrammerValue(app, '2', 'dimmer', 40);
    expect(litAfter('fixture.next')).toEqual(['1 dimmer', '2 dimmer', '4 dimmer']);
    select(app, '3');
    // Clear also ends the Locate that goes along with the steps, so the next one selects a lamp
    // without lighting it.
    clearProgrammer(app);
    expect(litAfter('fixture.next')).toEqual([]);
  });

  it.each([
    ['fixture.next', false],
    ['attribute.highlight.next', true],
  ])('with %s takes the light of no lamp but the one that it leaves', (type, isHighlit) => {
    const send = (type: string) => handleMavrinCommand(app, { type }, 'own');
    const lit = () => Object.keys(programmed(app)).filter((name) => name.endsWith('dimmer'));
    select(app, '1');
    send('fixture.locate');
    send('fixture.clearSelection');
    select(app, '3');
    if (isHighlit) send('attribute.highlight.toggle');
    // The step leaves lamp 3, which was never located, so there is no light to take along and lamp
    // 1 keeps its own.
    send(type);
    expect([selected(), lit()]).toEqual(['4', ['1 dimmer']]);
    select(app, '1');
    // This time the step leaves the located lamp 1, and its light moves on to lamp 2.
    send(type);
    expect([selected(), lit()]).toEqual(['2', ['2 dimmer']]);
  });

  it('locates the lamps that the phone has named, though somebody has chosen others since', () => {
    select(app, '2');
    setProgrammerValue(app, '2', 'pan', 70);
    // The id in the command counts before the selection, which stays as it was, and so does the
    // pan of lamp 2.
    handleMavrinCommand(app, { type: 'fixture.locate', fixtureIds: ['1'] }, 'own');
    expect(programmed(app)).toMatchObject({ '1 dimmer': expect.any(Number), '2 pan': 70 });
    expect(selected()).toBe('2');
  });

  it('takes Highlight from lamp to lamp: through several selected ones, and on from a single one', () => {
    // Follows the selection with the highlight; the steps below that change both at once rely on
    // it.
    const stop = keepHighlightSelected(app);
    const step = (type: string) => {
      send(type);
      return [selected(), app.programmer.getState().highlightedFixtureId];
    };
    select(app, '3', '1', '4');
    // While Highlight is off, its steps move neither the selection nor a highlight.
    expect(step('attribute.highlight.next')).toEqual(['3 1 4', null]);
    send('attribute.highlight.toggle');
    // Among several selected lamps the highlight moves alone, from 3 to 1, and the selection stays
    // whole.
    expect(step('attribute.highlight.next')).toEqual(['3 1 4', '1']);
    // A fixture step narrows the selection to one lamp and the highlight goes with it. The
    // Highlight steps after it then move both, still through 3, 1, 4.
    expect(step('fixture.next')).toEqual(['3', '3']);
    expect(step('attribute.highlight.next')).toEqual(['1', '1']);
    expect(step('attribute.highlight.next')).toEqual(['4', '4']);
    // Selecting a single lamp by hand drops the old round, so the next step goes on through the
    // whole show, to 2.
    select(app, '1');
    expect(step('attribute.highlight.next')).toEqual(['2', '2']);
    expect(step('attribute.highlight.previous')).toEqual(['1', '1']);
    send('attribute.highlight.toggle');
    expect(step('attribute.highlight.next')).toEqual(['1', null]);
    stop();
  });

  it('toggles fixtures, groups and cells', () => {
    // There is no fixture "x", so the status counts two.
    send('fixture.select', { fixtureIds: ['2', 'bar', 'x'] });
    expect(saidBy(app)).toBe('Mavrin selected 2 fixtures');
    // The whole bar is selected, which includes both cells, so toggling a leaves b.
    send('fixture.segment', { fixtureId: 'bar', segmentId: 'a' });
    expect(fixture('bar')?.selectedSegmentIds).toEqual(['b']);
    // The 5 is no id of a cell and is passed over. An added cell goes to the end, behind b.
    send('fixture.segments', { fixtureId: 'bar', segmentIds: ['a', 5], selected: true });
    expect(fixture('bar')?.selectedSegmentIds).toEqual(['b', 'a']);
    // An empty list of cells stands for the whole fixture.
    send('fixture.segment', { fixtureId: 'bar', segmentId: '__whole__' });
    expect(fixture('bar')?.selectedSegmentIds).toEqual([]);
    // Lamp 2 is selected already but lamp 1 is not, so the group is completed first. Once both are
    // in, the same command takes both out.
    send('group.select', { groupId: 'g' });
    expect(selected()).toBe('2 bar 1');
    send('group.select', { groupId: 'g' });
    expect(selected()).toBe('bar');
  });

  it('knows the phone that has chosen, until somebody at the desk does', () => {
    const chooserAfter = (type: string, phone: string) => {
      handleMavrinCommand(app, { type, fixtureIds: ['2'] }, phone);
      return choosingPhone(app);
    };
    expect(chooserAfter('fixture.select', 'Ladder')).toBe('Ladder');
    // Locate chooses no lamps, so the choice stays with the phone that made it.
    expect(chooserAfter('fixture.locate', 'Other')).toBe('Ladder');
    expect(chooserAfter('fixture.next', 'Other')).toBe('Other');
    // No follower runs here. The remembered ids no longer match the selection, and that alone is
    // read as the desk.
    select(app, '1');
    expect(choosingPhone(app)).toBeNull();
  });

  it('knows who has emptied the selection', () => {
    // Needed because an emptied selection looks the same whoever emptied it.
    const stop = followChoices(app);
    expect(choosingPhone(app)).toBe('');
    select(app, '1');
    handleMavrinCommand(app, { type: 'fixture.clearSelection' }, 'Ladder');
    expect(choosingPhone(app)).toBe('Ladder');
    select(app, '1');
    // The list is empty again, just as Ladder had left it. Without the follower, which noted the
    // desk in between, this would still count as Ladder's choice.
    select(app);
    expect(choosingPhone(app)).toBeNull();
    stop();
  });
});

it('says whose light Clear has taken, to the desk and to those phones, until they choose other lamps', async () => {
  const loop = new OutputLoop(app);
  const stop = forgetLight(app);
  onTestFinished(() => {
    loop.stop();
    stop();
  });
  const device = { type: '', permission: 'full-control', connected: true, approvedAt: '' } as const;
  app.services.setState({ mavrinDevices: ['Anna', 'Ben'].map((name) => ({ ...device, id: name, name })) });
  const ask = (phone: string, type: string, fields = {}) => handleMavrinCommand(app, { type, ...fields }, phone);
  const after = async (clear: () => void) => {
    await settle();
    app.clock.advance(1000);
    clear();
    await settle();
    app.clock.advance(600);
    const { cleared } = app.programmer.getState().phoneLight;
    const told = Object.entries(cleared).map(([id, { phone, by }]) => `${id} of ${phone} by ${by}`);
    // Cuts off the usual text of Clear, so that what remains is the part about other people's
    // light.
    return [
      saidBy(app).replace(/^(Programmer values and effects cleared|Selection and programmer are already clear)/, ''),
      ...told,
    ];
  };
  const light = () => {
    for (const [phone, ...fixtureIds] of [['Anna', '1', '2'] as const, ['Ben', '3'] as const]) {
      ask(phone, 'attribute.set', { attribute: 'dimmer', value: 1, fixtureIds });
      ask(phone, 'colour.setRgb', { red: 1, green: 1, blue: 1, fixtureIds });
    }
    // Lamp 4 is moved but gets no light, so it must not turn up among the dark ones.
    ask('Ben', 'attribute.set', { attribute: 'pan', value: 1, fixtureIds: ['4'] });
  };
  light();
  // "by null" means that the desk has cleared.
  const all = ['1 of Anna by null', '2 of Anna by null', '3 of Ben by null'];
  expect(await after(() => pressClear(app))).toEqual(['. Dark now: 1, 2 (Anna), 3 (Ben)', ...all]);
  undoShow(app);
  // The second press finds nothing to clear and must not wipe out what the first one has reported.
  const pressTwice = () => {
    pressClear(app);
    pressClear(app);
  };
  expect(await after(pressTwice)).toEqual(['. Dark now: 1, 2 (Anna), 3 (Ben)', ...all]);
  // Anna goes on to another lamp, which ends her notices; Ben does nothing, so his stays.
  ask('Anna', 'fixture.next');
  select(app);
  // This light comes from the desk itself, so clearing it is no news for a phone and the status
  // adds nothing.
  for (const [key, value] of Object.entries({ dimmer: 100, red: 100 })) setProgrammerValue(app, '1', key, value);
  expect(await after(() => pressClear(app))).toEqual(['', '3 of Ben by null']);
  app.clock.advance(60_000);
  light();
  // Ben knows that he has cleared, so his own lamp 3 is left out, and Anna's lamps are told with
  // his name.
  expect(await after(() => ask('Ben', 'programmer.clear'))).toEqual([
    '. Dark now: 1, 2 (Anna)',
    '1 of Anna by Ben',
    '2 of Anna by Ben',
  ]);
});

it('tells a phone who else has changed its lamps, until it sets something or some seconds have gone', () => {
  // Both followers are stopped when the test ends, also when it fails halfway.
  for (const follow of [followChangedLight, forgetLight]) onTestFinished(follow(app));
  const ask = (phone: string, type: string, fields = {}) => handleMavrinCommand(app, { type, ...fields }, phone);
  const dim = (phone: string, value: number) => ask(phone, 'attribute.set', { attribute: 'dimmer', value });
  // Reads as lamp, phone that is told, and who has changed it, with null for the desk.
  const told = () =>
    Object.entries(app.programmer.getState().phoneLight.changed).map(([id, { phone, by }]) => `${id} ${phone} ${by}`);
  select(app, '1');
  ask('Anna', 'fixture.locate');
  dim('Anna', 0.5);
  expect(told()).toEqual([]);
  dim('Ben', 0);
  expect(told()).toEqual(['1 Anna Ben']);
  // By setting something Anna has seen to the lamp, so her notice goes; now it is Ben whose value
  // was changed.
  dim('Anna', 1);
  expect(told()).toEqual(['1 Ben Anna']);
  app.clock.advance(6000);
  dim('Ben', 0);
  // The time runs from the latest change: after 6 seconds the notice still stands, after 10 it is
  // gone.
  app.clock.advance(6000);
  expect(told()).toEqual(['1 Anna Ben']);
  app.clock.advance(4000);
  expect(told()).toEqual([]);
  dim('Anna', 1);
  app.clock.advance(10_000);
  // What changes while a macro runs is not reported. The same kind of change right after it is, as
  // one by the desk.
  app.history.setState({ runningMacros: 1 });
  setProgrammerValue(app, '1', 'pan', 10);
  app.history.setState({ runningMacros: 0 });
  expect(told()).toEqual([]);
  setProgrammerValue(app, '1', 'pan', 20);
  expect(told()).toEqual(['1 Anna null']);
  select(app, '2');
  dim('Anna', 1);
  expect(told()).toEqual([]);
  // Taking a value away counts as a change just like setting one.
  ask('Ben', 'attribute.clear', { attribute: 'dimmer' });
  expect(told()).toEqual(['2 Anna Ben']);
});

describe('playing', () => {
  const list = () => showOf(app).cueLists[0];
  const level = (place: number) => app.playback.getState().levels[handles[place] ?? ''];

  it('flashes a playback, and gives a cue list a GO', () => {
    send('playback.flash', { playbackId: handles[1], value: 1 });
    // A flash lasts until a 0 comes, however long that takes.
    app.clock.advance(5000);
    expect(level(1)?.flash).toBe(100);
    send('playback.flash', { playbackId: handles[1], value: 0 });
    app.clock.advance(5000);
    expect(level(1)?.flash).toBe(0);
    // On the handle with the cue list the press is a GO, which starts the list at its first step,
    // and the release does nothing more. So cue.go arrives at index 1, and no flash level is left
    // behind.
    send('playback.flash', { playbackId: handles[0], value: 1 });
    send('playback.flash', { playbackId: handles[0], value: 0 });
    send('cue.go', { cueListId: 'list' });
    expect(list()).toMatchObject({ active: true, currentStepIndex: 1 });
    expect(level(0)?.flash ?? 0).toBe(0);
    // Levels run from 0 to 1, so 7 is held to full.
    send('playback.level', { playbackId: handles[1], value: 7 });
    expect(level(1)?.fader).toBe(100);
  });

  it('lets only the light through while the desk is locked', async () => {
    app.window.setState({ locked: true });
    send('cue.jump', { cueListId: 'list', stepId: list()?.steps[2]?.id });
    send('fixture.select', { fixtureIds: ['1'] });
    // A jump and a selection are refused while locked; GO, master and blackout below get through.
    expect([list()?.active, selected()]).toEqual([false, '']);
    send('cue.go', { cueListId: 'list' });
    send('master.set', { value: 0.25 });
    send('blackout.set', { value: 1 });
    await settle();
    expect([list()?.active, showOf(app).grandMaster, showOf(app).blackout]).toEqual([true, 25, true]);
  });

  it('seeks and stops the music, and says why a macro does not run', async () => {
    editShow(app, ({ cueLists }) => {
      const settings = { snapMode: 'smart', snapThreshold: 0, quantiseDivision: 4 };
      const analysis = { beatsPerBar: 4, beats: [], sections: [] };
      Object.assign(cueLists[0] as object, {
        audioTimeline: { asset: { name: 'Intro', duration: 60 }, settings, analysis, markers: [] },
      });
      Object.assign(cueLists[0]?.steps[1] as object, { followMode: 'timecode', timecodeStart: 20 });
    });
    // Half of 60 seconds is 30, which lies past the second step's start at 20, so that step
    // becomes the current one. Seeking alone does not start the music.
    send('cue.audio.seek', { cueListId: 'list', value: 0.5 });
    expect(list()).toMatchObject({ timecodePausedAt: 30, currentStepIndex: 1, paused: true, mode: 'timecode' });
    send('cue.audio.play', { cueListId: 'list' });
    expect(list()).toMatchObject({ timecodeRunning: true, paused: false });
    send('cue.audio.mute', { cueListId: 'list' });
    expect(list()?.audioTimeline?.settings.muted).toBe(true);
    send('cue.audio.stop', { cueListId: 'list' });
    expect(list()).toMatchObject({ active: false, timecodeRunning: false, timecodePausedAt: 0 });
    send('macro.run', { macroId: 'nobody' });
    // The macro fails after the command has returned, so the message is there only once pending
    // work is done.
    await settle();
    expect(saidBy(app)).toMatch(/^Mavrin macro failed: /);
  });
});

describe('patching', () => {
  // Break 2 needs four channels: from 508 it ends at 511, from 510 it would reach 513. From 8 it
  // would cover channel 10 of Spot 1, but in universe 2 that place is free. The rows that expect
  // no message are taken or passed over silently.
  it.each([
    [{ dmxBreak: 2, field: 'address', value: 508 }, { 2: { universe: 1, address: 508 } }, ''],
    [{ dmxBreak: 2, field: 'address', value: 510 }, {}, 'DMX break exceeds channel 512.'],
    [{ dmxBreak: 2, field: 'address', value: 8 }, {}, 'DMX break overlaps another fixture.'],
    [{ dmxBreak: 1, field: 'address', value: 508 }, {}, ''],
    [{ dmxBreak: 2, field: 'address', value: 400.5 }, {}, ''],
    [{ dmxBreak: 2, field: 'universe', value: 9999 }, {}, ''],
    [{ dmxBreak: 2, field: 'address', value: 8, universe: 2 }, { 2: { universe: 2, address: 8 } }, ''],
    [{ dmxBreak: 2, field: 'address', value: 8, universe: 9999 }, {}, ''],
    [{ dmxBreak: 2, field: '__proto__', value: 3 }, {}, ''],
  ])('moves a DMX break: %o', (fields, expected, said) => {
    // Empties the status first, so that an empty text afterwards proves that the command said
    // nothing.
    app.status.say('');
    send('fixture.break.patch', { fixtureId: 'breaks', ...fields });
    expect(fixture('breaks')?.dmxBreaks).toEqual(expected);
    expect(saidBy(app)).toBe(said);
  });

  it('sets the options that are named and keeps the others', () => {
    select(app, '1');
    // An empty list means no fixture at all and does not fall back on the selection.
    send('fixture.option.set', { fixtureIds: [], swapPanTilt: true });
    expect(fixture('1')?.swapPanTilt).toBeUndefined();
    // The text "10" is taken as a number, while an empty limit and an unknown curve are left out.
    const option = { attribute: 'dimmer', invert: true, lowerLimit: '10', upperLimit: '', curve: 'zigzag' };
    send('fixture.option.set', option);
    send('fixture.option.set', { attribute: 'dimmer', frozen: true, value: 40 });
    expect(fixture('1')?.attributeOptions).toEqual({
      dimmer: { invert: true, lowerLimit: 10, frozen: true, freezeValue: 40 },
    });
    // Names that no function has would only fill the show.
    for (const attribute of ['nothing', '__proto__']) send('fixture.option.set', { attribute, invert: true });
    expect(Object.keys(fixture('1')?.attributeOptions ?? {})).toEqual(['dimmer']);
    // A frozen fixture stands where it is.
    const loop = new OutputLoop(app);
    loop.stop();
    // No values are sent along, so the fixture is frozen at its present output, and zoom, which
    // nobody has set, is noted as 0.
    send('fixture.option.set', { fixtureFrozen: true });
    expect(fixture('1')?.freezeValues).toMatchObject({ dimmer: expect.any(Number), zoom: 0 });
  });

  it('moves the cells of the type in the library', () => {
    // Reads the type in the show, so the test also proves that a change to the library arrives
    // there.
    const cell = (id: string) =>
      showOf(app)
        .personalities.find((type) => type.id === 'wall')
        ?.segments?.find((segment) => segment.id === id)?.cellLayout?.layoutX;
    const wall = testPersonality('wall', 'dimmer', {
      segments: ['a', 'b'].map((id, index) => ({ id, name: id, attributes: [testAttribute('red', index + 2)] })),
    });
    app.show.setState(({ fixtureLibrary }) => ({ fixtureLibrary: [...fixtureLibrary, wall] }));
    editShow(app, (show) => {
      // The model is given because the type in the library is looked up by names as well as by id.
      show.fixtures.push(testFixture('w', { personalityId: 'wall', model: 'wall', address: 400 }));
      show.personalities.push(wall);
    });
    const move = { fixtureId: 'w', segmentId: 'b', axis: 'layoutX' };
    // Beyond the limit of 10,000 the command is refused, so the type does not even get a layout.
    send('cellLayout.position', { ...move, value: 20_000 });
    expect(cell('b')).toBeUndefined();
    send('cellLayout.position', { ...move, value: 7 });
    expect([cell('a'), cell('b')]).toEqual([0, 7]);
    // Mirroring swaps the two ends: 0 and 7 change places.
    send('cellLayout.transform', { fixtureId: 'w', value: 'mirror-x' });
    expect([cell('a'), cell('b')]).toEqual([7, 0]);
    send('cellLayout.reset', { fixtureId: 'w' });
    expect([cell('a'), cell('b')]).toEqual([0, 1]);
  });
});

describe('show cues', () => {
  const showCue = () => showOf(app).showCues.at(-1);
  it('are written field by field, and only with what fits', () => {
    send('showCue.create');
    const showCueId = showCue()?.id;
    const update = (field: string, value: unknown, songId?: string) =>
      send('showCue.update', { showCueId, songId, field, value });
    for (const _ of [1, 2]) send('showCue.add-song', { showCueId });
    update('frameRate', '29.97');
    // 28 is not among the frame rates, so 29.97 stays. The running state and the position below
    // cannot be written this way either.
    update('frameRate', '28');
    update('running', true);
    update('position', '00:00:01:30');
    const [first, second] = showCue()?.songs ?? [];
    send('showCue.recalculate', { showCueId });
    update('duration', '90', first?.id);
    // A start given as timecode is stored in seconds, here 60.
    update('masterStartTime', '00:01:00:00', second?.id);
    update('enabled', false, 'nobody');
    expect(showCue()).toMatchObject({ frameRate: 29.97, running: false, position: 0 });
    expect(showCue()?.songs).toMatchObject([
      { name: 'List', duration: 90 },
      { masterStartTime: 60, enabled: true },
    ]);
    update('duration', 5, second?.id);
    // Puts the songs one after the other: the first starts at 0 and lasts 90, so the second starts
    // at 90.
    send('showCue.recalculate', { showCueId });
    // There is no place so far down, so the order stays; the step up after it brings the second
    // song to the front. Moving leaves the start times alone, which then read 90, 0.
    send('showCue.move-song', { showCueId, songId: second?.id, value: 2 });
    send('showCue.move-song', { showCueId, songId: second?.id, value: -1 });
    expect(showCue()?.songs.map((song) => song.masterStartTime)).toEqual([90, 0]);
    // An empty text removes the duration and does not make it 0.
    update('duration', '', second?.id);
    expect(showCue()?.songs[0]?.duration).toBeUndefined();
    send('showCue.remove-song', { showCueId, songId: first?.id });
    expect(showCue()?.songs).toHaveLength(1);
    send('showCue.delete', { showCueId });
    expect(showOf(app).showCues.some(({ id }) => id === showCueId)).toBe(false);
  });
});
