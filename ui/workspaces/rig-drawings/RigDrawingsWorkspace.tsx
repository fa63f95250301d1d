import { FileInput, FileOutput } from 'lucide-react';
import { type ComponentType, useState } from 'react';
import { useApp } from '../../app/context';
import { exportMvrPackage } from '../../commands/scene/export-mvr';
import { importMvrIntoShow } from '../../commands/scene/import-mvr';
import { Key, Tabs } from '../../shared';
import { ImportFileKey } from '../patch/library/ImportFileKey';
import { AddObjectKey } from './scene/AddObjectKey';
import { SceneTab } from './scene/SceneTab';
import './rig-drawings.css';

interface Section {
  id: string;
  label: string;
  component: ComponentType;
  /** Its own keys, before those of the whole workspace. */
  actions?: ComponentType;
}

/** In the order of the tabs. */
const sections: readonly [Section, ...Section[]] = [
  { id: 'scene', label: 'Scene', component: SceneTab, actions: AddObjectKey },
];

/** One physical rig, which the drawings, the visualiser and other programs share. */
export default function RigDrawingsWorkspace() {
  const app = useApp();
  const [active, setActive] = useState(sections[0].id);
  const { component: Content, actions: Actions } = sections.find(({ id }) => id === active) ?? sections[0];
  return (
    <div className="rig-workspace">
      <div className="tab-bar">
        {sections.length > 1 && (
          <Tabs
            label="Rig drawings sections"
            tabs={sections.map(({ id, label }) => ({ id, label }))}
            active={active}
            onSelect={setActive}
          />
        )}
        <div className="workspace-actions">
          {Actions && <Actions />}
          <ImportFileKey icon={FileInput} label="Import MVR" accept=".mvr,.zip" load={importMvrIntoShow} />
          <Key icon={FileOutput} onClick={() => exportMvrPackage(app)}>
            Export MVR
          </Key>
        </div>
      </div>
      <Content />
    </div>
  );
}
