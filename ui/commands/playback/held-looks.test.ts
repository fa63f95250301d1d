/*
 * Checks the hints about what stays in a lamp when a new look gives no value for it: a gobo, a
 * colour, a beam or a position left by an earlier cue, a fader or the hand. The tests build a
 * small show, leave something in the lamps, then start a look and read the status line. Much of it
 * is about when to keep quiet: a leftover is named once, and again when it has changed, was taken
 * out in between or a long time has passed. An output loop runs in each test, since leftovers
 * exist in the output and not in the show.
 */
import { expect, it, onTestFinished } from 'vitest';
import { normaliseAudioTimeline } from '../../../domain/audio/timeline';
import { mergeGeneratedPalette } from '../../../domain/palettes/generated-palettes';
import { testAttribute, testPersonality } from '../../../domain/patch/test-records';
import type { CueListStep } from '../../../domain/records/cues';
import type { Show } from '../../../domain/records/show';
import { cueValues, step, cue as testCue, cueList as testList } from '../../../domain/testing/records';
import { OutputLoop } from '../../app/output/output-loop';
import { updateShow } from '../../app/show-changes';
import { settle } from '../../app/testing';
import { clearProgrammer } from '../programmer/clear';
import { createDesk, saidBy, setProgrammerValue } from '../programmer/test-desk';
import { jumpCueList, onBackCueList, onGoCueList } from './cue-lists';
import { beginFaderDrag, endFaderDrag, movePlaybackFader } from './faders';
import { setPlaybackFlash } from './flashes';

it('says once what stays in a lamp from a later cue or from the hand, after GO, Back and a jump', async () => {
  // The looks of lamp 1 in cues 1 to 4. Lamp 2 has blue 100 and gobo 0 in all four, so at first it
  // has nothing to report.
  const looks: Record<string, number>[] = [{ blue: 100 }, { blue: 100, gobo: 60 }, { blue: 100, gobo: 0 }, {}];
  const app = createDesk((show) => {
    const steps = looks.map((look, index) => {
      const values = cueValues({ 1: { dimmer: 100, ...look }, 2: { dimmer: 100, blue: 100, gobo: 0 } });
      return step(`${index + 1}`, testCue(values, { number: index + 1 }), { trackingMode: 'block' });
    });
    show.cueLists = [testList('list', steps)];
    show.personalities.push(
      testPersonality(
        'wheel',
        'dimmer blue gobo:gobo pan:position zoom:beam frost:beam prism:beam blade1a:beam blade2a:beam shaperrot:beam',
      ),
    );
    for (const fixture of show.fixtures.slice(0, 2)) fixture.personalityId = 'wheel';
  });
  const loop = new OutputLoop(app);
  const after = async (press: () => void) => {
    press();
    await settle();
    app.clock.advance(600);
    return saidBy(app);
  };
  const jump = (stepId: string) => after(() => jumpCueList(app, 'list', stepId));
  expect(await after(() => onGoCueList(app, 'list'))).toBe('Cue list Go');
  expect(await after(() => onGoCueList(app, 'list'))).toBe('Cue list Go');
  // Cue 2 has put the gobo at 60 and cue 1 says nothing of it. The first GO to cue 1 was silent
  // because no gobo had been set yet.
  expect(await after(() => onBackCueList(app, 'list'))).toBe(
    'Cue list Back. No gobo in cue 1 for 1.Spot 1: the last one stays until you set another',
  );
  expect(await jump('2')).toBe('Jumped cue list');
  // The same gobo is left again as after Back, and it has just been named.
  expect(await jump('1')).toBe('Jumped cue list');
  await jump('2');
  // After two more minutes the same leftover is worth saying again.
  app.clock.advance(120_000);
  expect(await jump('1')).toContain('No gobo in cue 1 for 1.Spot 1');
  const leaveIn = async (id: string, values: Record<string, number>) => {
    for (const [key, value] of Object.entries(values)) setProgrammerValue(app, id, key, value);
    await settle();
    // The values are emptied directly, since clearProgrammer would add its own hint about what
    // stays.
    app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
    await settle();
  };
  await leaveIn('1', { gobo: 60, pan: 30, zoom: 80 });
  // Cue 4 has just a dimmer for lamp 1. Its colour comes from the cue before, the gobo, zoom and
  // pan from the hand, and one sentence gathers all four.
  expect(await jump('4')).toBe(
    'Jumped cue list. No colour, gobo, beam width or position in cue 4 for 1.Spot 1: the last ones stay until you set others',
  );
  // Cue 3 gives blue and gobo again. Zoom and pan are still left over, but they were named a
  // moment ago.
  expect(await jump('3')).toBe('Jumped cue list');
  await leaveIn('2', { zoom: 80 });
  // Lamp 1 has leftovers in cue 4 too, which were already named, so lamp 2 is now the one in the
  // sentence.
  expect(await jump('4')).toBe(
    'Jumped cue list. No beam width in cue 4 for 2.Spot 2: the last one stays until you set another',
  );
  // A frame without blades is not seen, however it is turned.
  await leaveIn('2', { shaperrot: 20 });
  expect(await jump('3')).toBe('Jumped cue list');
  await leaveIn('2', { frost: 40, prism: 80, blade1a: 70 });
  // With a blade in the beam there is something new to see. The beam width was named before and
  // comes along, because the sentence lists what is left in the lamp as a whole.
  expect(await jump('4')).toBe(
    'Jumped cue list. No prism, frost, blade or beam width in cue 4 for 2.Spot 2: the last ones stay until you set others',
  );
  loop.stop();
});

