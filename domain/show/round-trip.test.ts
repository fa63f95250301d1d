import { describe, expect, it } from 'vitest';
import { seededRandom } from '../core/order';
import type { Show } from '../records/show';
import { createNewShow } from '../show-file/new-show';
import { normaliseShow } from '../show-file/normalise';
import { serialiseShow } from '../show-file/serialise';
import { validateShow } from '../show-file/validation';

/** A show with something of every kind in it. */
function richShow(): Show {
  const show = createNewShow({ name: 'Tour' });
  const [model] = show.fixtures;
  const [cue] = show.cues;
  const targets = Array.from({ length: 6 }, (_, index) => `spot-${index + 1}`);
  const look = (spread: number) =>
    Object.fromEntries(
      targets.map((id, index) => [
        id,
        { dimmer: { value: 70 }, red: { value: index * 10, paletteId: 'red' }, pan: { value: index * spread } },
      ]),
    );
  const cues = [1, 2, 3].map((number) => ({ ...cue, id: `cue-${number}`, number, values: look(number) }));
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><path d="M0 0L8 8"/></svg>';
  return normaliseShow({
    ...show,
    dmxUniverseCount: 9,
    fixtures: targets.map((id, index) => ({
      ...model,
      id,
      fixtureNumber: index + 1,
      universe: index + 1,
      powerSourceId: 'mains',
      dmxBreaks: { 2: { universe: 9, address: 3 } },
      attributeOptions: { pan: { invert: true } },
    })),
    groups: [{ id: 'g', number: 1, name: 'Spots', fixtureIds: targets, buttonDrawingId: 'cross' }],
    palettes: [
      { id: 'red', number: 1, name: 'Red', type: 'colour', fadeTime: 2, buttonSvg: drawing, values: look(0) },
      { id: 'grid', number: 1, name: 'Grid', type: 'pixel-map', pixelMapper: show.pixelMapper },
    ],
    cues,
    cueLists: [
      {
        id: 'act',
        name: 'Act 1',
        timecodeSource: 'ltc',
        showCuePlayback: { showCueId: 'night', songId: 'opener', localTime: 3, anchoredAt: 0, running: true },
        active: true,
        audioTimeline: { asset: { name: 'a.mp3', path: '/a.mp3', dataUrl: 'data:audio/mpeg,x' }, waveform: [1] },
        steps: cues.map((entry) => ({ id: `step-${entry.id}`, cue: entry, followMode: 'timecode', timecodeStart: 4 })),
      },
    ],
    showCues: [
      { id: 'night', name: 'Night', songs: [{ id: 'opener', name: 'Opener', cueListId: 'act' }], running: true },
    ],
    masters: [{ id: 'm', type: 'speed', fixtureIds: targets, colourPaletteId: 'red' }],
    playbacks: [
      { id: 'fader', pageId: 'page-1', handleNumber: 1, assignedType: 'master', assignedId: 'm' },
      { id: 'mapped', pageId: 'page-1', handleNumber: 4 },
      { id: 'shown', pageId: 'page-2', handleNumber: 5 },
    ],
    midiMappings: [{ id: 'midi', targetId: 'playback:mapped:select', messageType: 'note' }],
    views: [
      {
        id: 'view',
        windows: [{ view: 'control-layout', controlLayout: { items: [{ kind: 'playback', targetId: 'shown' }] } }],
      },
    ],
    powerSources: [{ id: 'mains', name: 'Mains', circuitNumber: 2 }],
    buttonDrawings: [{ id: 'cross', name: 'Cross', svg: drawing }],
    macros: [
      { id: 'macro', steps: [{ kind: 'loop', count: 2, steps: [{ id: 'rest', kind: 'wait', durationMs: 4 }] }] },
    ],
    outputDevices: [{ id: 'node' }],
    networkInterfaces: [{ id: 'eth0' }],
    fixtureExchanges: [
      {
        id: 'swap',
        originalFixtures: [{ ...model, id: 'old' }],
        replacementFixtureIds: ['spot-1'],
        replacementPersonalityId: model?.personalityId,
      },
    ],
    mvrScene: { version: '1.6', assets: [{ fileName: 'a.glb', dataUrl: 'data:,x' }] },
  });
}

const textOf = (show: Show) => JSON.stringify(serialiseShow(show));

