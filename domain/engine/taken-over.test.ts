/*
 * Checks who keeps lamp f1 when a cue list goes to another step after another playback has taken
 * the lamp over. A case builds its desk afresh, makes its presses in order and lets the desk run
 * 1.5 seconds after each, so the one-second fades of the songs are over before the next press. The
 * pictures of a run are boiled down to names of looks, and only those from the last press are
 * compared; the earlier presses just set up who holds the lamp.
 */
import { expect, it } from 'vitest';
import type { Playback } from '../records/playback';
import { Desk } from '../testing/desk';
import { cue, cueList, cueValues, fixture, playback, step } from '../testing/records';
import { types } from '../testing/rig';

type Look = Record<string, number>;

const looks = {
  opener: { dimmer: 100, red: 100, green: 0, blue: 0, pan: 10 },
  rock: { dimmer: 100, red: 0, green: 0, blue: 100, pan: 90 },
  busked: { dimmer: 100, red: 0, green: 100, blue: 0, pan: 40 },
};

/** Two songs and a look on lamp f1. Their handles replace colours. */
function songs(): Desk {
  // `other` sets lamp f2 alone, so at a step with it the values for f1 track on from an earlier
  // step. `off` and `on` set the dimmer of f1 but no colour.
  const [off, on, other] = [{ f1: { dimmer: 0 } }, { f1: { dimmer: 100 } }, { f2: { dimmer: 50 } }];
  const song = (id: string, ...cues: Record<string, Look>[]) => {
    const steps = cues.map((values, at) => step(`${id}${at}`, cue(cueValues(values), { fadeIn: 1, fadeOut: 1 })));
    return cueList(id, steps);
  };
  const replaces = { colourMode: 'replace', assignedType: 'cue-list' } as const;
  return new Desk({
    personalities: types,
    fixtures: ['f1', 'f2'].map((id, at) => fixture(id, 'rgb-spot', 1 + 10 * at)),
    cues: [cue(cueValues({ f1: looks.busked }), { id: 'busked' })],
    cueLists: [
      song('opener', { f1: looks.opener }, other, other, { f1: looks.opener }, off, other),
      song('rock', { f1: looks.rock }, other, off, on),
    ],
    playbacks: [
      playback('opener', { ...replaces, assignedId: 'opener' }),
      playback('rock', { ...replaces, assignedId: 'rock' }),
      playback('busked', { ...replaces, assignedType: 'cue', assignedId: 'busked', level: 0 }),
    ],
  });
}

/**
 * Gives back a function so that `desk.now` is read when the press comes, not when the table of
 * cases is built.
 */
const release =
  (id: string, behaviour: 'timed' | 'preserve' = 'timed') =>
  (desk: Desk) => {
    const releaseState = { behaviour, stepIndex: 0, startedAt: desk.now, duration: 1 };
    desk.changeCueList(id, { active: false, currentStepIndex: 0, stepStartedAt: undefined, releaseState });
  };

const fader = (id: string, level: number) => (desk: Desk) => {
  const change = (each: Playback) => (each.id === id ? { ...each, activatedAt: desk.now } : each);
  // Raising counts as a new activation, stamped before the level changes; a fader drawn to 0 keeps
  // its earlier `activatedAt`.
  if (level > 0) desk.change({ playbacks: desk.show.playbacks.map(change) });
  desk.fader(id, level);
};

const prefer = (id: string) => (desk: Desk) => {
  const change = (each: Playback) => (each.id === id ? { ...each, priority: 'high' as const } : each);
  desk.change({ playbacks: desk.show.playbacks.map(change) });
};

/** Whose look lamp f1 shows, from picture to picture. On its way from one to another it is nobody's. */
function seen(desk: Desk): string[] {
  const shown = new Set<string>();
  desk.run(1.5, (result) => {
    // Red, green and pan are enough to tell the three looks apart. The dimmer is left out, so a
    // dark lamp can still count as showing a look.
    const isShown = (look: Look) => ['red', 'green', 'pan'].every((key) => result.value('f1', key) === look[key]);
    shown.add(Object.entries(looks).find(([, look]) => isShown(look))?.[0] ?? '');
  });
  return [...shown];
}

const record = (id: string, index: number) => (desk: Desk) => {
  const steps = desk.show.cueLists.find((each) => each.id === id)?.steps.slice() ?? [];
  // The step keeps its id, such as `opener1`, so the list still has the step it stands on, only
  // with other content.
  steps[index] = step(`${id}${index}`, cue(cueValues({ f1: looks.opener })));
  desk.changeCueList(id, { steps });
};

const shows = (look: keyof typeof looks) => [look];
/**
 * The empty name comes first: the lamp must have left the earlier look by the first picture
 * already.
 */
const turnsTo = (look: keyof typeof looks) => ['', look];

// A Back from `opener 2` to `opener 1` leaves f1 with the values of step 0 in both, so rock keeps
// it. From `opener 3` to `opener 2` their origin changes from step 3 to step 0: the numbers are
// equal, yet opener takes the lamp.
it.each<[string, (string | ((desk: Desk) => void))[], string[]]>([
  ['that its cue does not set', ['opener 0', 'rock 0', 'opener 1'], shows('rock')],
  ['however often it comes', ['opener 0', 'rock 0', 'opener 1', 'rock 1', 'opener 2'], shows('rock')],
  ['after a reload', ['opener 0', 'rock 0', 'opener 1', (desk) => desk.reload(), 'opener 2'], shows('rock')],
  ['on which a look was raised', ['opener 0', fader('busked', 100), 'opener 1'], shows('busked')],
  ['that a Back does not change', ['opener 0', 'opener 2', 'rock 0', 'opener 1'], shows('rock')],
  ['but not where a Back brings another cue', ['opener 0', 'opener 3', 'rock 0', 'opener 2'], turnsTo('opener')],
  ['but not in the cue that sets it', ['opener 0', 'opener 1', 'rock 0', 'opener 0'], turnsTo('opener')],
  ['but not where a cue sets the same', ['opener 0', 'rock 0', 'opener 1', 'opener 3'], turnsTo('opener')],
  ['but not where its cue is given it', ['opener 0', 'rock 0', 'opener 1', record('opener', 1)], shows('opener')],
  ['but not when its list begins anew', ['opener 0', release('opener'), 'rock 0', 'opener 1'], turnsTo('opener')],
  ['that a priority holds', [prefer('opener'), 'opener 0', 'rock 0', 'opener 1', 'rock 1'], shows('opener')],
  ['when its list is released', ['opener 0', 'rock 0', 'opener 1', release('opener', 'preserve')], shows('rock')],
  ['but not where it lights it', ['rock 0', 'rock 2', 'opener 0', 'opener 4', 'rock 3'], shows('rock')],
  [
    'that it finds dark',
    ['opener 0', 'opener 4', 'rock 0', fader('rock', 0), 'opener 5', fader('rock', 100)],
    shows('rock'),
  ],
])('a GO leaves a lamp to those who have taken it over, %s', (_, presses, expected) => {
  const desk = songs();
  let last: string[] = [];
  for (const press of presses) {
    if (typeof press === 'string') desk.goTo(press.split(' ')[0] as string, Number(press.split(' ')[1]));
    else press(desk);
    last = seen(desk);
  }
  expect(last).toEqual(expected);
});
