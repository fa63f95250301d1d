import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useApp } from '../../app/context';
import { beginPatchForm } from '../../patch/patch-form';
import { Key, Tabs } from '../../shared';
import { CurrentPatch } from './CurrentPatch';
import { PatchDialog } from './PatchDialog';
import './patch.css';

/** Which fixtures there are, and on which addresses they listen. */
export function PatchWorkspace() {
  const app = useApp();
  const [isPatching, setPatching] = useState(false);
  const openDialog = () => {
    beginPatchForm(app);
    setPatching(true);
  };
  return (
    <div className="patch-workspace">
      <div className="tab-bar">
        <Tabs
          label="Patch workspace"
          tabs={[{ id: 'patch', label: 'Current Patch' }]}
          active="patch"
          onSelect={() => {}}
        />
        <div className="workspace-actions">
          <Key look="primary" icon={Plus} onClick={openDialog}>
            Patch Fixture
          </Key>
        </div>
      </div>
      <CurrentPatch />
      {isPatching && <PatchDialog onClose={() => setPatching(false)} />}
    </div>
  );
}
