import { describe, expect, it } from 'vitest';
import { advanceCueList, goCueList, jumpToCueListStep, releaseCueListRuntime } from '../cues/transport';
import { upsertExecutor } from '../playback/executors';
import type { ColourMode, Cue, CueList } from '../records/cues';
import type { EffectInstance } from '../records/effects';
import type { Personality } from '../records/fixture-types';
import type { EngineResult } from '../records/light';
import type { Playback } from '../records/playback';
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
  master,
  playback,
  programmer,
  step,
} from '../testing/records';
import { types } from '../testing/rig';
import { slimPersonalityForEngine } from './engine-show';

const spots = { personalities: types, fixtures: [fixture('f1', 'spot', 1), fixture('f2', 'spot', 11)] };

/** A fan of two heads: one stands a tenth of the way to one side, the other to the other. */
const fan = (more: Partial<EffectInstance> = {}) => effect('fan', ['f1', 'f2'], { startedAt: 0, ...more });

describe('effects in the output', () => {
  it('go around the look under them', () => {
    const desk = new Desk({ ...spots, effects: [fan()] });
    desk.programmer = programmer({ f1: { pan: 20 } });
    const result = desk.after(0);
    expect(result.value('f1', 'pan')).toBeCloseTo(15);
    expect(result.value('f2', 'pan')).toBeCloseTo(55);
    expect(result.positionBase('f1')?.pan).toBe(20);
    expect(result.source(1, 1)).toMatchObject({
      source: 'Programmer effect: Fan',
      valueSource: 'Programmer',
      valueGenerator: 'Effect',
    });
  });

  it.each<[string, 'normal' | 'fade-to-fader', number]>([
    ['at full size on a normal fader', 'normal', 45],
    ['halfway on a fade-to-fader one', 'fade-to-fader', 47.5],
  ])('move %s', (_, faderMode, pan) => {
    const desk = new Desk({
      ...spots,
      cues: [cue({}, { effects: [fan()] })],
      playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue', level: 50, faderMode })],
    });
    expect(desk.after(0).value('f1', 'pan')).toBeCloseTo(pan);
  });

  it('go around what the palette of their cue holds now, also on a cell', () => {
    const palettes = [{ id: 'aim', type: 'position', values: cueValues({ f1: { pan: 80 } }) }] as never;
    const still = effect('pan-sweep', ['f1.c1']);
    const effects = [{ ...still, parameters: { ...still.parameters, size: 0 } }];
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'batten', 1)],
      palettes,
      cues: [cue({ f1: { pan: { value: 20, paletteId: 'aim' } } }, { effects })],
      playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue', faderMode: 'fade-to-fader' })],
    });
    expect(desk.after(0).value('f1', 'pan')).toBe(80);
  });

  it('join the merge of intensities at the level of their fader', () => {
    const pulse = effect('strobe', ['f1'], { parameters: { ...effect('strobe', []).parameters, dutyCycle: 0.99 } });
    const desk = new Desk({
      ...spots,
      cues: [cue(cueValues({ f1: { dimmer: 40 } }), { effects: [pulse] })],
      playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue', level: 50 })],
    });
    expect(desk.after(0).value('f1', 'dimmer')).toBe(50);
  });

  it('replace the look below them only as far as their fader is up', () => {
    const looks = [cue(cueValues({ f1: { dimmer: 80 } }), { id: 'look' }), cue({}, { id: 'chase' })];
    const desk = new Desk({
      ...spots,
      cues: [looks[0] as never, { ...looks[1], effects: [effect('dimmer-chase', ['f2', 'f1'])] } as never],
      playbacks: [
        playback('pb0', { assignedType: 'cue', assignedId: 'look' }),
        playback('pb1', { assignedType: 'cue', assignedId: 'chase', colourMode: 'replace' }),
      ],
    });
    const dimmerAt = (level: number) => {
      desk.fader('pb1', level);
      return desk.after(0).value('f1', 'dimmer');
    };
    expect([10, 50, 100].map(dimmerAt)).toEqual([82, 90, 100]);
  });

  it.each([
    ['a chase runs that dimmer, lamp by lamp', 'dimmer-chase', undefined, ['ff ffffff ffffff', '00 ffffff ffffff']],
    ['also at 0', 'dimmer-chase', 0, ['ff ffffff ffffff', '00 ffffff ffffff']],
    ['or above what is recorded', 'dimmer-chase', 80, ['ff ffffff ffffff', 'cc ffffff ffffff']],
    ['pixels run cell by cell below it', 'pixel-chase', 80, ['ff ffffff 000000', 'ff 000000 000000']],
  ])('where cells have only colours behind a dimmer, %s', (_, id, level, expected) => {
    const wash = fixtureType({
      id: 'wash',
      attributes: [dimmer(1)],
      segments: [2, 5].map((channel) => ({
        id: `c${channel}`,
        name: `Cell ${channel}`,
        masterDimmerChannel: 1,
        attributes: colours(channel, 'red', 'green', 'blue'),
      })),
    });
    const effects = [effect(id, ['f1.c2', 'f1.c5', 'f2.c2', 'f2.c5'])];
    const desk = new Desk({
      personalities: [wash],
      fixtures: [fixture('f1', 'wash', 1), fixture('f2', 'wash', 8)],
      cues: [cue(level === undefined ? {} : cueValues({ f1: { dimmer: level }, f2: { dimmer: level } }), { effects })],
      playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue' })],
    });
    const shown = bytes(desk.after(0), 14).map((byte) => byte.toString(16).padStart(2, '0'));
    expect(shown.join('')).toBe(expected.join('').replaceAll(' ', ''));
  });

  it.each([
    ['with a gobo in the beam, at the speed of the effect', 20, 155],
    ['that shakes already', 130, 155],
    ['while it is open', 0, 0],
  ])('shake a wheel that can do so by itself, %s', (_, chosen, expected) => {
    const place = (imageFileName: string, dmxFrom: number, dmxTo: number) => ({
      ...{ label: imageFileName, imageFileName, dmxFrom, dmxTo, value: dmxFrom / 2.55 },
      ...(dmxFrom >= 100 && { physicalFrom: 1, physicalTo: 11 }),
    });
    const channelFunctions = [
      { label: 'Gobo', dmxFrom: 0, dmxTo: 99, channelSets: [place('', 0, 9), place('dots', 10, 99)] },
      { label: 'Gobo Shake', dmxFrom: 100, dmxTo: 255, channelSets: [place('dots', 130, 180)] },
    ];
    const gobo = attribute('gobo', 'gobo', 1, 0, { gdtf: { channelFunctions } });
    const wheel = fixtureType({ id: 'wheel', attributes: [gobo] });
    const desk = new Desk({
      personalities: [slimPersonalityForEngine(wheel)],
      fixtures: [fixture('f1', 'wheel', 1)],
      effects: [effect('gobo-shake', ['f1'])],
    });
    desk.programmer = programmer({ f1: { gobo: chosen / 2.55 } });
    expect(bytes(desk.after(0.03), 1)).toEqual([expected]);
  });

  it.each([
    ['dark', 0, [0, 0, 0]],
    ['lit', 80, [20, 40, 60]],
  ])('keep their dark lamps dark over %s ones while their look is pulled down', (_, dimmer, expected) => {
    const chase = cue(cueValues({ f1: { dimmer: 100 }, f2: { dimmer: 100 } }), {
      id: 'chase',
      effects: [effect('dimmer-chase', ['f1', 'f2'])],
    });
    const replacing = { colourMode: 'replace', faderMode: 'fade-to-fader' } as const;
    const desk = new Desk({
      ...spots,
      cues: [cue(cueValues({ f2: { dimmer } }), { id: 'look' }), chase],
      playbacks: [
        playback('look', { assignedType: 'cue', assignedId: 'look' }),
        playback('pb', { assignedType: 'cue', assignedId: 'chase', ...replacing }),
      ],
    });
    const darkAt = (level: number) => {
      desk.fader('pb', level);
      const result = desk.after(0);
      expect(result.value('f1', 'dimmer')).toBeCloseTo(level);
      return result.value('f2', 'dimmer');
    };
    expect([75, 50, 25].map(darkAt)).toEqual(expected);
  });

  it.each<[string, Partial<Playback>[]]>([
    ['on a fader', [{ assignedType: 'cue-list', assignedId: 'list' }]],
    ['without one', []],
  ])('that replace the light of a cue list %s stay as they are when that plays on or goes', (_, handles) => {
    const chase = [effect('dimmer-chase', ['f2', 'f1'])];
    const look = cue(cueValues({ f1: { dimmer: 80 }, f2: { dimmer: 80 } }), { fadeIn: 1, fadeOut: 1 });
    const handle = { assignedType: 'cue', assignedId: 'chase', colourMode: 'replace', activatedAt: 500_000 } as const;
    const desk = new Desk({
      ...spots,
      cues: [cue({}, { id: 'chase', effects: chase })],
      cueLists: [
        cueList(
          'list',
          [1, 2].map((id) => step(`s${id}`, look)),
        ),
      ],
      playbacks: [playback('pb', handle), ...handles.map((each) => playback('held', each))],
    });
    desk.goTo('list', 0);
    const light = () => {
      const seen: number[] = [];
      desk.run(2, ({ frames }) => seen.push(frames[0]?.channels[2] as number));
      return [...new Set(seen)].toSorted((a, b) => a - b);
    };
    desk.run(2);
    expect(light()).toEqual([0, 255]);
    desk.goTo('list', 1);
    expect(light()).toEqual([0, 255]);
    const releaseState = { behaviour: 'timed' as const, stepIndex: 1, startedAt: desk.now, duration: 1 };
    desk.changeCueList('list', { active: false, releaseState });
    expect(light()).toEqual([0, 255]);
    // What is pushed up later lies above.
    const above = playback('look', { assignedType: 'cue', assignedId: 'look', activatedAt: desk.now });
    desk.change({ cues: [...desk.show.cues, { ...look, id: 'look' }], playbacks: [...desk.show.playbacks, above] });
    desk.run(2);
    expect(light()).toEqual([204, 255]);
  });

  it.each([
    ['keep their colours under a GO when they replace light', [effect('dimmer-chase', ['f1'])], [100, 0, 0]],
    ['leave the colours of a look without them to the mix', [], [100, 0, 100]],
  ])('%s', (_, effects, expected) => {
    const coloured = (red: number, blue: number) => cueValues({ f1: { dimmer: 80, red, green: 0, blue } });
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'rgb-spot', 1)],
      cues: [cue(coloured(100, 0), { id: 'chase', effects })],
      cueLists: [cueList('list', [step('s1', cue(coloured(0, 100)))])],
      playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'chase', colourMode: 'replace', activatedAt: 1 })],
    });
    desk.goTo('list', 0);
    const result = desk.run(1);
    expect(['red', 'green', 'blue'].map((key) => result.value('f1', key))).toEqual(expected);
  });

  it('let no GO into a rainbow that replaces colours and fades to its fader', () => {
    const handle = { assignedType: 'cue', colourMode: 'replace', faderMode: 'fade-to-fader', activatedAt: 1 } as const;
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'rgb-spot', 1)],
      cues: [cue({}, { id: 'rainbow', effects: [effect('rainbow-colour-scroll', ['f1'])] })],
      cueLists: [
        cueList('list', [step('s1', cue(cueValues({ f1: { dimmer: 80, red: 100, green: 100, blue: 100 } })))]),
      ],
      playbacks: [playback('pb', { ...handle, assignedId: 'rainbow' })],
    });
    desk.goTo('list', 0);
    expect(desk.run(1).source(1, 2)?.source).toBe('pb: Rainbow Colour Scroll');
  });

  it.each<[string, Partial<Cue>]>([
    ['executor', {}],
    ['cue', { fadeIn: 2, fadeOut: 2 }],
  ])('bring their colours to lit lamps in the time of their %s, and take them', (_, timing) => {
    const { parameters } = effect('two-colour-chase', []);
    // They stand in blue.
    const effects = ['f1', 'f2', 'f3'].map((id) =>
      effect('two-colour-chase', [id], { id, parameters: { ...parameters, speed: 0 } }),
    );
    const chase = { assignedType: 'cue', assignedId: 'chase', colourMode: 'replace' } as const;
    const desk = new Desk({
      personalities: types,
      fixtures: [1, 2, 3].map((id) => fixture(`f${id}`, 'rgb-spot', 10 * id)),
      executors: [upsertExecutor({ executors: [] }, 1, { id: 'key', fadeIn: 2, fadeOut: 2 })],
      cues: [
        cue(cueValues({ f1: { dimmer: 80, red: 60, green: 0 }, f2: { dimmer: 80 } }), { id: 'look' }),
        cue(cueValues({ f1: { green: 100 } }), { id: 'chase', effects, ...timing }),
      ],
      playbacks: [
        playback('look', { assignedType: 'cue', assignedId: 'look' }),
        playback('pb', { ...chase, level: 0 }),
      ],
    });
    desk.run(1);
    const [look] = desk.show.playbacks as [Playback];
    const raised = playback('pb', { ...chase, faderExecutorId: 'key', activatedAt: desk.now });
    desk.change({ playbacks: [look, raised] });
    const shownAt = (level: number) => {
      desk.fader('pb', level);
      const result = desk.after(0.5);
      const first = ['red', 'green', 'blue'].map((key) => result.value('f1', key));
      return [...first, result.value('f2', 'blue')].map((value) => Math.round(value ?? -1));
    };
    expect([25, 50, 75, 100].map(shownAt)).toEqual([
      [45, 0, 25, 25],
      [30, 0, 50, 50],
      [15, 0, 75, 75],
      [0, 0, 100, 100],
    ]);
    desk.change({ playbacks: [look, { ...raised, level: 0, faderExecutorId: undefined }] });
    expect([50, 0, 0, 0].map(shownAt)).toEqual([
      [0, 0, 100, 100],
      [0, 0, 100, 100],
      [15, 0, 75, 75],
      [30, 0, 50, 50],
    ]);
    // Nobody lights the third one.
    expect(desk.after(0).value('f3', 'blue')).toBe(0);
  });

  it.each<[ColourMode, string[], string]>([
    ['add', ['25 25 100', '100 50 0', '75 75 100', '100 100 0'], '100 100 100'],
    ['replace', ['100 25 0', '100 50 0', '100 75 0', '100 100 0'], '100 100 0'],
  ])('let the colours of an executor come and go beneath them in its time: %s', (colourMode, coming, first) => {
    // Red and blue in turns, in place of the orange of its own list.
    const { parameters } = effect('two-colour-chase', []);
    const chase = effect('two-colour-chase', ['f1'], { parameters: { ...parameters, speed: 1 } });
    const orange = cueValues({ f1: { dimmer: 30, red: 100, green: 40, blue: 0 } });
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'rgb-spot', 1)],
      executors: [upsertExecutor({ executors: [] }, 1, { id: 'key', fadeIn: 2, fadeOut: 2 })],
      cues: [cue(cueValues({ f1: { dimmer: 90, red: 100, green: 100, blue: 0 } }), { id: 'yellow' })],
      cueLists: [cueList('list', [step('s1', cue(orange, { effects: [chase] }))])],
      playbacks: [
        playback('list', { assignedType: 'cue-list', assignedId: 'list' }),
        playback('pb', { assignedType: 'cue', assignedId: 'yellow', level: 0, colourMode }),
      ],
    });
    desk.goTo('list', 0);
    desk.run(1.2);
    const [list, look] = desk.show.playbacks as [Playback, Playback];
    const shownAt = (level: number) => {
      desk.fader('pb', level);
      const result = desk.after(0.5);
      return ['red', 'green', 'blue'].map((key) => Math.round(result.value('f1', key) ?? -1)).join(' ');
    };
    const raised = { ...look, activatedAt: desk.now };
    desk.change({ playbacks: [list, { ...raised, faderExecutorId: 'key' }] });
    expect([25, 50, 75, 100].map(shownAt)).toEqual(coming);
    desk.change({ playbacks: [list, raised] });
    const going = ['100 100 0', '75 75 100', '100 50 0', '25 25 100', '100 0 0'];
    expect([50, 0, 0, 0, 0, 0].map(shownAt)).toEqual([first, ...going]);
  });

  it('go on while their fader is trimmed, and end where it puts them out', () => {
    const panAfter = (levels: number[]) => {
      const desk = new Desk({
        ...spots,
        cues: [cue({}, { effects: [effect('pan-sweep', ['f1'])] })],
        playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue', activatedAt: 1_000_000 })],
      });
      const values = levels.map((level) => {
        desk.fader('pb', level);
        return desk.after(0.1).value('f1', 'pan');
      });
      return values.at(-1);
    };
    const moved = panAfter([100, 100, 100]);
    expect(moved).toBeGreaterThan(50.5);
    expect([panAfter([90, 80, 70]), panAfter([100, 90, 80, 0])]).toEqual([moved, 50]);
  });

  describe('that swing lit heads', () => {
    const circle = (size: number) => {
      const { parameters } = effect('pan-tilt-circle', []);
      return effect('pan-tilt-circle', ['f1', 'f2'], { parameters: { ...parameters, size } });
    };
    const openDesk = () => {
      const values = cueValues({ f1: { dimmer: 100, pan: 40, tilt: 50 }, f2: { pan: 40, tilt: 50 } });
      const steps = [cue({}), cue({}, { effects: [circle(0.4)] }), cue({}, { effects: [circle(0.4)] }), cue({})];
      const desk = new Desk({
        ...spots,
        cues: [cue(values, { id: 'look' }), cue({}, { id: 'circle', effects: [circle(0.4)] })],
        cueLists: [
          cueList(
            'list',
            steps.map((each, place) => step(`s${place}`, each, { trackingMode: 'block' })),
          ),
        ],
        playbacks: [
          playback('look', { assignedType: 'cue', assignedId: 'look' }),
          playback('circle', { assignedType: 'cue', assignedId: 'circle', level: 0 }),
        ],
      });
      desk.run(0.1);
      return desk;
    };

    it.each<[string, ((desk: Desk) => void)[]]>([
      ['a fader', [(desk) => desk.fader('circle', 100), (desk) => desk.fader('circle', 0)]],
      ['steps', [1, 2, 3].map((place) => (desk) => desk.goTo('list', place))],
      [
        'another size, and Clear',
        [0.2, 0.4, 0].map((size) => (desk) => desk.change({ effects: size ? [circle(size)] : [] })),
      ],
    ])('begin and end without a leap by %s', (_, turns) => {
      const desk = openDesk();
      let last = desk.after(0).value('f1', 'tilt') as number;
      let [furthest, fastest] = [0, 0];
      for (const turn of turns) {
        turn(desk);
        desk.run(0.7, (result) => {
          const tilt = result.value('f1', 'tilt') as number;
          fastest = Math.max(fastest, Math.abs(tilt - last));
          furthest = Math.max(furthest, Math.abs(tilt - 50));
          last = tilt;
        });
      }
      expect(fastest).toBeLessThan(4);
      expect(furthest).toBeGreaterThan(10);
      expect(last).toBe(50);
    });

    it('are at once where they belong in the dark, after a cut, and where another effect begins', () => {
      const desk = openDesk();
      desk.fader('circle', 100);
      expect(Math.abs((desk.after(0.025).value('f2', 'tilt') as number) - 50)).toBeGreaterThan(15);
      desk.run(1);
      const [look, ...others] = desk.show.cues;
      const swing = (desk.after(0).value('f1', 'pan') as number) - 40;
      desk.change({ cues: [{ ...look, values: cueValues({ f1: { dimmer: 100, pan: 60 } }) } as never, ...others] });
      desk.change({ effects: [effect('pulse', ['f1'])] });
      expect(desk.after(0).value('f1', 'pan')).toBeCloseTo(60 + swing);
    });
  });

  describe('of cue lists', () => {
    const slow = (id: string, more: Partial<EffectInstance> = {}) => {
      const { parameters } = effect(id, []);
      return effect(id, ['f1', 'f2'], { parameters: { ...parameters, speed: 0.02, spread: 0 }, ...more });
    };
    const openDesk = (
      type: string,
      cues: [look: Record<string, number>, effects: EffectInstance[], cueOnly?: true][],
    ) =>
      new Desk({
        personalities: types,
        fixtures: [fixture('f1', type, 1), fixture('f2', type, 11)],
        cueLists: [
          cueList(
            'list',
            cues.map(([look, effects, cueOnly], place) =>
              step(`s${place}`, cue(cueValues({ f1: look, f2: look }), { effects, fadeIn: 2, fadeOut: 2 }), {
                trackingMode: cueOnly ? 'cue-only' : 'state',
              }),
            ),
          ),
        ],
        playbacks: [playback('pb', { assignedType: 'cue-list', assignedId: 'list' })],
      });
    const move = (desk: Desk, by: (list: CueList, now: number) => void) => {
      const cueLists = structuredClone(desk.show.cueLists);
      by(cueLists[0] as CueList, desk.now);
      desk.change({ cueLists });
    };

    it.each<[string, Record<string, number>, true | undefined, number | undefined]>([
      ['swing on where that leaves them alone', {}, undefined, undefined],
      ['swing on until it ends that', {}, true, 1.5],
      ['swing on until it moves them', { pan: 80 }, undefined, 1.5],
    ])('let heads wait for the delay of a cue, also of the one after it: they %s', (_, place, cueOnly, expected) => {
      const next = { dimmer: 100, ...place };
      const [desk, undisturbed] = [1, 2].map(() => {
        const swing = effect('pan-tilt-circle', ['f1']);
        const opened = openDesk('spot', [
          [{ dimmer: 100, pan: 40 }, [swing], cueOnly],
          [next, []],
          [next, []],
        ]);
        const steps = opened.show.cueLists[0]?.steps.map((each, at) => ({ ...each, delayTime: at && 1 }));
        opened.changeCueList('list', { steps });
        move(opened, goCueList);
        opened.run(3);
        return opened;
      }) as [Desk, Desk];
      const began = desk.time;
      let changed: number | undefined;
      for (const seconds of [0.5, 2]) {
        move(desk, goCueList);
        desk.run(seconds, (result) => {
          const pan = undisturbed.after(0.025).value('f1', 'pan') as number;
          if (Math.abs((result.value('f1', 'pan') as number) - pan) > 0.01) changed ??= desk.time - began;
        });
      }
      expect(changed && Math.round(changed * 10) / 10).toBe(expected);
    });

    it.each([
      ['tilt-sweep', 'pan-tilt-circle'],
      ['pan-tilt-circle', 'figure-eight'],
      ['pan-tilt-circle', 'spiral'],
    ])('go around the place of each cue, then around that of a hand: %s and %s', (...movements) => {
      // Without a size, heads stand where they would swing around.
      const small = (id: string) => {
        const { parameters } = slow(id);
        return effect(id, ['f1'], { id, parameters: { ...parameters, size: 0 } });
      };
      const places = [
        { pan: 40, tilt: 35 },
        { pan: 50, tilt: 70 },
        { pan: 60, tilt: 0 },
      ];
      const desk = openDesk(
        'spot',
        places.map((place, at) => [{ dimmer: 50, ...place }, movements.slice(at, at + 1).map(small)]),
      );
      const standsAt = () => {
        const result = desk.run(3);
        return ['pan', 'tilt'].map((key) => Math.round(result.value('f1', key) as number));
      };
      for (const { pan, tilt } of places) {
        move(desk, goCueList);
        expect(standsAt()).toEqual([pan, tilt]);
      }
      desk.programmer = programmer({ f1: { pan: 35, tilt: 60 } });
      expect(standsAt()).toEqual([35, 60]);
    });

    it.each([['rgb-spot'], ['rgb'], ['cmy']])('bring and take their colours with the steps: %s', (type) => {
      const look = (red: number, blue: number) => ({
        dimmer: 100,
        ...{ red, green: 0, blue, cyan: 100 - red, magenta: 100, yellow: 100 - blue },
      });
      const desk = openDesk(type, [
        [look(100, 0), []],
        [{}, [slow('rainbow-colour-scroll')], true],
        [look(0, 100), []],
      ]);
      move(desk, goCueList);
      const red = bytes(desk.run(3), 4);
      let last = red;
      let furthest = 0;
      const watch = (result: EngineResult) => {
        const now = bytes(result, 4);
        for (const [place, byte] of now.entries()) expect(Math.abs(byte - (last[place] ?? 0))).toBeLessThan(10);
        furthest = Math.max(furthest, ...now.map((byte, place) => Math.abs(byte - (red[place] ?? 0))));
        last = now;
      };
      const back = (list: CueList, now: number) => advanceCueList(list, -1, now);
      const jump = (list: CueList, now: number) => jumpToCueListStep(list, 2, now);
      for (const [by, seconds] of [
        [goCueList, 3],
        [back, 0.7],
        [goCueList, 0.7],
        [jump, 3],
        [back, 1],
        [back, 3],
      ] as const) {
        move(desk, by);
        // The desk compares with an engine that goes on without a break.
        desk.reload();
        watch(desk.after(0));
        desk.run(seconds, watch);
        desk.reload();
      }
      expect(last).toEqual(red);
      expect(furthest).toBeGreaterThan(150);
      move(desk, goCueList);
      desk.run(1, watch);
      move(desk, releaseCueListRuntime);
      desk.run(1, watch);
      move(desk, goCueList);
      desk.run(3, watch);
    });

    const preserved = { behaviour: 'preserve', stepIndex: 2, startedAt: 1_009_000, duration: 0 } as const;
    const back = (place: number) => ({ currentStepIndex: place, stepStartedAt: 900_000 });
    it.each<[string, Partial<CueList>, number[], Partial<CueList>]>([
      ['the cue on stage is undone', {}, [0, 1], back(1)],
      ['the cue on stage is undone, and the rainbow comes next', {}, [0], back(0)],
      ['the cue that goes out is deleted', back(1), [0, 1], {}],
      ['the cue that covered them is deleted', { currentStepIndex: 3 }, [0, 3], { currentStepIndex: 1 }],
      ['a released cue is deleted', { active: false, releaseState: preserved }, [0], {}],
    ])('come no faster than their cue when %s', (_, before, kept, after) => {
      const look = (red: number, blue: number) => ({ dimmer: 100, red, green: 0, blue });
      const desk = openDesk('rgb-spot', [
        [{ dimmer: 100 }, [slow('rainbow-colour-scroll')]],
        [look(0, 100), []],
        [look(100, 0), []],
        [{}, []],
      ]);
      for (const place of [0, 1, 2]) {
        desk.goTo('list', place);
        desk.run(3);
      }
      let last = bytes(desk.after(0), 4);
      const watch = (result: EngineResult) => {
        const now = bytes(result, 4);
        for (const [place, byte] of now.entries()) expect(Math.abs(byte - (last[place] ?? 0))).toBeLessThan(10);
        last = now;
      };
      desk.changeCueList('list', { stepStartedAt: desk.now, ...before });
      desk.run(0.5, watch);
      const steps = desk.show.cueLists[0]?.steps ?? [];
      desk.changeCueList('list', { steps: steps.filter((_, place) => kept.includes(place)), ...after });
      desk.run(3, watch);
    });

    it('go over evenly in a list that replaces light, also on the way back and out of a release', () => {
      const shine = ['dimmer-chase', 'two-colour-chase'];
      const looks = [20, 60, 90].map((green, place) => ({ dimmer: 90, red: 10 * place, green, blue: 100 - green }));
      const desk = openDesk(
        'rgb-spot',
        looks.map((look, place) => [look, shine.map((id) => slow(id, { id: `${id} ${place}` })), true]),
      );
      desk.change({ playbacks: desk.show.playbacks.map((each) => ({ ...each, colourMode: 'replace' })) });
      let last: number[] | undefined;
      const turn = (by: (list: CueList, now: number) => void, seconds: number, fader = 100) => {
        desk.fader('pb', fader);
        move(desk, by);
        desk.run(seconds, (result) => {
          const now = bytes(result, 4);
          for (const [place, byte] of now.entries()) expect(Math.abs(byte - (last?.[place] ?? byte))).toBeLessThan(10);
          last = now;
        });
      };
      turn(goCueList, 3);
      turn(goCueList, 1);
      turn((list, now) => advanceCueList(list, -1, now), 1);
      turn(goCueList, 3);
      last = undefined;
      turn(goCueList, 1, 50);
      turn(releaseCueListRuntime, 0.1, 0);
      turn(goCueList, 3);
    });

    it.each<[string, Playback['colourMode'], Playback['assignedType']]>([
      ['a list that adds', 'add', 'cue-list'],
      ['a list that replaces', 'replace', 'cue-list'],
      ['a look on a fader', 'add', 'cue'],
    ])('stand in the place of the colours of their own cue, and mix with others: %s', (_, colourMode, assignedType) => {
      const { parameters } = effect('rainbow-colour-scroll', []);
      const rainbow = effect('rainbow-colour-scroll', ['f1'], { parameters: { ...parameters, speed: 0.5 } });
      const cyan = cue(cueValues({ f1: { dimmer: 80, red: 0, green: 100, blue: 100 } }), { effects: [rainbow] });
      const others = cue(cueValues({ f2: { dimmer: 50 } }), { fadeIn: 3, fadeOut: 3 });
      const red = cue(cueValues({ f1: { red: 100 } }), { id: 'red' });
      const desk = new Desk({
        personalities: types,
        fixtures: [fixture('f1', 'rgb-spot', 1), fixture('f2', 'rgb-spot', 11)],
        cues: [{ ...cyan, id: 'cyan' }, red],
        cueLists: [cueList('list', [step('s0', cyan, { trackingMode: 'cue-only' }), step('s1', others)])],
        playbacks: [
          playback('red', { assignedType: 'cue', assignedId: 'red', level: 0 }),
          playback('pb', { assignedType, assignedId: assignedType === 'cue' ? 'cyan' : 'list', colourMode }),
        ],
      });
      const colours = (result: EngineResult) => ['red', 'green', 'blue'].map((key) => result.value('f1', key) ?? 0);
      const ranges = () => {
        const seen: number[][] = [];
        desk.run(2, (result) => seen.push(colours(result)));
        return [0, 1, 2].map((place) => {
          const values = seen.map((each) => each[place] as number);
          return [Math.min(...values), Math.max(...values)].map((value) => Math.round(value / 10) * 10);
        });
      };
      if (assignedType === 'cue-list') move(desk, goCueList);
      desk.run(1);
      const full = [0, 100];
      expect(ranges()).toEqual([full, full, full]);
      if (colourMode === 'add') {
        desk.fader('red', 100);
        expect(ranges()).toEqual([[100, 100], full, full]);
        desk.fader('red', 0);
      }
      if (assignedType === 'cue') return;
      desk.run(0.5);
      let last = colours(desk.after(0));
      move(desk, goCueList);
      desk.run(3.5, (result) => {
        const now = colours(result);
        for (const [place, value] of now.entries()) expect(Math.abs(value - (last[place] ?? 0))).toBeLessThan(12);
        last = now;
      });
    });

    it('give way to the levels of later steps, with their fade and for good', () => {
      const chase = slow('dimmer-chase');
      const desk = openDesk('lamp', [
        [{ dimmer: 50 }, []],
        [{}, [chase]],
        [{}, [{ ...chase }]],
        [{ dimmer: 0 }, []],
        [{}, []],
        [{ dimmer: 20 }, [{ ...chase, id: 'another' }]],
      ]);
      const levels = desk.show.cueLists[0]?.steps.map(() => {
        move(desk, goCueList);
        return [1, 2].map((seconds) => desk.run(seconds).value('f1', 'dimmer') ?? 0);
      });
      const expected = [
        [25, 50],
        [50, 100],
        // One chase takes over from the other without a darker moment.
        [100, 100],
        [50, 0],
        [0, 0],
        [50, 100],
      ];
      for (const [place, pair] of expected.entries()) {
        for (const [at, level] of pair.entries()) expect(levels?.[place]?.[at]).toBeCloseTo(level, 0);
      }
    });

    const second = (key: string) =>
      attribute(key, 'intensity', 2, 0, { name: 'Dimmer 2', gdtf: { attributeName: 'Dimmer' } });
    const cells = [dimmer(1), second('led-2')].map((own, id) => ({ id: `${id}`, name: `${id}`, attributes: [own] }));
    it.each<[string, Partial<Personality>, EffectInstance['distributionScope']]>([
      ['heads', { attributes: [dimmer(1), second('dimmer-2')] }, 'fixture'],
      ['cells', { segments: cells }, 'emitter'],
    ])('end on all %s of a lamp when its dimmer is set', (_, fields, distributionScope) => {
      const pulse = effect('pulse', ['f1'], { distributionScope });
      const looks = [
        cue(cueValues({ f1: { dimmer: 80 } }), { effects: [pulse] }),
        cue(cueValues({ f1: { dimmer: 0 } })),
      ];
      const desk = new Desk({
        personalities: [fixtureType({ id: 'twin', attributes: [], ...fields })],
        fixtures: [fixture('f1', 'twin', 1)],
        cueLists: [
          cueList(
            'list',
            looks.map((look, place) => step(`s${place}`, look)),
          ),
        ],
        playbacks: [playback('pb', { assignedType: 'cue-list', assignedId: 'list' })],
      });
      const isLit = (place: number) => {
        desk.goTo('list', place);
        desk.run(4);
        const seen = [0, 0];
        desk.run(2, (result) => {
          for (const [at, byte] of bytes(result, 2).entries()) seen[at] = Math.max(seen[at] ?? 0, byte);
        });
        return seen.map((level) => level > 0);
      };
      expect([0, 1].map(isLit)).toEqual([
        [true, true],
        [false, false],
      ]);
    });
  });

  describe('that cover the still colour of their own cue', () => {
    const mix = colours(2, 'cyan', 'magenta', 'yellow');
    const filters = fixtureType({ id: 'filters', attributes: [dimmer(1), ...mix, attribute('zoom', 'beam', 5)] });
    const coloured = (id: string, red: number, green: number, blue: number, effects: EffectInstance[] = []) => {
      const filtered = { cyan: 100 - red, magenta: 100 - green, yellow: 100 - blue };
      const values = cueValues({ f1: { dimmer: 80, red, green, blue, ...filtered, zoom: green } });
      return cue(values, { id, effects, fadeIn: 2, fadeOut: 2 });
    };
    // They stand in blue, and halfway between wide and narrow.
    const still = ['two-colour-chase', 'zoom-pulse'].map((id) =>
      effect(id, ['f1'], { id, parameters: { ...effect(id, []).parameters, speed: 0 } }),
    );
    const openDesk = (type: string, assignedType: Playback['assignedType'], colourMode: ColourMode) => {
      const green = coloured('green', 0, 100, 0, still);
      const desk = new Desk({
        personalities: [...types, filters],
        fixtures: [fixture('f1', type, 1)],
        cues: [green, coloured('purple', 60, 0, 100), coloured('red', 100, 0, 0)],
        cueLists: [
          cueList('green', [step('s0', green, { trackingMode: 'cue-only' }), step('s1', coloured('next', 100, 0, 0))]),
        ],
        playbacks: [
          playback('purple', { assignedType: 'cue', assignedId: 'purple' }),
          playback('red', { assignedType: 'cue', assignedId: 'red', level: 0 }),
          playback('chase', { assignedType, assignedId: 'green', colourMode, activatedAt: 1 }),
        ],
      });
      if (assignedType === 'cue-list') desk.goTo('green', 0);
      desk.run(3);
      return desk;
    };
    const raise = (desk: Desk, id: string) => {
      const { playbacks } = desk.show;
      desk.change({ playbacks: playbacks.map((each) => (each.id === id ? { ...each, activatedAt: desk.now } : each)) });
      desk.fader(id, 100);
    };
    const release = (desk: Desk) => {
      const cueLists = structuredClone(desk.show.cueLists);
      releaseCueListRuntime(cueLists[0] as CueList, desk.now);
      desk.change({ cueLists });
    };

    it.each(
      (['add', 'replace'] as const).flatMap((colourMode) =>
        (['cue', 'cue-list'] as const).flatMap((kind) =>
          ['rgb-spot', 'filters'].map((type) => [kind, colourMode, type] as const),
        ),
      ),
    )('never show it as they or others come and go: %s, %s, %s', (kind, colourMode, type) => {
      const turns: ((desk: Desk) => void)[] = [
        (desk) => desk.fader('chase', 0),
        (desk) => desk.fader('purple', 0),
        (desk) => raise(desk, 'red'),
        ...(kind === 'cue-list' ? [release, (desk: Desk) => desk.goTo('green', 1)] : []),
      ];
      for (const turn of turns) {
        const desk = openDesk(type, kind, colourMode);
        const colour = (result: EngineResult) =>
          bytes(result, 5)
            .slice(1)
            .map((byte) => (type === 'filters' ? 255 - byte : byte));
        let last = colour(desk.after(0));
        const watch = (result: EngineResult) => {
          const now = colour(result);
          expect(now[1]).toBeLessThan(3);
          for (const [place, byte] of now.entries()) expect(Math.abs(byte - (last[place] ?? 0))).toBeLessThan(10);
          last = now;
        };
        turn(desk);
        // The desk compares with an engine that goes on without a break.
        desk.reload();
        desk.run(3, watch);
        if (turn !== turns[0]) continue;
        raise(desk, 'chase');
        // It is there at once.
        last = colour(desk.after(0.025));
        desk.run(3, watch);
      }
    });

    it.each(['add', 'replace'] as const)('never show it on the way of a fader that fades to them: %s', (colourMode) => {
      const desk = openDesk('rgb-spot', 'cue', colourMode);
      desk.change({ playbacks: desk.show.playbacks.map((each) => ({ ...each, faderMode: 'fade-to-fader' })) });
      raise(desk, 'chase');
      for (const level of [80, 50, 20]) {
        desk.fader('chase', level);
        expect(desk.after(1).value('f1', 'green')).toBeCloseTo(0);
      }
    });
  });

  it('leave located attributes alone, unless they run in the programmer', () => {
    const desk = new Desk({
      ...spots,
      cues: [cue({}, { effects: [fan()] })],
      playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue' })],
    });
    desk.programmer = programmer({ f1: { pan: 30 } }, { source: 'locate' });
    expect(desk.after(0).value('f1', 'pan')).toBe(30);
    desk.change({ effects: [fan({ id: 'own' })] });
    expect(desk.after(0).value('f1', 'pan')).toBe(25);
    desk.change({ effects: [fan({ id: 'own', enabled: false, pausedAt: 1000 })] });
    expect(desk.after(0).value('f1', 'pan')).toBe(30);
  });

  it('keep their phase when a speed master moves', () => {
    const sweep = effect('pan-sweep', ['f1'], { startedAt: 1000 });
    const speed = master('speed', 'speed', { level: 100, fixtureIds: ['f1'] });
    const desk = new Desk({ ...spots, effects: [sweep], masters: [speed] });
    const before = desk.run(2).value('f1', 'pan') ?? 0;
    desk.change({ masters: [{ ...speed, level: 50 }] });
    expect(desk.after(0).value('f1', 'pan')).toBeCloseTo(before);
    const slow = desk.after(1).value('f1', 'pan') ?? 0;
    expect(slow).toBeCloseTo(50 + 5 * Math.sin(2 * Math.PI * 0.25), 5);
  });

  it('fade away with a released list and end', () => {
    const steps = [step('s0', cue({}, { effects: [fan()] }))];
    const desk = new Desk({ ...spots, cueLists: [cueList('list', steps, { faderMode: 'fade-to-fader' })] });
    desk.goTo('list', 0);
    expect(desk.after(1).value('f1', 'pan')).toBe(45);
    const releaseState = { behaviour: 'timed' as const, stepIndex: 0, startedAt: desk.now, duration: 2 };
    desk.changeCueList('list', { active: false, releaseState });
    expect(desk.after(1).source(1, 1)?.source).toBe('list: timed release: Fan');
    expect(desk.after(1.1).source(1, 1)?.source).toBe('Home');
  });

  it.each<[string, number, Record<string, number>[], EffectInstance[]]>([
    ['with the light of their lamps', 1, [{ dimmer: 100 }], []],
    ['with light that was on its way down', 2, [{ dimmer: 100 }, { dimmer: 0 }], []],
    ['with the light of a chase', 6, [{ dimmer: 100 }], [effect('dimmer-chase', ['f1'], { id: 'chase' })]],
    ['with the release where their lamps are dark', 6, [{}], []],
  ])('end in a released list %s, and lead heads over that shine for another one', (_, expected, looks, effects) => {
    const circle = effect('pan-tilt-circle', ['f1']);
    const first = looks.map((f1, place) => cue(cueValues({ f1 }), { fadeOut: place + 1 }));
    Object.assign(first[0] as Cue, { effects: [circle, ...effects] });
    const steps = [...first, cue(cueValues({ f2: { dimmer: 100 } }), { fadeOut: 6 })];
    const desk = new Desk({
      ...spots,
      cues: [cue(cueValues({ f1: { dimmer: 100, pan: 40, tilt: 50 } }), { id: 'look' })],
      cueLists: [
        cueList(
          'list',
          steps.map((each, place) => step(`s${place}`, each)),
        ),
      ],
      playbacks: [playback('look', { assignedType: 'cue', assignedId: 'look' })],
    });
    for (const place of steps.keys()) {
      desk.goTo('list', place);
      desk.run(0.1);
    }
    const cueLists = structuredClone(desk.show.cueLists);
    releaseCueListRuntime(cueLists[0] as CueList, desk.now);
    desk.change({ cueLists });
    const released = desk.time;
    let tilt = desk.after(0).value('f1', 'tilt') as number;
    // The desk compares with an engine that goes on without a break.
    desk.reload();
    let [ended, fastest] = [0, 0];
    desk.run(7, (result) => {
      const now = result.value('f1', 'tilt') as number;
      fastest = Math.max(fastest, Math.abs(now - tilt));
      tilt = now;
      if (result.source(1, 1)?.valueGenerator === 'Effect') ended = desk.time - released;
    });
    expect(ended).toBeCloseTo(expected, 1);
    expect(fastest).toBeLessThan(4);
    expect(tilt).toBe(50);
  });

  it('drive the fixture where a cell lacks the attribute', () => {
    const desk = new Desk({ personalities: types, fixtures: [fixture('f1', 'strip', 1)] });
    const dimmerOf = (target: string) => {
      desk.change({ effects: [effect('strobe', [target], { startedAt: desk.time })] });
      return desk.after(0).value(target, 'dimmer');
    };
    expect([dimmerOf('f1.c1'), dimmerOf('f1')]).toEqual([100, 100]);
  });
});
