/*
 * Checks what a fixture shows when playbacks, cue lists and the programmer all want something of
 * it. Each test sets up a desk, moves faders or fires cues, lets time pass and reads the merged
 * values, their sources or the bytes sent. The steps in between matter: many results depend on
 * what the fixture showed in earlier pictures, so the reads and runs that seem to have no use
 * build up that past. The first tests settle priority and mixing, the later ones mostly playbacks
 * that crossfade with their fader.
 */
import { describe, expect, it } from 'vitest';
import type { Cue } from '../records/cues';
import type { EngineResult } from '../records/light';
import { bytes, Desk } from '../testing/desk';
import { cue, cueList, cueValues, effect, fixture, playback, programmer, step } from '../testing/records';
import { types } from '../testing/rig';

const rig = { personalities: types, fixtures: [fixture('f1', 'rgb-spot', 1)] };

/** Two playbacks with a cue each on fixture f1. */
function twoPlaybacks(first: Record<string, number>, second: Record<string, number>, ...more: object[]): Desk {
  // The cue and playback of each place share a number. `activatedAt` is that number too, so pb1 is
  // the later one unless `more` says otherwise; `more` holds one object of extra fields per
  // playback.
  return new Desk({
    ...rig,
    cues: [first, second].map((values, place) => cue(cueValues({ f1: values }), { id: `cue${place}` })),
    playbacks: [0, 1].map((place) =>
      playback(`pb${place}`, { assignedType: 'cue', assignedId: `cue${place}`, activatedAt: place, ...more[place] }),
    ),
  });
}

