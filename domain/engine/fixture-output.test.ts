import { describe, expect, it } from 'vitest';
import type { Attribute } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import { bytes, Desk } from '../testing/desk';
import { attribute, fixture, fixtureType, master, playback, programmer } from '../testing/records';
import { types } from '../testing/rig';

describe('fixture options', () => {
  it.each<[string, Partial<Fixture>, Record<string, number>, number[]]>([
    ['invert', { attributeOptions: { pan: { invert: true } } }, { pan: 30 }, [70, 50]],
    ['offset within the limit', { attributeOptions: { pan: { offset: 10, upperLimit: 75 } } }, { pan: 70 }, [75, 50]],
    ['curve', { attributeOptions: { pan: { curve: 'ease-in' } } }, { pan: 50 }, [25, 50]],
    ['one frozen attribute', { attributeOptions: { pan: { frozen: true, freezeValue: 12 } } }, { pan: 99 }, [12, 50]],
    ['swap', { swapPanTilt: true }, { pan: 30, tilt: 60 }, [60, 30]],
    ['frozen fixture', { fixtureFrozen: true, freezeValues: { pan: 12 } }, { pan: 99, tilt: 40 }, [12, 40]],
    [
      'frozen output that stays as it was stored',
      {
        fixtureFrozen: true,
        freezeValues: { pan: 12, tilt: 34 },
        swapPanTilt: true,
        attributeOptions: { pan: { invert: true, offset: 20 } },
      },
      { pan: 99 },
      [12, 34],
    ],
  ])('%s', (_, options, values, [pan, tilt]) => {
    const desk = new Desk({ personalities: types, fixtures: [fixture('f1', 'spot', 1, options)] });
    desk.programmer = programmer({ f1: values });
    const result = desk.after(0);
    expect([result.value('f1', 'pan'), result.value('f1', 'tilt')]).toEqual([pan, tilt]);
    expect(result.storableValue('f1', 'pan')).toBe(values.pan);
  });
});

it('leaves a frozen fixture alight that colour alone had lit', () => {
  const desk = new Desk({ personalities: types, fixtures: [fixture('f1', 'rgb', 1)] });
  desk.programmer = programmer({ f1: { red: 100 } });
  const freezeValues = { ...desk.after(0).activeSources.f1 };
  desk.change({ fixtures: [fixture('f1', 'rgb', 1, { fixtureFrozen: true, freezeValues })] });
  desk.programmer = programmer();
  const frozen = desk.after(0.1);
  expect(bytes(frozen, 3)).toEqual([255, 0, 0]);
  expect(frozen.storableValue('f1', 'dimmer')).toBeUndefined();
});

describe('DMX writing', () => {
  it.each<[string, Partial<Attribute>, number, number[]]>([
    ['8 bits', {}, 50, [128, 0, 0]],
    ['8 bits, just enough for one step', {}, 0.2, [1, 0, 0]],
    ['16 bits', { fineChannel: 2, resolution: 16 }, 50, [128, 0, 0]],
    ['24 bits', { fineChannels: [2, 3] }, 100, [255, 255, 255]],
    ['more bits than channels', { resolution: 16 }, 50, [128, 0, 0]],
    ['a fine channel that does not exist', { fineChannels: [0], resolution: 16 }, 100, [255, 0, 0]],
    ['no channel', { channel: 0 }, 100, [0, 0, 0]],
  ])('%s', (_, fields, value, expected) => {
    const type = fixtureType({ id: 'one', attributes: [attribute('zoom', 'beam', 1, 0, fields)] });
    const desk = new Desk({ personalities: [type], fixtures: [fixture('f1', 'one', 2)] });
    desk.programmer = programmer({ f1: { zoom: value } });
    expect(bytes(desk.after(0), 4)).toEqual([0, ...expected]);
  });

  it('scales light by the masters and leaves movement alone', () => {
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'spot', 1), fixture('f2', 'spot', 11)],
      masters: [
        master('half', 'intensity', { level: 50, fixtureIds: ['f1'] }),
        master('grand', 'grand', { level: 50, excludedFixtureIds: ['f1'] }),
      ],
      grandMaster: 50,
    });
    desk.programmer = programmer({ f1: { dimmer: 100, pan: 100 }, f2: { dimmer: 100 } });
    const dimmed = bytes(desk.after(0), 13);
    expect([dimmed[0], dimmed[2], dimmed[12]]).toEqual([255, 64, 64]);
    desk.change({ blackout: true });
    expect(bytes(desk.after(0), 3)).toEqual([255, 128, 0]);
  });

  it('lets a master follow whatever was touched last', () => {
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'lamp', 1)],
      masters: [master('m', 'intensity', { level: 20, activatedAt: 5, fixtureIds: ['f1'] })],
      playbacks: [
        playback('pb', { assignedType: 'master', assignedId: 'm', level: 50, masterMin: 40, activatedAt: 1 }),
      ],
    });
    desk.programmer = programmer({ f1: { dimmer: 100 } });
    expect(bytes(desk.after(0), 1)).toEqual([51]);
    desk.change({ playbacks: desk.show.playbacks.map((each) => ({ ...each, activatedAt: 6 })) });
    expect(bytes(desk.after(0), 1)).toEqual([179]);
  });

  it('lays running fixture macros over everything, also in a blackout', () => {
    const desk = new Desk({ personalities: types, fixtures: [fixture('f1', 'lamp', 1)], blackout: true });
    const values = [
      { break: 1, offset: 1, value: 200 },
      { break: 2, offset: 1, value: 9 },
    ];
    desk.programmer = programmer(
      {},
      { fixtureMacroDmx: { f1: { windowId: 'window-1', runId: 'run', name: 'Reset', values } } },
    );
    const result = desk.after(0);
    expect(bytes(result, 2)).toEqual([200, 0]);
    expect(result.source(1, 1)).toMatchObject({ attribute: 'fixture-macro', source: 'Fixture macro: Reset' });
  });
});
