import { ChevronRight, Play, Square } from 'lucide-react';
import { personalityFixtureMacros } from '../../../domain/fixtures/fixture-macros';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { cancelFixtureMacro, runFixtureMacro } from '../../commands/macros/fixture-macros';
import { Icon, Key } from '../../shared';
import './fixture-macros.css';

/** What the makers of the selected fixtures have defined: switch the lamp on, reset it. */
export function FixtureMacroPanel() {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const personalities = useSlice(app.show, ({ show }) => show.personalities);
  const running = useSlice(app.programmer, ({ programmer }) => programmer.fixtureMacroDmx);
  const rows = fixtures
    .filter(({ selected }) => selected)
    .flatMap((fixture) =>
      personalityFixtureMacros(byId(personalities).get(fixture.personalityId)).map((macro) => ({ fixture, macro })),
    );
  return (
    <details className="fixture-macros">
      <summary>
        <Icon of={ChevronRight} />
        {rows.length > 0 ? `Fixture macros (${rows.length})` : 'Fixture macros'}
      </summary>
      <p className="caption">
        Run the fixture manufacturer’s timed DMX sequences on selected fixtures. Completion and Stop release their
        overrides back to the current show.
        {rows.length === 0 && ' Select a fixture whose GDTF mode contains macros.'}
      </p>
      <ul>
        {rows.map(({ fixture, macro }) => (
          <li key={`${fixture.id} ${macro.id}`}>
            <span>{`${fixture.fixtureNumber}. ${fixture.name}`}</span>
            <b>{macro.name}</b>
            {running?.[fixture.id] && (
              <Key icon={Square} onClick={() => cancelFixtureMacro(app, fixture.id)}>
                Stop
              </Key>
            )}
            <Key icon={Play} onClick={() => runFixtureMacro(app, fixture.id, macro.id)}>
              Run
            </Key>
          </li>
        ))}
      </ul>
    </details>
  );
}
