import { useViewMode } from '../../commands/visualiser/view';
import type { PanelSettingsProps } from '../workspace';
import { PlanSettings } from './PlanSettings';
import { RenderSettings } from './RenderSettings';

export function VisualiserPanelSettings(props: PanelSettingsProps) {
  return useViewMode(props.panel) === '3d' ? <RenderSettings {...props} /> : <PlanSettings {...props} />;
}
