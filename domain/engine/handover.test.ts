import { expect, it } from 'vitest';
import { Desk } from '../testing/desk';
import { cue, cueList, cueValues, effect, fixture, playback, programmer, step } from '../testing/records';
import { types } from '../testing/rig';

it('goes on in the middle of everything after the page has loaded anew', () => {
  const looks: Record<string, number>[] = [{ dimmer: 100, pan: 20 }, { dimmer: 40, pan: 90 }, { dimmer: 80 }];
  const steps = looks.map((look, place) =>
    step(`s${place}`, cue(cueValues({ f1: look }), { fadeIn: 2, fadeOut: 2 }), { mark: true }),
  );
  const handle = playback('handle', { assignedType: 'cue', assignedId: 'handle', level: 0 });
  const desk = new Desk({
    personalities: types,
    fixtures: [fixture('f1', 'spot', 1), fixture('f2', 'spot', 101)],
    cueLists: [cueList('list', steps)],
    cues: [
      cue(cueValues({ f1: { dimmer: 50, pan: 60 } }), {
        id: 'handle',
        fadeIn: 2,
        fadeOut: 3,
        effects: [effect('pan-sweep', ['f1'])],
      }),
    ],
    playbacks: [playback('pb', { assignedType: 'cue-list', assignedId: 'list' }), handle],
  });
  desk.programmer = programmer({ f2: { pan: 10 } });
  desk.after(1);
  // The desk compares each picture with those of an engine that goes on without a break.
  const turns = [
    () => desk.goTo('list', 0),
    () => desk.goTo('list', 1),
    () => {
      desk.change({ playbacks: desk.show.playbacks.with(1, { ...handle, activatedAt: desk.now }) });
      desk.fader('handle', 100);
    },
    () => desk.fader('handle', 0),
    () => desk.goTo('list', 2),
    () => {
      const releaseState = { behaviour: 'timed' as const, stepIndex: 2, startedAt: desk.now, duration: 2 };
      desk.changeCueList('list', { active: false, stepStartedAt: undefined, releaseState });
    },
    () => desk.fader('pb', 50),
    () => desk.goTo('list', 1),
  ];
  desk.programmer = programmer({});
  for (const turn of turns) {
    turn();
    desk.reload();
    desk.after(0);
    desk.run(0.7);
    desk.reload();
    desk.run(0.5);
  }
  expect(desk.run(3).value('f2', 'pan')).toBe(10);
});
