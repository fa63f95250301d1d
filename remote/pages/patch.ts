/*
 * Draws the patch page from the desk's snapshot: cards for further DMX breaks, a card of
 * personality options for the selection, then the fixtures grouped by universe. Nothing is kept
 * here between drawings. Edits in a field and presses of a key become commands, and fixtures are
 * shown as the snapshot gives them.
 */
import { groupBy } from '../../domain/core/maps';
import { readFullAddress } from '../../domain/fixtures/break-address';
import type { RemoteFixture } from '../../domain/remote/snapshot';
import { type Child, h } from '../dom/pieces';
import { field, fixtureNumber, key, numberField, selectedFixtures } from './parts';
import type { View } from './view';

/** Read with a lamp's menu open: addresses first. */
export function patchPage(view: View): Child {
  // Copied first because sort works in place and would reorder the snapshot's own array. Missing
  // numbers count as 0, which keeps NaN out of the comparison and puts unpatched lamps first: 1/10
  // comes before 1/20, and both before 2/1.
  const fixtures = [...view.show.fixtures].sort(
    (a, b) =>
      (a.universe || 0) - (b.universe || 0) ||
      (a.address || 0) - (b.address || 0) ||
      (a.fixtureNumber || 0) - (b.fixtureNumber || 0),
  );
  if (fixtures.length === 0) return h('section.card', h('h2', 'Patch'), h('p.empty', 'No fixtures are patched.'));
  return [
    h('header.head', h('h2', 'Patch'), h('span.caption', `${fixtures.length} patched fixture(s)`)),
    h('div.two', fixtures.map(breakTools), optionTools(view)),
    [...groupBy(fixtures, ({ universe }) => universe || 0)].map(([universe, members]) =>
      h(
        'section.universe',
        { key: universe },
        h(
          'header.stays',
          h('h2', `Universe ${universe || '-'}`),
          h(
            'span.caption',
            `${members.length} fixture(s)${view.show.unsentUniverses.includes(universe) ? ' · Not sent' : ''}`,
          ),
        ),
        h('ul', members.map(patchedFixture)),
      ),
    ),
  ];
}

/** Lamps whose light is in more than one place of the patch. */
function breakTools(fixture: RemoteFixture): Child {
  // Object keys are strings, so they become numbers before they are compared; a plain sort would
  // put 10 before 2. Footprints for 1, 2 and 3 give [2, 3], and a fixture with break 1 alone gets
  // no card.
  const breaks = Object.keys(fixture.dmxBreakFootprints)
    .map(Number)
    .filter((number) => number > 1)
    .sort((a, b) => a - b);
  if (breaks.length === 0) return null;
  return h(
    'section.card',
    { key: `breaks ${fixture.id}` },
    h('h3', `${fixture.name} · DMX breaks`),
    breaks.map((dmxBreak) => {
      // Undefined for a break without a patch. The fields then start from the fixture's own
      // universe and address 1, while the caption says it is not patched; nothing is sent until a
      // field is committed.
      const patch = fixture.dmxBreaks[dmxBreak];
      // The first call fixes which field is edited, the second is the commit that numberField
      // calls with both the number and the text as typed.
      const change = (name: 'universe' | 'address') => (value: number, text: string) => {
        const patched = { type: 'fixture.break.patch', fixtureId: fixture.id, dmxBreak, field: name } as const;
        // Only the address field may hold a universe as well, and then one command carries both.
        // The text is read, not the number, because a number loses digits: Number('2.10') is 2.1.
        const place = name === 'address' && readFullAddress(text);
        return place ? { ...patched, value: place.address, universe: place.universe } : { ...patched, value };
      };
      return [
        h('p.caption', `Break ${dmxBreak}${patch ? '' : ' · Not patched'}`),
        h(
          'div.fields',
          field(
            'Universe',
            numberField({ min: 1, value: patch?.universe ?? fixture.universe, commit: change('universe') }),
          ),
          field('Address', numberField({ min: 1, max: 512, value: patch?.address ?? 1, commit: change('address') })),
        ),
      ];
    }),
  );
}

/**
 * These commands name no fixture, so the card appears only while something is selected. Invert and
 * Freeze value act on the first available attribute, the one the caption shows.
 */
function optionTools(view: View): Child {
  const [attribute] = view.show.availableAttributes;
  const selected = selectedFixtures(view);
  if (!attribute || selected.length === 0) return null;
  const { key: name } = attribute;
  return h(
    'section.card',
    { key: 'options' },
    // Closed at first: this page opens on a new phone, and a thumb that scrolls must not turn a lamp over.
    h(
      'details',
      h('summary', 'Fixture personality options'),
      h('p.caption', `${selected.length} selected · ${attribute.name}`),
      h(
        'div.keys.halves',
        key(`Invert ${attribute.name}`, { type: 'fixture.option.set', attribute: name, invert: true }),
        // Without a value: each lamp stands where it is, whoever has put it there.
        key('Freeze value', { type: 'fixture.option.set', attribute: name, frozen: true }),
        key('Swap Pan/Tilt', { type: 'fixture.option.set', swapPanTilt: true }),
        key('Freeze fixture', { type: 'fixture.option.set', fixtureFrozen: true }),
      ),
    ),
  );
}

function patchedFixture(fixture: RemoteFixture): Child {
  const { id, manufacturer, model, mode, locationName, trussChordName, address, dmxChannelCount: count } = fixture;
  // The last channel is counted in: address 10 with 4 channels gives 10-13. With one channel or
  // none known it is the address alone, or a dash without one.
  const range = count > 1 ? `${address}-${address + count - 1}` : address || '-';
  const options = [fixture.swapPanTilt && 'Pan ↔ Tilt', fixture.fixtureFrozen && 'Fixture frozen'].filter(Boolean);
  return h(
    'li.patched',
    {
      key: id,
      title: `U${fixture.universe || '-'}.${range}`,
      style: { '--type': fixture.typeColour || 'var(--programmed)' },
    },
    h('span.name', h('b', fixtureNumber(fixture)), fixture.name),
    h('p.caption', [manufacturer, model, mode].filter(Boolean).join(' ')),
    h('p.caption', `Location: ${locationName || 'Unassigned'}${trussChordName ? ` · Chord: ${trussChordName}` : ''}`),
    options.length > 0 && h('p.options', options.join(' ')),
    h(
      'span.address',
      h('b', address || '-'),
      h('span', count > 0 ? `${count} ch` : 'Unknown ch'),
      h('span', `${Math.round(fixture.value)}%`),
    ),
  );
}
