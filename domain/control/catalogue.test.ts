/*
 * Builds the catalogue from a new show and checks it from several sides. The first tests look at
 * ids, labels and paths of the targets themselves, and at the agreement between their labels and
 * the loading of mappings. The later ones pass the same catalogue to the picker and to the list of
 * mappings, which search and group by what it says. Many expected values depend on the content of
 * the new show, so a change there shows up here as well.
 */
import { describe, expect, it } from 'vitest';
import type { MidiMapping } from '../records/control';
import type { Show } from '../records/show';
import { createNewShow } from '../show-file/new-show';
import { buildControllableTargets, findTarget } from './catalogue';
import { filterMappings, groupMappings } from './mapping-list';
import { normaliseMidiMapping } from './mappings';
import { findTargets, pathColumns } from './picker';
import { readTarget, targetForms } from './target-forms';
import { migrateMappingTarget } from './targets';

function demoShow(change: (show: Show) => void = () => {}): Show {
  // All fixtures are selected, so that targets for the attributes of selected fixtures exist too.
  // The change comes last and can undo this.
  const show = createNewShow();
  for (const fixture of show.fixtures) fixture.selected = true;
  change(show);
  return show;
}

/**
 * The target's id also serves as the mapping's own id, unless the parts give another.
 */
const mapping = (targetId: string, parts: object = {}) =>
  normaliseMidiMapping({ id: targetId, targetId, messageType: 'note', ...parts }) as MidiMapping;

const catalogueOf = (show: Show, mappings: readonly MidiMapping[] = []) => buildControllableTargets(show, mappings);

describe('the catalogue', () => {
  it('has each target once, under an id that can be read', () => {
    const targets = catalogueOf(demoShow()).flatMap(({ options }) => options);
    const ids = targets.map(({ id }) => id);
    // Lists the ids that cannot be read or have occurred before, so a failure names the culprits.
    expect(ids.filter((id, place) => !readTarget(id) || ids.indexOf(id) !== place)).toEqual([]);
    // What only stands on the screen, or only in older shows.
    const missing = new Set(Object.keys(targetForms));
    // What remains are forms that no target of the catalogue uses. A new form has to be offered by
    // the catalogue or added to the list below.
    for (const id of ids) missing.delete(readTarget(id)?.form ?? '');
    expect([...missing]).toEqual([
      'safety:grand-master',
      'attribute:<key>:value',
      'attribute:<key>:<action>',
      'attribute:<key>:preset:<value>',
      'attribute:<key>:function:<dmxFrom>',
      'ui:<scope>:<tag>:<label>:<index>',
    ]);
  });

  // Speed master 60 lies beyond the 48 that are offered anyway and is there because the show has
  // one. The effect that is gone is known only from its mapping.
  it.each([
    ['fixture:1:select', '1.MAC Viper 1', 'Fixtures / Selection / 1 / MAC Viper 1', 'toggle', 100],
    [
      'master:speed:60:level',
      'Speed master 60 Fast level',
      'Masters / Speed Masters / 60 / Fast / Level',
      'range',
      200,
    ],
    ['fixture-attribute:fixture-default-mac-viper:pan:centre', 'Pan centre', /^Attributes .* Centre$/, 'button', 100],
    ['playback:pb-1-1:go', 'Page 1 handle 1 Demo Cues go', 'Playback / Page 1 / Handle 1 / Go', 'button', 100],
    ['effect:effect-dimmer-chase:play-pause', 'Play Dimmer Chase', /Running/, 'toggle', 100],
    ['effect:gone:restart', 'Restart Gone', 'Current mappings / Restart Gone', 'button', 100],
  ])('%s is "%s"', (id, label, path, kind, controlMax) => {
    const show = demoShow((show) => {
      show.masters = [{ type: 'speed', number: 60, name: 'Fast' } as never];
    });
    const gone = mapping('effect:gone:restart', { targetLabel: 'Restart Gone' });
    // The mapping of fixture 1 has no label, and must not replace the entry that the catalogue
    // already has.
    const target = findTarget(catalogueOf(show, [gone, mapping('fixture:1:select')]), id);
    expect(target).toMatchObject({ label, kind, controlMax });
    expect(target?.path.join(' / ')).toMatch(path);
  });

  it('names single playbacks so that their mappings stay on them when the show is loaded', () => {
    const show = demoShow();
    for (const action of ['level', 'flash', 'timed-flash']) {
      const { id = '', label } = findTarget(catalogueOf(show), `playback:pb-1-1:${action}`) ?? {};
      const mapped = mapping(id, { targetLabel: label });
      // The same object has to come back. A changed label could make the loading of a show take
      // the mapping for one of the handle on the active page.
      expect(migrateMappingTarget(mapped, show)).toBe(mapped);
    }
  });
});