describe('saving and opening', () => {
  it('gives the same show back, and the same bytes when it is saved again', () => {
    const show = richShow();
    const text = textOf(show);
    expect(validateShow(JSON.parse(text))).toEqual({ valid: true, errors: [], warnings: [] });
    const opened = normaliseShow(JSON.parse(text));
    expect(JSON.parse(textOf(opened))).toEqual(JSON.parse(text));
    expect(textOf(opened) === text).toBe(true);

    const { cues, palettes, fixtures, groups, views, masters, dmxUniverses, macros, visualiserLayout } = show;
    expect(opened).toMatchObject({ cues, palettes, fixtures, groups, views, masters, macros, visualiserLayout });
    expect(opened.dmxUniverses).toEqual(dmxUniverses);
  });

  it('leaves out what runs and what is as it was made', () => {
    const saved = serialiseShow(richShow()) as never as Show;
    expect(saved.effects).toEqual([]);
    expect(saved.showCues[0]).toMatchObject({ running: false });
    expect(saved.cueLists[0]).toMatchObject({ active: false, audioTimeline: { asset: { path: '/a.mp3' } } });
    expect(saved.cueLists[0]).not.toHaveProperty('showCuePlayback');
    expect(saved.cueLists[0]?.audioTimeline?.asset).not.toHaveProperty('dataUrl');
    expect([saved.dmxUniverseCount, saved.dmxUniverses]).toEqual([9, []]);
    expect(saved.personalities).toEqual([]);
  });

  it('keeps the empty handles that a controller or a control layout names', () => {
    const opened = normaliseShow(JSON.parse(textOf(richShow())));
    const found = ['fader', 'mapped', 'shown'].map((id) => opened.playbacks.find((playback) => playback.id === id));
    expect(found.map((playback) => [playback?.pageId, playback?.handleNumber])).toEqual([
      ['page-1', 1],
      ['page-1', 4],
      ['page-2', 5],
    ]);
    expect(JSON.parse(textOf(opened)).playbacks).toHaveLength(3);
  });

  it('packs types and audio for a journey', () => {
    const saved = serialiseShow(richShow(), undefined, { packageFixturePersonalities: true, packageAudioAssets: true });
    expect(saved).toMatchObject({
      fixturePersonalityMode: 'packaged',
      personalities: [{ id: 'martin-mac-viper-profile-16ch' }],
      cueLists: [{ audioTimeline: { asset: { storageMode: 'embedded', dataUrl: 'data:audio/mpeg,x' } } }],
    });
  });
});

const namedErrors =
  /^(Unsupported show storage encoding|Invalid fixture-type values|Invalid fixture-type value group|Fixture-type values reference an incompatible or missing fixture|Conflicting fixture-type attribute values|Cannot resolve palette reference .*)\.$/s;
const junk = [
  'null',
  'true',
  '-1',
  '1.5',
  '5e9',
  '1e999',
  '""',
  '"x"',
  '"__proto__"',
  '[]',
  '{}',
  '[null]',
  '{"id":"__proto__"}',
];

/** Removes, replaces or renames one value somewhere in the document. */
function damage(document: unknown, random: () => number): void {
  let place = document as Record<string, unknown>;
  for (;;) {
    const keys = Object.keys(place);
    const key = keys[Math.floor(random() * keys.length)];
    if (key === undefined) return;
    const value = place[key];
    if (typeof value === 'object' && value !== null && random() < 0.8) {
      place = value as Record<string, unknown>;
      continue;
    }
    const kind = random();
    if (kind < 0.3) Array.isArray(place) ? place.splice(Number(key), 1) : delete place[key];
    else if (kind < 0.9) place[key] = JSON.parse(junk[Math.floor(random() * junk.length)] ?? 'null');
    else Object.defineProperty(place, '__proto__', { value, enumerable: true, configurable: true, writable: true });
    return;
  }
}

it('opens damaged files whole or refuses them with a named error', { timeout: 30_000 }, () => {
  const random = seededRandom('damage');
  const show = richShow();
  const files = [textOf(show), JSON.stringify(show)];
  let opened = 0;
  for (let round = 0; round < 150; round += 1) {
    const document = JSON.parse(files[round % 2] ?? '');
    for (let hits = 0; hits <= round % 4; hits += 1) damage(document, random);
    expect(() => validateShow(document)).not.toThrow();
    let loaded: Show;
    try {
      loaded = normaliseShow(document);
    } catch (error) {
      expect((error as Error).message).toMatch(namedErrors);
      continue;
    }
    expect(() => normaliseShow(JSON.parse(textOf(loaded)))).not.toThrow();
    opened += 1;
  }
  expect(opened).toBeGreaterThan(100);
  expect(Object.getOwnPropertyNames(Object.prototype).filter((name) => Object.keys(show).includes(name))).toEqual([]);
  for (const inherited in {}) expect.fail(`Every object now has ${inherited}`);
});
