/*
 * Builds the page on which the selected lamps are adjusted, anew from the view at each call.
 * Without a selection it ends early; otherwise it settles which lamps are changed and which bank
 * is open, then stacks a summary, the tabs, the highlight keys and the cards that this bank calls
 * for. No state is kept here: a tap on a tab goes to `choose`, while the other keys and fields
 * built here carry commands for the desk.
 */
import { effectColourToHex } from '../../../domain/core/colour';
import type { AttributeFamily } from '../../../domain/records/fixture-types';
import { nameChosen } from '../../../domain/remote/choice';
import type { RemoteAttribute, RemoteFixture } from '../../../domain/remote/snapshot';
import { type Child, h } from '../../dom/pieces';
import {
  changedFixtures,
  deafBecause,
  field,
  fixtureLabel,
  heldWithoutSelection,
  icon,
  key,
  locateKey,
  selectedFixtures,
} from '../parts';
import type { View } from '../view';
import { attributeCard } from './attribute-card';
import { cellsCard } from './cells';
import { shuttersCard } from './shutters';

/**
 * The tabs stand in this order. An `id` is compared with the `bank` of an attribute and with the
 * chosen `attributeBank`, so it must match both.
 */
const banks: readonly { id: AttributeFamily; label: string; icon: string }[] = [
  { id: 'dimmer', label: 'Dimmer', icon: 'fixtures' },
  { id: 'position', label: 'Position', icon: 'position' },
  { id: 'colour', label: 'Colour', icon: 'colour' },
  { id: 'beam', label: 'Beam', icon: 'beam' },
  { id: 'gobo', label: 'Gobo', icon: 'gobo' },
  { id: 'shape', label: 'Effects', icon: 'shape' },
  { id: 'control', label: 'Control', icon: 'control' },
];

export function attributePage(view: View): Child {
  const { show, choices } = view;
  const selected = selectedFixtures(view);
  // The cards below need somebody to change. The programmer may still hold lamps while nothing is
  // selected, so the way to let go of them stays on this short page, too.
  if (selected.length === 0) {
    return h(
      'section.card',
      h('h2', 'Attribute'),
      h('p.empty', 'Select fixtures before editing attributes.'),
      heldWithoutSelection(view),
    );
  }
  const { availableAttributes: attributes, highlightedFixtureId: focus, heldBesides } = show;
  const { attributeBank } = choices;
  const bank = attributes.filter((attribute) => attribute.bank === attributeBank);
  // With Highlight on, only the highlighted lamp shows its cells: of 1 and 2, both selected and
  // with cells, a `focus` on 2 leaves one board.
  const withCells = selected.filter(({ id, segments }) => segments.length > 0 && (focus === null || focus === id));
  const changed = changedFixtures(view);
  // Judged by the changed lamps and not by all selected ones: with 7 and 9 selected and Highlight
  // on 9, an unsent universe of 7 gives no warning.
  const reason = deafBecause(view, changed);
  // For a bank that has no tab the message about an empty bank falls back to this word, and the
  // page still builds.
  const label = banks.find(({ id }) => id === attributeBank)?.label ?? 'Attribute';
  return [
    h(
      'section.card.summary',
      { key: 'summary' },
      h(
        'div',
        h('h2', 'Attribute'),
        h('p.caption', `${selected.length} fixture(s) selected`),
        // Somebody with another phone may have chosen more, or others.
        h('p.changed', changed.length === 1 ? changed.map(fixtureLabel) : numbersOf(changed)),
        reason && h('p.dark', { role: 'status' }, reason),
      ),
      locateKey(view),
      key(
        'Clear Programmer',
        { type: 'programmer.clear' },
        {
          class: { danger: true },
          // It stands under the selected ones, and takes out what others have in hand.
          ask: heldBesides > 0 ? `Clear everything, also ${heldBesides} fixture(s) that are not selected?` : undefined,
        },
      ),
    ),
    bankTabs(view),
    highlightTools(focus !== null),
    // Few lamps turn cell by cell, and the boards of a group would push the pad off the screen.
    attributeBank === 'position' &&
      bank.some(({ key }) => key === 'pan' || key === 'tilt') &&
      positionCard(view, changed),
    withCells.length > 0 && h('div.boards', { key: 'boards' }, withCells.map(cellsCard)),
    attributeBank === 'colour' && colourCard(attributes),
    attributeBank === 'beam' && shuttersCard(bank),
    bank.length === 0 &&
      h('p.empty', { key: 'empty' }, `No ${label} attributes are available for the selected fixtures.`),
    h(
      'div.attributes',
      { key: `attributes ${attributeBank}` },
      bank.map((attribute) => attributeCard(view, attribute)),
    ),
  ];
}

/**
 * Names at most 12 lamps, so a large selection does not flood the summary: of 15 it gives the
 * first 12 numbers and "and 3 more". With 12 or fewer, `rest` is zero or negative and nothing is
 * added.
 */
function numbersOf(fixtures: readonly RemoteFixture[]): string {
  const rest = fixtures.length - 12;
  const numbers = fixtures.slice(0, 12).map(({ fixtureNumber }) => fixtureNumber);
  return numbers.join(', ') + (rest > 0 ? ` and ${rest} more` : '');
}

