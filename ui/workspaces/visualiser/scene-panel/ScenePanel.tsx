import { FileInput } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { ControlWindow } from '../../../../domain/records/layout';
import { useApp } from '../../../app/context';
import { updatePanel } from '../../../commands/layout/panels';
import { geometryAccept, importShowGeometry } from '../../../commands/scene/import-geometry';
import { cssVariables } from '../../../shared';
import { ColumnHandle } from '../../ColumnHandle';
import { ImportFileKey } from '../../patch/library/ImportFileKey';
import { AddObjectKey } from '../../rig-drawings/scene/AddObjectKey';
import { ObjectProperties } from '../../rig-drawings/scene/ObjectProperties';
import { useCurrentLayer } from '../../rig-drawings/scene/SceneTab';
import { SceneTree } from '../../rig-drawings/scene/SceneTree';
import { AlignBar } from './AlignBar';
import { FixtureProperties } from './FixtureProperties';
import '../../rig-drawings/scene/scene.css';
import './scene-panel.css';

const widest = 720;
const hierarchy = { min: 210, max: widest };
const properties = { min: 260, max: widest };
const within = ({ min, max }: typeof hierarchy, width: number) => Math.round(Math.min(max, Math.max(min, width)));

interface ScenePanelProps {
  panel?: ControlWindow;
  layoutId?: string;
  /** The view of the stage, which stands between the list and the fields. */
  children: ReactNode;
}

/** The scene's editor around a view of the stage: what is chosen in one is chosen in the other. */
export function ScenePanel({ panel, layoutId, children }: ScenePanelProps) {
  const app = useApp();
  const [own, setOwn] = useState({ hierarchy: 260, properties: 270 });
  const list = within(hierarchy, panel?.visualiserSceneHierarchyWidth ?? own.hierarchy);
  const fields = within(properties, panel?.visualiserScenePropertiesWidth ?? own.properties);
  useCurrentLayer();
  const resize = (next: Partial<typeof own>) => {
    const widths = { hierarchy: list, properties: fields, ...next };
    setOwn(widths);
    if (!panel) return;
    const { hierarchy: visualiserSceneHierarchyWidth, properties: visualiserScenePropertiesWidth } = widths;
    updatePanel(app, panel.id, { visualiserSceneHierarchyWidth, visualiserScenePropertiesWidth }, { history: false });
  };
  return (
    <div className="scene-around">
      <div className="scene-panes" style={cssVariables({ list: `${list}px`, fields: `${fields}px` })}>
        <SceneTree
          selectsFixtures
          actions={
            <>
              <AddObjectKey look="quiet" />
              <ImportFileKey
                look="quiet"
                icon={FileInput}
                className="icon-only"
                title="Import geometry: a plan or a model"
                accept={geometryAccept}
                load={importShowGeometry}
              />
            </>
          }
        />
        <ColumnHandle
          label="Resize Scene Hierarchy"
          edge="right"
          width={list}
          {...hierarchy}
          onResize={(width) => resize({ hierarchy: within(hierarchy, width) })}
        />
        <div className="scene-centre">
          <AlignBar layoutId={layoutId} />
          {children}
        </div>
        <ColumnHandle
          label="Resize Object Properties"
          edge="left"
          width={fields}
          {...properties}
          onResize={(width) => resize({ properties: within(properties, width) })}
        />
        <ObjectProperties layoutId={layoutId} otherwise={<FixtureProperties layoutId={layoutId} />} />
      </div>
    </div>
  );
}
