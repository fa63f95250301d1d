/*
 * Pins down what a show looks like after loading, for new, damaged and older input. Many cases
 * hand a small raw object to normaliseShow and compare a few fields of the finished show, so a
 * step is judged together with the later steps that change its result. The cases for a new show
 * start from createNewShow, and one of them goes on to calculate DMX frames, which ties the
 * default palettes and cue lists to real output values.
 */
import { describe, expect, it } from 'vitest';
import { calculateDmxFrames } from '../engine/calculate';
import { builtInPersonalities } from '../fixtures/built-in-types';
import { createEmptyProgrammer } from '../programmer/empty';
import type { CueValues } from '../records/cues';
import { createNewShow } from './new-show';
import { normaliseShow } from './normalise';

/**
 * A built-in type, which normaliseShow knows without being given a library. Its 16 channels matter
 * for the addresses expected below.
 */
const viper = { personalityId: 'martin-mac-viper-profile-16ch' };
const fixture = (parts: object) => ({ ...viper, ...parts });

describe('a new show', () => {
  it('has something to play, and handles for three pages', () => {
    const show = createNewShow({ name: 'Tour', hasTouchScreen: true });
    expect(show).toMatchObject({ name: 'Tour', version: 5, dmxUniverseCount: 1, fixturePersonalityMode: 'references' });
    expect(show.fixtures.map(({ id, address }) => [id, address])).toEqual([['fixture-default-mac-viper', 1]]);
    // Three pages with twelve handles each.
    expect(show.playbacks).toHaveLength(36);
    // The first handle is already up and active, so the demo cue list needs no more than a start.
    expect(show.playbacks[0]).toMatchObject({ id: 'pb-1-1', assignedId: 'cue-list-demo', level: 100, active: true });
    expect(show.dmxUniverses[0]?.outputRoutes).toMatchObject([{ protocol: 'artnet', universe: 0, enabled: true }]);
    expect(show.patchLocations[0]?.sceneObjectId).toBe(show.sceneObjects[0]?.id);
    // This follows from the touch screen named at the top of the case.
    expect(show.userSettings).toContainEqual({ key: 'onscreenKeyboardEnabled', value: true });
    expect(show.personalities.map(({ id }) => id)).toEqual([viper.personalityId]);
    expect(show.rigDrawings.sheets).toHaveLength(1);
  });

  it('is dark until a hand lights it, and then gives what its names say', () => {
    const show = createNewShow();
    const [lamp] = show.fixtures;
    // Dimmer, red, green and blue of the lamp.
    const light = (values: CueValues = {}, cueLists = show.cueLists) => {
      // The values of a palette are put into the programmer as if a hand had recalled them, with
      // the source and time that held values carry.
      const held = Object.entries(values[lamp?.id ?? ''] ?? {}).map(([key, { value }]) => [
        key,
        { value, source: 'palette', updatedAt: 1 },
      ]);
      const programmer = { ...createEmptyProgrammer(), values: { [lamp?.id ?? '']: Object.fromEntries(held) } };
      // The clock is given in seconds and set five seconds ahead, so a cue that starts now has had
      // time to fade in.
      const [frame] = calculateDmxFrames({ ...show, cueLists }, programmer, {}, Date.now() / 1000 + 5).frames;
      // The picked channels fit only while the lamp stands at address 1 of the first frame.
      return [5, 13, 14, 15].map((channel) => frame?.channels[channel]);
    };
    // The first handle is up at 100, yet nothing shines, because the cue list behind it has not
    // been started.
    expect(light()).toEqual([0, 0, 0, 0]);
    // Both palettes also raise the dimmer, the first of the four values. Without that a recalled
    // colour would stay invisible on a dark lamp.
    expect(show.palettes.map(({ name, values }) => [name, light(values)])).toEqual([
      ['Open White', [255, 255, 255, 255]],
      ['Blue', [255, 0, 0, 255]],
    ]);
    // The start is written in milliseconds, unlike the time given to the calculation above.
    const started = show.cueLists.map((list) => ({ ...list, active: true, stepStartedAt: Date.now() }));
    expect(light({}, started)).toEqual([255, 255, 255, 255]);
  });

  it('comes out of an empty object too, with fresh handles', () => {
    const show = normaliseShow({});
    expect(show).toMatchObject({ name: 'Kestrane Show', fixtures: [{ fixtureNumber: 1 }], dmxUniverseCount: 1 });
    expect(show.playbacks.map(({ handleNumber }) => handleNumber)).toHaveLength(36);
    // A file without handles does not take over those of the default show. The pages are filled
    // with newly made ones, whose ids differ.
    expect(show.playbacks[0]?.id).not.toBe('pb-1-1');
  });
});

