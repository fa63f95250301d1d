import { useState } from 'react';
import { DmxViewer } from './DmxViewer';
import { Routing } from './Routing';
import { usePlugs } from './use-plugs';
import './output.css';

export type OutputTab = 'routing' | 'viewer';

/**
 * Where the light of each universe goes, and what is on its channels: two tabs of the Patch workspace. Let one element
 * serve both, so that it keeps what was chosen when the operator goes from one to the other.
 */
export function OutputWorkspace({ tab }: { tab: OutputTab }) {
  const [universe, setUniverse] = useState(1);
  usePlugs();
  return (
    <section
      id={`dmx-output-panel-${tab}`}
      role="tabpanel"
      aria-labelledby={`dmx-output-tab-${tab}`}
      className="output-workspace"
    >
      {tab === 'routing' ? (
        <Routing onShowUniverse={setUniverse} />
      ) : (
        <DmxViewer universe={universe} onShowUniverse={setUniverse} />
      )}
    </section>
  );
}
