import { describe, expect, it } from 'vitest';
import type { CueList } from '../records/cues';
import type { Show } from '../records/show';
import { bytes, Desk } from '../testing/desk';
import {
  attribute,
  colours,
  cue,
  cueList,
  cueValues,
  dimmer,
  effect,
  fixture,
  fixtureType,
  playback,
  programmer,
  step,
} from '../testing/records';
import { types } from '../testing/rig';

describe('held values', () => {
  it('keeps position where its last source left it, while intensity follows the fader down', () => {
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'spot', 1)],
      cues: [cue(cueValues({ f1: { pan: 20, dimmer: 100 } }))],
      playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue' })],
    });
    expect(desk.after(0).source(1, 1)?.source).toBe('pb');
    expect(desk.after(0).source(1, 2)).toMatchObject({ source: 'Home', valueGenerator: 'Default' });
    desk.fader('pb', 50);
    const falling = desk.after(0.1);
    expect([falling.value('f1', 'pan'), falling.value('f1', 'dimmer')]).toEqual([20, 50]);
    expect(falling.source(1, 1)).toEqual({ fixtureId: 'f1', attribute: 'pan', source: 'LTP hold', value: 20 });
    desk.fader('pb', 0);
    expect(bytes(desk.run(1), 3)).toEqual([51, 128, 0]);
  });

  it.each([
    ['a shutter', { group: 'shutter' as const }],
    ["a maker's shutter", { group: 'beam' as const, gdtf: { attributeName: 'Shutter1' } }],
    ['a command to the lamp', { group: 'control' as const }],
  ])('lets %s go with the light of its look, which would go on all evening', (_, fields) => {
    const shutter = attribute('shutter', fields.group, 2, 30, fields);
    const desk = new Desk({
      personalities: [fixtureType({ id: 'strobe', attributes: [dimmer(1), shutter] })],
      fixtures: [fixture('f1', 'strobe', 1)],
      cues: [cue(cueValues({ f1: { dimmer: 100, shutter: 70 } }))],
      playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue' })],
    });
    const shown = () => desk.after(0.1).value('f1', 'shutter');
    expect(shown()).toBe(70);
    desk.fader('pb', 50);
    expect(shown()).toBe(70);
    desk.fader('pb', 0);
    expect([shown(), shown()]).toEqual([30, 30]);
    desk.programmer = programmer({ f1: { shutter: 80 } });
    expect(shown()).toBe(80);
    desk.programmer = programmer();
    expect(shown()).toBe(30);
  });

  it('keeps a pattern in the light whose file has a group for it that the desk does not know', () => {
    const pattern = attribute('pattern', 'control', 2, 0, { gdtf: { featureGroup: 'Shapers' } });
    const desk = new Desk({
      personalities: [fixtureType({ id: 'pixels', attributes: [dimmer(1), pattern] })],
      fixtures: [fixture('f1', 'pixels', 1)],
    });
    desk.programmer = programmer({ f1: { pattern: 80 } });
    desk.after(0);
    desk.programmer = programmer();
    expect(desk.after(0.1).value('f1', 'pattern')).toBe(80);
  });

  it('passes the fixture options once, however long it is held', () => {
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'spot', 1, { attributeOptions: { pan: { invert: true } } })],
    });
    desk.programmer = programmer({ f1: { pan: 20 } });
    const driven = desk.after(0);
    expect([driven.value('f1', 'pan'), driven.storableValue('f1', 'pan')]).toEqual([80, 20]);
    desk.programmer = programmer();
    desk.run(0.2, (result) => expect(bytes(result, 1)).toEqual([204]));
  });

  it('does not let a movement run away, and is back at its base when it has ended', () => {
    const sweep = effect('pan-sweep', ['f1'], { startedAt: 1000 });
    sweep.parameters.baseValues = {};
    const desk = new Desk({ personalities: types, fixtures: [fixture('f1', 'spot', 1)], effects: [sweep] });
    desk.run(20, (result) => {
      expect(Math.abs((result.value('f1', 'pan') ?? 0) - 50)).toBeLessThan(5.001);
      expect(result.positionBase('f1')).toEqual({ pan: 50, tilt: 50 });
    });
    desk.change({ effects: [] });
    desk.run(0.2, (result) => {
      expect(result.value('f1', 'pan')).toBe(50);
      expect(result.positionBase('f1')?.pan).toBe(50);
    });
  });

  describe('after an effect', () => {
    const wash = fixtureType({
      id: 'wash',
      attributes: [
        dimmer(1),
        attribute('pan', 'position', 2, 50),
        attribute('zoom', 'beam', 3, 50),
        attribute('focus', 'beam', 4, 50),
        ...colours(5, 'red', 'green', 'blue'),
        attribute('gobo', 'gobo', 8),
        attribute('goboRotate', 'gobo', 8, 50),
      ],
    });

    it.each([
      ['pan-sweep', 'pan'],
      ['zoom-pulse', 'zoom'],
      ['focus-pulse', 'focus'],
      ['rainbow-colour-scroll', 'green'],
      ['gobo-rotate', 'gobo'],
    ])('lit lamps stand where they stood before: %s', (definitionId, key) => {
      const made = effect(definitionId, ['f1', 'f2'], { startedAt: 1000 });
      const desk = new Desk({
        personalities: [wash],
        fixtures: [fixture('f1', 'wash', 1), fixture('f2', 'wash', 11)],
        cues: [cue({}, { effects: [made] })],
        playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue', level: 0 })],
      });
      const light = { f1: { dimmer: 100 }, f2: { dimmer: 100 } };
      // The second lamp has never left home.
      desk.programmer = programmer({ ...light, f1: { dimmer: 100, [key]: 30 } });
      desk.run(0.1);
      desk.programmer = programmer(light);
      const before = bytes(desk.run(0.1), 20);
      const turns = [
        () => desk.fader('pb', 100),
        () => desk.fader('pb', 0),
        () => desk.change({ effects: [made] }),
        () => desk.change({ effects: [] }),
      ];
      for (const [place, turn] of turns.entries()) {
        turn();
        const now = bytes(desk.run(0.7), 20);
        if (place % 2 === 0) expect(now).not.toEqual(before);
        else expect(now).toEqual(before);
      }
    });

    it('a head that is not there yet goes on from where it is', () => {
      const sweeps = [effect('pan-sweep', ['f1'], { startedAt: 1000 })];
      const desk = new Desk({ personalities: [wash], fixtures: [fixture('f1', 'wash', 1)] });
      desk.programmer = programmer({ f1: { dimmer: 100 } });
      let last = 50;
      for (const effects of [[], sweeps, [], sweeps, []]) {
        desk.change({ effects });
        desk.run(0.3, (result) => {
          const pan = result.value('f1', 'pan') as number;
          expect(Math.abs(pan - last)).toBeLessThan(1.5);
          last = pan;
        });
      }
    });
  });

  const sweep = (key: string, more = {}) => {
    const made = effect(`${key}-sweep`, ['f1'], { startedAt: 1000, ...more });
    return { ...made, parameters: { ...made.parameters, size: 0.2, speed: 0.25, spread: 0 } };
  };
  const onFader = { playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue', activatedAt: 1_000_000 })] };
  const lower = (desk: Desk, round: number) => desk.fader('pb', 99 - round);

  it.each<[string, Partial<Show>, (desk: Desk, round: number) => void, string, string, number]>([
    [
      'a list goes from one step that moves to the next',
      {
        cueLists: [
          cueList(
            'list',
            ['s0', 's1'].map((id) => step(id, cue({}, { effects: [sweep('pan', { id })], fadeIn: 2 }))),
          ),
        ],
      },
      (desk, round) => desk.goTo('list', round % 2),
      'f1',
      'pan',
      50,
    ],
    [
      'the fader of its cue is lowered',
      { cues: [cue({}, { effects: [sweep('pan')] })], ...onFader },
      lower,
      'f1',
      'pan',
      50,
    ],
    [
      'its cue ends and begins again',
      { cues: [cue({}, { effects: [sweep('pan')] })], ...onFader },
      (desk, round) => desk.fader('pb', (round % 2) * 100),
      'f1',
      'pan',
      50,
    ],
    [
      'the fader of the cue under it is lowered',
      { cues: [cue(cueValues({ f1: { pan: 20 } }))], effects: [sweep('pan')], ...onFader },
      lower,
      'f1',
      'pan',
      20,
    ],
    [
      'it runs on cells over a cue for their whole fixture',
      {
        cues: [cue(cueValues({ f1: { tilt: 80 } }))],
        effects: [sweep('tilt', { distributionScope: 'emitter' })],
        ...onFader,
      },
      lower,
      'f1.c1',
      'tilt',
      80,
    ],
  ])('keeps a movement around its base while %s', (_, fields, disturb, target, key, base) => {
    const desk = new Desk({ personalities: types, fixtures: [fixture('f1', 'batten', 1)], ...fields });
    desk.after(0);
    for (let round = 0; round < 6; round++) {
      disturb(desk, round);
      // The first frame falls on the very moment of the change.
      for (let frame = 0; frame < 33; frame++) {
        const value = desk.after(frame / 330).value(target, key) ?? 0;
        expect(Math.abs(value - base)).toBeLessThan(10.001);
      }
    }
  });

  it('gives way to real sources on a shared channel and on a whole fixture', () => {
    const desk = new Desk({ personalities: types, fixtures: [fixture('f1', 'spot', 1), fixture('f2', 'strip', 11)] });
    desk.programmer = programmer({ f1: { gobo: 100 }, 'f2.c1': { red: 100 } });
    desk.run(0.1);
    desk.programmer = programmer({ f1: { goboRotate: 0 }, f2: { blue: 100, red: 0 } });
    const result = desk.run(0.1);
    expect(result.source(1, 4)?.attribute).toBe('goboRotate');
    expect(bytes(result, 16).slice(10)).toEqual([0, 0, 255, 0, 0, 255]);
    desk.programmer = programmer();
    expect(desk.run(0.1).source(1, 4)).toMatchObject({ attribute: 'goboRotate', source: 'LTP hold', value: 0 });
  });

  it('plays a lowered fader on with all values from the next step, or once it rests', () => {
    const steps = [20, 80, 40].map((pan, place) => step(`s${place}`, cue(cueValues({ f1: { pan, dimmer: 100 } }))));
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'spot', 1)],
      cueLists: [cueList('list', steps)],
      playbacks: [playback('pb', { assignedType: 'cue-list', assignedId: 'list' })],
    });
    desk.goTo('list', 0);
    desk.after(0);
    desk.fader('pb', 80);
    expect(desk.after(0.1).source(1, 1)?.source).toBe('LTP hold');
    desk.goTo('list', 1);
    expect(desk.after(0.1).value('f1', 'pan')).toBe(80);
    desk.fader('pb', 60);
    desk.run(1);
    expect(desk.after(0).source(1, 1)?.source).toBe('pb: Cue');
    desk.goTo('list', 2);
    expect(desk.after(0).value('f1', 'pan')).toBe(40);
  });

  it.each<[string, Partial<CueList>]>([
    ['a list without a fader plays', { active: true, stepStartedAt: 0 }],
    [
      'a released list keeps its look',
      { releaseState: { behaviour: 'preserve', stepIndex: 0, startedAt: 0, duration: 0 } },
    ],
  ])('leaves heads and colours alone when a fader is trimmed while %s beneath', (_, fields) => {
    const look = (pan: number) => cue(cueValues({ f1: { pan, dimmer: 100 } }), { id: `look at ${pan}` });
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'spot', 1)],
      cues: [look(80)],
      cueLists: [cueList('list', [step('s1', look(20))], fields)],
      playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'look at 80', activatedAt: 1 })],
    });
    desk.after(0);
    const pan = (level: number) => {
      desk.fader('pb', level);
      return desk.after(0.1).value('f1', 'pan');
    };
    expect([95, 60, 1, 0].map(pan)).toEqual([80, 80, 80, 20]);
  });

  it('leaves heads and colours alone when one of two raised faders is trimmed', () => {
    const looks = [20, 80].map((pan, place) => cue(cueValues({ f1: { pan, dimmer: 100 } }), { id: `cue${place}` }));
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'spot', 1)],
      cues: looks,
      playbacks: looks.map(({ id }, place) =>
        playback(`pb${place}`, { assignedType: 'cue', assignedId: id, activatedAt: 1 + place }),
      ),
    });
    desk.after(0);
    const pan = (level: number) => {
      desk.fader('pb1', level);
      return desk.after(0.1).value('f1', 'pan');
    };
    expect([95, 60, 1, 0].map(pan)).toEqual([80, 80, 80, 20]);
    desk.fader('pb0', 0);
    expect([100, 90].map(pan)).toEqual([80, 80]);
    desk.fader('pb0', 100);
    expect(pan(90)).toBe(80);
  });
});
