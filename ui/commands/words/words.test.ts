/*
 * Works the desk through typed and spoken lines and checks what the operator would notice:
 * programmer values, selection, cue lists, playbacks and the status message. Each case builds its
 * own desk, so nothing carries over between them. The typed part calls the command runner
 * directly. The spoken part sends events through a bridge or a page recogniser and checks which
 * words reach the desk and which are dropped.
 */
import { describe, expect, it, test, vi } from 'vitest';
import { makeList, makeStep } from '../../../domain/cues/test-lists';
import { testFixture, testPersonality } from '../../../domain/patch/test-records';
import type { SpeechEvent } from '../../../host/bridge/channels';
import { OutputLoop } from '../../app/output/output-loop';
import { type createTestApp, fakeBridge, settle } from '../../app/testing';
import { setBlackout, setGrandMaster } from '../playback/grand-master';
import { createDesk, programmed, saidBy, select, showOf } from '../programmer/test-desk';
import { runTypedCommand } from './run';
import { followSpeech, speech, toggleSpeechInput } from './speech';

/**
 * Gives the numbers in the order of the show. Tests that care about the order of selecting read
 * `fixtureSelectionOrder` instead.
 */
const selected = (app: ReturnType<typeof createTestApp>) =>
  showOf(app)
    .fixtures.filter((fixture) => fixture.selected)
    .map(({ fixtureNumber }) => fixtureNumber);

