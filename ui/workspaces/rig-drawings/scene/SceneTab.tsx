import { type ReactNode, useEffect, useState } from 'react';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { primarySceneObject, sceneEditor } from '../../../commands/scene/editor';
import { ColumnHandle } from '../../ColumnHandle';
import { ObjectProperties } from './ObjectProperties';
import { SceneTree } from './SceneTree';
import './scene.css';
import { howToMoveFixtures } from './use-row-selection';

const widest = 720;
const limits = { hierarchy: { min: 210, max: widest }, properties: { min: 260, max: widest } };

interface SceneTabProps {
  /** Keys of the place that it stands in, in the heading of the list. */
  actions?: ReactNode;
}

/** Everything on the stage as a list, and what can be said of each thing. */
export function SceneTab({ actions }: SceneTabProps) {
  const [width, setWidth] = useState(380);
  useCurrentLayer();
  return (
    <div
      className="scene-panes"
      style={{ gridTemplateColumns: `minmax(210px, min(${width}px, 36cqw)) 8px minmax(0, 1fr)` }}
    >
      <SceneTree actions={actions} />
      <ColumnHandle
        label="Resize Scene Hierarchy"
        edge="right"
        width={width}
        {...limits.hierarchy}
        onResize={(wanted) => setWidth(Math.round(Math.min(widest, Math.max(limits.hierarchy.min, wanted))))}
      />
      <ObjectProperties
        otherwise={
          <p className="scene-nothing caption">
            Select a scene object.
            <br />
            {howToMoveFixtures}.
          </p>
        }
      />
    </div>
  );
}

/** New objects go where the last chosen one is. */
export function useCurrentLayer() {
  const app = useApp();
  const selectedIds = useSlice(app.programmer, (state) => state.selectedSceneObjectIds);
  const primary = useSlice(app.show, ({ show }) => primarySceneObject(show, selectedIds));
  const { id, layerId = '', classId = '' } = primary ?? {};
  useEffect(() => {
    if (id !== undefined) sceneEditor(app).setState({ layerId, classId });
  }, [app, id, layerId, classId]);
}
