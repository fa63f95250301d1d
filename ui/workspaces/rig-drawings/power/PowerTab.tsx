import { useEffect, useState } from 'react';
import { powerConnectorNames } from '../../../../domain/power/sources';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { powerDesk } from '../../../commands/power/desk';
import { AutoPatchDialog } from './AutoPatchDialog';
import { PhaseLoads } from './PhaseLoads';
import { PowerSchedule } from './PowerSchedule';
import { PowerSourceEditor } from './PowerSourceEditor';
import { PowerSources } from './PowerSources';
import './power.css';
import './power-dialogs.css';

/** What feeds the rig: the sources, the load of each phase, and what every fixture is plugged into. */
export function PowerTab() {
  const app = useApp();
  const sources = useSlice(app.show, ({ show }) => show.powerSources);
  const wantedId = useSlice(powerDesk(app), (state) => state.selectedId);
  const selectedId = (sources.find(({ id }) => id === wantedId) ?? sources[0])?.id ?? '';
  const [pressed, press] = useState({ sourceId: '' });
  const [editedId, edit] = useState('');
  const [isPatching, setPatching] = useState(false);

  // Undo or another window may take the source away. It doesn't bring the editor back with it.
  const isEditedGone = editedId !== '' && !sources.some(({ id }) => id === editedId);
  useEffect(() => {
    if (isEditedGone) edit('');
  }, [isEditedGone]);

  const select = (id: string) => powerDesk(app).setState({ selectedId: id });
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
          select(id);
          press({ sourceId: id });
        }}
        onEdit={(id) => {
          select(id);
          edit(id);
        }}
        onAutoPatch={() => setPatching(true)}
      />
      <div className="power-rig">
        <PhaseLoads sources={sources} />
        <PowerSchedule sources={sources} selectedId={selectedId} pressed={pressed} />
      </div>
      {editedId && !isEditedGone && <PowerSourceEditor sourceId={editedId} onClose={() => edit('')} />}
      {isPatching && <AutoPatchDialog onClose={() => setPatching(false)} />}
    </div>
  );
}
