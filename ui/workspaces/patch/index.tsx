import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useApp } from '../../app/context';
import { beginPatchForm } from '../../commands/patch/patch-form';
import { Key, type Tab, Tabs } from '../../shared';
import { type OutputTab, OutputWorkspace } from '../output';
import type { WorkspaceParts } from '../workspace';
import { CurrentPatch } from './CurrentPatch';
import { PatchDialog } from './PatchDialog';
import './patch.css';

export const workspace: WorkspaceParts = { component: PatchWorkspace };

type PatchTab = 'patch' | OutputTab;

const tabs: readonly Tab<PatchTab>[] = [
  { id: 'patch', label: 'Current Patch' },
  { id: 'routing', label: <span id="dmx-output-tab-routing">Universe Routing</span> },
  { id: 'viewer', label: <span id="dmx-output-tab-viewer">DMX Viewer</span> },
];

/** Which fixtures there are, on which addresses they listen, and where their light is sent. */
function PatchWorkspace() {
  const app = useApp();
  const [tab, setTab] = useState<PatchTab>('patch');
  const [isPatching, setPatching] = useState(false);
  const openDialog = () => {
    beginPatchForm(app);
    setPatching(true);
  };
  return (
    <div className="patch-workspace">
      <div className="tab-bar">
        <Tabs<PatchTab> label="Patch workspace" tabs={tabs} active={tab} onSelect={setTab} />
        {tab === 'patch' && (
          <div className="workspace-actions">
            <Key look="primary" icon={Plus} onClick={openDialog}>
              Patch Fixture
            </Key>
          </div>
        )}
      </div>
      {tab === 'patch' ? (
        <CurrentPatch onPatch={openDialog} onShowRouting={() => setTab('routing')} />
      ) : (
        <OutputWorkspace tab={tab} />
      )}
      {isPatching && <PatchDialog onClose={() => setPatching(false)} />}
    </div>
  );
}
