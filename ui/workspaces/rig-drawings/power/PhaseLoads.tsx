import { useMemo } from 'react';
import { computePhaseLoads } from '../../../../domain/power/loads';
import type { PowerSource } from '../../../../domain/power/records';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';

/** All on one scale, so that an uneven load is seen before a figure is read. */
export function PhaseLoads({ sources }: { sources: readonly PowerSource[] }) {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const { phases, unassigned, totalLoadAmps } = useMemo(
    () => computePhaseLoads(fixtures, sources),
    [fixtures, sources],
  );
  const cards = [
    { label: 'Phase 1', ...phases[1] },
    { label: 'Phase 2', ...phases[2] },
    { label: 'Phase 3', ...phases[3] },
    { label: 'Unassigned phase', ...unassigned },
  ];
  const most = Math.max(0.01, ...cards.map(({ loadAmps }) => loadAmps));
  return (
    <section aria-label="Power load per phase">
      <header className="power-heading">
        <h3>Load per phase</h3>
        <span className="power-total">{totalLoadAmps.toFixed(2)} A total connected load</span>
      </header>
      <div className="power-phases">
        {cards.map(({ label, loadAmps, fixtureCount, capacityAmps }) => (
          <div key={label}>
            <h4>{label}</h4>
            <p>
              <b>{loadAmps.toFixed(2)}</b> A
            </p>
            <i style={{ width: `${(loadAmps / most) * 100}%` }} />
            <span className="power-capacity">
              {fixtureCount} {fixtureCount === 1 ? 'fixture' : 'fixtures'} · {capacityAmps.toFixed(1)} A capacity
            </span>
          </div>
        ))}
      </div>
      <p className="caption">
        Set each circuit's Phase and enter fixture load in amps to balance the rig across phases.
      </p>
    </section>
  );
}
