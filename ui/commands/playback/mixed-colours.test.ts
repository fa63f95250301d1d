/*
 * Checks the words in the status line when cue lists, looks or an effect give one lamp different
 * colours at once, and the silence when they don't. Each test builds its desk with start, changes
 * the show to suit, and sends actions through after, which lets the output loop run before the
 * line is read. The line names the other source and a way out: release the list, pull the fader
 * down, or use Replace where that source also lights another lamp.
 */
import { expect, it, onTestFinished } from 'vitest';
import { testPersonality } from '../../../domain/patch/test-records';
import { upsertExecutor } from '../../../domain/playback/executors';
import { cueValues, effect, step, cue as testCue, cueList as testList } from '../../../domain/testing/records';
import { OutputLoop } from '../../app/output/output-loop';
import { editShow, settle } from '../../app/testing';
import { seekCueListTimecode } from '../audio/timeline';
import { clearProgrammer } from '../programmer/clear';
import { recordCueToPlayback } from '../programmer/record/cue';
import { createDesk, saidBy, setProgrammerValue } from '../programmer/test-desk';
import { startWatchers } from '../watchers/watchers';
import { jumpCueList, onBackCueList, onGoCueList, releaseCueList } from './cue-lists';
import { fireExecutor } from './executors';
import { movePlaybackFader } from './faders';
import { holdPlaybackFlash } from './flashes';

const yellow = { red: 100, green: 100, blue: 0 };
const blue = { red: 0, green: 0, blue: 100 };

const mixes = 'Its colour mixes with that of';
const alone = 'on a playback with Replace (LTP) it shows alone';

/** Handle 1 holds the look "Wash". Two cue lists share its lamp: the first one leaves it dark. */
function start() {
  const app = createDesk((show) => {
    const list = (name: string, ...looks: Record<string, number>[]) => {
      const steps = looks.map((look, index) => {
        // Ids count from 0 and numbers from 1: the first cue of Song is Song 0 with number 1. The
        // steps lie 60 apart on the timeline.
        const cue = testCue(cueValues({ 1: look }), { id: `${name} ${index}`, number: index + 1, fadeIn: 3 });
        return step(`${name} ${index}`, cue, { timecodeStart: index * 60 });
      });
      return testList(name, steps, { name });
    };
    show.cueLists = [
      list('Main Cues', { dimmer: 0, ...yellow }, { dimmer: 30, ...yellow }),
      list('Song', { dimmer: 100, ...blue }, { dimmer: 100, ...yellow }, { dimmer: 0, ...blue }),
    ];
    show.cues = [testCue(cueValues({ 1: { dimmer: 100, ...yellow } }), { id: 'wash' })];
    // Lamp 2 gets colours but no dimmer, so a red value alone is enough to light it in a later
    // test.
    show.personalities.push(testPersonality('par', 'red green blue'));
    Object.assign(show.fixtures[1] ?? {}, { personalityId: 'par' });
    Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue', assignedId: 'wash', label: 'Wash' });
  });
  const fader = (index: number) => app.show.getState().show.playbacks[index]?.id ?? '';
  const loop = new OutputLoop(app);
  onTestFinished(() => loop.stop());
  // Gives the output loop 600 ms between press and reading, so that words which follow from the
  // light are in the line too.
  const after = async (press: () => void) => {
    press();
    await settle();
    app.clock.advance(600);
    await settle();
    return saidBy(app);
  };
  return { app, after, fader };
}

