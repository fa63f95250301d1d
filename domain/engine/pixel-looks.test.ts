import { describe, expect, it } from 'vitest';
import { createDefaultPixelLayers } from '../pixel-mapper/layers';
import type { EngineResult } from '../records/light';
import type { PixelMapperSnapshot } from '../records/pixel-mapper';
import type { Playback } from '../records/playback';
import { bytes, Desk } from '../testing/desk';
import { cue, cueList, cueValues, effect, fixture, master, playback, programmer, step } from '../testing/records';
import { types } from '../testing/rig';

/** One colour over the whole canvas. */
function solid(colourA: string): PixelMapperSnapshot {
  const [layer, ...others] = createDefaultPixelLayers();
  const painted = { ...layer, generator: 'solid' as const, colourA, width: 1, enabled: true };
  return { layoutId: 'layout', bpm: 120, layers: [painted, ...others] as PixelMapperSnapshot['layers'] };
}

function pixelDesk(type: string, colour: string, more: Partial<Playback> = {}, segment = 0): Desk {
  const cells = [{ id: 'cell', fixtureId: 'f1', segment, x: 1, y: 1 }];
  return new Desk({
    personalities: types,
    fixtures: [fixture('f1', type, 1)],
    pixelMapperLayouts: [{ id: 'layout', name: 'Layout', width: 3, height: 3, cells }],
    cues: [cue({}, { pixelMapper: solid(colour) })],
    playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'cue', ...more })],
  });
}

describe('pixel looks in the output', () => {
  it.each<[string, string, string, Partial<Playback>, number[]]>([
    ['drives dimmer and colours', 'rgb-spot', '#ff0000', { level: 50 }, [128, 255, 0, 0]],
    ['brings up light that comes from colour with its fader', 'rgb', '#ff8000', { level: 50 }, [128, 64, 0]],
    ['gives no colour at level 0', 'rgb', '#ff8000', { level: 0 }, [0, 0, 0]],
    ['closes filters with its fader', 'cmy', '#ff0000', { level: 50 }, [128, 255, 255]],
    [
      'crossfades on a fade-to-fader playback',
      'rgb',
      '#ffffff',
      { level: 50, faderMode: 'fade-to-fader' },
      [128, 128, 128],
    ],
    ['is dark where it is black', 'rgb-spot', '#000000', {}, [0, 0, 0, 0]],
  ])('%s', (_, type, colour, more, expected) => {
    expect(bytes(pixelDesk(type, colour, more).after(0), expected.length)).toEqual(expected);
  });

  it('drives one cell or all of them', () => {
    expect(bytes(pixelDesk('strip', '#00ff00', {}, 1).after(0), 6)).toEqual([0, 0, 0, 0, 255, 0]);
    expect(bytes(pixelDesk('strip', '#00ff00', {}, -1).after(0), 6)).toEqual([0, 255, 0, 0, 255, 0]);
  });

  it('lies over everything when it is live, and shows what masters make of it', () => {
    const desk = pixelDesk('rgb', '#ff0000');
    desk.change({ pixelMapper: { ...solid('#0000ff'), enabled: true, masterOpacity: 1, previewMode: 'full' } });
    expect(desk.after(0).source(1, 3)).toMatchObject({ source: 'Pixel Mapper Live', valueSource: 'Programmer' });
    expect(bytes(desk.after(0), 3)).toEqual([0, 0, 255]);
    desk.change({ masters: [master('half', 'intensity', { level: 50, pixelLayerIds: ['pixel-layer-1'] })] });
    expect(bytes(desk.after(0), 3)).toEqual([0, 0, 128]);
  });

  it('lets no GO into its colours when it replaces and fades to its fader', () => {
    const modes = { colourMode: 'replace', faderMode: 'fade-to-fader', activatedAt: 1 } as const;
    const desk = pixelDesk('rgb-spot', '#0000ff', modes);
    desk.change({ cueLists: [cueList('list', [step('s1', cue(cueValues({ f1: { dimmer: 100, red: 100 } })))])] });
    desk.goTo('list', 0);
    expect(bytes(desk.run(1), 4)).toEqual([255, 0, 0, 255]);
  });

  it('leaves its colours behind, also beneath an effect that comes later', () => {
    const desk = pixelDesk('rgb-spot', '#ff0000');
    desk.programmer = programmer({ f1: { dimmer: 100 } });
    desk.after(0);
    desk.fader('pb', 0);
    for (const effects of [[], [effect('rainbow-colour-scroll', ['f1'])], []]) {
      desk.change({ effects });
      const colour = bytes(desk.run(0.4), 4);
      if (effects.length > 0) expect(colour).not.toEqual([255, 255, 0, 0]);
      else expect(colour).toEqual([255, 255, 0, 0]);
    }
  });

  it('goes from one pattern to the next without a dark moment, and out without a white one', () => {
    const looks = ['#ff0000', '#0000ff'].map((colour, place) =>
      step(`s${place}`, cue({ f1: { dimmer: { value: 100 } } }, { pixelMapper: solid(colour), fadeIn: place * 2 })),
    );
    const desk = pixelDesk('rgb', '#000000');
    desk.change({ cues: [], playbacks: [], cueLists: [cueList('list', looks)] });
    desk.goTo('list', 0);
    expect(bytes(desk.run(0.1), 3)).toEqual([255, 0, 0]);
    desk.goTo('list', 1);
    expect(bytes(desk.after(0.5), 3)).toEqual([191, 0, 64]);
    expect(bytes(desk.after(1.5), 3)).toEqual([0, 0, 255]);
    const releaseState = { behaviour: 'timed', stepIndex: 1, startedAt: desk.now, duration: 2 } as const;
    desk.changeCueList('list', { active: false, releaseState });
    const [red, , blue] = bytes(desk.after(1), 3);
    expect(red).toBe(0);
    expect(blue).toBeGreaterThan(0);
    expect(bytes(desk.after(1), 3)).toEqual([0, 0, 0]);
  });

  it.each([['rgb-spot'], ['rgb'], ['cmy']])(
    'never leaps between looks and patterns, whenever a GO comes: %s',
    (type) => {
      const light = { red: 100, green: 0, blue: 0, cyan: 0, magenta: 100, yellow: 0 };
      const look = cueValues({ f1: type === 'rgb-spot' ? { dimmer: 100, ...light } : light });
      const patterns = [undefined, '#ffffff', '#000000', '#ffffff', undefined];
      const steps = patterns.map((colour, place) =>
        step(`s${place}`, cue(look, { fadeIn: 2, ...(colour && { pixelMapper: solid(colour) }) }), {
          fadeTime: 2,
          trackingMode: 'block',
        }),
      );
      const desk = pixelDesk(type, '#000000');
      desk.change({ cues: [], playbacks: [], cueLists: [cueList('list', steps)] });
      desk.goTo('list', 0);
      let last = bytes(desk.run(3), 5);
      const watch = (result: EngineResult) => {
        const now = bytes(result, 5);
        for (const [place, byte] of now.entries()) expect(Math.abs(byte - (last[place] ?? 0))).toBeLessThan(12);
        last = now;
      };
      for (const place of [1, 2, 3, 1, 0, 3, 4, 1]) {
        desk.goTo('list', place);
        desk.run(place === 3 ? 2.5 : 0.8, watch);
      }
      const releaseState = { behaviour: 'timed', stepIndex: 1, startedAt: desk.now, duration: 2 } as const;
      desk.changeCueList('list', { active: false, releaseState });
      desk.run(3, watch);
      expect(last[0]).toBe(type === 'cmy' ? 255 : 0);
    },
  );
});
