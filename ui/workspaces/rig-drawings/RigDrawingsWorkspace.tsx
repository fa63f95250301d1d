/*
 * Frames the rig drawings with a row of tabs, keys for the whole workspace and the content of the
 * active tab. The table of sections drives both the tabs and what is drawn, so a new section needs
 * only an entry there. The chosen tab is local state, while the progress of generating is read
 * from the drawing desk, which the workspace enters when it is mounted.
 */
import { FileInput, FileOutput, RefreshCw } from 'lucide-react';
import { type ComponentType, useEffect, useState } from 'react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { drawingDesk, enterDrawingDesk } from '../../commands/rig-drawings/drawing-desk';
import { generateRigDrawings } from '../../commands/rig-drawings/generate';
import { exportMvrPackage } from '../../commands/scene/export-mvr';
import { importMvrIntoShow } from '../../commands/scene/import-mvr';
import { Key, Tabs } from '../../shared';
import { ImportFileKey } from '../patch/library/ImportFileKey';
import { DrawingsTab } from './drawings/DrawingsTab';
import { PowerTab } from './power/PowerTab';
import { AddObjectKey } from './scene/AddObjectKey';
import { SceneTab } from './scene/SceneTab';
import { SettingsTab } from './settings/SettingsTab';
import './rig-drawings.css';

/**
 * Both components are drawn without props, so a section has to get its data from the app itself.
 */
interface Section {
  id: string;
  label: string;
  component: ComponentType;
  /** Its own keys, before those of the whole workspace. */
  actions?: ComponentType;
}

/** In the order of the tabs. */
const sections: readonly [Section, ...Section[]] = [
  { id: 'drawings', label: 'Drawings', component: DrawingsTab },
  { id: 'scene', label: 'Scene', component: SceneTab, actions: AddObjectKey },
  { id: 'power', label: 'Power', component: PowerTab },
  { id: 'settings', label: 'Settings', component: SettingsTab },
];

/** One physical rig, which the drawings, the visualiser and other programs share. */
export default function RigDrawingsWorkspace() {
  const app = useApp();
  // The tuple type of the table guarantees a first section, so this needs no check for undefined.
  const [active, setActive] = useState(sections[0].id);
  // Renamed with capitals because JSX takes lower-case names for HTML elements. Another tab is
  // another component, so React unmounts the old one and its local state goes with it.
  const { component: Content, actions: Actions } = sections.find(({ id }) => id === active) ?? sections[0];
  // Disables the key while a run is going on, so a second one cannot be started from here.
  const generating = useSlice(drawingDesk(app), (state) => state.generating);
  // Whatever enterDrawingDesk returns becomes the effect's cleanup, which React runs when the
  // workspace goes away.
  useEffect(() => enterDrawingDesk(app), [app]);
  return (
    <div className="rig-workspace">
      <div className="tab-bar">
        <Tabs
          label="Rig drawings sections"
          tabs={sections.map(({ id, label }) => ({ id, label }))}
          active={active}
          onSelect={setActive}
        />
        <div className="workspace-actions">
          {Actions && <Actions />}
          <ImportFileKey
            icon={FileInput}
            label="Import MVR"
            title="Import MVR"
            accept=".mvr,.zip"
            load={importMvrIntoShow}
          />
          <Key icon={FileOutput} title="Export MVR" onClick={() => exportMvrPackage(app)}>
            Export MVR
          </Key>
          <Key icon={RefreshCw} look="primary" disabled={generating} onClick={() => generateRigDrawings(app)}>
            {generating ? 'Generating…' : 'Generate Rig Drawings'}
          </Key>
        </div>
      </div>
      <Content />
    </div>
  );
}
