/*
 * Packs a small show, sends it through JSON and unpacks it, to prove that the short form loses
 * nothing, follows changes and fails with a clear error when damaged. The values are chosen so
 * that some are shared by a fixture type, some stand in a palette and some differ. A second group
 * hands shows straight to filterReferencedCues and counts the cues that stay.
 */
import { describe, expect, it } from 'vitest';
import type { CueValues } from '../records/cues';
import type { Show } from '../records/show';
import { createDefaultShow } from './defaults';
import { filterReferencedCues } from './referenced-cues';
import { packShow, unpackShow } from './storage';

const spots = ['spot-a', 'spot-b', 'spot-c'];
const red = 'palette-red';

/** Three spots and a wash; a cue of the spots that takes its red from a palette. */
function smallShow(): Show {
  const show = createDefaultShow();
  const [model] = show.fixtures;
  const [cue] = show.cues;
  const [palette] = show.palettes;
  if (!model || !cue || !palette) throw new Error('The demo content is missing');
  const fixtures = [...spots, 'wash'].map((id, index) => ({
    ...model,
    id,
    fixtureNumber: index + 1,
    personalityId: id === 'wash' ? 'generic-rgbw-5ch' : 'martin-mac-viper-profile-16ch',
  }));
  const redOf = (value: number) => ({ red: { value } });
  return {
    ...show,
    fixtures,
    visualiserLayout: {},
    palettes: [{ ...palette, id: red, values: { 'spot-a': redOf(10), 'spot-b': redOf(20), 'spot-c': redOf(30) } }],
    cues: [{ ...cue, values: cueValues() }],
    cueLists: [],
    playbacks: [{ ...(show.playbacks[0] as Show['playbacks'][0]), assignedType: 'cue', assignedId: cue.id }],
  };
}

/**
 * The reds are 10, 20 and 30, but each equals the palette's value for its spot, so all three pack
 * to the same bare reference and can be shared. The pans differ and stay with their spots, and the
 * wash is alone in its type.
 */
function cueValues(): CueValues {
  const look = (value: number, pan: number) => ({
    dimmer: { value: 80, timing: { fadeTime: 2 } },
    red: { value, paletteId: red },
    pan: { value: pan },
  });
  return { 'spot-a': look(10, 1), 'spot-b': look(20, 2), 'spot-c': look(30, 3), wash: { dimmer: { value: 5 } } };
}

/**
 * JSON drops undefined members, such as the fixtureTypeValues of a cue without groups, and gives a
 * copy that can be spoilt without touching what packValues remembers.
 */
const asFile = (show: Show) => JSON.parse(JSON.stringify(packShow(show)));

