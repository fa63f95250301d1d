/*
 * Edits the drawing settings kept in the show. Values are read from the show's store and changes
 * go back through commands, so this form holds no draft of its own. Three small helpers build the
 * repeated fields from a setting's key, and each change sends just the settings it touches. The
 * visibility of layers and classes has its own component, because it also needs the scene to know
 * what can be listed.
 */
import { RotateCcw } from 'lucide-react';
import { useMemo } from 'react';
import { labelFromCamelCase } from '../../../../domain/core/text';
import type { RigDrawingSettings } from '../../../../domain/records/rig-drawings';
import { sceneClassificationOptions } from '../../../../domain/rig-drawings/visibility';
import { sceneObjectKindLabel, sceneObjectKinds } from '../../../../domain/stage/objects';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import {
  changeDrawingSettings,
  resetDrawingSettings,
  showObjectCategory,
  toggleMasterVisibility,
} from '../../../commands/rig-drawings/settings';
import { CommitTextArea, NumberField, TextField } from '../../../fields';
import { CheckBox, Field, Key, Select } from '../../../shared';
import { paperOptions } from '../paper-options';
import { SceneVisibilityGroup } from '../SceneVisibilityGroup';
import './settings.css';

/** The show keeps them for other versions, which may draw them. */
const UNUSED = 'Not printed';

/**
 * The order here is the order on screen. Each name serves as the setting's key, the React key and
 * the source of the label, so an entry must name a setting that is true or false, and renaming one
 * changes its label as well.
 */
const switches = ['titleBlock', 'showFixtureId', 'showAddress', 'showPower', 'showKey', 'showSchedule'] as const;

/**
 * Settings picked from a short fixed list. Paper size is not among them, since its options are
 * imported and its field is written out below.
 */
type Choices = 'orientation' | 'scaleMode' | 'trussStyle' | 'keyPosition';
/**
 * The mapped type ties each list to its own setting: a missing list, or a value which that setting
 * does not admit, fails to compile. A value that the setting admits but the list lacks is not
 * reported, so a new one has to be added here by hand to be offered.
 */
const choices: { [Key in Choices]: readonly { value: RigDrawingSettings[Key]; label: string }[] } = {
  orientation: [
    { value: 'auto', label: 'Auto' },
    { value: 'landscape', label: 'Landscape' },
    { value: 'portrait', label: 'Portrait' },
  ],
  scaleMode: [
    { value: 'auto', label: 'Auto fit' },
    { value: 'manual', label: 'Manual' },
  ],
  trussStyle: [
    { value: 'box', label: 'Box truss' },
    { value: 'ladder', label: 'Ladder truss' },
    { value: 'pipe', label: 'Pipe' },
    { value: 'simple', label: 'Simple line' },
  ],
  keyPosition: [
    { value: 'right', label: 'Right' },
    { value: 'bottom', label: 'Bottom' },
  ],
};