describe('a typed command', () => {
  it('lights what it names, and takes it into the hand', () => {
    const app = createDesk((show) => {
      // The group holds lamp 2 before lamp 1, yet 1 and 2 are expected below: a phrase with values
      // takes its lamps in the order of the show.
      show.groups = [{ id: 'front', number: 1, name: 'Front', fixtureIds: ['2', '1'] }];
    });
    runTypedCommand(app, 'Front red, zoom 40 %, strobe.');
    expect(programmed(app)).toEqual({
      ...{ '1 red': 100, '1 green': 0, '1 blue': 0, '1 zoom': 40 },
      ...{ '2 red': 100, '2 green': 0, '2 blue': 0, '2 zoom': 40 },
    });
    expect(selected(app)).toEqual([1, 2]);
    expect(app.programmer.getState().programmer.values['1']?.red).toMatchObject({ source: 'ai' });
    // An attribute that no lamp supports does not stop the line. Red and zoom are set, and strobe
    // only adds a warning.
    expect(saidBy(app)).toBe(
      'AI set red, zoom 40%, strobe on 2 fixture(s): Front (No selected target supports strobe)',
    );
  });

  // Lamp 4 is selected beforehand, so "at 50" falls on it while the lines that name lamps must
  // leave it alone. In "1 + 2 + 3 - 2" the minus takes lamp 2 out of the whole sum.
  test.each([
    ['1 thru 3 - 2 at 50', '1 3'],
    ['1 + 3 @50%', '1 3'],
    ['1 + 2 + 3 - 2 at 50', '1 3'],
    ['fixture 2 at 50', '2'],
    ['at 50', '4'],
    ['group 7 at 50', '1 2'],
  ])('"%s" dims fixtures %s', (text, numbers) => {
    const app = createDesk((show) => {
      show.groups = [{ id: 'front', number: 7, name: 'Front', fixtureIds: ['1', '2'] }];
    });
    select(app, '4');
    runTypedCommand(app, text);
    // "1 3" becomes `{ '1 dimmer': 50, '3 dimmer': 50 }`. The exact comparison also fails if a
    // further lamp was dimmed.
    expect(programmed(app)).toEqual(Object.fromEntries(numbers.split(' ').map((id) => [`${id} dimmer`, 50])));
  });

  // Selecting a group by name keeps the order of the group, 3 before 1, and a second group is
  // added behind it. The last four lines name nobody, are unfinished or say more than whom they
  // mean, so lamp 4 stays selected.
  test.each([
    ['group 2', ['3', '1']],
    ['Select Group 2.', ['3', '1']],
    ['group 2 + 5', ['3', '1', '2']],
    ['all bars', ['2']],
    ['select 1 thru 3 - 2', ['1', '3']],
    ['group 9', ['4']],
    ['group 2 thru', ['4']],
    ['1 thru', ['4']],
    ['delete group 2', ['4']],
  ])('"%s" leaves %j selected', (text, ids) => {
    const app = createDesk((show) => {
      show.groups = [
        { id: 'odd', number: 2, name: 'Odd', fixtureIds: ['3', '1'] },
        { id: 'bars', number: 5, name: 'All Bars', fixtureIds: ['2'] },
      ];
    });
    select(app, '4');
    runTypedCommand(app, text);
    // The empty object shows that selecting by name writes no values.
    expect([showOf(app).fixtureSelectionOrder, programmed(app)]).toEqual([ids, {}]);
  });

  it('gives colours to the cells as well, which may have others from a cue', () => {
    const app = createDesk();
    runTypedCommand(app, '9 red');
    // Lamp 9 has the id "bar", and its two cells are set on their own. The loose comparison leaves
    // room for the other colour values.
    expect(programmed(app)).toMatchObject({ 'bar.a red': 100, 'bar.b red': 100 });
  });

  it('leaves the selection as it is when it names no lamps', () => {
    const app = createDesk();
    select(app, '3', '1');
    runTypedCommand(app, 'blue and red');
    expect(programmed(app)).toMatchObject({ '1 red': 100, '3 red': 100 });
    // Taking the lamps in the order of the show would turn this into 1, 3.
    expect(showOf(app).fixtureSelectionOrder).toEqual(['3', '1']);
    // Red wins and blue is only mentioned, because an extra colour is no reason to refuse the
    // line.
    expect(saidBy(app)).toBe('AI set red on 2 fixture(s): selected fixtures (not understood: blue)');
  });

  it('counts the lamps that got a colour, and says that they are dark', async () => {
    const app = createDesk((show) => {
      show.personalities.push(testPersonality('plain', 'dimmer'));
      // Two lamps that can mix colours and one that has only a dimmer. The third takes no part in
      // "blue", so the messages speak of 2 fixtures.
      show.fixtures = [...show.fixtures.slice(0, 2), testFixture('5', { personalityId: 'plain', address: 60 })];
    });
    // The note about dark lamps is worked out from the latest output, so the loop has to run
    // beside the commands.
    const loop = new OutputLoop(app);
    const say = async (text: string) => {
      runTypedCommand(app, text);
      await settle();
      // The note comes later than the answer itself, so the clock has to move on before the status
      // is read.
      app.clock.advance(600);
      return saidBy(app);
    };
    const blue = 'AI set blue on 2 fixture(s): all fixtures';
    expect(await say('all lights blue')).toBe(`${blue}. 2 lamps stay dark without a level`);
    await say('1 at 50');
    // Lamp 1 now has a level, which leaves lamp 2 as the only one that is blue and dark.
    expect(await say('all lights blue')).toBe(`${blue}. 1 lamp stays dark without a level`);
    loop.stop();
  });

  it('moves each lamp from its own level', () => {
    const app = createDesk();
    select(app, '1', '2');
    runTypedCommand(app, '1 at 20');
    runTypedCommand(app, '2 at 95');
    runTypedCommand(app, '1 thru 3 at +10');
    // 20 goes to 30, 95 stops at 100, and lamp 3 starts from 0 and gets 10.
    expect(programmed(app)).toEqual({ '1 dimmer': 30, '2 dimmer': 100, '3 dimmer': 10 });
    expect(saidBy(app)).toBe('AI set dimmer +10% on 3 fixture(s): Spot 1, Spot 2 and Spot 3');
    // No lamp is named here, so the step falls on the three that the line before has selected.
    // They go from 30, 100 and 10 to 10, 80 and 0, where the last stops at the bottom.
    runTypedCommand(app, 'at -20');
    expect(programmed(app)).toEqual({ '1 dimmer': 10, '2 dimmer': 80, '3 dimmer': 0 });
  });

  it('blacks out the stage, and only the lamps that it names', () => {
    const app = createDesk();
    select(app, '1');
    runTypedCommand(app, 'Blackout.');
    expect([showOf(app).blackout, programmed(app)]).toEqual([true, {}]);
    runTypedCommand(app, 'blackout off');
    // With a lamp in front, the same word is a dimmer value of 0 for that lamp, and the blackout
    // of the show stays off.
    runTypedCommand(app, 'spot 2 blackout');
    expect([showOf(app).blackout, programmed(app)]).toEqual([false, { '2 dimmer': 0 }]);
  });

  it('no longer tells how to end a blackout that a key has ended', () => {
    const app = createDesk();
    runTypedCommand(app, 'blackout');
    // This changes the show without ending the blackout, so the hint has to outlast it.
    setGrandMaster(app, 50);
    expect(saidBy(app)).toBe('Blackout: "blackout off" ends it');
    setBlackout(app, false);
    expect(saidBy(app)).toBe('Blackout ended');
  });

  it('tells why a lamp stays brighter than it was told', () => {
    const app = createDesk((show) => {
      // The running cue holds lamp 1 at 30, and the highest level wins over the 0 from the hand.
      // Lamp 2 is not in the cue, so only lamp 1 is mentioned.
      const { cue } = makeStep(1, {}, { values: { 1: { dimmer: { value: 30 } } } });
      show.cueLists = [makeList([{ cue }], { active: true })];
    });
    select(app, '1', '2');
    runTypedCommand(app, 'dimmer 0%');
    expect(saidBy(app)).toBe('AI set dimmer 0% on 2 fixture(s): selected fixtures (1.Spot 1 stays at 30%: Cue List 1)');
    // At 30 the cue is no longer above what was asked for, so the note goes.
    runTypedCommand(app, 'dimmer 30%');
    expect(saidBy(app)).toBe('AI set dimmer 30% on 2 fixture(s): selected fixtures');
  });

  // Lamp 4 is selected first, so `[4]` means that the selection was left alone. Only plain fixture
  // numbers change it: "fixture 5" empties it because no lamp has that number, and "1-3" is read
  // as 1 without 3.
  test.each([
    ['fixture 5', [], 'Selected 0 fixture(s)'],
    ['1 thru 3 - 2', [1, 3], 'Selected 2 fixture(s)'],
    ['tilt up', [4], 'AI matched 1 fixture(s), but none support tilt up'],
    ['nobody red', [4], 'AI understood red, but no fixtures matched'],
    ['go cuelist 9', [4], 'Cue list 9 not found'],
    ['make me a coffee', [4], 'Unknown command: make me a coffee'],
    // Half of it could be the opposite of what was meant.
    ['dimmer 2 gobo 4', [4], 'Nothing set. Not understood: gobo 4'],
    ['executor 1 at 50', [4], 'Nothing set. Not understood: executor'],
    ['spots - 2 at 50', [4], 'Nothing set. Not understood: minus'],
    ['spots pan +10 dimmer 50', [4], 'Nothing set. Not understood: plus'],
    ['1-3 at 50', [4], 'Nothing set. For a range type 1 thru 3'],
    ['1-3', [1], 'Selected 1 fixture(s). For a range type 1 thru 3'],
    ['all at 50', [4], 'Nothing set. Say "all lights" or "selected"'],
    ['coffee position 1', [4], 'Position palette 1 not found'],
    ['playback 99 at 50', [4], 'Playback 99 not found'],
    ['goto cue 5 cuelist 9', [4], 'Cue list 9 not found'],
  ])('"%s" leaves %j selected and says "%s"', (text, numbers, answer) => {
    const app = createDesk();
    select(app, '4');
    runTypedCommand(app, text);
    // No line in the table may set a value, whatever it answers.
    expect([selected(app), saidBy(app), programmed(app)]).toEqual([numbers, answer, {}]);
  });

  it('records a palette into a slot, and recalls it on whom it names', () => {
    const app = createDesk();
    runTypedCommand(app, 'fixture 1 red');
    // Slot 0 is raised to 1, the lowest that can be recorded.
    runTypedCommand(app, 'record palette colour 0');
    expect(showOf(app).palettes).toMatchObject([{ type: 'colour', number: 1 }]);
    // The hand is emptied so that the red expected further down can only come from the palette.
    runTypedCommand(app, 'clear');
    expect(programmed(app)).toEqual({});
    runTypedCommand(app, 'coffee colour 1');
    // The palette exists, but the name in front of it is unknown. Recalling it on the selection
    // would light lamps that nobody meant.
    expect([programmed(app), saidBy(app)]).toEqual([{}, 'Nothing set. Not understood: coffee']);
    runTypedCommand(app, '1 thru 3 - 2 colour 1');
    expect(programmed(app)).toMatchObject({ '1 red': 100, '3 red': 100 });
    expect(selected(app)).toEqual([1, 3]);
  });

  it('records cues into the list that it names, and plays those of the selected one', () => {
    const app = createDesk((show) => {
      const steps = (...numbers: number[]) => numbers.map((number) => makeStep(number));
      show.cueLists = [
        { ...makeList(steps(1, 5)), id: 'one', number: 1 },
        { ...makeList(steps(1)), id: 'two', number: 2 },
      ];
    });
    app.playback.setState({ selectedCueListId: 'one' });
    const list = (place: number) => showOf(app).cueLists[place];
    const numbers = () => showOf(app).cueLists.map(({ steps }) => steps.map(({ cue }) => cue.number));
    runTypedCommand(app, '1 at 50');
    runTypedCommand(app, 'record cue 3 cuelist 1');
    runTypedCommand(app, 'record cue 7 cuelist 2');
    // Cue 3 goes between 1 and 5 by its number rather than to the end, and each list gets only its
    // own cue.
    expect(numbers()).toEqual([
      [1, 3, 5],
      [1, 7],
    ]);
    // Recording into a named list must not take up a playback as well.
    expect(showOf(app).playbacks.every(({ assignedType }) => assignedType === 'empty')).toBe(true);
    // Cue 5 is already there, so a question is opened about the conflict.
    runTypedCommand(app, 'record cue 5 cuelist 1');
    expect(app.dialogs.getState().recordConflict).toMatchObject({ kind: 'cue-list-step' });
    // This only sets what comes next. Places count from 0, so cue 3 in the list 1, 3, 5 is place
    // 1, and the list does not start.
    runTypedCommand(app, 'cue 3');
    expect(list(0)).toMatchObject({ active: false, nextStepIndex: 1 });
    // Going to a cue starts the list, at place 2 for cue 5.
    runTypedCommand(app, 'goto cue 5');
    expect(list(0)).toMatchObject({ active: true, currentStepIndex: 2 });
    runTypedCommand(app, 'release cuelist 1');
    expect(list(0)?.active).toBe(false);
  });

  it('moves and releases a playback, and records a cue onto the first free one', () => {
    const app = createDesk((show) => {
      show.cueLists = [makeList([makeStep(1)])];
      const first = show.playbacks.find(({ handleNumber }) => handleNumber === 1);
      // Playback 1 is in use from the start, so the first free one for the recording below is
      // playback 2.
      if (first) Object.assign(first, { assignedType: 'cue-list', assignedId: 'x', level: 100, active: true });
    });
    app.playback.setState({ selectedPlaybackId: null });
    const handle = (number: number) => showOf(app).playbacks.find(({ handleNumber }) => handleNumber === number);
    runTypedCommand(app, 'playback 1 at 50');
    // The fader of the playback moves, and the empty hand shows that "1 at 50" was not read out of
    // the line.
    expect([app.playback.getState().levels[handle(1)?.id ?? '']?.fader, programmed(app)]).toEqual([50, {}]);
    runTypedCommand(app, 'release playback 1');
    // No playback on the page has this number; the line has to pass without an error and leave the
    // others alone.
    runTypedCommand(app, 'release playback 99');
    expect(handle(1)?.active).toBe(false);
    runTypedCommand(app, '1 at 50');
    runTypedCommand(app, 'record cue 7');
    expect(handle(2)?.assignedType).toBe('cue');
    expect(showOf(app).cues.map(({ number }) => number)).toEqual([7]);
    // The hint about cue lists appears because the show has a list, and it carries the number of
    // that list.
    expect(saidBy(app)).toMatch(/^Recorded Cue 7 to playback 2. For a cue list type record cue 7 cuelist 1/);
  });
});