describe('packed shows', () => {
  it('name what fixtures of a type share only once and give everything back', () => {
    const show = smallShow();
    const file = asFile(show);
    expect(file.cues[0].fixtureTypeValues).toEqual([
      {
        personalityId: 'martin-mac-viper-profile-16ch',
        fixtureIds: spots,
        values: { dimmer: { value: 80, timing: { fadeTime: 2 } }, red: { paletteId: red } },
      },
    ]);
    expect(file.cues[0].values).toEqual({
      'spot-a': { pan: { value: 1 } },
      'spot-b': { pan: { value: 2 } },
      'spot-c': { pan: { value: 3 } },
      wash: { dimmer: { value: 5 } },
    });
    const opened = unpackShow(file) as unknown as Show;
    expect(opened.cues[0]?.values).toEqual(cueValues());
    expect(opened.palettes[0]?.values).toEqual(show.palettes[0]?.values);
    expect(opened.fixtures.map(({ model, selected }) => [model, selected])).toEqual(
      show.fixtures.map(({ model }) => [model, false]),
    );
    expect(unpackShow(opened as never)).toBe(opened);
  });

  it('keep short values as they are when a group would be longer', () => {
    const show = smallShow();
    const [cue] = show.cues;
    // Set before the first packing: packValues remembers by the cue object and then compares only
    // types and palettes, so values exchanged later inside the same cue would go unseen.
    if (cue) cue.values = { 'spot-a': { pan: { value: 1 } }, 'spot-b': { pan: { value: 1 } } };
    expect(asFile(show).cues[0]).not.toHaveProperty('fixtureTypeValues');
  });

  it('follow a change of a palette, of a type and of the cue itself', () => {
    const show = smallShow();
    const before = packShow(show);
    expect(packShow(show).cues).toEqual(before.cues);
    // The cue object stays the same, so its remembered form must be given up because the palette
    // is gone. The 20 is then written out beside the reference.
    const without = { ...show, palettes: [] };
    expect(asFile(without).cues[0].values['spot-b'].red).toEqual({ value: 20, paletteId: red });
    const [first, ...others] = show.fixtures;
    // A remembered group would still list the first spot under its old type, and unpacking would
    // refuse it.
    const exchanged = { ...show, fixtures: [{ ...first, personalityId: 'generic-rgbw-5ch' } as never, ...others] };
    expect(unpackShow(asFile(exchanged)).cues).toEqual(unpackShow(asFile(show)).cues);
  });

  it('take a key from a file as an ordinary one', () => {
    const show = smallShow();
    const [cue] = show.cues;
    // JSON.parse makes an own key of __proto__, where an object literal would set the prototype.
    if (cue) cue.values = JSON.parse('{"__proto__":{"__proto__":{"value":1}},"spot-a":{"constructor":{"value":2}}}');
    const [opened] = unpackShow(asFile(show)).cues as Show['cues'];
    expect(JSON.stringify(opened?.values)).toBe(JSON.stringify(cue?.values));
    expect(Object.keys({})).toEqual([]);
    // The in operator follows the prototype chain, so a value that had landed on Object.prototype
    // would show here.
    expect('value' in {}).toBe(false);
  });

  // Each row breaks a good file in one place. The wash is not of the group's type, the dimmer of
  // spot-a is already in the group, and red has no number of its own once its palette is gone.
  it.each<[string, (file: ReturnType<typeof asFile>) => unknown]>([
    ['Unsupported show storage encoding.', (file) => (file.storageEncoding = 'fixture-types-v2')],
    ['Invalid fixture-type values.', (file) => (file.cues[0].fixtureTypeValues = {})],
    ['Invalid fixture-type value group.', (file) => (file.cues[0].fixtureTypeValues = [{ fixtureIds: spots }])],
    [
      'Fixture-type values reference an incompatible or missing fixture.',
      (file) => file.cues[0].fixtureTypeValues[0].fixtureIds.push('wash'),
    ],
    ['Conflicting fixture-type attribute values.', (file) => (file.cues[0].values['spot-a'].dimmer = { value: 1 })],
    [`Cannot resolve palette reference ${red} for spot-a.red.`, (file) => (file.palettes = [])],
  ])('fail with "%s"', (error, spoil) => {
    const file = asFile(smallShow());
    spoil(file);
    expect(() => unpackShow(file)).toThrow(error);
  });
});

describe('cues that nothing names', () => {
  const named = (parts: Partial<Show>) => {
    // The small show has no cue lists, so without its playback nothing names its one cue, and the
    // parts given decide between 0 and 1.
    const show = { ...smallShow(), playbacks: [], ...parts };
    return filterReferencedCues(show).length;
  };
  const macro = (input: object) => [{ steps: [{ kind: 'action', input }] }] as never;

  // The controller's text is split at its colons to find the id. The macro's text has none, so
  // only the search through the macros' JSON finds it there.
  it.each<[string, Partial<Show>, number]>([
    ['are not stored', {}, 0],
    ['are named by a controller', { midiMappings: [{ targetId: 'cue:cue-open-white:go' }] as never }, 1],
    ['are named by a key', { externalTriggers: [{ 'cue-open-white': 1 }] }, 1],
    ['are named within a macro', { macros: macro({ text: 'go cue-open-white now' }) }, 1],
    ['all stay for a macro that computes values', { macros: macro({ mode: 'calculated' }) }, 1],
  ])('%s', (_, parts, count) => expect(named(parts)).toBe(count));
});