describe('merging', () => {
  it('lets the latest win position, whatever the fader levels', () => {
    // At 5 percent pb1 still sets pan to its full 80: the fader does not scale a position, and the
    // older playback at full gets no share.
    const desk = twoPlaybacks({ pan: 20 }, { pan: 80 }, {}, { level: 5 });
    expect(desk.after(0).value('f1', 'pan')).toBe(80);
  });

  it('puts priority before time, with the programmer between high and very high', () => {
    const desk = twoPlaybacks({ pan: 20 }, { pan: 80 }, { priority: 'high' });
    expect(desk.after(0).value('f1', 'pan')).toBe(20);
    desk.programmer = programmer({ f1: { pan: 33 } });
    expect(desk.after(0).value('f1', 'pan')).toBe(33);
    // Both playbacks get the same priority here, so time decides between them again and pb1 wins
    // with 80, now above the programmer.
    desk.change({ playbacks: desk.show.playbacks.map((each) => ({ ...each, priority: 'very-high' as const })) });
    expect(desk.after(0).value('f1', 'pan')).toBe(80);
  });

  it('gives intensity to the highest value times level, the earliest of equals', () => {
    // pb0 gives 100 at half level, so 50, against 40 from pb1. Its low priority and earlier time
    // do not count for intensity.
    const desk = twoPlaybacks({ dimmer: 100 }, { dimmer: 40 }, { level: 50, priority: 'low' });
    const result = desk.after(0);
    expect(result.value('f1', 'dimmer')).toBe(50);
    expect(result.source(1, 1)).toMatchObject({ fixtureId: 'f1', source: 'pb0', valueGenerator: 'Cue', value: 50 });
    // Now both come to 40, and the source must still be pb0, the earlier one.
    desk.fader('pb0', 40);
    expect(desk.after(0).source(1, 1)?.source).toBe('pb0');
  });

  it.each([
    ['adds colours', {}, 100, 'pb0 + pb1'],
    ['replaces colours', { colourMode: 'replace' }, 40, 'pb1'],
  ])('%s', (_, more, red, source) => {
    // `more` goes to pb1 only. Adding takes the higher level and names both sources, so 100 and 40
    // stay 100; replacing leaves the 40 of pb1 alone.
    const result = twoPlaybacks({ red: 100 }, { red: 40 }, {}, more).after(0);
    expect(result.source(1, 2)).toMatchObject({ source, value: red });
  });

  // A lower cyan lets more light through, so 30 wins over 70, the reverse of how red is mixed.
  it('mixes filters by the more open one', () => {
    const desk = twoPlaybacks({ cyan: 30 }, { cyan: 70 });
    desk.change({ fixtures: [fixture('f1', 'cmy', 1)] });
    expect(desk.after(0).value('f1', 'cyan')).toBe(30);
  });

  it('replaces the colours below with the programmer, and adds those above it', () => {
    // pb1 ranks above the programmer but starts at level 0, so it neither adds to the colour nor
    // appears in the source. The 100 of pb0 lies below the programmer and gives way to its 10.
    const desk = twoPlaybacks({ red: 100 }, { red: 50 }, {}, { level: 0, priority: 'very-high' });
    desk.programmer = programmer({ f1: { red: 10 } });
    expect(desk.after(0).source(1, 2)).toMatchObject({ source: 'Programmer (manual)', value: 10 });
    desk.fader('pb1', 100);
    // The higher of 10 and 50, not their sum.
    expect(desk.after(0).source(1, 2)).toMatchObject({ source: 'Programmer (manual) + pb1', value: 50 });
  });

  it('crossfades on a fade-to-fader playback from what was held when it came up', () => {
    // With no pan from below, the fade starts at the rest position 50: 50 + 0.3 × (100 - 50) = 65.
    const desk = twoPlaybacks({ pan: 100 }, {}, { level: 30, faderMode: 'fade-to-fader' });
    expect(desk.after(0).value('f1', 'pan')).toBe(65);

    // Pan stays at 20 after pb1 has gone down, and pb0 must start from there: 20 + 0.3 × (100 -
    // 20) = 44. The picture taken before pb0 moves sets that starting point.
    const moved = twoPlaybacks({ pan: 100 }, { pan: 20 }, { level: 0, faderMode: 'fade-to-fader' });
    moved.after(0);
    moved.fader('pb1', 0);
    moved.after(1);
    moved.fader('pb0', 30);
    expect(moved.after(0).value('f1', 'pan')).toBe(44);
  });

  it('leads a fade-to-fader playback down to what lies below it by then', () => {
    const desk = twoPlaybacks({ pan: 20, red: 20 }, { pan: 80, red: 80 }, {}, { level: 0, faderMode: 'fade-to-fader' });
    desk.after(0);
    desk.fader('pb1', 100);
    desk.after(1);
    const [, above] = desk.show.cues;
    // The cue below changes while pb1 is at full. At half level the way down then leads to 60,
    // giving 60 + 0.5 × (80 - 60) = 70; the old 20 would give 50. `above` goes back in because the
    // whole list of cues is replaced.
    desk.change({ cues: [cue(cueValues({ f1: { pan: 60, red: 60 } }), { id: 'cue0' }), ...(above ? [above] : [])] });
    desk.fader('pb1', 50);
    const result = desk.after(1);
    expect(['pan', 'red'].map((key) => result.value('f1', key))).toEqual([70, 70]);
  });

  it.each([
    ['rgb-spot', 'red', 90, [60, 50, 40]],
    ['cmy', 'cyan', 10, [40, 50, 60]],
  ])('draws a fade-to-fader playback out from under another look: %s', (type, key, held, expected) => {
    const [below, , above] = expected as [number, number, number];
    const desk = twoPlaybacks({ [key]: below }, { [key]: above }, { level: 0, faderMode: 'fade-to-fader' });
    desk.change({ fixtures: [fixture('f1', type, 1)] });
    const at = (id: string, level: number) => {
      desk.fader(id, level);
      return desk.after(0.1).value('f1', key) ?? Number.NaN;
    };
    at('pb1', 0);
    // Leaves 90 as the last value before pb0 comes up, so that pb0 starts from it. After pb0 has
    // reached full and pb1 has joined, the way down must lead to the 40 of pb1: halfway is 50, not
    // the 75 that 90 would give. The cyan row is the mirror image, as its lower value wins.
    desk.programmer = programmer({ f1: { [key]: held } });
    desk.after(1);
    desk.programmer = programmer();
    at('pb0', 100);
    // Where it came from no longer counts.
    expect([at('pb1', 100), at('pb0', 50), at('pb0', 0)]).toEqual(expected);
  });

  // Dark lamps take colour and pan at once, and only the dimmer follows the fader: 40 percent is
  // 102. Lit lamps crossfade from the blue that the programmer left: green 40 percent, blue 60,
  // pan 50 + 0.4 × 30 = 62, sent as 158. Their dimmer stays at 50, the higher of 50 and 40. A type
  // without a dimmer puts the level into its colour, so green is 102.
  it.each([
    ['dark', 'rgb-spot', 0, [102, 0, 255, 0, 204]],
    ['lit', 'rgb-spot', 50, [128, 0, 102, 153, 158]],
    ['dark', 'rgb', 0, [0, 102, 0]],
  ])('brings %s lamps up on a fade-to-fader playback: %s', (_, type, below, expected) => {
    const desk = twoPlaybacks(
      { dimmer: below },
      { dimmer: 100, red: 0, green: 100, blue: 0, pan: 80 },
      {},
      { level: 0 },
    );
    const playbacks = desk.show.playbacks.map((each) => ({ ...each, faderMode: 'fade-to-fader' as const }));
    desk.change({ fixtures: [fixture('f1', type, 1)], playbacks });
    desk.programmer = programmer({ f1: { blue: 100, green: 0, red: 0 } });
    desk.after(0);
    desk.programmer = programmer();
    desk.after(1);
    desk.fader('pb1', 40);
    expect(bytes(desk.after(1), expected.length)).toEqual(expected);
  });

  it.each(['add', 'replace'])(
    'draws one fade-to-fader playback out from under another without a leap: %s',
    (colourMode) => {
      const more = { level: 0, faderMode: 'fade-to-fader', colourMode };
      const desk = twoPlaybacks({ dimmer: 100, red: 100, pan: 10 }, { dimmer: 100, red: 0, pan: 90 }, more, more);
      const at = (id: string, level: number) => {
        desk.fader(id, level);
        const result = desk.after(0.1);
        return ['red', 'pan'].map((key) => Math.round(result.value('f1', key) ?? Number.NaN));
      };
      at('pb0', 0);
      at('pb0', 100);
      at('pb1', 60);
      // At 1 percent pb0 must have almost let go, within 3 of the red 0 and pan 90 that follow at
      // 0. pb1 then gives its values in full although its fader stands at 60.
      const [red = 0, pan = 0] = at('pb0', 1);
      expect(at('pb0', 0)).toEqual([0, 90]);
      expect([red < 3, pan > 87]).toEqual([true, true]);
    },
  );

  // A gobo does not crossfade: at 1 percent a playback still shows it whole, and only at 0 does it
  // pass to the other playback, or back to the 20 from before both.
  it.each([
    ['the first', ['pb0', 'pb1'], [70, 70, 70, 20]],
    ['the last', ['pb1', 'pb0'], [70, 40, 40, 20]],
  ])('leaves the gobo of lit lamps as it was before two fade-to-fader playbacks: %s goes first', (_, order, gobos) => {
    const more = { level: 0, faderMode: 'fade-to-fader' };
    const desk = twoPlaybacks({ dimmer: 100, gobo: 40, tilt: 80 }, { dimmer: 100, gobo: 70, tilt: 10 }, more, more);
    desk.change({ fixtures: [fixture('f1', 'spot', 1)] });
    const read = (key: string) => desk.after(0.1).value('f1', key);
    desk.programmer = programmer({ f1: { dimmer: 60, gobo: 20, tilt: 30 } });
    read('gobo');
    // Keeping the dimmer keeps the lamp lit, so gobo 20 and tilt 30 remain as the look to return
    // to, though the programmer no longer holds them.
    desk.programmer = programmer({ f1: { dimmer: 60 } });
    read('gobo');
    desk.fader('pb0', 100);
    read('gobo');
    // Brings pb1 up by flash alone, with its fader at 0; the spread keeps the level of pb0.
    desk.levels = { ...desk.levels, pb1: { fader: 0, flash: 100 } };
    read('gobo');
    const seen = order.flatMap((id) =>
      [1, 0].map((level) => {
        desk.fader(id, level);
        return read('gobo');
      }),
    );
    expect([...seen, read('tilt')]).toEqual([...gobos, 30]);
  });

  // The marked third step sets red 20, green 70 and pan 80 while the second is dark. A plain
  // playback that only raises the dimmer shows exactly these. One that fades to its fader starts
  // from them: at 10 percent red is 20 + 0.1 × 80 = 28, at 50 percent 60.
  it.each([
    ['normal', { dimmer: 100 }, [20, 70, 80], [20, 70, 80]],
    ['fade-to-fader', { dimmer: 100, red: 100, green: 0, pan: 40 }, [28, 63, 76], [60, 35, 60]],
  ] as const)('lights lamps as a marked cue has got them ready: %s', (faderMode, look, low, half) => {
    const looks: Record<string, number>[] = [
      { dimmer: 100, red: 60, green: 90, pan: 10 },
      { dimmer: 0 },
      { dimmer: 100, red: 20, green: 70, pan: 80 },
    ];
    const steps = looks.map((each, place) => step(`s${place}`, cue(cueValues({ f1: each })), { mark: place === 2 }));
    const handle = { assignedType: 'cue', assignedId: 'look', level: 0, colourMode: 'replace', faderMode } as const;
    const desk = new Desk({
      ...rig,
      cues: [cue(cueValues({ f1: look }), { id: 'look' })],
      cueLists: [cueList('list', steps)],
      playbacks: [playback('pb', { ...handle, activatedAt: 2_000_000 })],
    });
    desk.goTo('list', 0);
    desk.run(0.1);
    desk.goTo('list', 1);
    desk.run(0.1);
    const at = (level: number) => {
      desk.fader('pb', level);
      const seen = [0, 1, 2]
        .map(() => desk.after(0.025))
        .map((result) => ['red', 'green', 'pan'].map((key) => result.value('f1', key)));
      // The light of the playback itself must not end the readiness, so three pictures in a row
      // have to agree.
      expect(seen).toEqual([seen[0], seen[0], seen[0]]);
      return seen[0]?.map((value) => Math.round(value as number));
    };
    expect([at(10), at(50)]).toEqual([low, half]);
  });

  it.each([
    ['look', []],
    ['chase', [effect('dimmer-chase', ['f1'])]],
  ])('keeps a %s that replaces and fades to its fader whole under a GO, until that comes down', (_, effects) => {
    // Step 0 holds blue 0 and pan 0, step 1 blue 100 and pan 20, and both fade in over one second.
    const steps = [0, 100].map((blue) =>
      step(`s${blue}`, cue(cueValues({ f1: { dimmer: 60, red: 0, blue, pan: blue / 5 } }), { fadeIn: 1 })),
    );
    const look = cue(cueValues({ f1: { dimmer: 100, red: 100, blue: 0, pan: 80 } }), { id: 'look', effects });
    const handle = {
      assignedType: 'cue',
      assignedId: 'look',
      colourMode: 'replace',
      faderMode: 'fade-to-fader',
    } as const;
    const desk = new Desk({
      ...rig,
      cues: [look],
      cueLists: [cueList('list', steps)],
      playbacks: [playback('pb', { ...handle, level: 0, activatedAt: 1_002_000 })],
    });
    const read = (result: EngineResult) =>
      ['red', 'blue', 'pan'].map((key) => Math.round(result.value('f1', key) ?? -1));
    const at = (level: number) => {
      desk.fader('pb', level);
      return read(desk.run(0.1));
    };
    desk.goTo('list', 0);
    desk.run(2);
    at(100);
    desk.goTo('list', 1);
    desk.run(2);
    // At full the look hides the GO entirely. At half it meets step 1 midway: red between 0 and
    // 100, blue between 100 and 0, pan between 20 and 80, so 50 for each.
    expect([at(100), at(50)]).toEqual([
      [100, 0, 80],
      [50, 50, 50],
    ]);
    desk.goTo('list', 0);
    // The second GO must not leap: just after it the values are still 50. Once its fade is over,
    // only the half from below has moved, to blue 0 and pan 40, and at level 0 step 0 stands
    // alone.
    expect([read(desk.after(0.01)), read(desk.run(1)), at(0)]).toEqual([
      [50, 50, 50],
      [50, 0, 40],
      [0, 0, 0],
    ]);
  });

  // Pairs of red and pan: just after the GO, after its fade, then with the look at 1 and at 0. Pan
  // goes from the 80 of the later list to 20 in both rows. Red goes along only where that list
  // replaces colours; where it adds, the look keeps red at 0 until its fader drops, and 1 percent
  // leaves 89 of 90.
  it.each([
    ['add', [0, 79, 0, 20, 89, 20, 90, 20]],
    ['replace', [1, 79, 90, 20, 90, 20, 90, 20]],
  ] as const)(
    'gives a GO what a later list took from a look on a fader, also once that is down: %s',
    (colourMode, expected) => {
      const look = (red: number, pan: number) => cue(cueValues({ f1: { dimmer: 80, red, pan } }), { id: 'look' });
      const list = (id: string, ...cues: Cue[]) =>
        cueList(
          id,
          cues.map((each, place) => step(`${id}${place}`, { ...each, fadeIn: 1 })),
        );
      // The times lie 2000 ms apart, in step with the two seconds that each handle runs before the
      // next one comes up.
      const handles = [
        { id: 'play', assignedType: 'cue-list', activatedAt: 1_000_000 },
        { id: 'look', assignedType: 'cue', activatedAt: 1_002_000, colourMode: 'replace', faderMode: 'fade-to-fader' },
        { id: 'other', assignedType: 'cue-list', activatedAt: 1_004_000, colourMode },
      ] as const;
      const desk = new Desk({
        ...rig,
        cues: [look(0, 50)],
        cueLists: [list('play', look(20, 10), look(90, 20)), list('other', look(0, 80))],
        playbacks: handles.map((each) => playback(each.id, { ...each, assignedId: each.id, level: 0 })),
      });
      for (const { id } of handles) {
        desk.fader(id, 100);
        // A list needs a GO as well as a fader; the look is a single cue and comes up by fader
        // alone.
        if (id !== 'look') desk.goTo(id, 0);
        desk.run(2);
      }
      desk.goTo('play', 1);
      const seen = [desk.after(0.01), desk.run(1)];
      for (const level of [1, 0]) {
        desk.fader('look', level);
        seen.push(desk.run(0.1));
      }
      expect(seen.flatMap((each) => ['red', 'pan'].map((key) => Math.round(each.value('f1', key) ?? -1)))).toEqual(
        expected,
      );
    },
  );

  it('lets a fade-to-fader list follow any fader, also down', () => {
    const list = cueList('list', [step('s0', cue(cueValues({ f1: { pan: 100 } })))], { faderMode: 'fade-to-fader' });
    const playbacks = [playback('pb', { assignedType: 'cue-list', assignedId: 'list', level: 0 })];
    const desk = new Desk({ ...rig, cueLists: [list], playbacks });
    desk.goTo('list', 0);
    const pan = (level: number) => {
      desk.fader('pb', level);
      return desk.after(0.05).value('f1', 'pan');
    };
    // Here the mode is set on the list, not on the playback. Pan follows the fader between rest at
    // 50 and the cue at 100, the same way up and down: 60 percent gives 50 + 0.6 × 50 = 80.
    expect([0, 50, 100, 90, 60].map(pan)).toEqual([50, 75, 100, 95, 80]);
  });

  it('follows references at the product of their levels, and ends in a circle', () => {
    const desk = twoPlaybacks({}, { dimmer: 100, pan: 10 }, { level: 50 }, { level: 0 });
    const refer = (playbackId: string) => [{ playbackId, level: 50 }];
    // `1 - place` makes each cue refer to the playback of the other, which closes the circle.
    const cues = desk.show.cues.map((each, place) => ({ ...each, playbackReferences: refer(`pb${1 - place}`) }));
    desk.change({ cues });
    const result = desk.after(0);
    // 50 percent of pb0 times 50 percent of the reference gives 25. The fader of pb1 at 0 does not
    // matter, and pan arrives unscaled.
    expect(result.value('f1', 'dimmer')).toBe(25);
    expect(result.value('f1', 'pan')).toBe(10);
    expect(result.source(1, 1)).toMatchObject({ source: 'pb0', valueGenerator: 'Playback reference' });
  });

  // The reference level of 10 acts as the fader. With nothing lit below, the look brings its
  // colours and pan at once. Over a lit cue it moves a tenth of the way: red 0 to 10, green 100 to
  // 92, pan 30 to 35.
  it.each([
    ['in its own colours', {}, [100, 20, 80]],
    ['over what lies below it', { dimmer: 100, red: 0, green: 100, pan: 30 }, [10, 92, 35]],
  ])('brings a fade-to-fader look that a cue refers to %s', (_, below, expected) => {
    const look = { dimmer: 100, red: 100, green: 20, pan: 80 };
    const fades = { level: 0, faderMode: 'fade-to-fader', colourMode: 'replace' };
    const desk = twoPlaybacks(below as Record<string, number>, look, {}, fades);
    const playbackReferences = [{ playbackId: 'pb1', level: 10 }];
    desk.change({ cues: desk.show.cues.map((each) => (each.id === 'cue0' ? { ...each, playbackReferences } : each)) });
    const result = desk.after(0);
    expect(['red', 'green', 'pan'].map((key) => result.value('f1', key))).toEqual(expected);
  });

  it('shows the programmer only where it is not blind', () => {
    const desk = new Desk(rig);
    desk.programmer = programmer({ f1: { dimmer: 100 } }, { blind: true });
    expect(bytes(desk.after(0), 1)).toEqual([0]);
    desk.options = { previewBlind: true };
    expect(bytes(desk.after(0), 1)).toEqual([255]);
  });

  it('takes any text as an id', () => {
    const desk = new Desk({ personalities: types, fixtures: [fixture('__proto__', 'lamp', 1)] });
    desk.programmer = programmer();
    // `JSON.parse` makes "__proto__" a key like any other, whereas an object literal would set the
    // prototype and leave no entry for the fixture.
    desk.programmer.values = JSON.parse(
      '{"__proto__": {"dimmer": {"value": 50, "source": "manual", "updatedAt": 0}}, "constructor": {}}',
    );
    expect(bytes(desk.after(0), 1)).toEqual([128]);
    // Makes sure that no value was written to the prototype that all plain objects share.
    expect(({} as Record<string, unknown>).dimmer).toBeUndefined();
  });
});