it('says it again when a hand or a look on a fader has left something else, also before a song', async () => {
  const light = { '1.lens': { dimmer: 100 } };
  const app = createDesk((show) => {
    // The light of this head sits in a segment and its gobo on the base fixture, so the hint has
    // to find out that the head is lit through its lens.
    const lens = { id: 'lens', name: 'Lens', attributes: [testAttribute('dimmer', 3)] };
    show.personalities.push(testPersonality('head', 'gobo:gobo pan:position', { segments: [lens] }));
    Object.assign(show.fixtures[0] ?? {}, { personalityId: 'head' });
    const steps = [
      step('1', testCue(cueValues(light))),
      // Its light goes on from the first.
      step('2', testCue(cueValues({ 1: { pan: 0 } }), { number: 2 }), { followMode: 'timecode', timecodeStart: 1 }),
    ];
    const audioTimeline = normaliseAudioTimeline({ asset: { name: 'Song' } });
    show.cueLists = [testList('list', steps, { mode: 'timecode', audioTimeline })];
    // Two looks that leave a different gobo behind, 30 and 60. The number is also the id by which
    // a playback finds its cue.
    show.cues = [30, 60].map((gobo) => testCue(cueValues({ ...light, 1: { gobo } }), { id: `${gobo}` }));
    for (const [index, { id }] of show.cues.entries())
      Object.assign(show.playbacks[index] ?? {}, { assignedType: 'cue', assignedId: id });
  });
  const loop = new OutputLoop(app);
  onTestFinished(() => loop.stop());
  const use = async (look: number) => {
    // Up and down again: the fader ends at 0, but the gobo it brought stays in the lamp.
    for (const level of [100, 0]) {
      movePlaybackFader(app, app.show.getState().show.playbacks[look]?.id ?? '', level);
      await settle();
      app.clock.advance(200);
    }
  };
  const heard = async (press: typeof onGoCueList) => {
    press(app, 'list');
    await settle();
    app.clock.advance(600);
    return saidBy(app);
  };
  const noGobo = (cue: number) => `No gobo in cue ${cue} for 1.Spot 1: the last one stays until you set another`;
  expect(await heard(onGoCueList)).toBe('Cue list Go');
  await use(0);
  expect(await heard(onGoCueList)).toBe(`Cue list Go. ${noGobo(2)}. Its song waits for Play`);
  // Cue 1 has no gobo either, but the 30 in the lamp is the one that was just named.
  expect(await heard(onBackCueList)).toBe('Cue list Back');
  await use(0);
  expect(await heard(onGoCueList)).toBe('Cue list Go. Its song waits for Play');
  // 60 in place of 30 is something else, so the hint returns. Bringing the same 30 once more, as
  // above, did not do that.
  await use(1);
  expect(await heard(onBackCueList)).toBe(`Cue list Back. ${noGobo(1)}`);
  // Taking the gobo out by hand ends the old leftover. The 60 that follows counts as new, though
  // 60 was also the last one named.
  setProgrammerValue(app, '1', 'gobo', 0);
  await settle();
  clearProgrammer(app);
  await use(1);
  expect(await heard(onGoCueList)).toBe(`Cue list Go. ${noGobo(2)}. Its song waits for Play`);
});

