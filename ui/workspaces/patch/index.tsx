import { Download, Plus, Printer } from 'lucide-react';
import { useState } from 'react';
import { useApp } from '../../app/context';
import { exportPatchCsv, printPatchSheet } from '../../commands/patch/paperwork';
import { beginPatchForm } from '../../commands/patch/patch-form';
import { Key, type Tab, Tabs } from '../../shared';
import { type OutputTab, OutputWorkspace } from '../output';
import type { WorkspaceParts } from '../workspace';
import { CurrentPatch } from './CurrentPatch';
import { type FixtureDialog, FixtureDialogs } from './FixtureDialogs';
import { Locations } from './Locations';
import { GdtfImport } from './library/GdtfImport';
import { PatchDialog } from './PatchDialog';
import './patch.css';

export const workspace: WorkspaceParts = { component: PatchWorkspace };

type PatchTab = 'patch' | 'locations' | OutputTab;

const tabs: readonly Tab<PatchTab>[] = [
  { id: 'patch', label: 'Current Patch' },
  { id: 'locations', label: 'Locations' },
  { id: 'routing', label: <span id="dmx-output-tab-routing">Universe Routing</span> },
  { id: 'viewer', label: <span id="dmx-output-tab-viewer">DMX Viewer</span> },
];

/** Which fixtures there are, where they hang, on which addresses they listen, and where their light is sent. */
function PatchWorkspace() {
  const app = useApp();
  const [tab, setTab] = useState<PatchTab>('patch');
  const [isPatching, setPatching] = useState(false);
  const [dialog, openDialog] = useState<FixtureDialog | null>(null);
  const openPatchDialog = () => {
    beginPatchForm(app);
    setPatching(true);
  };
  return (
    <div className="patch-workspace">
      <div className="tab-bar">
        <Tabs<PatchTab> label="Patch workspace" tabs={tabs} active={tab} onSelect={setTab} />
        {(tab === 'patch' || tab === 'locations') && (
          <div className="workspace-actions">
            <Key icon={Printer} onClick={() => printPatchSheet(app)}>
              Print
            </Key>
            <Key icon={Download} onClick={() => exportPatchCsv(app)}>
              Export CSV
            </Key>
            {tab === 'patch' && (
              <Key look="primary" icon={Plus} onClick={openPatchDialog}>
                Patch Fixture
              </Key>
            )}
          </div>
        )}
      </div>
      {tab === 'patch' && (
        <CurrentPatch onPatch={openPatchDialog} onOpen={openDialog} onShowRouting={() => setTab('routing')} />
      )}
      {tab === 'locations' && <Locations />}
      {(tab === 'routing' || tab === 'viewer') && <OutputWorkspace tab={tab} />}
      {isPatching && <PatchDialog onClose={() => setPatching(false)} />}
      {dialog && <FixtureDialogs dialog={dialog} onClose={() => openDialog(null)} />}
      <GdtfImport />
    </div>
  );
}
