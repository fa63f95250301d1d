import { expect, it } from 'vitest';
import { testPersonality } from '../../../domain/patch/test-records';
import { cueValues, step, cue as testCue, cueList as testList } from '../../../domain/testing/records';
import { OutputLoop } from '../../app/output/output-loop';
import { settle } from '../../app/testing';
import { createDesk, saidBy, setProgrammerValue } from '../programmer/test-desk';
import { jumpCueList, onBackCueList, onGoCueList } from './cue-lists';
import { beginFaderDrag, endFaderDrag, movePlaybackFader } from './faders';

it('says what stays in a lamp from a later cue or from the hand, after GO, Back and a jump', async () => {
  const looks: Record<string, number>[] = [{ blue: 100 }, { blue: 100, gobo: 60 }, { blue: 100, gobo: 0 }, {}];
  const app = createDesk((show) => {
    const steps = looks.map((look, index) => {
      const values = cueValues({ 1: { dimmer: 100, ...look }, 2: { dimmer: 100, blue: 100, gobo: 0 } });
      return step(`${index + 1}`, testCue(values, { number: index + 1 }), { trackingMode: 'block' });
    });
    show.cueLists = [testList('list', steps)];
    show.personalities.push(testPersonality('wheel', 'dimmer blue gobo:gobo pan:position'));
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
  const noGobo = 'No gobo in cue 1 for 1.Spot 1: the last one stays';
  expect(await after(() => onBackCueList(app, 'list'))).toBe(`Cue list Back. ${noGobo}`);
  expect(await jump('2')).toBe('Jumped cue list');
  expect(await jump('1')).toBe(`Jumped cue list. ${noGobo}`);
  expect(await jump('3')).toBe('Jumped cue list');
  expect(await jump('1')).toBe('Jumped cue list');
  setProgrammerValue(app, '1', 'gobo', 60);
  setProgrammerValue(app, '1', 'pan', 30);
  await settle();
  app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
  await settle();
  expect(await jump('4')).toBe(
    'Jumped cue list. No colour, gobo or position in cue 4 for 1.Spot 1: the last ones stay',
  );
  expect(await jump('3')).toBe('Jumped cue list. No position in cue 3 for 1.Spot 1: the last one stays');
  loop.stop();
});

it.each([
  ['on the screen', true],
  ['of a controller', false],
])('says it once of a look on a fader %s', async (_, isOnScreen) => {
  const app = createDesk((show) => {
    const looks: Record<string, number>[] = [{ dimmer: 100 }, { dimmer: 100, blue: 100 }];
    show.cues = looks.map((look, index) => testCue(cueValues({ 1: look }), { id: `${index}`, number: index + 1 }));
    for (const [index, playback] of show.playbacks.slice(0, 2).entries()) {
      Object.assign(playback, { assignedType: 'cue', assignedId: `${index}` });
    }
  });
  const loop = new OutputLoop(app);
  const [plain = '', blue = ''] = app.show.getState().show.playbacks.map(({ id }) => id);
  const move = async (id: string, level: number) => {
    app.status.say('');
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
  expect(await move(plain, 100)).toBe('');
  expect(await move(plain, 0)).toBe('');
  expect(await move(blue, 0)).toBe('');
  expect(await move(plain, 100)).toBe('No colour in cue 1 for 1.Spot 1: the last one stays');
  expect(await move(plain, 0)).toBe('');
  expect(await move(plain, 100)).toBe('');
  loop.stop();
});
