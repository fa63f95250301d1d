import { normaliseControlLayout } from '../../../domain/layout/control-layout';
import type { ControlLayout, ControlWindow } from '../../../domain/records/layout';
import type { App } from '../../app/app';
import { updatePanel } from '../../commands/layout/panels';

/** Changes the layout of a panel, as a step to undo unless it is part of a longer movement. */
export function changeLayout(app: App, panel: ControlWindow, patch: Partial<ControlLayout>, history = true): void {
  const controlLayout = normaliseControlLayout({ ...panel.controlLayout, ...patch });
  updatePanel(app, panel.id, { controlLayout }, { history });
}