it('names a gobo before heads that point elsewhere, and again after a cue has taken it out', async () => {
  const app = createDesk((show) => {
    show.personalities.push(testPersonality('head', 'dimmer gobo:gobo pan:position'));
    for (const fixture of show.fixtures.slice(0, 2)) fixture.personalityId = 'head';
    const light = { 1: { dimmer: 100 }, 2: { dimmer: 100 } };
    // Cue 3 takes the gobo out of lamp 2, and the loop leads back to cue 1 for the second round.
    const steps = [light, light, { ...light, 2: { dimmer: 100, gobo: 0 } }].map((values, index) =>
      step(`${index + 1}`, testCue(cueValues(values), { number: index + 1 }), { trackingMode: 'block' }),
    );
    show.cueLists = [testList('list', steps, { loop: true })];
    // The look leaves a position in lamp 1 and a gobo in lamp 2. The hint has to choose the gobo,
    // although lamp 1 comes first in the patch.
    show.cues = [testCue(cueValues({ 1: { pan: 80 }, 2: { gobo: 60 } }), { id: 'look' })];
    Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue', assignedId: 'look' });
  });
  const loop = new OutputLoop(app);
  onTestFinished(() => loop.stop());
  const look = app.show.getState().show.playbacks[0]?.id ?? '';
  const go = async () => {
    onGoCueList(app, 'list');
    await settle();
    app.clock.advance(600);
    return saidBy(app);
  };
  const flash = async () => {
    for (const level of [100, 0]) {
      setPlaybackFlash(app, look, level, { fadeIn: 0, fadeOut: 0 });
      await settle();
    }
  };
  const noGobo = 'Cue list Go. No gobo in cue 2 for 2.Spot 2: the last one stays until you set another';
  // The second round expects the same sentence: cue 3 has set the gobo to 0 in between, so the
  // flash leaves it there anew.
  for (const _ of [1, 2]) {
    await go();
    await flash();
    expect(await go()).toBe(noGobo);
    await go();
  }
});

it('says after Clear what stays in lit lamps, and how to take it out', async () => {
  const app = createDesk((show) => {
    show.personalities.push(testPersonality('head', 'dimmer gobo:gobo prism:prism pan:position'));
    for (const fixture of show.fixtures.slice(0, 3)) fixture.personalityId = 'head';
    // Lamp 3 is dark. The hand sets it like the others, but the hints count two lamps and not
    // three.
    const values = cueValues({ 1: { dimmer: 100 }, 2: { dimmer: 100 }, 3: { dimmer: 0 } });
    show.cueLists = [testList('list', [step('1', testCue(values))])];
  });
  const loop = new OutputLoop(app);
  onTestFinished(() => loop.stop());
  onGoCueList(app, 'list');
  await settle();
  const clear = async (values: Record<string, number>) => {
    for (const id of ['1', '2', '3'])
      for (const [key, value] of Object.entries(values)) setProgrammerValue(app, id, key, value);
    await settle();
    clearProgrammer(app);
    await settle();
    app.clock.advance(600);
    // Without the usual words of Clear an empty string means that it had nothing to add.
    return saidBy(app).replace('Programmer values and effects cleared', '');
  };
  // A head that points elsewhere after Clear is not worth a hint.
  expect(await clear({ pan: 80 })).toBe('');
  expect(await clear({ gobo: 60, prism: 80 })).toBe(
    '. Gobo and prism stay in 1.Spot 1 and 1 more: Reset in the Attribute Editor takes them out',
  );
  expect(await clear({ gobo: 0, prism: 0 })).toBe('');
  // Lamp 2 gets a prism besides the gobo, so the two lamps no longer have the same left in them.
  // The first is described and the other just counted.
  setProgrammerValue(app, '2', 'prism', 80);
  expect(await clear({ gobo: 60 })).toBe(
    '. Gobo stays in 1.Spot 1, something in 1 other: Reset in the Attribute Editor takes them out',
  );
  expect(await clear({ gobo: 0, prism: 0 })).toBe('');
  // Once the show has a palette that takes gobos out, the hint points to it and no longer to
  // Reset.
  updateShow(app, (show) => void mergeGeneratedPalette(show, { type: 'gobo', name: 'No Gobo', values: {} }), 'Make');
  expect(await clear({ gobo: 60 })).toBe('. Gobo stays in 1.Spot 1 and 1 more: the palette No Gobo takes it out');
});