it('says which other list or playback adds its colour to that of a cue, also a dark one', async () => {
  const { app, after, fader } = start();
  expect(await after(() => onGoCueList(app, 'Main Cues'))).toBe('Cue list Go');
  expect(await after(() => onGoCueList(app, 'Song'))).toBe(`Cue list Go. ${mixes} Main Cues: release that`);
  // The same colour, and a lamp that stays dark.
  expect(await after(() => onGoCueList(app, 'Song'))).toBe('Cue list Go');
  expect(await after(() => onGoCueList(app, 'Song'))).toBe('Cue list Go');
  expect(await after(() => jumpCueList(app, 'Song', 'Song 0'))).toContain(`${mixes} Main Cues: release that`);
  await after(() => releaseCueList(app, 'Song'));
  const play = () => seekCueListTimecode(app, 'Song', 0, true);
  expect(await after(play)).toBe(`Playing Song. ${mixes} Main Cues: release that`);

  await after(() => releaseCueList(app, 'Song'));
  // The start at 0 now lies before the first cue, and the mix is named all the same.
  editShow(app, ({ cueLists }) => Object.assign(cueLists[1]?.steps[0] ?? {}, { timecodeStart: 5 }));
  expect(await after(play)).toBe(`Playing Song. ${mixes} Main Cues: release that`);
  editShow(app, ({ cueLists }) => Object.assign(cueLists[1]?.steps[0] ?? {}, { timecodeStart: 0 }));

  await after(() => releaseCueList(app, 'Main Cues'));
  // Leaves the old list time to fade out, so that the jump finds no other colour.
  app.clock.advance(5000);
  expect(await after(() => jumpCueList(app, 'Song', 'Song 0'))).toBe('Jumped cue list');
  movePlaybackFader(app, fader(0), 100);
  // Song 1 is yellow like Wash and Song 0 is blue, so it is the step back that makes the colours
  // mix.
  const back = async () => {
    await after(() => jumpCueList(app, 'Song', 'Song 1'));
    return after(() => onBackCueList(app, 'Song'));
  };
  expect(await back()).toBe(`Cue list Back. ${mixes} Wash: pull its fader down`);
  // What lights another lamp is not to be taken away lightly.
  editShow(app, ({ cues }) => Object.assign(cues[0]?.values ?? {}, cueValues({ 2: { red: 50 } })));
  expect(await back()).toBe(`Cue list Back. ${mixes} Wash: ${alone}`);
  // Another fader has nothing to do with it.
  expect(await after(() => movePlaybackFader(app, fader(2), 0))).toContain(mixes);
  // With Wash gone nothing mixes, so the warning gives way.
  expect(await after(() => movePlaybackFader(app, fader(0), 0))).toBe('Ready');
});

it('says so the first time that a cue comes on by itself over another list, and how it shows alone', async () => {
  const { app, after } = start();
  onTestFinished(startWatchers(app));
  editShow(app, ({ cueLists: [main, song] }) => {
    // Another lamp needs this list.
    Object.assign(main?.steps[0]?.cue.values ?? {}, cueValues({ 2: { dimmer: 50 } }));
    // The first cue is yellow like Main Cues and the second blue, so nothing is said on Go and the
    // mix begins when the list follows on by itself.
    Object.assign(song?.steps[0]?.cue ?? {}, { values: cueValues({ 1: { dimmer: 100, ...yellow } }) });
    Object.assign(song?.steps[1]?.cue ?? {}, { values: cueValues({ 1: { dimmer: 100, ...blue } }) });
    for (const each of song?.steps ?? []) Object.assign(each, { followMode: 'auto-follow', followTime: 1 });
    Object.assign(song ?? {}, { loop: true });
  });
  // Ten rounds of 600 ms pass without a press. The list loops, so the same mix can come round
  // again, but the second run must stay quiet.
  const playOn = async () => {
    for (let cue = 0; cue < 10; cue++) await after(() => {});
    return saidBy(app);
  };
  await after(() => onGoCueList(app, 'Main Cues'));
  expect(await after(() => onGoCueList(app, 'Song'))).toBe('Cue list Go');
  expect(await playOn()).toBe(`The colour of Song mixes with that of Main Cues: ${alone}`);
  app.status.say('Ready');
  expect(await playOn()).toBe('Ready');
});

it('says so too when a fader or a flash brings up a list or a look', async () => {
  const { app, after, fader } = start();
  editShow(app, ({ playbacks }) => {
    Object.assign(playbacks[1] ?? {}, { assignedType: 'cue-list', assignedId: 'Song', level: 0 });
  });
  await after(() => onGoCueList(app, 'Main Cues'));
  const move = (index: number, level: number) => after(() => movePlaybackFader(app, fader(index), level));
  expect(await move(1, 80)).toBe(`Song started. ${mixes} Main Cues: release that`);
  await after(() => releaseCueList(app, 'Song'));

  // At 0% the list adds no light, so the line tells of the fader and not of a mix.
  expect(await after(() => onGoCueList(app, 'Song'))).toBe('Cue list Go. Playback 2 is at 0%');
  expect(await after(() => holdPlaybackFlash(app, fader(1), 100))).toBe(`Song is up. ${mixes} Main Cues: release that`);
  holdPlaybackFlash(app, fader(1), 0);
  await after(() => releaseCueList(app, 'Song'));

  app.status.say('');
  // Wash and Main Cues are both yellow here, so nothing is said until Wash turns blue below.
  expect(await move(0, 80)).toBe('');
  await move(0, 0);
  editShow(app, ({ cues }) => Object.assign(cues[0]?.values ?? {}, cueValues({ 1: { dimmer: 100, ...blue } })));
  const words = 'The colour of Wash mixes with that of Main Cues: release that';
  // Unlike a cue that follows by itself, a fader that is raised again gets the same words again,
  // and Ready once it is down.
  for (const _ of [1, 2]) {
    expect(await move(0, 80)).toBe(words);
    expect(await move(0, 0)).toBe('Ready');
  }
  editShow(app, (show) => upsertExecutor(show, 1, { playbackId: fader(0), action: 'toggle' }));
  expect(await after(() => fireExecutor(app, 1))).toBe(`Cue is up. ${words}`);
});

