import type { Dimensions, SceneObject } from '../../../../domain/records/scene';
import {
  type Axis,
  sceneObjectPosition,
  sceneObjectRotation,
  setSceneObjectAxis,
} from '../../../../domain/stage/edit-objects';
import { useApp } from '../../../app/context';
import { editSelectedSceneObjects, turnSelectedSceneObjects } from '../../../commands/scene/edit';
import { ColourField, TextField } from '../../../fields';
import { Field } from '../../../shared';
import { SceneNumber } from './SceneNumber';
import { TransparencyField } from './TransparencyField';

const axes: readonly Axis[] = ['x', 'y', 'z'];
const ways: Readonly<Record<Axis, string>> = {
  x: 'Metres to stage left',
  y: 'Metres above the stage',
  z: 'Metres towards the audience',
};
const sizes: readonly (keyof Dimensions)[] = ['width', 'height', 'depth'];
/** Of an object that nobody has measured. */
const unitCube: Dimensions = { width: 1, height: 1, depth: 1 };

interface ObjectShapeProps {
  object: SceneObject;
  set(fields: Partial<SceneObject>): void;
}

/** Where the selected objects are, how large, and what they look like. */
export function ObjectShape({ object, set }: ObjectShapeProps) {
  const app = useApp();
  const { locked: disabled, dimensions = unitCube } = object;
  const position = sceneObjectPosition(object);
  const rotation = sceneObjectRotation(object);
  return (
    <section>
      <div className="scene-three">
        {axes.map((axis) => (
          <SceneNumber
            key={axis}
            label={`${axis.toUpperCase()} m`}
            title={ways[axis]}
            step={0.05}
            decimals={3}
            value={position[axis]}
            disabled={disabled}
            onCommit={(metres) => editSelectedSceneObjects(app, (edited) => setSceneObjectAxis(edited, axis, metres))}
          />
        ))}
        {axes.map((axis) => (
          <SceneNumber
            key={axis}
            label={`Rotate ${axis.toUpperCase()} °`}
            step={1}
            decimals={2}
            value={rotation[axis]}
            disabled={disabled}
            onCommit={(angle) => turnSelectedSceneObjects(app, axis, angle)}
          />
        ))}
        {sizes.map((size) => (
          <SceneNumber
            key={size}
            label={size}
            min={0.01}
            step={0.05}
            value={dimensions[size]}
            disabled={disabled}
            onCommit={(metres) =>
              editSelectedSceneObjects(app, (edited) => {
                edited.dimensions = { ...unitCube, ...edited.dimensions, [size]: metres };
              })
            }
          />
        ))}
      </div>
      <div className="scene-halves">
        <div className="field">
          <span>Colour</span>
          <ColourField
            title="Colour"
            value={object.colour ?? '#64717a'}
            disabled={disabled}
            onCommit={(colour) => set({ colour })}
          />
        </div>
        <TransparencyField
          value={object.transparency}
          disabled={disabled}
          onCommit={(transparency) => set({ transparency })}
        />
      </div>
      <Field label="Material">
        <TextField value={object.material ?? ''} disabled={disabled} onCommit={(material) => set({ material })} />
      </Field>
    </section>
  );
}