it('the picker finds targets by a piece of their names, or step by step', () => {
  const catalogue = catalogueOf(demoShow());
  // Capitals do not matter, and the words may run from the fixture's name into the rest of the
  // path.
  expect(findTargets(catalogue, 'VIPER 1 Position Pan centre').map(({ id }) => id)).toEqual([
    'fixture-attribute:fixture-default-mac-viper:pan:centre',
  ]);
  expect(findTargets(catalogue, 'master')).toHaveLength(80);
  // Here the words stand apart from each other in the target's text.
  expect(findTargets(catalogue, 'playback demo level')[0]?.id).toBe('playback:pb-1-1:level');
  // Two steps are chosen, so there are three columns. The entries of the third are targets
  // themselves and lead no further.
  const [first, second, third, none] = pathColumns(catalogue, ['Playback-Handle', '2']);
  expect(first?.find(({ part }) => part === 'Safety')).toEqual({ part: 'Safety', count: 2 });
  // Handles stand in the order of their numbers, 10 after 9, with three targets for each of these.
  expect(second?.slice(8, 11).map(({ part, count }) => [part, count])).toEqual([
    ['9', 3],
    ['10', 3],
    ['11', 3],
  ]);
  expect(third?.map(({ part, target }) => [part, target?.id])).toEqual([
    ['Flash', 'playback-handle:2:flash'],
    ['Level', 'playback-handle:2:level'],
    ['Timed Flash', 'playback-handle:2:timed-flash'],
  ]);
  expect(none).toBeUndefined();
  const one = '1.MAC Viper 1';
  const fixture = pathColumns(catalogue, ['Attributes', one])[1]?.find(({ part }) => part === one);
  // The picker's count has to agree with the targets that the fixture's group really makes.
  expect(fixture?.count).toBe(catalogue.find(({ label }) => label === `Attributes / ${one}`)?.options.length);
});

describe('the list of mappings', () => {
  // Two mappings drive the same target, one by MIDI and one by OSC. Number 12 occurs as a note and
  // as a controller, which "CC 12" has to tell apart.
  const mappings = [
    mapping('fixture:9:select', { targetLabel: 'Lost lamp', number: 12, feedbackEnabled: false }),
    mapping('playback-handle:1:level', { id: 'a', messageType: 'control-change', number: 12 }),
    mapping('playback-handle:1:level', { id: 'b', source: 'osc', oscAddress: '/stage/song' }),
    mapping('global:record'),
  ];
  const catalogue = catalogueOf(demoShow());
  const describeTarget = (id: string) => findTarget(catalogue, id);

  // "song handle" takes one word from the OSC address and one from the target, and "modes" occurs
  // only in what the catalogue says of the target.
  it.each([
    ['feedback disabled', ['fixture:9:select']],
    ['CC 12', ['a']],
    ['song handle', ['b']],
    ['  lost ', ['fixture:9:select']],
    ['modes', ['global:record']],
    ['nothing here', []],
  ])('"%s" finds %j', (search, found) => {
    expect(filterMappings(mappings, search, describeTarget).map(({ id }) => id)).toEqual(found);
  });

  it('goes by what they drive', () => {
    const listed = groupMappings(mappings, describeTarget).map(({ name, targets, count }) => [
      `${name} ${count}`,
      ...targets.map(({ label }) => label),
    ]);
    // Groups are named by the first part of the id. The two mappings of handle 1 count as two but
    // show their target once.
    expect(listed).toEqual([
      ['global 1', 'Record'],
      ['fixture 1', 'Lost lamp'],
      ['playback-handle 2', 'Handle 1 level'],
    ]);
  });
});