describe('loaded fixtures', () => {
  it('get numbers, addresses and universes that the patch can hold', () => {
    const show = normaliseShow({
      fixtures: [{ fixtureNumber: 5 }, { fixtureNumber: 5, universe: 3, address: 600 }, { fixtureNumber: 6 }].map(
        fixture,
      ),
    });
    // The second 5 moves on to 6, which pushes the stored 6 to 7. Address 600 becomes 497, the
    // last one from which 16 channels still end at 512. The first and third lamp share address 1,
    // since overlaps are left alone.
    expect(show.fixtures.map(({ fixtureNumber, universe, address }) => [fixtureNumber, universe, address])).toEqual([
      [5, 1, 1],
      [6, 3, 497],
      [7, 1, 1],
    ]);
    // Without a stored count the gap is not filled, so there is no universe 2 between these.
    expect(show.dmxUniverses.map(({ universe, enabled }) => [universe, enabled])).toEqual([
      [1, true],
      [3, false],
    ]);
    // An empty patch is respected. Only a missing list brings in the default fixture.
    expect(normaliseShow({ fixtures: [] }).fixtures).toEqual([]);
  });

  it('keep only what the output can calculate with', () => {
    const [lamp] = normaliseShow({
      fixtures: [
        fixture({
          dmxBreaks: { 2: { universe: 0, address: 0 }, 3: { universe: 1, address: 9 } },
          attributeOptions: { pan: { invert: true, lowerLimit: '5', offset: 2, curve: 'steep' } },
        }),
      ],
    }).fixtures;
    // Break 2 names universe 0 and address 0, which do not exist, so it goes while break 3 stays.
    expect(lamp).toMatchObject({ dmxBreaks: { 3: { universe: 1, address: 9 } } });
    // The match above ignores additional keys, so the absence of break 2 needs a check of its own.
    expect(lamp?.dmxBreaks).not.toHaveProperty('2');
    // The limit is text and the curve is an unknown word, so both are dropped and the two usable
    // options stay.
    expect(lamp?.attributeOptions?.pan).toEqual({ invert: true, offset: 2 });
  });

  it('select all cells when their list is missing', () => {
    // A type with two cells, brought along by the file itself and not part of the built-in
    // library.
    const cells = { id: 'bar', attributes: [{ key: 'dimmer', channel: 1 }], segments: [{ id: 'a' }, { id: 'b' }] };
    const bar = (parts: object) => ({ personalityId: 'bar', ...parts });
    const { fixtures, fixtureSelectionOrder } = normaliseShow({
      personalities: [cells],
      fixtures: [bar({ id: 'x', selected: true }), bar({ selectedSegmentIds: ['a'] })],
    });
    // The selected bar has no list and so gets both cells. The other is not selected, so its
    // stored list is emptied.
    expect(fixtures.map(({ selectedSegmentIds }) => selectedSegmentIds)).toEqual([['a', 'b'], []]);
    // The file has no selection order, so it is rebuilt from the selected fixtures.
    expect(fixtureSelectionOrder).toEqual(['x']);
  });

  it('keep the way back from an exchange while its type is only known by name', () => {
    // The same record twice, differing in the type to go back to.
    const exchange = (type: string) => ({
      id: type,
      replacementFixtureIds: ['a'],
      originalFixtures: [{ id: 'old', personalityId: type }],
      replacementPersonalityId: viper.personalityId,
    });
    const show = normaliseShow({
      fixtures: [fixture({ id: 'a' })],
      personalityReferences: [{ id: 'away', manufacturer: 'Acme', model: 'Spot', mode: '8 bit' }],
      fixtureExchanges: [exchange('away'), exchange('unknown')],
    });
    // Neither type is in the file, but a reference names the first, so that exchange stays. The
    // fixture id was not stored and comes out as that of the replacement.
    expect(show.fixtureExchanges.map(({ id, fixtureId }) => [id, fixtureId])).toEqual([['away', 'a']]);
  });
});

