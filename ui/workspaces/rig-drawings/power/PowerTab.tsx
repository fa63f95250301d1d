import { useState } from 'react';
import { powerConnectorNames } from '../../../../domain/power/sources';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { powerDesk } from '../../../commands/rig-drawings/power';
import { AutoPatchDialog } from './AutoPatchDialog';
import { FixturePower } from './FixturePower';
import { PhaseLoads } from './PhaseLoads';
import './power.css';
import { PowerSourceEditor } from './PowerSourceEditor';
import { PowerSources } from './PowerSources';

/** What feeds the rig: the sources, the load of each phase, and what every fixture is plugged into. */
export function PowerTab() {
  const app = useApp();
  const sources = useSlice(app.show, ({ show }) => show.powerSources);
  const wantedId = useSlice(powerDesk(app), (state) => state.selectedId);
  const selectedId = sources.some(({ id }) => id === wantedId) ? wantedId : (sources[0]?.id ?? '');
  const [editedId, edit] = useState('');
  const [isPatching, patch] = useState(false);
  const [shown, show] = useState({ sourceId: '', turn: 0 });
  return (
    <div className="power-panes">
      <datalist id="power-connector-options">
        {powerConnectorNames.map((name) => (
          <option key={name} value={name} />
        ))}
      </datalist>
      <PowerSources
        sources={sources}
        selectedId={selectedId}
        onSelect={(id) => {
          powerDesk(app).setState({ selectedId: id });
          show({ sourceId: id, turn: shown.turn + 1 });
        }}
        onEdit={(id) => {
          powerDesk(app).setState({ selectedId: id });
          edit(id);
        }}
        onAutoPatch={() => patch(true)}
      />
      <div className="power-rig">
        <PhaseLoads sources={sources} />
        <FixturePower sources={sources} selectedId={selectedId} shown={shown} />
      </div>
      {sources.some(({ id }) => id === editedId) && <PowerSourceEditor sourceId={editedId} onClose={() => edit('')} />}
      {isPatching && <AutoPatchDialog onClose={() => patch(false)} />}
    </div>
  );
}
