import type { ControlWindow } from '../../../domain/records/layout';
import type { PaletteType } from '../../../domain/records/palettes';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { updatePanel } from '../../commands/layout/panels';

/** The type of palettes that is shown. Each panel has its own, and so has the window. */
export function usePaletteType(panel: ControlWindow | undefined): [PaletteType, (type: PaletteType) => void] {
  const app = useApp();
  const ofWindow = useSlice(app.layout, (state) => state.selectedPaletteType);
  if (!panel) return [ofWindow, (selectedPaletteType) => app.layout.setState({ selectedPaletteType })];
  return [panel.paletteType ?? 'colour', (paletteType) => updatePanel(app, panel.id, { paletteType })];
}
