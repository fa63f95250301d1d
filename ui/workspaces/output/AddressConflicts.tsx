/*
 * Lists the address conflicts that the engine reports, as buttons that pass the universe and first
 * channel to the caller. The conflicts come from the output store and the fixture names from the
 * show store, joined by fixture id.
 */
import { TriangleAlert } from 'lucide-react';
import type { AddressConflict } from '../../../domain/records/light';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { Icon } from '../../shared';

/** Many fixtures on one address make thousands. */
const mostShown = 100;

/** Fixtures that listen to the same channels. A press shows the place. */
export function AddressConflicts({ onShow }: { onShow(universe: number, channel: number): void }) {
  const app = useApp();
  const conflicts = useSlice(app.output, ({ displayed }) => displayed.engine.conflicts);
  const fixtures = byId(useSlice(app.show, ({ show }) => show.fixtures));
  // Has to stay below the hooks, which React needs in the same order on each render.
  if (conflicts.length === 0) return null;
  // A conflict can name a fixture that the show does not have; its id is shown then.
  const nameOf = (id: string) => {
    const fixture = fixtures.get(id);
    return fixture ? `${fixture.fixtureNumber} ${fixture.name}` : id;
  };
  // Two fixtures can clash in more than one place, so the pair alone would not be unique.
  const keyOf = ({ fixtureId, otherFixtureId, universe, start }: AddressConflict) =>
    `${fixtureId} ${otherFixtureId} ${universe} ${start}`;
  // With 130 conflicts, 100 rows are drawn and the last line says "and 30 more".
  return (
    <section className="output-conflicts" aria-label="Address Conflicts">
      <h4>
        <Icon of={TriangleAlert} />
        Address Conflicts
      </h4>
      <ul>
        {conflicts.slice(0, mostShown).map((conflict) => (
          <li key={keyOf(conflict)}>
            <button type="button" className="output-conflict" onClick={() => onShow(conflict.universe, conflict.start)}>
              {`U${conflict.universe} channels ${conflict.start}-${conflict.end}`}
              <span className="caption">{`${nameOf(conflict.fixtureId)} and ${nameOf(conflict.otherFixtureId)}`}</span>
            </button>
          </li>
        ))}
      </ul>
      {conflicts.length > mostShown && <p className="caption">{`and ${conflicts.length - mostShown} more`}</p>}
    </section>
  );
}
