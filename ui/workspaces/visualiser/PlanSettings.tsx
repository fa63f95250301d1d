import { useState } from 'react';
import { shownLayout } from '../../../domain/stage/shown-layout';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { addVisualiserLayout, deleteVisualiserLayout, saveVisualiserLayout } from '../../commands/visualiser/layouts';
import { CheckBox, Choice, Field, Key, Select } from '../../shared';
import type { PanelSettingsProps } from '../workspace';
import { VisualiserLayoutEditorDialog } from './VisualiserLayoutEditorDialog';

const mimicSizes = [
  { id: 'small', label: 'Small' },
  { id: 'medium', label: 'Medium' },
  { id: 'large', label: 'Large' },
] as const;

/** What the plan of this panel shows, and how large its lamps are. */
export function PlanSettings({ panel, change, isInGrid }: PanelSettingsProps) {
  const app = useApp();
  const [isEditing, setEditing] = useState(false);
  const show = useSlice(app.show, (state) => state.show);
  const { visualiserLayouts: layouts } = show;
  const layout = shownLayout(show, panel.visualiserLayoutId);
  return (
    <>
      <div className="field stage-choice">
        <span>Fixture Mimic Size</span>
        <Choice
          label="Fixture Mimic Size"
          tabs={mimicSizes}
          active={panel.visualiser2DFixtureMimicSize ?? 'large'}
          onSelect={(size) => change({ visualiser2DFixtureMimicSize: size })}
        />
      </div>
      <CheckBox
        label="Show Layout Switcher"
        checked={panel.showVisualiserLayoutSwitcher === true}
        onChange={(showVisualiserLayoutSwitcher) => change({ showVisualiserLayoutSwitcher })}
      />
      <Field label="Layout">
        <Select
          value={layout?.id ?? ''}
          options={layouts.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={(visualiserLayoutId) => change({ visualiserLayoutId })}
        />
      </Field>
      {isInGrid && (
        <div className="stage-setting-keys">
          <Key onClick={() => addVisualiserLayout(app, layout?.id, panel.id)}>Add Layout</Key>
          <Key disabled={!layout} onClick={() => setEditing(true)}>
            Edit Layout
          </Key>
        </div>
      )}
      {isEditing && layout && (
        <VisualiserLayoutEditorDialog
          show={show}
          layout={layout}
          canDelete={layouts.length > 1}
          onSave={(edit) => saveVisualiserLayout(app, layout.id, edit)}
          onDelete={() => deleteVisualiserLayout(app, layout.id)}
          onClose={() => setEditing(false)}
        />
      )}
    </>
  );
}
