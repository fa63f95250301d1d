/*
 * Checks the exported programmer document against a small show, and which clipboard receives a
 * text. The first test feeds in unsorted targets and frames, some naming records the show lacks,
 * and compares the parsed JSON. The second uses stub writers in place of real clipboards.
 */
import { describe, expect, it } from 'vitest';
import { testFixture, testPersonality, testShow } from '../patch/test-records';
import { createEmptyProgrammer } from '../programmer/empty';
import type { ChannelSource, DmxFrame } from '../records/light';
import type { Palette } from '../records/palettes';
import { copyTextToClipboard, programmerOutputJson } from './export';

/**
 * The fixtures stand as 9, then 2, so the expected order 2, 9 shows that the export sorts by
 * number.
 */
const show = testShow({
  fixtures: [
    testFixture('bar', { fixtureNumber: 9, selected: true }),
    testFixture('spot', { fixtureNumber: 2, selected: true }),
  ],
  personalities: [testPersonality('spot', 'dimmer pan')],
  palettes: [{ id: 'blue', number: 3, name: 'Blue', type: 'colour' } as Palette],
});
const manual = { value: 40, source: 'manual', updatedAt: 5 } as const;

describe('the programmer as a document', () => {
  it('names what it speaks of: fixtures, cells, palettes and whoever drives a channel', () => {
    const home: ChannelSource = { fixtureId: 'spot', attribute: 'dimmer', source: 'Home', value: 0 };
    // The targets stand in the reverse of their expected order. The show has no fixture 'gone' and
    // no palette 'deleted', so both must come through as bare ids.
    const programmer = {
      ...createEmptyProgrammer(),
      values: {
        gone: { tilt: manual },
        'bar.cell-2': { red: { ...manual, paletteId: 'blue' }, dimmer: { ...manual, paletteId: 'deleted' } },
        spot: { dimmer: manual },
      },
    };
    // Index 0 is channel 1, while sources are keyed by channel number: key 1 belongs to the value
    // 0, and channel 2 has no source and must give null.
    const channels = new Uint8Array([0, 102]);
    const frames: DmxFrame[] = [
      { universe: 2, channels: new Uint8Array(1), sources: {} },
      { universe: 1, channels, sources: { 1: home } },
    ];
    const text = programmerOutputJson(show, programmer, frames);
    // Checked on the text itself, since parsing would lose the indent.
    expect(text.startsWith('{\n  "format": "kestrane-programmer-state",\n  "schemaVersion": 2')).toBe(true);
    // toMatchObject lets objects have further properties, but arrays must agree in length and
    // order, so the sorting is tested here as well.
    expect(JSON.parse(text)).toMatchObject({
      blind: false,
      selectedFixtures: [{ number: 2 }, { id: 'bar', number: 9, name: 'bar' }],
      programmedTargets: [
        { targetId: 'spot', values: { dimmer: { value: 40, source: 'manual' } } },
        {
          fixture: { id: 'bar', number: 9 },
          segmentId: 'cell-2',
          values: {
            dimmer: { paletteId: 'deleted' },
            red: { paletteId: 'blue', paletteNumber: 3, paletteName: 'Blue', paletteType: 'colour' },
          },
        },
        { targetId: 'gone', fixture: { id: 'gone' } },
      ],
      dmxOutput: {
        universes: [
          {
            universe: 1,
            channels: [
              {
                channel: 1,
                dmxValue: 0,
                source: {
                  fixture: { number: 2, type: 'Spot' },
                  attribute: { key: 'dimmer', name: 'dimmer', value: 0 },
                  valueSource: 'Home',
                  valueGenerator: 'Default',
                },
              },
              { channel: 2, dmxValue: 102, source: null },
            ],
          },
          { universe: 2 },
        ],
      },
    });
  });

  it('goes to the clipboard that there is, and says why when it does not', async () => {
    const texts: string[] = [];
    const page = async (text: string) => void texts.push(text);
    expect(await copyTextToClipboard('a', async () => ({ ok: true }), page)).toBe('desktop');
    expect(await copyTextToClipboard('b', undefined, page)).toBe('browser');
    // Only 'b' arrived: the page writer was also given with 'a', but the desktop one took
    // precedence.
    expect(texts).toEqual(['b']);
    // A refusal by the desktop is an error, even with a page writer at hand.
    await expect(copyTextToClipboard('c', async () => ({ ok: false }), page)).rejects.toThrow('rejected the text');
    await expect(copyTextToClipboard('d')).rejects.toThrow('Clipboard access is unavailable');
  });
});
