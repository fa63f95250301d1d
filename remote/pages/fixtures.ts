/*
 * Builds the page on which fixtures and groups are selected. A card at the top sums up the
 * selection with chips and the keys that step through, locate or clear it; below it two folding
 * sections list the groups and the fixtures. The selection is never changed here: rows and keys
 * send commands, and the next snapshot brings the result to chips and rows alike.
 */
import type { RemoteFixture, RemoteGroup } from '../../domain/remote/snapshot';
import { type Child, h } from '../dom/pieces';
import {
  changedFixtures,
  deafBecause,
  fixtureLabel,
  fixtureNumber,
  foldingSection,
  heldWithoutSelection,
  key,
  locateKey,
  ofFixture,
  selectedFixtures,
  slotLabel,
} from './parts';
import type { View } from './view';

export function fixturesPage(view: View): Child {
  // Null means that no fixture is highlighted, and then a selected one gets neither the focus nor
  // the group class.
  const { fixtures, groups, highlightedFixtureId: focus } = view.show;
  const selected = selectedFixtures(view);
  const held = heldWithoutSelection(view);
  const reason = deafBecause(view, changedFixtures(view));
  /** The highlighted one stands out, and the others wait for their turn. */
  const role = ({ id }: RemoteFixture) => ({ focus: focus === id, group: focus !== null && focus !== id });

  // A row that is not selected gets no class at all, so the highlight shows in the list just for
  // selected fixtures. The key sends the same command in both states, and its text tells the state
  // rather than the action.
  const fixtureRow = (fixture: RemoteFixture) =>
    h(
      'div.row',
      { key: fixture.id, class: fixture.selected ? { selected: true, ...role(fixture) } : {} },
      h(
        'span.name',
        slotLabel(fixture.name, fixtureNumber(fixture)),
        fixture.groupNames.length > 0 && h('span.caption', fixture.groupNames.join(' · ')),
      ),
      key(
        fixture.selected ? 'Selected' : 'Select',
        { type: 'fixture.select', ...ofFixture(fixture) },
        { class: { latch: true }, 'aria-pressed': fixture.selected },
      ),
    );

  // The held pieces, when there are some, take the place of the caption about the shared
  // selection. The sections get their contents as functions, so the rows are built when
  // foldingSection calls them.
  return [
    h(
      'section.card.chosen.stays',
      { key: 'chosen', class: { holds: held.length > 0 } },
      h(
        'div.chips',
        h('h2', 'Fixtures'),
        selected.length === 0 && h('span.caption', 'No fixtures selected'),
        selected.map((fixture) => h('span.chip', { key: fixture.id, class: role(fixture) }, fixtureLabel(fixture))),
      ),
      reason && h('p.dark', { key: 'reason', role: 'status' }, reason),
      held.length > 0 ? held : h('p.caption', { key: 'shared' }, 'The desk and all phones share this selection.'),
      h(
        'div.keys',
        key('Previous Fixture', { type: 'fixture.previous' }),
        key('Next Fixture', { type: 'fixture.next' }),
        locateKey(view),
        key('Clear Selection', { type: 'fixture.clearSelection' }),
      ),
    ),
    foldingSection(view, 'groups', 'Groups', () => h('div.rows', groups.map(groupRow))),
    foldingSection(view, 'fixtures', 'Fixtures', () => h('div.rows', fixtures.map(fixtureRow))),
  ];
}

/**
 * The whole row is one button, unlike a fixture's row, which has a key of its own. A group without
 * a name is called by its number.
 */
function groupRow({ id, number, name, selected, buttonImageUrl }: RemoteGroup): Child {
  return h(
    'button.row',
    {
      key: id,
      class: { selected },
      'aria-pressed': selected,
      control: { press: { type: 'group.select', groupId: id } },
    },
    h('b.number', number),
    h('span.name', slotLabel(name || `Group ${number}`)),
    buttonImageUrl && h('img.artwork', { src: buttonImageUrl, alt: '', draggable: 'false' }),
  );
}
