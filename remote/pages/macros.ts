/*
 * Lists the macros of the show with a key to run each, and above them the macros that the selected
 * fixtures bring along. The two kinds send different commands: a show macro is named by its id
 * alone, a fixture macro by fixture and id. A show without macros gets a card that says so,
 * whatever the fixtures offer.
 */
import type { RemoteFixture } from '../../domain/remote/snapshot';
import { type Child, h } from '../dom/pieces';
import { fixtureLabel, key, ofFixture, selectedFixtures, slotLabel } from './parts';
import type { View } from './view';

export function macrosPage(view: View): Child {
  // Selected fixtures without macros are dropped, and if none is left the whole card goes.
  const fixtures = selectedFixtures(view).filter(({ fixtureMacros }) => fixtureMacros.length > 0);
  const { macros } = view.show;
  return [
    fixtures.length > 0 &&
      h(
        'section.card',
        { key: 'fixtures' },
        h('h2', 'Fixture macros'),
        h('p.caption', 'Timed DMX sequences for selected fixtures. Stop releases back to the show.'),
        fixtures.map(fixtureMacros),
      ),
    macros.length === 0
      ? h(
          'section.card',
          { key: 'empty' },
          h('h2', 'Macros'),
          h('p.empty', 'No macros have been created in this show.'),
        )
      : h(
          'section.section',
          { key: 'macros' },
          h('header', h('h2', 'Macros')),
          h(
            'div.rows',
            macros.map(({ id, number, name }) =>
              h(
                'div.row',
                { key: id },
                h('b.number', number),
                h('span.name', slotLabel(name)),
                key(
                  'Run',
                  { type: 'macro.run', macroId: id },
                  { class: { starts: true }, 'aria-label': `Run ${name}` },
                ),
              ),
            ),
          ),
        ),
  ];
}

/**
 * The run keys stay while a macro is running. The stop command names the fixture and no macro.
 */
function fixtureMacros(fixture: RemoteFixture): Child {
  // Null means that none is running; otherwise this is the text shown after "Running:".
  const { runningFixtureMacro: running } = fixture;
  return h(
    'div.stack',
    { key: fixture.id },
    h('h3', fixtureLabel(fixture)),
    h(
      'div.keys.halves',
      fixture.fixtureMacros.map(({ id, name }) =>
        key(`Run ${name}`, { type: 'fixtureMacro.run', ...ofFixture(fixture), macroId: id }, { key: id }),
      ),
    ),
    running !== null &&
      h(
        'div.head',
        h('p', `Running: ${running}`),
        key('Stop fixture macro', { type: 'fixtureMacro.stop', ...ofFixture(fixture) }),
      ),
  );
}
