import { useWorkspacePart } from './loading';
import type { PanelSettingsProps } from './workspace';

/** The fields that only this kind of panel has. Many have none. */
export function OwnSettings(props: PanelSettingsProps) {
  const Fields = useWorkspacePart(props.panel.view, 'panelSettings');
  return Fields ? <Fields {...props} /> : null;
}
