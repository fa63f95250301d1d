import { Settings2 } from 'lucide-react';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { snapSelectedSceneObjects } from '../../../commands/scene/edit';
import { type SnapTarget, sceneEditor } from '../../../commands/scene/editor';
import { Field, IconKey, Key, PopoverKey, Select } from '../../../shared';

const targets: { value: SnapTarget; label: string }[] = [
  { value: 'objects', label: 'Any object' },
  { value: 'truss', label: 'Truss' },
  { value: 'stage', label: 'Stage' },
];

/** Moves what is selected onto the thing beside it. */
export function SceneOptions() {
  const app = useApp();
  const editor = sceneEditor(app);
  const snapTarget = useSlice(editor, (state) => state.snapTarget);
  const isAnySelected = useSlice(app.programmer, (state) => state.selectedSceneObjectIds.length > 0);
  return (
    <PopoverKey
      label="Scene hierarchy settings"
      minWidth={220}
      className="scene-options"
      trigger={(props) => <IconKey {...props} look="quiet" icon={Settings2} label="Scene hierarchy settings" />}
    >
      <Field label="Snap To">
        <Select
          aria-label="Object snap target"
          value={snapTarget}
          options={targets}
          onChange={(value) => editor.setState({ snapTarget: value })}
        />
      </Field>
      <Key disabled={!isAnySelected} onClick={() => snapSelectedSceneObjects(app)}>
        Snap selected
      </Key>
    </PopoverKey>
  );
}