describe('numbers beyond reason', () => {
  it('fill neither universes nor pages', () => {
    const show = normaliseShow({
      dmxUniverseCount: 5e9,
      fixtures: [fixture({ universe: 1e12 })],
      playbacks: [
        { pageId: 'page-1', handleNumber: 5_000_000, assignedType: 'macro' },
        { pageId: 'page-2', handleNumber: 30 },
      ],
      views: [{ windows: [{ view: 'playbacks', playbacksPerPage: 24 }] }],
    });
    // Both the fixture and the stored count far exceed the highest universe, so both end at it.
    expect(show.fixtures[0]?.universe).toBe(63999);
    expect(show.dmxUniverses).toHaveLength(63999);
    // The file has no pages, so these are the three default ones, whose ids the stored handles
    // name.
    const numbers = show.playbackPages.map(({ id }) =>
      show.playbacks.filter(({ pageId }) => pageId === id).map(({ handleNumber }) => handleNumber),
    );
    // The third page has no stored handle and follows the window with 24 places.
    expect(numbers.map((list) => [list.length, list.at(-1)])).toEqual([
      [1001, 5_000_000],
      [30, 30],
      [24, 24],
    ]);
  });
});

describe('shows of older versions', () => {
  it('take over what has moved or changed its name', () => {
    // One file carries many old shapes at once. Version 3 is below the limit of 4 under which
    // views count as old.
    const show = normaliseShow({
      version: 3,
      fixtures: [fixture({ id: 'a', fixtureNumber: 7 })],
      views: [{ windows: [{ view: 'palettes', paletteSwitcherTypes: ['colour', 'beam'] }, { view: 'dmx' }] }],
      palettes: [
        { id: 'p1', type: 'beam', number: 3 },
        { id: 'p2', type: 'focus', number: 3, fadeTime: 3.26 },
        { id: 'p3', type: 'intensity', name: '75%' },
      ],
      pixelMapperPalettes: [{ id: 'px', name: 'Fire' }],
      visualiserLayout: { a: { x: 10, y: 20, elevation: -0.9 }, gone: { x: 1 } },
      dmxUniverses: [{ universe: 1, protocol: 'sacn', enabled: true }],
      cueLists: [{ timecodeSource: 'artnet-sacn' }],
      pixelMapper: { layers: [{ generator: 'circle-chase' }] },
      midiMappings: ['palette:focus:3:recall', 'fixture:a:select', 'ui:drawer-programmer:button:highlight:0'].map(
        (targetId) => ({ targetId, messageType: 'note' }),
      ),
    });
    // The dmx window turns into the patch, and a switcher that knew beam gains gobo beside it.
    expect(
      show.views[0]?.windows.map(({ view, title, paletteSwitcherTypes }) => [view, title, paletteSwitcherTypes]),
    ).toEqual([
      ['palettes', 'Colour Palettes', ['colour', 'beam', 'gobo']],
      ['patch', 'Patch', expect.anything()],
    ]);
    // Focus palettes become beam palettes, where 3 is taken, so this one moves to 4. Its fade time
    // is renamed and rounded from 3.26 to 3.3.
    expect(show.palettes.map(({ type, number, name, fadeInTime }) => [type, number, name, fadeInTime])).toEqual([
      ['beam', 3, 'Palette', undefined],
      ['beam', 4, 'Palette', 3.3],
      ['intensity', 1, 'Dimmer 75%', undefined],
      ['pixel-map', 1, 'Fire', undefined],
    ]);
    // The placement of a fixture that is not in the patch is gone.
    expect(Object.keys(show.visualiserLayouts[0]?.fixtures ?? {})).toEqual(['a']);
    // The old flat elevation has become the height in the 3D position.
    expect(show.visualiserLayout.a?.position3D?.y).toBe(-0.9);
    // This asks for the very same object, not an equal copy: the older field stays a second name
    // for the placements of the active layout.
    expect(show.visualiserLayout).toBe(show.visualiserLayouts[0]?.fixtures);
    // The protocol once stood on the universe itself and now makes up its first route.
    expect(show.dmxUniverses[0]?.outputRoutes).toMatchObject([{ protocol: 'sacn', universe: 1, multicast: true }]);
    // No clocks were stored. This one is made because the cue list listens to such a source.
    expect(show.timecodeClocks?.map(({ id }) => id)).toEqual(['timecode-clock-artnet']);
    expect(show.cueLists[0]).toMatchObject({ timecodeSource: 'artnet', timecodeClockId: 'timecode-clock-artnet' });
    expect(show.pixelMapper.layers.map(({ generator }) => generator)[0]).toBe('ripple');
    // The first target follows its palette to the new type and number, the second goes from
    // fixture id to fixture number, and the third takes the new name of the panel.
    expect(show.midiMappings.map(({ targetId }) => targetId)).toEqual([
      'palette:beam:4:recall',
      'fixture:7:select',
      'ui:workspace-programmer:button:highlight:0',
    ]);
  });

  it('empty the handles of masters that are gone, in their place', () => {
    const master = (assignedId: string, handleNumber: number) => ({
      id: `pb-${assignedId}`,
      pageId: 'page-1',
      handleNumber,
      assignedType: 'master',
      assignedId,
    });
    const { playbacks } = normaliseShow({
      masters: [{ id: 'speed', type: 'speed' }],
      playbacks: [master('gone', 1), master('speed', 2)],
    });
    // The handle keeps its id and its place at the front although its master is missing.
    expect(playbacks[0]).toMatchObject({ id: 'pb-gone', assignedType: 'empty' });
    // No range was stored, so the one for a speed master is filled in.
    expect(playbacks[1]).toMatchObject({ assignedId: 'speed', masterMin: 0, masterMax: 200 });
  });
});