describe('spoken words', () => {
  // `tell` keeps the listener that is registered with the bridge, so the bridge has to be in place
  // before `followSpeech` runs. Through `say` a test then sends events as the host would.
  function listen() {
    const app = createDesk();
    let tell: (event: SpeechEvent) => void = () => {};
    const start = vi.fn(async () => ({ ok: true as const }));
    app.bridge = fakeBridge({
      startSpeechRecognition: start,
      stopSpeechRecognition: async () => ({ ok: true }),
      onSpeechEvent: (listener) => {
        tell = listener;
        return () => {};
      },
    });
    followSpeech(app);
    select(app, '1');
    return { app, start, say: (type: SpeechEvent['type'], transcript?: string) => tell({ type, transcript }) };
  }

  it('are a command when they are final', async () => {
    const { app, say } = listen();
    await toggleSpeechInput(app);
    say('ready');
    expect(saidBy(app)).toBe('Listening for lighting instruction');
    say('partial', 'red');
    // Partial words are not run as a command, since more of the line may follow.
    expect(programmed(app)).toEqual({});
    say('final', 'Blue.');
    expect(programmed(app)).toMatchObject({ '1 red': 0, '1 blue': 100 });
    // The final words end the input by themselves, without an event for the end.
    expect(speech(app).getState().listening).toBe(false);
  });

  it('that are dictated never work the desk, however late they come', async () => {
    const { app, say } = listen();
    // Red is in the hand first, so that a stray "clear" that reached the desk would show.
    runTypedCommand(app, 'red');
    const heard: unknown[] = [];
    await toggleSpeechInput(app, (...words) => heard.push(words), 'macro description');
    say('partial', 'first');
    say('final', 'first clear');
    // The input ended with the final words before, so this one finds nobody who listens.
    say('final', 'clear');
    // Another input begins before the host has let go of the dictation.
    const next = toggleSpeechInput(app);
    // The new input is present, but the host has not yet answered its start. Until then words are
    // taken as left over from the dictation; otherwise this would clear the hand.
    say('final', 'clear');
    await next;
    expect(heard).toEqual([
      ['first', false],
      ['first clear', true],
    ]);
    expect(programmed(app)).toMatchObject({ '1 red': 100 });
  });

  it('end with the lock, and tell why nobody listens', async () => {
    const { app, say, start } = listen();
    await toggleSpeechInput(app);
    // The lock ends the input at once, before the final words arrive.
    app.window.setState({ locked: true });
    say('final', 'red');
    expect([programmed(app), speech(app).getState().listening]).toEqual([{}, false]);
    // Applies to the next start only. The reason that the host gives has to reach the status
    // message.
    start.mockResolvedValueOnce({ ok: false, error: 'Microphone permission was not granted' } as never);
    await toggleSpeechInput(app);
    expect(saidBy(app)).toBe('Speech input error: Microphone permission was not granted');
  });

  it('are heard by the page where there is no host', async () => {
    const app = createDesk();
    const recogniser = Object.assign(new EventTarget(), { start() {}, stop() {}, abort() {} });
    app.page.createRecogniser = () => recogniser as never;
    select(app, '1');
    // Has to be awaited: the listeners are added only after the microphone has been granted.
    await toggleSpeechInput(app);
    // The shape follows the page: the first alternative of the first result, with blanks that are
    // trimmed off.
    const result = Object.assign(new Event('result'), { results: [[{ transcript: ' red ' }]] });
    recogniser.dispatchEvent(result);
    recogniser.dispatchEvent(new Event('end'));
    // The end event has closed this input, so its listener still fires but the words are dropped,
    // and the red stays.
    recogniser.dispatchEvent(Object.assign(new Event('result'), { results: [[{ transcript: 'clear' }]] }));
    expect(programmed(app)).toMatchObject({ '1 red': 100 });
    await settle();
    app.page.askForMicrophone = () => Promise.reject(new Error('no'));
    await toggleSpeechInput(app);
    expect(saidBy(app)).toBe('Microphone permission denied');
  });
});
