import type { ControlWindow, PanelKind } from '../../domain/records/layout';
import { useApp } from '../app/context';
import { updatePanel } from '../commands/layout/panels';
import { CheckBox, Field, Select } from '../shared';
import { OwnSettings } from '../workspaces/OwnSettings';
import { panelViewTypes } from '../workspaces/workspaces';

const kinds = panelViewTypes.map(({ id, label }) => ({ value: id, label }));

/** What the panel in the hand shows, and how. */
export function PanelSettings({ panel }: { panel: ControlWindow }) {
  const app = useApp();
  const change = (patch: Partial<ControlWindow>) => updatePanel(app, panel.id, patch);
  return (
    <fieldset className="panel-settings" aria-label="Panel settings">
      <div className="panel-kind">
        <Field label="Panel">
          <Select<PanelKind> value={panel.view} options={kinds} onChange={(view) => change({ view })} />
        </Field>
        <CheckBox label="Lock to all Views" checked={panel.locked === true} onChange={(locked) => change({ locked })} />
        <CheckBox
          label="Hide Panel Header"
          checked={panel.hideHeader === true}
          onChange={(hideHeader) => change({ hideHeader })}
        />
      </div>
      <OwnSettings panel={panel} change={change} isInGrid />
    </fieldset>
  );
}