/** Paper, title block and what is drawn, for all sheets. */
export function SettingsTab() {
  const app = useApp();
  // Takes the whole settings object, so a change to one setting draws the entire form again with
  // the values as stored.
  const settings = useSlice(app.show, ({ show }) => show.rigDrawings.settings);
  // The type parameter ties the value handed back by the select to the chosen key. This matters
  // because TypeScript widens a computed key of this kind to a plain string index, and so would
  // not notice a value belonging to another setting. The parameter shares its name with the
  // imported button but exists only as a type, so the two do not clash. Picking Portrait for
  // orientation sends { orientation: 'portrait' } and nothing else.
  const choice = <Key extends Choices>(key: Key, label: string) => (
    <Field label={label}>
      <Select<RigDrawingSettings[Key]>
        value={settings[key]}
        options={choices[key]}
        onChange={(value) => changeDrawingSettings(app, { [key]: value })}
      />
    </Field>
  );
  // Passes the same third argument as the notes field, unlike the other settings here. The change
  // goes out when the field commits, not through a handler for each keystroke.
  const text = (key: 'venue' | 'company' | 'designer' | 'revision', label: string) => (
    <Field label={label}>
      <TextField
        value={settings[key]}
        onCommit={(value) => changeDrawingSettings(app, { [key]: value }, 'Update title block')}
      />
    </Field>
  );
  // The rules are spread onto the number field, so a limit left out is not set at all: the margin
  // is given a step but no minimum. The manual scale is disabled unless the scale mode is manual,
  // yet its stored number stays in view. With scale at 50 and mode at auto, the field shows 50 and
  // cannot be edited. The hint marks the sizes that are kept but not printed.
  const number = (
    key: 'scale' | 'marginMm' | 'labelSizeMm' | 'symbolSizeMm',
    label: string,
    rules: { min?: number; step?: number | 'any'; disabled?: boolean },
    hint?: string,
  ) => (
    <Field label={label} hint={hint}>
      <NumberField
        value={settings[key]}
        onCommit={(value) => changeDrawingSettings(app, { [key]: value })}
        {...rules}
      />
    </Field>
  );
  return (
    <div className="drawing-settings goes-on">
      <header>
        <h3>Drawing defaults</h3>
        <p className="caption">Changes mark generated sheets stale until they are regenerated.</p>
        <Key icon={RotateCcw} onClick={() => resetDrawingSettings(app)}>
          Reset defaults
        </Key>
      </header>
      <div>
        <section>
          <h4>Page</h4>
          <div className="drawing-fields">
            <Field label="Paper size">
              <Select
                value={settings.paperSize}
                options={paperOptions}
                onChange={(paperSize) => changeDrawingSettings(app, { paperSize })}
              />
            </Field>
            {choice('orientation', 'Orientation')}
            {number('marginMm', 'Margin mm', { step: 'any' }, UNUSED)}
            {choice('scaleMode', 'Scale mode')}
            {number('scale', 'Manual scale 1:', { min: 1, step: 'any', disabled: settings.scaleMode !== 'manual' })}
            {choice('keyPosition', 'Fixture key position')}
          </div>
          <h4>Drawing</h4>
          <div className="drawing-fields">
            {number('labelSizeMm', 'Label size mm', { min: 1, step: 0.25 })}
            {number('symbolSizeMm', 'Symbol size mm', { min: 3, step: 0.5 }, UNUSED)}
            {choice('trussStyle', 'Truss style')}
          </div>
          <p className="caption">Labels and schedule: 2.5 mm for a desk, 3.5 mm to be read at arm's length.</p>
          <h4>Title block</h4>
          <div className="drawing-fields pairs">
            {text('venue', 'Venue')}
            {text('company', 'Company')}
            {text('designer', 'Designer')}
            {text('revision', 'Revision')}
          </div>
          <Field label="Drawing notes" hint={UNUSED}>
            <CommitTextArea
              rows={3}
              value={settings.notes}
              onCommit={(notes) => changeDrawingSettings(app, { notes }, 'Update title block')}
            />
          </Field>
        </section>
        <section>
          <h4>On every sheet</h4>
          <div className="drawing-checks switches">
            {switches.map((key) => (
              <CheckBox
                key={key}
                label={labelFromCamelCase(key)}
                checked={settings[key]}
                onChange={(checked) => changeDrawingSettings(app, { [key]: checked })}
              />
            ))}
          </div>
          <h4>Object categories</h4>
          <div className="drawing-checks">
            {sceneObjectKinds.map((kind) => (
              <CheckBox
                key={kind}
                label={sceneObjectKindLabel(kind)}
                checked={settings.visibleCategories.includes(kind)}
                onChange={(checked) => showObjectCategory(app, kind, checked)}
              />
            ))}
          </div>
          <MasterVisibility />
        </section>
      </div>
    </div>
  );
}

/**
 * Lists the layers and classes of the scene with their visibility for the drawings. The settings
 * hold the ids that are hidden, whereas the toggle reports whether an entry is now shown, so the
 * two have opposite senses. Both groups use one command, told apart by the name of the list to
 * change.
 */
function MasterVisibility() {
  const app = useApp();
  const mvrScene = useSlice(app.show, ({ show }) => show.mvrScene);
  const sceneObjects = useSlice(app.show, ({ show }) => show.sceneObjects);
  const master = useSlice(app.show, ({ show }) => show.rigDrawings.settings.sceneVisibility);
  // The memo depends on the two slices and not on the object around them, which is new on every
  // render and would defeat it. Toggling an entry changes the hidden ids alone, so the options
  // need not be worked out again.
  const options = useMemo(() => sceneClassificationOptions({ mvrScene, sceneObjects }), [mvrScene, sceneObjects]);
  return (
    <>
      <h4>Master scene visibility</h4>
      <p className="caption">
        Plan and elevation sheets use these settings. New truss sheets start with scenery hidden and can be customised
        per sheet.
      </p>
      <div className="master-visibility">
        <SceneVisibilityGroup
          title="Layers"
          options={options.layers}
          hiddenIds={master.hiddenLayerIds}
          onToggle={(id, shown) => toggleMasterVisibility(app, 'hiddenLayerIds', id, shown)}
        />
        <SceneVisibilityGroup
          title="Classes"
          options={options.classes}
          hiddenIds={master.hiddenClassIds}
          onToggle={(id, shown) => toggleMasterVisibility(app, 'hiddenClassIds', id, shown)}
        />
      </div>
    </>
  );
}