// With filters, all three at 0 leave the light white; the other row sets red in two cells of one
// bar. The last column names what the rainbow runs on.
it.each([
  ['filters', { 1: { dimmer: 100, cyan: 0, magenta: 0, yellow: 0 } }, ['1']],
  ['cells', { 'bar.a': { dimmer: 100, red: 100 }, 'bar.b': { dimmer: 100, red: 100 } }, ['bar.a', 'bar.b']],
])('says of a rainbow, when it is recorded and when it comes up, that white hides it: %s', async (_, white, lamps) => {
  const { app, after, fader } = start();
  editShow(app, (show) => {
    show.personalities.push(testPersonality('profile', 'dimmer cyan magenta yellow'));
    Object.assign(show.fixtures[0] ?? {}, { personalityId: 'profile' });
    Object.assign(show.cueLists[0]?.steps[0]?.cue ?? {}, { values: cueValues(white) });
    show.effects = [effect('rainbow-colour-scroll', lamps)];
  });
  await after(() => onGoCueList(app, 'Main Cues'));
  for (const id of lamps) setProgrammerValue(app, id, 'dimmer', 100);
  expect(await after(() => recordCueToPlayback(app, fader(1)))).toContain(
    `${mixes} other cues; Replace (LTP) and Fade To Fader show it alone`,
  );
  // Empties the programmer, so that what comes up next is the recorded cue and not the values it
  // was made from.
  clearProgrammer(app);
  expect(await after(() => movePlaybackFader(app, fader(1), 100))).toMatch(
    /^The colour of .+ mixes with that of Main Cues: release that$/,
  );
});

it('names the list whose colour is seen most, and none that gives nothing', async () => {
  const { app, after, fader } = start();
  editShow(app, ({ cueLists, playbacks }) => {
    const list = (name: string, look: Record<string, number>) =>
      testList(name, [step(name, testCue(cueValues({ 1: { dimmer: 100, ...look } }), { id: name }))], { name });
    cueLists.push(list('Opener', yellow), list('Trace', { ...blue, red: 10 }), list('Ballad', { ...blue, red: 60 }));
    ['Opener', 'Trace', 'Ballad', 'Song'].forEach((assignedId, index) => {
      // The playbacks at index 1 to 4 get these lists in order, so Song sits at index 4 with the
      // label Fader 3.
      const handle = { assignedType: 'cue-list', assignedId, label: `Fader ${index}`, level: 0 };
      Object.assign(playbacks[index + 1] ?? {}, handle);
    });
  });
  const move = (index: number, level: number) => after(() => movePlaybackFader(app, fader(index), level));
  for (const index of [1, 2, 3]) await move(index, 100);
  await move(1, 0);
  // Opener is at 0 and gives nothing. Of the two that are left, Ballad adds red 60 to the blue of
  // Song and Trace red 10, so Ballad is named.
  expect(await move(4, 100)).toBe(`Fader 3 started. ${mixes} Ballad: release that`);

  // What replaces all colours hides those below it.
  await after(() => releaseCueList(app, 'Song'));
  editShow(app, ({ playbacks }) => Object.assign(playbacks[2] ?? {}, { colourMode: 'replace' }));
  await move(2, 0);
  // Raising the fader after a release starts Trace anew, later than Ballad, so with Replace it
  // hides Ballad and is the one that is named, although its red is the weaker.
  await after(() => releaseCueList(app, 'Trace'));
  await move(2, 100);
  expect(await move(4, 100)).toBe(`Fader 3 started. ${mixes} Trace: release that`);
});