function bankTabs({ show, choices, choose }: View): Child {
  return h(
    'div.banks.stays',
    { key: 'banks', role: 'tablist', 'aria-label': 'Attribute banks' },
    banks.map(({ id, label, icon: name }) => {
      // Looked up in all attributes and not in those of the open bank, so a tab tells before the
      // tap whether it is empty. It can be chosen all the same.
      const isEmpty = !show.availableAttributes.some(({ bank }) => bank === id);
      const isActive = id === choices.attributeBank;
      return h(
        'button.pick.stacked',
        {
          key: id,
          role: 'tab',
          class: { active: isActive, empty: isEmpty },
          'aria-selected': isActive,
          title: isEmpty ? `No ${label} attributes on the selected fixtures` : `${label} attributes`,
          control: { choose: () => choose({ attributeBank: id }) },
        },
        icon(name),
        label,
      );
    }),
  );
}

/**
 * The toggle sends no wanted state, so its pressed look and the two keys that depend on it follow
 * what the snapshot says, not the tap.
 */
function highlightTools(isOn: boolean): Child {
  return h(
    'div.highlight',
    { key: 'highlight' },
    key('Highlight', { type: 'attribute.highlight.toggle' }, { class: { latch: true }, 'aria-pressed': isOn }),
    key('Previous Fixture', { type: 'attribute.highlight.previous' }, { disabled: !isOn }),
    key('Next Fixture', { type: 'attribute.highlight.next' }, { disabled: !isOn }),
    !isOn && h('p.caption', 'Previous and Next need Highlight.'),
  );
}

/** Of lamps that mix their colour; nothing for all others. */
export function pickedColour(attributes: readonly RemoteAttribute[]): string | undefined {
  // A missing attribute adds nothing, so the length tells whether a set is complete: red and green
  // alone give two. A value of 0 stays in, as `??` replaces only what is absent.
  const fractions = (...keys: string[]) =>
    keys
      .flatMap((key) => attributes.find((attribute) => attribute.key === key)?.value ?? [])
      .map((value) => value / 100);
  const mixed = fractions('red', 'green', 'blue');
  // Filters take light away, so each part is turned round: cyan 100, magenta 0 and yellow 0 become
  // 0, 1 and 1, which is #00ffff.
  const filtered = fractions('cyan', 'magenta', 'yellow').map((value) => 1 - value);
  // Lamps that have both sets go by red, green and blue, because that set is looked at first.
  const found = [mixed, filtered].find(({ length }) => length === 3);
  if (!found) return undefined;
  const [red, green, blue] = found;
  return effectColourToHex({ red, green, blue });
}

function colourCard(attributes: readonly RemoteAttribute[]): Child {
  const value = pickedColour(attributes);
  if (!value) return null;
  return h(
    'section.card.colour',
    { key: 'colour' },
    field(
      'Colour picker',
      h('input', {
        type: 'color',
        value,
        control: {
          commit(text) {
            // `#ff8000` splits into ff, 80 and 00, which gives 1, about 0.502 and 0. A text of
            // another form gives an empty list.
            const [red, green, blue] = (/^#[0-9a-f]{6}$/i.exec(text)?.[0].match(/[0-9a-f]{2}/gi) ?? []).map(
              (digits) => Number.parseInt(digits, 16) / 255,
            );
            // Compared with undefined because 0 is a valid part: a check for truth would refuse
            // pure red. Without three parts no command results.
            if (red === undefined || green === undefined || blue === undefined) return undefined;
            return { type: 'colour.setRgb', red, green, blue };
          },
        },
      }),
    ),
    key('Open White', { type: 'fixture.openWhite' }),
  );
}

function positionCard({ show }: View, changed: readonly RemoteFixture[]): Child {
  const { availableAttributes, selectedFixtureIds } = show;
  // An axis that the lamps lack stands at 50, the middle, so the mark on the pad has a place in
  // both directions.
  const [pan, tilt] = ['pan', 'tilt'].map((axis) => availableAttributes.find(({ key }) => key === axis)?.value ?? 50);
  // Lamps that cannot point are left out. With 1, 9 and 7 selected in this order and no head on 1,
  // the note below names 9.
  const heads = new Map(changed.filter((one) => one.hasPosition).map(({ id, fixtureNumber }) => [id, fixtureNumber]));
  // The desk goes by the order in which they were selected.
  const first = heads.get(selectedFixtureIds.find((id) => heads.has(id)) ?? '');
  // The note about Centre depends on two counts. One changed lamp gets none, 1 and 7 with a head
  // only on 7 get the short form, and two heads add that the others keep their distance.
  return h(
    'section.card',
    { key: 'position' },
    h(
      'div.head',
      // On a small phone the summary has scrolled away.
      h(
        'div',
        h('h2', 'Position'),
        h('p.changed', changed.length === 1 ? changed.map(fixtureLabel) : nameChosen(changed)),
      ),
      key('Centre', { type: 'position.home' }),
    ),
    h(
      'div.pad',
      { role: 'application', 'aria-label': 'Pan and tilt touch pad', style: { '--pan': pan, '--tilt': tilt } },
      h('i'),
    ),
    h('p.caption', 'Drag anywhere. For small steps, use Fine below.'),
    first !== undefined &&
      changed.length > 1 &&
      h(
        'p.caption',
        heads.size > 1
          ? `All move together, and one at its end waits. Centre is for ${first}: the others keep their distance.`
          : `Centre is for ${first}.`,
      ),
  );
}
