/*
 * Draws the card on which the cells of a fixture are chosen and their layout is edited. The board
 * places a button for each segment by its layout coordinates, and an editor below it offers
 * arrangements, a reset and number fields for the same coordinates. Nothing is kept here: the
 * controls carry commands that name the fixture, and the picture follows the fixture that is
 * passed in.
 */
import { twoDigits } from '../../../domain/core/text';
import { type MavrinCommands, WHOLE_FIXTURE } from '../../../domain/remote/commands';
import type { RemoteFixture, RemoteSegment } from '../../../domain/remote/snapshot';
import { type Child, h } from '../../dom/pieces';
import { fixtureLabel, key, numberField, ofFixture } from '../parts';

/** From one place of the layout to the next, in pixels. */
const PITCH = 38;

/**
 * Taken from the command's own type, so an arrangement that the command does not know fails to
 * compile.
 */
type Arrangement = MavrinCommands['cellLayout.transform']['value'];

/**
 * The editor makes one key of each pair, in this order.
 */
const arrangements: readonly (readonly [label: string, value: Arrangement])[] = [
  ['Align left', 'left'],
  ['Align right', 'right'],
  ['Align top', 'top'],
  ['Align bottom', 'bottom'],
  ['Distribute X', 'horizontal'],
  ['Distribute Y', 'vertical'],
  ['Rotate 90°', 'rotate'],
  ['Mirror X', 'mirror-x'],
  ['Mirror Y', 'mirror-y'],
];

/** The cells of one fixture as they lie in it. */
export function cellsCard(fixture: RemoteFixture): Child {
  // The bounds shift the layout to the board's corner: with minX at -2, a cell at layoutX 1 stands
  // (1 + 2) * 38 = 114 pixels from the left. A width or height of 0 still gives a board of one
  // pitch, 38 pixels.
  const { id, segments, cellLayoutBounds: bounds, wholeFixtureSelected } = fixture;
  // With the whole fixture selected no single cell is marked, and the All key is pressed instead.
  const selected = new Set(wholeFixtureSelected ? [] : fixture.selectedSegmentIds);
  return h(
    'section.card',
    { key: `cells ${id}` },
    h(
      'div.head',
      h('h3', fixtureLabel(fixture)),
      key(
        'All',
        { type: 'fixture.segment', ...ofFixture(fixture), segmentId: WHOLE_FIXTURE },
        { class: { latch: true }, 'aria-pressed': wholeFixtureSelected },
      ),
    ),
    h(
      'div.board-scroll',
      h(
        'div.board',
        {
          'data-fixture': id,
          style: {
            width: `${Math.max(1, bounds.width) * PITCH}px`,
            height: `${Math.max(1, bounds.height) * PITCH}px`,
          },
        },
        segments.map((segment, index) =>
          h(
            'button.cell',
            {
              key: segment.id,
              class: { programmed: segment.programmed },
              style: {
                left: `${(segment.layoutX - bounds.minX) * PITCH}px`,
                top: `${(segment.layoutY - bounds.minY) * PITCH}px`,
              },
              'data-cell': segment.id,
              'aria-pressed': selected.has(segment.id),
              'aria-label': segment.name,
              title: segment.name + (segment.programmed ? ' · Programmed' : ''),
              control: { press: { type: 'fixture.segment', ...ofFixture(fixture), segmentId: segment.id } },
            },
            twoDigits(index + 1),
          ),
        ),
      ),
    ),
    layoutEditor(fixture),
  );
}

/**
 * The arrangement keys share one command type and differ in its value alone. The reset asks first,
 * because it reaches beyond this fixture to the others of the mode.
 */
function layoutEditor(fixture: RemoteFixture): Child {
  return h(
    'details',
    h('summary', 'Edit Cell Layout'),
    h(
      'p.caption',
      'Full Control required. Changes save to this DMX mode for all fixtures. Select cells above to align/distribute them.',
    ),
    h(
      'div.transforms',
      arrangements.map(([label, value]) => key(label, { type: 'cellLayout.transform', ...ofFixture(fixture), value })),
      key(
        'Reset to Geometry',
        { type: 'cellLayout.reset', ...ofFixture(fixture) },
        {
          class: { danger: true, wide: true },
          ask: "Reset this mode's cell layout to geometry for every fixture?",
        },
      ),
    ),
    h(
      'ul.places',
      h('li.caption', h('span'), h('span', 'X'), h('span', 'Y')),
      fixture.segments.map((segment) =>
        h(
          'li',
          { key: segment.id },
          h('span', segment.name),
          coordinate(fixture, segment, 'layoutX'),
          coordinate(fixture, segment, 'layoutY'),
        ),
      ),
    ),
  );
}

/**
 * One field serves one axis of one segment, so a change of X says nothing about Y.
 */
function coordinate(fixture: RemoteFixture, segment: RemoteSegment, axis: 'layoutX' | 'layoutY'): Child {
  return numberField({
    step: 0.1,
    min: -10000,
    max: 10000,
    value: segment[axis],
    'aria-label': `${segment.name} ${axis === 'layoutX' ? 'X' : 'Y'}`,
    // The axis goes out under its property name, layoutX or layoutY, while the label says just X
    // or Y.
    commit: (value) => ({
      type: 'cellLayout.position',
      fixtureId: fixture.id,
      segmentId: segment.id,
      axis,
      value,
    }),
  });
}