it('takes ids from a file as they are', () => {
  // Parsing creates an own key with this name, whereas an object literal would set the prototype
  // instead.
  const values = JSON.parse('{"__proto__":{"__proto__":{"value":1}}}');
  const { cues } = normaliseShow({ cues: [{ values }], palettes: [{ id: '__proto__', values }] });
  // Written as text, both sides show their own keys, so an entry that had vanished into a
  // prototype would be missed.
  expect(JSON.stringify(cues[0]?.values)).toBe(JSON.stringify(values));
  expect(Object.getPrototypeOf(cues[0]?.values)).toBeNull();
  // A fresh object must not have gained the field, which would mean that loading had written to
  // the shared prototype.
  expect('value' in {}).toBe(false);
});

it('finds the types of a show in the library of the desk', () => {
  const [dimmer] = builtInPersonalities;
  // The same type as in the file, but under another id, as happens when two desks each import it.
  const library = [{ ...dimmer, id: 'mine', model: 'Spot', sourceUuid: 'u1' } as never];
  const show = normaliseShow(
    {
      fixtures: [{ personalityId: 'theirs' }],
      personalityReferences: [{ id: 'theirs', manufacturer: 'Generic', model: 'Spot', mode: '1CH ', sourceUuid: 'u1' }],
    },
    library,
  );
  // The type is found despite the foreign id and the trailing space in the mode. It takes the id
  // used in the file, so the fixture still finds it.
  expect(show.personalities).toMatchObject([{ id: 'theirs', model: 'Spot', footprint: 1 }]);
});