it.each([
  ['on the screen', true],
  ['of a controller', false],
])('says it once of a look on a fader %s', async (_, isOnScreen) => {
  const app = createDesk((show) => {
    const looks: Record<string, number>[] = [{ dimmer: 100 }, { dimmer: 100, blue: 100 }];
    show.cues = looks.map((look, index) => testCue(cueValues({ 1: look }), { id: `${index}`, number: index + 1 }));
    for (const [index, playback] of show.playbacks.slice(0, 2).entries()) {
      Object.assign(playback, { assignedType: 'cue', assignedId: `${index}`, label: `Cue ${index + 1}` });
    }
    // A list has a cue 1 as well, which is not meant.
    show.cueLists = [testList('list', [step('1', testCue({}, { number: 1 }))])];
  });
  const loop = new OutputLoop(app);
  const [plain = '', blue = ''] = app.show.getState().show.playbacks.map(({ id }) => id);
  const move = async (id: string, level: number) => {
    // Each move starts from an empty status line, so that what it returns was said by this move.
    app.status.say('');
    // A fader on the screen is grabbed and let go around the move, one of a controller just moves.
    // Both have to give the same hints.
    if (isOnScreen) beginFaderDrag(app, id);
    movePlaybackFader(app, id, level);
    await settle();
    if (isOnScreen) endFaderDrag(app, id, level);
    app.clock.advance(200);
    await settle();
    return saidBy(app);
  };
  // Blue is still there, and then it is in the lamp from before.
  expect(await move(blue, 100)).toBe('');
  // The blue look is still up and gives the lamp its colour, so nothing is left over yet.
  expect(await move(plain, 100)).toBe('');
  expect(await move(plain, 0)).toBe('');
  expect(await move(blue, 0)).toBe('');
  // Both looks were down, so the blue is now a leftover. The sentence names the playback, as cue 1
  // alone could also be the one in the list.
  expect(await move(plain, 100)).toBe(
    'No colour in Cue 1 on playback 1 for 1.Spot 1: the last one stays until you set another',
  );
  expect(await move(plain, 0)).toBe('');
  // The same look over the same blue has been reported already.
  expect(await move(plain, 100)).toBe('');
  loop.stop();
});

// In the first case the cue waits for second 2 of its song, so a hint would come too early. In the
// second the cue has red: the hint then speaks of the blue level, not of the colour as a whole.
it.each<[string, Record<string, number>, Partial<CueListStep>, string]>([
  ['nothing of a cue that its song has yet to reach', {}, { timecodeStart: 2, followMode: 'timecode' }, ''],
  [
    'only what is not in a cue that has another colour',
    { red: 100 },
    {},
    '. No blue level in cue 1 for 1.Spot 1: the last one stays until you set another',
  ],
])('says %s when a fader starts its list', async (_, look, fields, said) => {
  const { app, fader } = await deskWithBlueLamp((show) => {
    const steps = [step('1', testCue(cueValues({ 1: { dimmer: 100, ...look } })), fields)];
    show.cueLists = [testList('list', steps, { name: 'Song', mode: 'timecode' })];
    Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue-list', assignedId: 'list', label: 'Song' });
  });
  movePlaybackFader(app, fader, 100);
  await settle();
  app.clock.advance(600);
  expect(saidBy(app)).toBe(`Song started${said}`);
});

it('a look has its colour before the lamps follow a quick hand', async () => {
  const { app, fader } = await deskWithBlueLamp((show) => {
    show.cues = [testCue(cueValues({ 1: { dimmer: 100, red: 100, blue: 0 } }))];
    Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue', assignedId: 'cue' });
  });
  app.status.say('');
  beginFaderDrag(app, fader);
  // Nothing is awaited between grabbing, moving and letting go, so the lamp is still blue in the
  // output. The look brings red 100 and blue 0 itself, and no hint may come of that delay.
  movePlaybackFader(app, fader, 100);
  endFaderDrag(app, fader, 100);
  expect(saidBy(app)).toBe('');
});

/** A hand has made the lamp blue, and has let go. */
async function deskWithBlueLamp(setUp: (show: Show) => void) {
  const app = createDesk((show) => {
    show.personalities.push(testPersonality('par', 'dimmer red blue'));
    Object.assign(show.fixtures[0] ?? {}, { personalityId: 'par' });
    setUp(show);
  });
  const loop = new OutputLoop(app);
  // Registered here, so that the loop also stops when an expectation fails.
  onTestFinished(() => loop.stop());
  setProgrammerValue(app, '1', 'blue', 100);
  // The output has to take up the blue before the hand lets go, or nothing would be left in the
  // lamp.
  await settle();
  app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
  await settle();
  return { app, fader: app.show.getState().show.playbacks[0]?.id ?? '' };
}
