/*
 * Raises a look over a cue list, moves the list on, and checks what the status says about
 * attributes that the look has lost. Each test builds its desk with start, which hands back
 * helpers that press, wait and read the status. An output loop runs beside them, because the
 * commands judge by what the lamps show. The order matters: a look has to be raised after the list
 * has played, or it has nothing on top to lose.
 */
import { expect, it, onTestFinished } from 'vitest';
import type { ColourMode } from '../../../domain/records/cues';
import type { Playback } from '../../../domain/records/playback';
import { cueValues, step, cue as testCue, cueList as testList } from '../../../domain/testing/records';
import { OutputLoop } from '../../app/output/output-loop';
import { settle } from '../../app/testing';
import { createDesk, saidBy } from '../programmer/test-desk';
import { jumpCueList, onGoCueList } from './cue-lists';
import { movePlaybackFader } from './faders';

const white = { red: 100, green: 100, blue: 100 };
const red = { dimmer: 80, red: 100, green: 0, blue: 0 };

/** A list on handle 1 lights lamps 1 and 3, not 2; its second cue only dims lamp 3. Handle 2 holds a look for lamps 1 and 2. */
function start(listMode: ColourMode, look: Record<string, number>, fields: Partial<Playback> = {}) {
  const app = createDesk((show) => {
    const first = { dimmer: 100, ...white, pan: 50 };
    // Holds no dimmer, so whether a lamp is lit still tracks from the first cue: lamp 1 is on,
    // lamp 2 is at 0.
    const last = { ...white, pan: 20 };
    const cues = [
      cueValues({ 1: first, 2: { ...first, dimmer: 0 }, 3: first }),
      cueValues({ 3: { dimmer: 50 } }),
      cueValues({ 1: last, 2: last }),
    ];
    const steps = cues.map((values, index) =>
      step(`${index + 1}`, testCue(values, { id: `${index + 1}`, number: index + 1, fadeIn: 5 })),
    );
    show.cueLists = [testList('list', steps, { name: 'Main' })];
    show.cues = [testCue(cueValues({ 1: look, 2: look }), { id: 'look' })];
    const [main, busked] = show.playbacks;
    const held = { assignedType: 'cue-list', assignedId: 'list', colourMode: listMode, level: 100 } as const;
    Object.assign(main ?? {}, held);
    Object.assign(busked ?? {}, { assignedType: 'cue', assignedId: 'look', label: 'Busked', ...fields });
  });
  const loop = new OutputLoop(app);
  onTestFinished(() => loop.stop());
  const after = async (press: () => void) => {
    press();
    await settle();
    // Gives the output time to follow the press before the status is read and the next press
    // comes.
    app.clock.advance(600);
    await settle();
    return saidBy(app);
  };
  const raise = async () => {
    const id = app.show.getState().show.playbacks[1]?.id ?? '';
    // Goes down to 0 first, since only a look raised from there comes out on top of the list
    // again.
    await after(() => movePlaybackFader(app, id, 0));
    await after(() => movePlaybackFader(app, id, 100));
  };
  const jump = (stepId: string) => after(() => jumpCueList(app, 'list', stepId));
  return { app, after, raise, jump };
}

/**
 * A red look brings its own dimmer of 80 and so lights lamps 1 and 2. A look with only a pan does
 * not, and lamp 2 is dark in the list, so that case counts one lamp.
 */
const lost = (what: string, lamps = '2 lamps') =>
  `. Busked lost its ${what} on ${lamps}: raise it from 0 again. A higher priority keeps it`;

it.each<[string, ColourMode, Record<string, number>, Partial<Playback>, string]>([
  ['the colour of a look', 'replace', red, { colourMode: 'replace' }, lost('colour')],
  ['a colour that the list mixes with', 'add', red, { colourMode: 'replace' }, lost('colour')],
  ['a position, of a lit lamp', 'add', { pan: 80 }, {}, lost('position', '1 lamp')],
  ['both', 'replace', { ...red, pan: 80 }, { colourMode: 'replace' }, lost('look')],
  ['nothing of one that stays on top', 'replace', red, { colourMode: 'replace', priority: 'high' }, ''],
  ['nothing of one that looks the same', 'replace', white, { colourMode: 'replace' }, ''],
])('says that a GO has covered %s where its cue sets none', async (_, listMode, look, fields, said) => {
  const { app, after, raise } = start(listMode, look, fields);
  await after(() => onGoCueList(app, 'list'));
  // Lets the 5 s fade of the first cue end before the look goes over it.
  app.clock.advance(5000);
  await raise();
  // The second cue sets lamp 3 alone. What it covers on lamps 1 and 2 is tracked from the first
  // cue.
  expect(await after(() => onGoCueList(app, 'list'))).toBe(`Cue list Go${said}`);
});

it('says so each time, but not of what the cue sets itself, or where the look is covered already', async () => {
  const { raise, jump } = start('replace', red, { colourMode: 'replace' });
  await jump('1');
  await raise();
  // The third cue sets colour and pan of both lamps itself, so covering the look is what was asked
  // for.
  expect(await jump('3')).toBe('Jumped cue list');
  await raise();
  expect(await jump('2')).toBe(`Jumped cue list${lost('colour')}`);
  // The look was not raised in between, so it is no longer on top and has nothing more to lose.
  expect(await jump('2')).toBe('Jumped cue list');
  await raise();
  expect(await jump('2')).toBe(`Jumped cue list${lost('colour')}`);
});
