/*
 * Declares the rows for selecting, patching and grouping fixtures and for setting, clearing and
 * recalling values. Checks in one row are independent and all run, so an input can collect several
 * messages. For programmer.values.set, a filled updates list stands in for attribute and value: {
 * updates: [] } gives two messages, { updates: [{}] } none. Fixture lists go through needsList,
 * which also lets a stored macro hold a reference in their place. The ranges of fixture.patch
 * include both ends, so address 512 passes and 513 does not, and an absent number is no error.
 */
import { action } from './action';
import { isPresent, needs, needsList, needsValue, within, withoutList } from './checks';

/**
 * Typed as a set of unknown so that has() takes the raw input without narrowing it first; a
 * Set<string> would not compile there. Matching is exact: 'rear' passes, while 'Rear' or ['rear']
 * gives "fixture.patch trussChord must be front, middle, rear or alternate." The check in
 * fixture.patch asks isPresent before it looks here, so leaving the chord out, or giving null or
 * '', is allowed. That message spells the four words out by hand, so a chord added to or removed
 * from this set has to be changed there too.
 */
const trussChords = new Set<unknown>(['front', 'middle', 'rear', 'alternate']);

/** What is chosen, what it shows, and the fixtures themselves. */
export const programmerActions = {
  'fixture.select': action<'fixtureIds' | 'fixtureNumbers' | 'mode'>({
    title: 'Select fixtures',
    description: 'Select fixtures by ID or fixture number.',
    scope: 'programmer:control',
    recordable: true,
    example: { fixtureNumbers: [1, 2], mode: 'replace' },
    checks: [needsList(['fixtureIds', 'fixtureNumbers'], 'requires fixtureIds or fixtureNumbers.')],
  }),
  'fixture.patch': action<
    | 'personalityId'
    | 'model'
    | 'fixtureModel'
    | 'personality'
    | 'manufacturer'
    | 'mode'
    | 'count'
    | 'universe'
    | 'address'
    | 'startNumber'
    | 'namePrefix'
    | 'locationId'
    | 'locationName'
    | 'location'
    | 'locationLayoutType'
    | 'trussChord'
    | 'autoAddress'
    | 'createDefaults'
  >({
    title: 'Patch fixtures',
    description:
      'Patch fixtures from a fixture-library personality. Automatically creates or reuses the named patch location, avoids fixture-number and DMX conflicts, and continues onto sequential universes.',
    scope: 'show:write',
    recordable: false,
    example: {
      personalityId: 'fixtureLibrary.id',
      count: 12,
      universe: 2,
      address: 1,
      locationName: 'Truss 2',
      trussChord: 'middle',
      autoAddress: true,
      createDefaults: true,
    },
    checks: [
      needs(
        ['personalityId', 'model', 'fixtureModel', 'personality'],
        'requires personalityId or a fixture model name.',
      ),
      within('count', [1, Number.POSITIVE_INFINITY], 'count must be at least 1.'),
      within('universe', [1, Number.POSITIVE_INFINITY], 'universe must be at least 1.'),
      within('address', [1, 512], 'address must be between 1 and 512.'),
      ({ trussChord }) =>
        isPresent(trussChord) && !trussChords.has(trussChord)
          ? 'trussChord must be front, middle, rear or alternate.'
          : undefined,
    ],
  }),
  'group.select': action<'groupId' | 'id' | 'number' | 'mode'>({
    title: 'Select group',
    description: 'Select a group by ID or number.',
    scope: 'programmer:control',
    recordable: true,
    example: { number: 1, mode: 'replace' },
    checks: [needs(['groupId', 'id', 'number'], 'requires groupId or number.')],
  }),
  'group.create': action<'name' | 'fixtureIds' | 'fixtureNumbers' | 'number'>({
    title: 'Create group',
    description:
      'Add one fixture group without replacing existing groups. Omit number to use the next available group number.',
    scope: 'show:write',
    recordable: false,
    example: { name: 'Left 4', fixtureNumbers: [1, 2, 3, 4] },
    checks: [
      needs(['name'], 'requires a name.'),
      needsList(['fixtureIds', 'fixtureNumbers'], 'requires fixtureIds or fixtureNumbers.'),
    ],
  }),
  'programmer.values.set': action<
    'updates' | 'attribute' | 'value' | 'targets' | 'fixtureIds' | 'fixtureNumbers' | 'groupIds' | 'groupNumbers'
  >({
    title: 'Set programmer values',
    description:
      'Set one or more fixture attribute values. Value fields accept absolute, relative or calculated macro values.',
    scope: 'programmer:control',
    recordable: true,
    example: { targets: 'selected', attribute: 'dimmer', value: { mode: 'absolute', value: 100 } },
    checks: [
      withoutList('updates', needs(['attribute'], 'requires an attribute or updates array.')),
      withoutList('updates', needsValue),
    ],
  }),
  'programmer.clear': action<'scope'>({
    title: 'Clear programmer',
    description: 'Clear all programmer values or only selected fixtures.',
    scope: 'programmer:control',
    recordable: true,
    example: { scope: 'all' },
    checks: [],
  }),
  'fixture.locate': action({
    title: 'Locate selected fixtures',
    description: 'Apply locate values to the current fixture selection.',
    scope: 'programmer:control',
    recordable: true,
    example: {},
    checks: [],
  }),
  'palette.recall': action<'paletteId' | 'id' | 'number' | 'type'>({
    title: 'Recall palette',
    description: 'Recall a palette by ID, or by type and number.',
    scope: 'programmer:control',
    recordable: true,
    example: { type: 'colour', number: 1 },
    checks: [needs(['paletteId', 'id', 'number'], 'requires paletteId or number.')],
  }),
};
