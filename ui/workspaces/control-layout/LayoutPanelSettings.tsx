/*
 * Edits the number, name, grid and background of the layout that a panel holds. It keeps no state:
 * each field commits a patch, which is merged into the whole layout and handed to `change` as the
 * panel's new `controlLayout`.
 */
import { RotateCcw } from 'lucide-react';
import { normaliseControlLayout } from '../../../domain/layout/control-layout';
import type { ControlLayout } from '../../../domain/records/layout';
import { ColourField, NumberField, TextField } from '../../fields';
import { Field, IconKey } from '../../shared';
import { GridFields } from '../tiles/GridFields';
import type { PanelSettingsProps } from '../workspace';

export function LayoutPanelSettings({ panel, change }: PanelSettingsProps) {
  // Patches are laid over this same normalised layout, so what is stored agrees with what the
  // fields showed.
  const layout = normaliseControlLayout(panel.controlLayout);
  // The spread keeps what the patch does not name, such as the items when the columns change. A
  // patch of { background: undefined } overwrites the stored colour, and normalising then settles
  // the default.
  const changeLayout = (patch: Partial<ControlLayout>) =>
    change({ controlLayout: normaliseControlLayout({ ...layout, ...patch }) });
  return (
    <>
      <Field label="ID" className="short">
        <NumberField value={layout.number} integer min={1} onCommit={(number) => changeLayout({ number })} />
      </Field>
      <Field label="Name">
        <TextField required value={layout.name} onCommit={(name) => changeLayout({ name })} />
      </Field>
      <GridFields columns={layout.columns} rows={layout.rows} max={64} onChange={changeLayout} />
      <div className="with-key">
        <Field label="Background">
          <ColourField
            title="Background"
            value={layout.background}
            onCommit={(background) => changeLayout({ background })}
          />
        </Field>
        <IconKey
          icon={RotateCcw}
          look="quiet"
          label="Reset background colour to default"
          onClick={() => changeLayout({ background: undefined })}
        />
      </div>
    </>
  );
}
