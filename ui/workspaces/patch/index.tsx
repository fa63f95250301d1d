/*
 * Holds the patch workspace together: a tab bar, the content of the active tab, and the dialogs
 * that can lie above it. Tab, library view and open dialogs are local state here, and children ask
 * for changes through callbacks. The patch form itself lives in the app, so it has to be begun by
 * a command before the patch dialog is shown. Other parts of the app can bring up the routing tab
 * by setting a flag in the layout store.
 */
import { Download, Plus, Printer } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { exportPatchCsv, printPatchSheet } from '../../commands/patch/paperwork';
import { beginPatchForm, beginPatchFormWith } from '../../commands/patch/patch-form';
import { Key, type Tab, Tabs } from '../../shared';
import { type OutputTab, OutputWorkspace } from '../output';
import type { WorkspaceParts } from '../workspace';
import { CurrentPatch } from './CurrentPatch';
import { type FixtureDialog, FixtureDialogs } from './FixtureDialogs';
import { Locations } from './Locations';
import { AddTypeDialog } from './library/AddTypeDialog';
import { FixtureLibrary } from './library/FixtureLibrary';
import { GdtfEditing } from './library/GdtfEditing';
import { GdtfImport } from './library/GdtfImport';
import { wholeLibrary } from './library/library-rows';
import { ManualImport } from './library/ManualImport';
import { ShareBrowser } from './library/ShareBrowser';
import { UpdateProblem, UpdateShareKey } from './library/UpdateShareKey';
import { PatchDialog } from './PatchDialog';
import './patch.css';

export const workspace: WorkspaceParts = { component: PatchWorkspace };

/**
 * The last two tabs take their ids from the output workspace, which renders them both and is told
 * which one is active.
 */
type PatchTab = 'patch' | 'locations' | 'library' | OutputTab;

const tabs: readonly Tab<PatchTab>[] = [
  { id: 'patch', label: 'Current Patch' },
  { id: 'locations', label: 'Locations' },
  { id: 'library', label: 'Fixture Library' },
  { id: 'routing', label: <span id="dmx-output-tab-routing">Universe Routing</span> },
  { id: 'viewer', label: <span id="dmx-output-tab-viewer">DMX Viewer</span> },
];

/** Which fixtures there are, where they hang, on which addresses they listen, and where their light is sent. */
function PatchWorkspace() {
  const app = useApp();
  const [tab, setTab] = useState<PatchTab>('patch');
  // Kept here because the library is unmounted when another tab is shown; its view would otherwise
  // be lost on each switch.
  const [library, setLibrary] = useState(wholeLibrary);
  // Separate flags rather than one, since dialogs can be stacked: describing a new type opens
  // above the patch dialog or the add-type dialog. Applying it closes the add-type dialog, but
  // leaves the patch dialog open.
  const [isPatching, setPatching] = useState(false);
  const [isAddingType, setAddingType] = useState(false);
  const [isDescribing, setDescribing] = useState(false);
  const [dialog, openDialog] = useState<FixtureDialog | null>(null);
  const isRoutingRequested = useSlice(app.layout, (state) => state.routingRequested);
  useEffect(() => {
    // Clearing the flag below runs this effect once more, and that run ends here.
    if (!isRoutingRequested) return;
    setTab('routing');
    // The request is used up. If the flag stayed set, a second request would change nothing and
    // the effect wouldn't run, and coming back to this workspace would jump to routing again.
    app.layout.setState({ routingRequested: false });
  }, [app, isRoutingRequested]);
  const openPatchDialog = () => {
    // Begins the form first, so the dialog doesn't open on what an earlier patching left in the
    // store.
    beginPatchForm(app);
    setPatching(true);
  };
  return (
    <div className="patch-workspace">
      <div className="tab-bar">
        <Tabs<PatchTab> label="Patch workspace" tabs={tabs} active={tab} onSelect={setTab} />
        {(tab === 'patch' || tab === 'locations' || tab === 'library') && (
          <div className="workspace-actions">
            <Key className="spare" title="Print" icon={Printer} onClick={() => printPatchSheet(app)}>
              Print
            </Key>
            <Key className="spare" title="Export CSV" icon={Download} onClick={() => exportPatchCsv(app)}>
              Export CSV
            </Key>
            {tab === 'patch' && (
              <Key look="primary" icon={Plus} onClick={openPatchDialog}>
                Patch Fixture
              </Key>
            )}
            {tab === 'library' && <UpdateShareKey />}
            {tab === 'library' && (
              <Key look="primary" icon={Plus} title="Add Fixture Type" onClick={() => setAddingType(true)}>
                Add Fixture Type
              </Key>
            )}
          </div>
        )}
      </div>
      {tab === 'patch' && (
        <CurrentPatch onPatch={openPatchDialog} onOpen={openDialog} onShowRouting={() => setTab('routing')} />
      )}
      {tab === 'locations' && <Locations />}
      {tab === 'library' && <UpdateProblem />}
      {tab === 'library' && (
        <FixtureLibrary
          view={library}
          onView={setLibrary}
          onPatch={(mode) => {
            // Same order as with the patch key, but the form begins with the chosen mode. The tab
            // changes too, so that the current patch is behind the dialog when it closes.
            beginPatchFormWith(app, mode);
            setTab('patch');
            setPatching(true);
          }}
        />
      )}
      {(tab === 'routing' || tab === 'viewer') && <OutputWorkspace tab={tab} />}
      {isPatching && (
        <PatchDialog
          onClose={() => setPatching(false)}
          onBrowse={() => setTab('library')}
          onCreate={() => setDescribing(true)}
        />
      )}
      {isAddingType && <AddTypeDialog onClose={() => setAddingType(false)} onCreate={() => setDescribing(true)} />}
      {isDescribing && <GdtfEditing onApplied={() => setAddingType(false)} onClose={() => setDescribing(false)} />}
      {dialog && <FixtureDialogs dialog={dialog} onClose={() => openDialog(null)} />}
      <GdtfImport />
      <ManualImport />
      <ShareBrowser />
    </div>
  );
}
